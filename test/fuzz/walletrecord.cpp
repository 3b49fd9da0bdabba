// A record of the wallet file, which may come from a damaged disk or an attacker: the first byte
// says how many of the others are its key.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "keys/ecc_context.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const bool started = [] {
        fPrintToDebugLog = false;
        SelectParams("main");
        ECC_Start();
        static const ECCVerifyHandle verifyHandle;
        static CCoinsView noCoins;
        pcoinsTip = std::make_unique<CCoinsViewCache>(&noCoins);
        fTxIndex = false;
        return true;
    }();
    if (!started || size == 0) return 0;

    const uint8_t* const end = data + size;
    const uint8_t* const value = data + 1 + std::min<size_t>(data[0], size - 1);
    CDataStream ssKey(data + 1, value, SER_DISK, CLIENT_VERSION);
    CDataStream ssValue(value, end, SER_DISK, CLIENT_VERSION);
    CWallet wallet;
    CWalletScanState wss;
    std::string strType, strErr;
    LOCK2(cs_main, wallet.cs_wallet);
    // Nothing is half loaded: what the wallet says that it has, it can give.
    if (ReadKeyValue(&wallet, ssKey, ssValue, wss, strType, strErr) && strType == "key") {
        std::set<CKeyID> ids;
        wallet.GetKeys(ids);
        CKey key;
        if (ids.size() != 1 || !wallet.GetKey(*ids.begin(), key) || !key.IsValid()) std::abort();
    }
    return 0;
}
