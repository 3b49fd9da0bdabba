#include "util/process.h"

#include "util/log.h"
#include "util/random.h"

#include <openssl/crypto.h>

#include <cstdlib>

bool fMasterNode = false;
bool fLiteMode = false;
bool fServer = false;
int nWalletBackups = 10;

void SetupEnvironment()
{
    OPENSSL_init_crypto(OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    RandAddSeed();
}

bool SetupNetworking()
{
    return true;  // nothing to prepare on POSIX systems
}

void runCommand(const std::string& command)
{
    const int status = std::system(command.c_str());
    if (status != 0) {
        LogPrintMessage("runCommand error: system(%s) returned %d\n", command, status);
    }
}
