#include "validation/accept.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/ui_interface.h"
#include "validation/activate.h"
#include "validation/block_check.h"
#include "validation/choice.h"
#include "validation/connect.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/freeplaces.h"
#include "validation/disk/record.h"
#include "validation/globals.h"
#include "validation/news.h"
#include "validation/objections.h"
#include "validation/reach.h"
#include "validation/room.h"
#include "validation/signals.h"
#include "validation/tip.h"

#include <deque>
#include <optional>
#include <stdexcept>

namespace
{
// The rule for a header that a masternode made on top of another one's.
bool KeepsDistance(const CBlockHeader& header, CValidationState& state, const CBlockIndex* prev)
{
    if (int64_t{header.nTime} - int64_t{prev->nTime} >= g_nAdjacentBlockInterval) return true;
    LogPrintError(
        "JPOS_Warning AcceptBlockHeader():Adjacent block interval invalid, nHeight:%d, "
        "blocktime:%lld, pindexPrevblocktime:%lld, g_nAdjacentBlockInterval:%d",
        prev->nHeight + 1, header.nTime, prev->nTime, g_nAdjacentBlockInterval);
    return state.DoS(100, false, REJECT_INVALID, "bad-prevblk");
}

// A produced chain is never left so far below its tip. Headers there cost next to nothing: also
// those of miners, whose difficulty falls with each late block.
bool IsNearTip(int height, CValidationState& state)
{
    if (height > GetFinalHeight()) return true;
    LogPrintError(
        "%s: JPOS_Error AcceptBlockHeader(): checksync fail, block height:%d, chain active "
        "height:%d",
        "AcceptBlockHeader", height, chainActive.Height());
    // It may be this node's chain that the network has left.
    return state.Invalid(false, REJECT_INVALID, "bad-prevblk");
}

bool CheckNewHeader(const CBlockHeader& header, CValidationState& state, const CChainParams& params)
{
    constexpr const char* NAME = "AcceptBlockHeader";
    CBlockIndex* prev = LookupBlockIndex(header.hashPrevBlock);
    // A produced header has no work to judge it by while its height is unknown.
    const bool judged = prev || header.nBits != 0;
    if (judged && !CheckBlockHeader(header, state)) return false;
    if (!prev) {
        LogPrintError("%s: prev block not found", NAME);
        return state.Invalid(false, 0, "bad-prevblk");
    }
    // A peer may follow such a branch in good faith.
    if (fCheckpointsEnabled &&
        Checkpoints::IsBeside(params.Checkpoints().mapHeightHash, *prev, header.GetHash())) {
        LogPrintError("%s: the branch passes another block than a checkpoint", NAME);
        return state.Invalid(false, REJECT_INVALID, "checkpoint mismatch");
    }
    if (prev->nStatus & BLOCK_FAILED_MASK) {
        LogPrintError("%s: prev block invalid", NAME);
        state.SetHeightDependent();
        return state.DoS(100, false, REJECT_INVALID, "bad-prevblk");
    }
    if (fCheckpointsEnabled && !CheckIndexAgainstCheckpoint(prev, state, params)) {
        return LogPrintError("%s: CheckIndexAgainstCheckpoint(): %s", NAME,
                             state.GetRejectReason());
    }
    const int height = prev->nHeight + 1;
    if (height > g_nStartJPOSHeight && !KeepsDistance(header, state, prev)) return false;
    if (!IsNearTip(height, state)) return false;
    return ContextualCheckBlockHeader(header, state, prev);
}

// Whether a sound header may have an entry. With the block given that is looked at first.
bool TakeHeaderPlace(const CBlockHeader& header, CValidationState& state, const CBlock* block)
{
    const int height = LookupBlockIndex(header.hashPrevBlock)->nHeight + 1;
    if (height < g_nStartJPOSHeight) return true;
    // The header of a block that its producer did not sign would stand in the way of the right one.
    if (block && !CheckBlock(*block, height, state)) return false;
    if (blockRoom.HasHeaderPlace(height, header.nTime)) {
        blockRoom.TakeHeaderPlace(height);
        return true;
    }
    return block ||
           state.Invalid(false, REJECT_INTERNAL_NEEDS_BLOCK, "too many headers at one height");
}

bool AcceptHeader(const CBlockHeader& header, CValidationState& state, const CChainParams& params,
                  CBlockIndex** result, const CBlock* block)
{
    const uint256 hash = header.GetHash();
    const bool genesis = hash == params.GetConsensus().hashGenesisBlock;
    if (CBlockIndex* known = genesis ? nullptr : LookupBlockIndex(hash)) {
        if (result) *result = known;
        if (!(known->nStatus & BLOCK_FAILED_MASK)) return true;
        LogPrintError("%s: block is marked invalid", "AcceptBlockHeader");
        return state.Invalid(false, 0, "duplicate");
    }
    if (!genesis &&
        (!CheckNewHeader(header, state, params) || !TakeHeaderPlace(header, state, block))) {
        return false;
    }
    CBlockIndex* index = AddToBlockIndex(header, hash);
    blockRoom.NoteHeader(*index);
    if (result) *result = index;
    CheckBlockIndex(params.GetConsensus());
    GetMainSignals().AcceptedBlockHeader(index);
    return true;
}

// Writes the block unless it is already stored at the given place.
bool StoreBlock(const CBlock& block, CValidationState& state, const CChainParams& params,
                CBlockIndex* index, const CDiskBlockPos* known)
{
    // A new block would take the place of stored ones that are not read yet.
    if (fReindex && !known) return state.Error("the block files are being read again");
    const size_t size = GetSerializeSize(block, SER_DISK, CLIENT_VERSION);
    CDiskBlockPos pos = known ? *known : CDiskBlockPos();
    if (!FindBlockPos(state, pos, RECORD_FRAME_BYTES + size, index->nHeight, block.nTime,
                      known != nullptr)) {
        return LogPrintError("AcceptBlock(): FindBlockPos failed");
    }
    if (!known && !WriteBlockToDisk(block, pos, params.MessageStart(), IsInitialBlockDownload())) {
        return AbortWithFatalError(state, "Failed to write block");
    }
    return ReceivedBlockTransactions(block, state, index, pos);
}

// Whether a block that this node did not ask for is worth storing.
bool IsWanted(const CBlockIndex* index)
{
    // Its data was here before and has been pruned.
    if (index->nTx != 0) return false;
    const CBlockIndex* tip = chainActive.Tip();
    return (!tip || HasMoreChain(index, tip)) &&
           index->nHeight <= chainActive.Height() + PRUNE_KEEP_BLOCKS;
}

// If valid, such a block becomes the tip, so there is one for each tip at most.
bool BecomesTip(const CBlock& block, const CChainParams& params)
{
    CBlockIndex* tip = chainActive.Tip();
    CValidationState state;
    return block.hashPrevBlock == tip->GetBlockHash() && block.nNonce > 0 &&
           TestBlockValidity(state, params, block, tip);
}

// The RPC client that submitted the block wants to know why it did not become the tip.
void TellOfObjection(const CBlockHeader& header)
{
    LOCK(cs_main);
    const CBlockIndex* index = LookupBlockIndex(header.GetHash());
    const std::string reason = index ? GetObjection(*index) : "";
    if (reason.empty()) return;
    LogPrintMessage("JPOS_Warning:this node holds block %d back (%s): %s\n", index->nHeight, reason,
                    index->GetBlockHash().ToString());
    CValidationState state;
    state.Object(reason);
    GetMainSignals().BlockChecked(CBlock(header), state);
}

bool Refuse(const CBlock& block, const CValidationState& state)
{
    GetMainSignals().BlockChecked(block, state);
    return LogPrintError("%s: AcceptBlock FAILED", "ProcessNewBlock");
}

// Once a block was accepted. Only one that was checked and stored just now need not be read back.
bool FollowBestChain(const CChainParams& params, const CBlockHeader& header, const CBlock* stored)
{
    NotifyHeaderTip();
    CValidationState state;
    if (!ActivateBestChain(state, params, stored)) {
        return LogPrintError("%s: ActivateBestChain failed", "ProcessNewBlock");
    }
    TellOfObjection(header);
    LogPrintMessage("%s : ACCEPTED\n", "ProcessNewBlock");
    return true;
}
}  // namespace

