#include "keys/message_signer.h"

#include "crypto/hash.h"
#include "keys/address.h"
#include "keys/key.h"
#include "keys/pubkey.h"
#include "util/strencodings.h"

const std::string strMessageMagic = "Morvanta Signed Message:\n";

uint256 MessageHash(const std::string& strMessage)
{
    CHashWriter hasher(SER_GETHASH, 0);
    hasher << strMessageMagic << strMessage;
    return hasher.GetHash();
}

namespace
{

// signer names the first value in the error text.
bool VerifySigner(const uint256& hash, const CKeyID& expected, const char* signer,
                  const std::vector<unsigned char>& vchSig, std::string& strErrorRet)
{
    CPubKey pubkeyFromSig;
    if (!pubkeyFromSig.RecoverCompact(hash, vchSig)) {
        strErrorRet = "Error recovering public key.";
        return false;
    }
    const CKeyID found = pubkeyFromSig.GetID();
    if (found == expected) return true;
    strErrorRet = std::string("Keys don't match: ") + signer + "=" + expected.ToString() +
                  ", pubkeyFromSig=" + found.ToString() + ", hash=" + hash.ToString() +
                  ", vchSig=" + EncodeBase64(vchSig.data(), vchSig.size());
    return false;
}

}  // namespace

bool CMessageSigner::GetKeysFromSecret(const std::string& strSecret, CKey& keyRet,
                                       CPubKey& pubkeyRet)
{
    CQuenarySecret secret;
    if (!secret.SetString(strSecret)) return false;
    const CKey key = secret.GetKey();
    if (!key.IsValid()) return false;
    keyRet = key;
    pubkeyRet = key.GetPubKey();
    return true;
}

bool CMessageSigner::SignMessage(const std::string& strMessage,
                                 std::vector<unsigned char>& vchSigRet, const CKey& key)
{
    return key.SignCompact(MessageHash(strMessage), vchSigRet);
}

bool CMessageSigner::VerifyMessage(const CPubKey& pubkey, const std::vector<unsigned char>& vchSig,
                                   const std::string& strMessage, std::string& strErrorRet)
{
    return CHashSigner::VerifyHash(MessageHash(strMessage), pubkey, vchSig, strErrorRet);
}

bool CMessageSigner::VerifyMessage(const CKeyID& keyID, const std::vector<unsigned char>& vchSig,
                                   const std::string& strMessage, std::string& strErrorRet)
{
    return CHashSigner::VerifyHash(MessageHash(strMessage), keyID, vchSig, strErrorRet);
}

CKeyID CMessageSigner::FindSigner(const std::vector<unsigned char>& vchSig,
                                  const std::string& strMessage)
{
    CPubKey pubkey;
    return pubkey.RecoverCompact(MessageHash(strMessage), vchSig) ? pubkey.GetID() : CKeyID();
}

bool CMessageSigner::FitsSomeKey(const std::vector<unsigned char>& vchSig,
                                 const std::string& strMessage)
{
    return !FindSigner(vchSig, strMessage).IsNull();
}

bool CHashSigner::VerifyHash(const uint256& hash, const CPubKey& pubkey,
                             const std::vector<unsigned char>& vchSig, std::string& strErrorRet)
{
    return VerifySigner(hash, pubkey.GetID(), "pubkey", vchSig, strErrorRet);
}

bool CHashSigner::VerifyHash(const uint256& hash, const CKeyID& keyID,
                             const std::vector<unsigned char>& vchSig, std::string& strErrorRet)
{
    return VerifySigner(hash, keyID, "keyid", vchSig, strErrorRet);
}
