// What a password store answers, one HTTP reply after the other.
#include "wallet/keys/keepass.h"

#include <stdexcept>

#include "loopback.h"
#include "util/args.h"
#include "util/log.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fPrintToDebugLog = false;
    static AnsweringServer store;
    store.SetAnswers(data, size);
    SetArg("-keepassport", std::to_string(store.listener.port));
    SetArg("-keepasskey", std::string(EncodeBase64Secure(SecureString(32, 'k')).view()));
    SetArg("-keepassid", "association");
    SetArg("-keepassname", "entry");
    CKeePassIntegrator client;
    client.init();
    try {
        client.updatePassphrase("new");
    } catch (const std::runtime_error&) {
        // The answer to a store that makes no sense.
    }
    return 0;
}
