#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "util/tinyformat.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/block_check.h"
#include "validation/connect.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/load.h"
#include "validation/disk/undo.h"

#include <boost/thread/thread.hpp>

#include <algorithm>

namespace
{
// Never 0 or 100: these open and close the display.
void ShowProgress(double percent)
{
    uiInterface.ShowProgress(_("Verifying blocks..."), std::clamp(int(percent), 1, 99));
}

bool Fail(const char* message, const CBlockIndex& index)
{
    return LogPrintError(message, index.nHeight, index.GetBlockHash().ToString());
}

bool Read(CBlock& block, const CBlockIndex& index, const Consensus::Params& params)
{
    return ReadBlockFromDisk(block, &index, params) ||
           Fail("VerifyDB(): *** ReadBlockFromDisk failed at %d, hash=%s", index);
}

// Without the coins.
bool CheckStored(const CBlock& block, const CBlockIndex& index, int level)
{
    CValidationState state;
    if (level >= 1 && !CheckBlock(block, index.nHeight, state)) {
        return Fail("VerifyDB(): *** found bad block at %d, hash=%s\n", index);
    }
    CBlockUndo undo;
    if (level >= 2 && (index.nStatus & BLOCK_HAVE_UNDO_DATA) &&
        !UndoReadFromDisk(undo, CDiskBlockPos(index.nFile, pblocktree->ReadUndoPos(index)),
                          index.pprev->GetBlockHash())) {
        return Fail("VerifyDB(): *** found bad undo data at %d, hash=%s\n", index);
    }
    return true;
}
}  // namespace

CVerifyDB::CVerifyDB()
{
    uiInterface.ShowProgress(_("Verifying blocks..."), 0);
}

CVerifyDB::~CVerifyDB()
{
    uiInterface.ShowProgress("", 100);
}

bool CVerifyDB::VerifyDB(const CChainParams& chainparams, CCoinsView* coinsview, int checkLevel,
                         int checkDepth)
{
    LOCK(cs_main);
    if (!chainActive.Tip() || !chainActive.Tip()->pprev) return true;
    const Consensus::Params& params = chainparams.GetConsensus();
    const int tipHeight = chainActive.Height();
    const int depth = checkDepth <= 0 ? tipHeight : std::min(checkDepth, tipHeight);
    const int level = std::clamp(checkLevel, 0, 4);
    LogPrintMessage("Verifying last %i blocks at level %i\n", depth, level);

    CCoinsViewCache view(coinsview);
    CBlockIndex* reached = chainActive.Tip();  // the block at which the view stands
    const CBlockIndex* failure = nullptr;
    int goodTransactions = 0;
    const double share = level == 4 ? 50 : 100;
    for (CBlockIndex* index = chainActive.Tip();
         index->pprev && index->nHeight >= tipHeight - depth; index = index->pprev) {
        boost::this_thread::interruption_point();
        ShowProgress(double(tipHeight - index->nHeight) / depth * share);
        CBlock block;
        if (!Read(block, *index, params) || !CheckStored(block, *index, level)) return false;
        // Stops for good once the memory is used up.
        if (level >= 3 && index == reached &&
            view.DynamicMemoryUsage() + pcoinsTip->DynamicMemoryUsage() <= nCoinCacheUsage) {
            CValidationState state;
            bool clean = true;
            if (!DisconnectBlock(block, state, index, view, &clean)) {
                return Fail(
                    "VerifyDB(): *** irrecoverable inconsistency in block data at %d, hash=%s",
                    *index);
            }
            reached = index->pprev;
            goodTransactions = clean ? goodTransactions + block.vtx.size() : 0;
            if (!clean) failure = index;
        }
        if (ShutdownRequested()) return true;
    }
    if (failure) {
        return LogPrintError(
            "VerifyDB(): *** coin database inconsistencies found (last %i blocks, "
            "%i good transactions before that)\n",
            tipHeight - failure->nHeight + 1, goodTransactions);
    }

    const int checked = tipHeight - reached->nHeight;
    while (level == 4 && reached != chainActive.Tip()) {
        boost::this_thread::interruption_point();
        reached = chainActive.Next(reached);
        ShowProgress(100 - double(tipHeight - reached->nHeight) / depth * 50);
        CBlock block;
        CValidationState state;
        if (!Read(block, *reached, params)) return false;
        // The indexes hold the block already, so it is only checked.
        if (!ConnectBlock(block, state, reached, view, true)) {
            return Fail("VerifyDB(): *** found unconnectable block at %d, hash=%s", *reached);
        }
        view.SetBestBlock(reached->GetBlockHash());
        if (ShutdownRequested()) return true;
    }
    LogPrintMessage("No coin database inconsistencies in last %i blocks (%i transactions)\n",
                    checked, goodTransactions);
    return true;
}
