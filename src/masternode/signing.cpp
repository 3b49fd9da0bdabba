#include "masternode/signing.h"

#include "crypto/hash.h"
#include "keys/message_signer.h"
#include "keys/pubkey.h"
#include "util/log.h"

bool SignAndVerify(const char* caller, const std::string& text, const CKey& key,
                   const CPubKey& pubkey, std::vector<unsigned char>& signature)
{
    if (!CMessageSigner::SignMessage(text, signature, key)) {
        LogPrintMessage("%s -- SignMessage() failed\n", caller);
        return false;
    }
    std::string error;
    if (!CMessageSigner::VerifyMessage(pubkey, signature, text, error)) {
        LogPrintMessage("%s -- VerifyMessage() failed, error: %s\n", caller, error);
        return false;
    }
    return true;
}

bool SignatureMemo::Verify(const CPubKey& pubkey, const std::vector<unsigned char>& signature,
                           const std::string& text, std::string& error) const
{
    CHashWriter hasher(SER_GETHASH, PROTOCOL_VERSION);
    hasher << pubkey << signature << text;
    const uint256 question = hasher.GetHash();
    if (question == passed) return true;
    if (!CMessageSigner::VerifyMessage(pubkey, signature, text, error)) return false;
    passed = question;
    return true;
}
