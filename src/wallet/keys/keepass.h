// Keeps the wallet's passphrase in a KeePass password store on this machine.
#pragma once

#include "util/allocators.h"
#include "util/sync.h"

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
    std::vector<CKeePassEntry> rpcGetLogins() const;
    void rpcSetLogin(const SecureString& strWalletPassphrase, const SecureString& sEntryId) const;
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

// With -keepass, this passphrase stands for the one in the store.
bool MeansKeePass(const SecureString& passphrase);

// Base64 without line breaks. Decoding throws std::runtime_error for what is no such text.
SecureString EncodeBase64Secure(const SecureString& sBytes);
SecureString DecodeBase64Secure(const SecureString& sText);
