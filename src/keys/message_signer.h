#pragma once

#include "keys/destination.h"

#include <string>
#include <vector>

class CKey;
class CPubKey;
class uint256;

// Put before every signed text, so that no signature ever fits a transaction.
extern const std::string strMessageMagic;

// What the signature of a text signs.
uint256 MessageHash(const std::string& strMessage);

// Signs texts and checks who signed them. A signature names its signer by key id, so it fits a key
// only in the form, compressed or not, that signed.
class CMessageSigner
{
public:
    // The key pair of a private key's text; false leaves both unchanged.
    static bool GetKeysFromSecret(const std::string& strSecret, CKey& keyRet, CPubKey& pubkeyRet);
    static bool SignMessage(const std::string& strMessage, std::vector<unsigned char>& vchSigRet,
                            const CKey& key);
    // False says why in strErrorRet.
    static bool VerifyMessage(const CPubKey& pubkey, const std::vector<unsigned char>& vchSig,
                              const std::string& strMessage, std::string& strErrorRet);
    static bool VerifyMessage(const CKeyID& keyID, const std::vector<unsigned char>& vchSig,
                              const std::string& strMessage, std::string& strErrorRet);
    // The key that made the signature; null when none can have made it.
    static CKeyID FindSigner(const std::vector<unsigned char>& vchSig,
                             const std::string& strMessage);
    // Whether any key at all can have made the signature.
    static bool FitsSomeKey(const std::vector<unsigned char>& vchSig,
                            const std::string& strMessage);
};

// The same for a ready hash; CKey::SignCompact makes the signature.
class CHashSigner
{
public:
    static bool VerifyHash(const uint256& hash, const CPubKey& pubkey,
                           const std::vector<unsigned char>& vchSig, std::string& strErrorRet);
    static bool VerifyHash(const uint256& hash, const CKeyID& keyID,
                           const std::vector<unsigned char>& vchSig, std::string& strErrorRet);
};