std::optional<int> GetOverfullHeight(const CBlockHeader& header)
{
    const CBlockIndex* prev = LookupBlockIndex(header.hashPrevBlock);
    if (!prev || prev->nHeight + 1 < g_nStartJPOSHeight || LookupBlockIndex(header.GetHash()) ||
        blockRoom.HasHeaderPlace(prev->nHeight + 1, header.nTime)) {
        return std::nullopt;
    }
    return prev->nHeight + 1;
}

bool AcceptBlockHeader(const CBlockHeader& header, CValidationState& state,
                       const CChainParams& params, CBlockIndex** index)
{
    const bool known = LookupBlockIndex(header.GetHash()) != nullptr;
    return (known || CheckHeaderTime(header, state)) &&
           AcceptHeader(header, state, params, index, nullptr);
}

bool AcceptBlock(const CBlock& block, CValidationState& state, const CChainParams& params,
                 CBlockIndex** result, bool requested, const CDiskBlockPos* pos, bool* newBlock)
{
    if (newBlock) *newBlock = false;
    if (result) *result = nullptr;
    if (!requested && GetOverfullHeight(block) && !BecomesTip(block, params)) return true;
    CBlockIndex* index = nullptr;
    const bool accepted = AcceptHeader(block, state, params, &index, &block);
    if (result) *result = index;
    if (!accepted) return false;

    if (index->nStatus & BLOCK_HAVE_DATA) return true;
    if (!requested && !IsWanted(index)) return true;
    if (newBlock) *newBlock = true;

    if (!CheckBlock(block, index->nHeight, state) ||
        !ContextualCheckBlock(block, state, index->pprev)) {
        if (state.ProvesInvalid()) {
            index->nStatus |= BLOCK_FAILED_SELF;
            setChangedBlockIndex.insert(index);
        }
        return false;
    }
    // An import reads all blocks before it connects the first.
    const bool bounded = !fImporting && !fReindex;
    if (bounded && !blockRoom.HasPlace(block, *index)) {
        if (newBlock) *newBlock = false;
        return true;
    }
    try {
        if (!StoreBlock(block, state, params, index, pos)) return false;
        NoteStoredBlock(block, *index);
        if (bounded) blockRoom.Add(block, *index);
    } catch (const std::runtime_error& e) {
        return AbortWithFatalError(state, std::string("System error: ") + e.what());
    }
    if (fPruneCheckDue || IsReleaseDue()) FlushStateToDisk(state, FLUSH_MODE_NONE);
    return true;
}

