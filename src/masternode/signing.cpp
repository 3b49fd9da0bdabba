#include "masternode/signing.h"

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
