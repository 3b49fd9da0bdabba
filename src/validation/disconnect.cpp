#include "chain/blockindex.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "validation/connect.h"
#include "validation/disk/flush.h"
#include "validation/disk/undo.h"
#include "validation/inputs.h"
#include "validation/payee_feed.h"

#include <cassert>
#include <ranges>

namespace
{
bool ReadUndo(const CBlock& block, const CBlockIndex& index, CBlockUndo& undo)
{
    if (!(index.nStatus & BLOCK_HAVE_UNDO_DATA)) {
        return LogPrintError("DisconnectBlock(): no undo data available");
    }
    const CDiskBlockPos pos(index.nFile, pblocktree->ReadUndoPos(index));
    if (!UndoReadFromDisk(undo, pos, index.pprev->GetBlockHash())) {
        return LogPrintError("DisconnectBlock(): failure reading undo data");
    }
    if (undo.vtxundo.size() + 1 != block.vtx.size()) {
        return LogPrintError("DisconnectBlock(): block and undo data inconsistent");
    }
    return true;
}

// False when the view did not hold exactly the outputs that the transaction made.
bool RemoveOutputs(const CTransaction& tx, int height, CCoinsViewCache& view)
{
    CCoinsModifier coins = view.ModifyCoins(tx.GetHash());
    const CCoins made(tx, height);
    // Negative versions do not survive being stored.
    if (made.nVersion < 0) coins->nVersion = made.nVersion;
    const bool same = *coins == made;
    coins->Clear();
    return same;
}

// False when the records do not fit the inputs; `clean` is cleared when they do not fit the view.
bool RestoreInputs(const CTransaction& tx, const CTxUndo& undo, CCoinsViewCache& view, bool& clean)
{
    // A claim of candy spent nothing.
    std::vector<const COutPoint*> spent;
    for (const CTxIn& in : tx.vin) {
        if (!IsCandyClaim(in, view)) spent.push_back(&in.prevout);
    }
    if (spent.size() != undo.vprevout.size()) {
        return LogPrintError("DisconnectBlock(): transaction and undo data inconsistent");
    }
    // Backwards: the record of the last spend brings the data of the whole transaction.
    for (size_t i = spent.size(); i-- > 0;) {
        if (!ApplyTxInUndo(undo.vprevout[i], view, *spent[i])) clean = false;
    }
    return true;
}

// Restores the stored records, and what is kept of them in memory.
bool UndoRecords(const CBlock& block, CValidationState& state, const CBlockIndex& index)
{
    if (!pblocktree->UndoBlockRecords(index.GetBlockHash())) {
        return AbortWithFatalError(state, "Failed to restore the records before a block");
    }
    const std::string payee = GetPaidMasternode(block.vtx[0], index.nHeight);
    if (!payee.empty()) {
        const CMasternodePayee_IndexValue value = RefreshPayee(payee);
        LogPrintCategory("masternode",
                         "remove masternode payee:strPubKeyCollateralAddress:%s,nHeight:%d,"
                         "nPayeeTimes:%d,blockTime:%lld\n",
                         payee, value.nHeight, value.nPayeeTimes, value.blockTime);
    }
    return true;
}
}  // namespace

bool DisconnectBlock(const CBlock& block, CValidationState& state, CBlockIndex* index,
                     CCoinsViewCache& view, bool* clean)
{
    assert(index->GetBlockHash() == view.GetBestBlock());
    if (clean) *clean = false;
    CBlockUndo undo;
    if (!ReadUndo(block, *index, undo)) return false;

    bool agrees = true;
    for (size_t i = block.vtx.size(); i-- > 0;) {
        const CTransaction& tx = block.vtx[i];
        if (!RemoveOutputs(tx, index->nHeight, view)) {
            if (agrees) {
                LogPrintError("DisconnectBlock(): added transaction mismatch? database corrupted");
            }
            agrees = false;
        }
        if (i > 0 && !RestoreInputs(tx, undo.vtxundo[i - 1], view, agrees)) return false;
    }
    view.SetBestBlock(index->pprev->GetBlockHash());
    if (clean) {
        *clean = agrees;
        return true;
    }
    if (!agrees) return false;
    try {
        return UndoRecords(block, state, *index);
    } catch (const dbwrapper_error& e) {
        return AbortWithFatalError(state, std::string("Failed to disconnect block: ") + e.what());
    }
}
