// Keeps the wallet's passphrase in a KeePass password store on this machine.
#pragma once

#include "util/allocators.h"
#include "util/sync.h"

#include <optional>
#include <string>
#include <vector>

// The client of the store. Its operations run one at a time, block for as long as the store takes
// to answer, and throw std::runtime_error when they fail.
class CKeePassIntegrator
{
public:
    static constexpr char KEEPASS_HTTP_HOST[] = "localhost";

    // Reads the options; comes first.
    void init();

    SecureString retrievePassphrase();
    // Entries of other logins stay as they are. It returns once the store has given it back.
    void updatePassphrase(const SecureString& strWalletPassphrase);

    // A new shared key as text. Changes nothing.
    static SecureString generateKeePassKey();
    // Makes a key known to the store. The user puts id and key into the options.
    void rpcAssociate(std::string& strIdRet, SecureString& sKeyBase64Ret);

private:
    class CKeePassRequest;
    class CKeePassResponse;
    // What the store holds for an address.
    struct CKeePassEntry {
        SecureString uuid;
        SecureString name;
        SecureString login;
        SecureString password;
    };

    void RequireOptions() const;
    // The entry of this program's login. Throws when there are several.
    static std::optional<CKeePassEntry> FindOwn(const std::vector<CKeePassEntry>& entries);
    // No reply under the given nonce counts.
    std::vector<CKeePassEntry> rpcGetLogins(const std::string& strOwnNonce = "") const;
    // Gives the nonce of the request.
    std::string rpcSetLogin(const SecureString& strWalletPassphrase,
                            const SecureString& sEntryId) const;
    void doHTTPPost(const std::string& sRequest, int& nStatus, std::string& strResponse) const;

    CCriticalSection cs_keepass;
    int nPort = 19455;
    SecureString sKeyText;
    SecureString sKey;
    SecureString sEntryUrl;
    std::string strAssociationId;
    std::string strEntryName;
};

extern CKeePassIntegrator keePassInt;

// With -keepass, this passphrase stands for the one in the store, and is none to be set.
bool MeansKeePass(const SecureString& passphrase);

// Base64 without line breaks. Decoding throws std::runtime_error for what is no such text.
SecureString EncodeBase64Secure(const SecureString& sBytes);
SecureString DecodeBase64Secure(const SecureString& sText);
