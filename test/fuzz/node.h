// The chain state of a node on the regression-test network.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>

#include "consensus/chainparams.h"
#include "keys/ecc_context.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/coinsdb.h"
#include "storage/databases.h"
#include "util/args.h"
#include "util/log.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "validation/disk/load.h"

// Has the genesis block and databases in memory. One for as long as the program runs.
struct FuzzNode {
    FuzzNode()
    {
        fPrintToDebugLog = false;
        SelectParams("regtest");
        char directory[] = "/tmp/kova-fuzz-XXXXXX";
        if (!mkdtemp(directory)) std::abort();
        path = directory;
        SetArg("-datadir", path);
        SetMockTime(Params().GenesisBlock().nTime);
        ECC_Start();
        // There is no user who could answer.
        uiInterface.ThreadSafeMessageBox.connect([](auto&&...) { return false; });
        uiInterface.ThreadSafeQuestion.connect([](auto&&...) { return false; });
        pblocktree = std::make_unique<CBlockTreeDB>(1 << 20, true);
        coins = std::make_unique<CCoinsViewDB>(1 << 20, true);
        pcoinsTip = std::make_unique<CCoinsViewCache>(coins.get());
        if (!InitBlockIndex(Params())) std::abort();
    }
    ~FuzzNode()
    {
        UnloadBlockIndex();
        pcoinsTip.reset();
        pblocktree.reset();
        coins.reset();
        ECC_Stop();
        std::filesystem::remove_all(path);
    }
    FuzzNode(const FuzzNode&) = delete;
    FuzzNode& operator=(const FuzzNode&) = delete;

    std::string path;

private:
    ECCVerifyHandle verifyHandle;
    std::unique_ptr<CCoinsViewDB> coins;
};
