// Any commands with any parameters, on a node with a filled wallet: lines of a name, a space and
// the JSON array of the parameters. Each call ends in a result or in an error object. "generate"
// mines one block.
#include <algorithm>
#include <cstdlib>
#include <set>
#include <sstream>

#include "connections/connman.h"
#include "rpc/server.h"
#include "synced_node.h"
#include "validation/signals.h"
#include "wallet/wallet.h"

namespace
{
// They reach beyond the node: files anywhere, other hosts, the end of the program; or they take as
// long as they are told.
const std::set<std::string> LEFT_OUT = {"addnode",       "backupwallet",         "dumphdinfo",
                                        "dumpwallet",    "importelectrumwallet", "importwallet",
                                        "keypoolrefill", "setgenerate",          "stop"};

struct Node : SyncedFuzzNode {
    Node()
    {
        SetArg("-keypool", "2");
        wallet = std::make_unique<CWallet>("wallet.dat");
        bool firstRun;
        if (wallet->LoadWallet(firstRun) != WALLET_LOAD_OK) std::abort();
        RegisterValidationInterface(wallet.get());
        pwalletMain = wallet.get();
        {
            LOCK2(cs_main, wallet->cs_wallet);
            wallet->AddKeyPubKey(key, key.GetPubKey());
        }
        wallet->SetBroadcastTransactions(true);
        wallet->ScanForWalletTransactions(chainActive.Genesis(), true);
        g_connman = std::make_unique<CConnman>();
        SetRPCWarmupFinished();
        StartRPC();
    }
    ~Node()
    {
        g_connman.reset();
        pwalletMain = nullptr;
        UnregisterValidationInterface(wallet.get());
        wallet.reset();
        CWallet::Flush(true);
    }

    std::unique_ptr<CWallet> wallet;
};
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    std::istringstream lines(std::string(data, data + size));
    for (std::string line; std::getline(lines, line);) {
        const size_t space = std::min(line.find(' '), line.size());
        const std::string name = line.substr(0, space);
        UniValue params;
        if (LEFT_OUT.contains(name) || !params.read(line.substr(space)) || !params.isArray()) {
            continue;
        }
        if (name == "masternode" && params[0].getValStr() == "connect") continue;
        if (name == "generate") params.read("[1]");
        try {
            tableRPC.execute(name, params);
        } catch (const UniValue& error) {
            if (!error["code"].isNum() || !error["message"].isStr()) std::abort();
        }
    }
    return 0;
}