bool ReceivedBlockTransactions(const CBlock& block, CValidationState& state, CBlockIndex* index,
                               const CDiskBlockPos& pos)
{
    index->nTx = block.vtx.size();
    index->nChainTx = 0;
    index->nFile = pos.nFile;
    index->nBlockFilePos = pos.nPos;
    index->nStatus |= BLOCK_HAVE_DATA;
    // At hand here, so that the next write of the index need not look for it.
    pblocktree->KeepHeader(*index, block);
    index->RaiseValidityLevel(BLOCK_VALID_TRANSACTIONS);
    setChangedBlockIndex.insert(index);

    if (index->pprev && index->pprev->nChainTx == 0) {
        if (index->pprev->IsValid(BLOCK_VALID_TREE)) mapBlocksUnlinked.emplace(index->pprev, index);
        return true;
    }
    // The blocks that waited for this one have all their ancestors now.
    std::deque<CBlockIndex*> complete{index};
    while (!complete.empty()) {
        CBlockIndex* next = complete.front();
        complete.pop_front();
        next->nChainTx = (next->pprev ? next->pprev->nChainTx : 0) + next->nTx;
        next->nSequenceId = nNextSequenceId++;
        if (MayBecomeTip(*next)) setBlockIndexCandidates.insert(next);
        const auto [first, last] = mapBlocksUnlinked.equal_range(next);
        for (auto it = first; it != last; ++it) complete.push_back(it->second);
        mapBlocksUnlinked.erase(first, last);
    }
    return true;
}

bool ProcessNewBlockHeaders(const std::vector<CBlockHeader>& headers, CValidationState& state,
                            const CChainParams& params, CBlockIndex** last)
{
    {
        LOCK(cs_main);
        for (const CBlockHeader& header : headers) {
            if (!AcceptBlockHeader(header, state, params, last)) return false;
        }
        // Nothing is read back before the blocks come, so the entries need not wait for them.
        if (!FlushStateToDisk(state, FLUSH_MODE_IF_NEEDED)) return false;
    }
    NotifyHeaderTip();
    return true;
}

bool ProcessNewBlock(const CChainParams& params, const CBlock& block, bool forceProcessing,
                     const CDiskBlockPos* pos, bool* newBlock)
{
    bool stored = false;
    {
        LOCK(cs_main);
        CValidationState state;
        const bool accepted =
            CheckBlockTime(block, state) &&
            AcceptBlock(block, state, params, nullptr, forceProcessing, pos, &stored);
        if (newBlock) *newBlock = stored;
        CheckBlockIndex(params.GetConsensus());
        if (!accepted) return Refuse(block, state);
    }
    return FollowBestChain(params, block, stored ? &block : nullptr);
}

bool NeedsTransactions(const CBlockHeader& header, CValidationState& state,
                       const CChainParams& params, bool requested)
{
    if (!CheckBlockTime(header, state)) return false;
    if (const CBlockIndex* known = LookupBlockIndex(header.GetHash())) {
        if (known->nStatus & BLOCK_FAILED_MASK) return state.Invalid(false, 0, "duplicate");
        return !(known->nStatus & BLOCK_HAVE_DATA) && (requested || IsWanted(known));
    }
    return CheckNewHeader(header, state, params) &&
           (requested || !GetOverfullHeight(header) ||
            header.hashPrevBlock == chainActive.Tip()->GetBlockHash());
}

bool ProcessUnreadBlock(const CChainParams& params, const CBlockHeader& header,
                        const CValidationState& state)
{
    if (state.IsValid()) return FollowBestChain(params, header, nullptr);
    LOCK(cs_main);
    return Refuse(CBlock(header), state);
}

bool TestBlockValidity(CValidationState& state, const CChainParams& params, const CBlock& block,
                       CBlockIndex* prev, bool checkPOW, bool checkMerkleRoot)
{
    if (prev != chainActive.Tip()) {
        LogPrintMessage("JPOS_Error:pindexPrev != chainActive.Tip(),%s\n", prev->ToString());
        return false;
    }
    if (fCheckpointsEnabled && !CheckIndexAgainstCheckpoint(prev, state, params)) {
        return LogPrintError("%s: CheckIndexAgainstCheckpoint(): %s", "TestBlockValidity",
                             state.GetRejectReason());
    }
    CCoinsViewCache view(pcoinsTip.get());
    const uint256 hash = block.GetHash();
    CBlockIndex index(block, hash);
    index.pprev = prev;
    index.nHeight = prev->nHeight + 1;
    return CheckBlockTime(block, state) && ContextualCheckBlockHeader(block, state, prev) &&
           CheckBlock(block, index.nHeight, state, checkPOW, checkMerkleRoot) &&
           ContextualCheckBlock(block, state, prev) && CheckTurn(block, state, *prev) &&
           ConnectBlock(block, state, &index, view, true);
}

void NotifyHeaderTip()
{
    static uint256 announced;  // guarded by cs_main
    {
        LOCK(cs_main);
        const CBlockIndex* best = pindexBestHeader;
        if (!best || best->GetBlockHash() == announced) return;
        announced = best->GetBlockHash();
        AddNews([best, initialDownload = IsInitialBlockDownload()] {
            uiInterface.NotifyHeaderTip(initialDownload, best);
            GetMainSignals().NotifyHeaderTip(best, initialDownload);
        });
    }
    TellNews();
}
