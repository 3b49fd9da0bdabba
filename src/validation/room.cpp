#include "validation/room.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "net/timedata.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "storage/diskblockindex.h"
#include "util/log.h"
#include "util/time.h"
#include "util/version.h"
#include "validation/branches.h"
#include "validation/choice.h"
#include "validation/disk/freeplaces.h"
#include "validation/globals.h"
#include "validation/objections.h"
#include "validation/reach.h"
#include "validation/signers.h"
#include "validation/tip.h"

#include <algorithm>
#include <iterator>
#include <map>

BlockRoom blockRoom;

namespace
{
// Forks of honest producers need two or three.
constexpr int HEADER_PLACES = 16;
// Forks are new. What is older than a day comes as one chain, so that the first download holds at
// most one invented chain beside it.
constexpr int OLD_HEADER_PLACES = 2;
constexpr int64_t NEW_SECONDS = 86400;
constexpr int SHARE = 48;

constexpr int BLOCK_PLACES = 2;
// With what waits to be freed, and what the files reserve, less than 200 MB.
constexpr uint64_t MAX_BYTES = 128'000'000;
// Counted for each block beside its size, which bounds their number too.
constexpr uint64_t ENTRY_BYTES = 4096;
// After that the node lacks more than a few blocks, and takes them as they come.
constexpr int64_t SECONDS_BEHIND = 1800;
// Else a branch that does not fit would be fetched again and again.
constexpr int64_t SECONDS_WITHOUT = 300;

// There may be millions, and the node may have ended because the memory was full of them.
constexpr size_t ERASED_AT_ONCE = 10'000;

CKeyID GetKnownProducer(const CKeyID& signer, const CBlockIndex& index)
{
    const CBlockIndex* fork = chainActive.FindFork(&index);
    return fork && CountSigned(signer, *fork) > 0 ? signer : CKeyID();
}

// The first block is part of the chain without ever having been connected.
bool WasNeverConnected(const CBlockIndex& index)
{
    return !WasConnected(index) && !chainActive.Contains(&index);
}

// What a download fetches before the blocks that it stands on.
bool IsAwaited(const CBlockIndex& index)
{
    const CBlockIndex* tip = chainActive.Tip();
    return !(index.nStatus & BLOCK_FAILED_MASK) && (!tip || index.GetAncestor(tip->nHeight) == tip);
}
}  // namespace

bool BlockRoom::HasHeaderPlace(int height, int64_t time) const
{
    const size_t place = height - g_nStartJPOSHeight;
    const bool old = time < GetAdjustedTime() - NEW_SECONDS;
    return place >= headers.size() || headers[place] < (old ? OLD_HEADER_PLACES : HEADER_PLACES);
}

void BlockRoom::TakeHeaderPlace(int height)
{
    const size_t place = height - g_nStartJPOSHeight;
    if (place >= headers.size()) headers.resize(place + 1);
    ++headers[place];
}

bool BlockRoom::TakeShare(const CBlock& block, const std::vector<unsigned char>& group)
{
    shares.erase(shares.begin(), shares.lower_bound(GetFinalHeight()));
    const CBlockIndex& prev = *LookupBlockIndex(block.hashPrevBlock);
    int& taken = shares[prev.nHeight + 1][{GetKnownProducer(GetSigner(block), prev), group}];
    if (taken == SHARE) return false;
    ++taken;
    return true;
}

void BlockRoom::NoteHeader(const CBlockIndex& index)
{
    branchTips.erase(index.pprev);
    branchTips.insert(&index);
}

bool BlockRoom::LeadsToBetterChain(const CBlockIndex& index) const
{
    const CBlockIndex* tip = chainActive.Tip();
    return !tip || std::ranges::any_of(branchTips, [&](const CBlockIndex* branchTip) {
        // Beside the tip a single block may win, and any producer can make many. One that wins has
        // others on it soon.
        return branchTip->GetAncestor(index.nHeight) == &index && MayWin(*branchTip) &&
               (branchTip != &index || HasMoreChain(branchTip, tip));
    });
}

bool BlockRoom::HasPlace(const CBlock& block, const CBlockIndex& index)
{
    Update();
    if (index.nHeight < g_nStartJPOSHeight) return true;
    if (LeadsToBetterChain(index)) return awaitedBytes < MAX_BYTES || index.pprev->nChainTx != 0;
    const CKeyID producer = GetKnownProducer(GetSigner(block), index);
    const auto taken = std::ranges::count_if(stored, [&](const StoredBlock& other) {
        return other.producer == producer &&
               (producer.IsNull() ? other.index->nHeight == index.nHeight
                                  : other.index->pprev == index.pprev);
    });
    CValidationState state;
    if (taken < BLOCK_PLACES || (HasList() && CheckTurn(block, state, *index.pprev))) {
        return true;
    }
    placeless.insert(&index);
    return false;
}

void BlockRoom::Add(const CBlock& block, CBlockIndex& index)
{
    Update();
    const uint64_t size = GetSerializeSize(block, SER_DISK, CLIENT_VERSION);
    stored.push_back({&index, GetKnownProducer(GetSigner(block), index), size + ENTRY_BYTES});
    for (auto surplus = FindSurplus(); surplus != stored.end(); surplus = FindSurplus()) {
        GiveUp(*surplus->index);
        stored.erase(surplus);
    }
}

bool BlockRoom::IsFull() const
{
    return awaitedBytes >= MAX_BYTES / 2;
}

bool BlockRoom::IsWorthFetching(const CBlockIndex& index) const
{
    if (placeless.contains(&index) && !LeadsToBetterChain(index)) return false;
    const auto given = givenUp.find(&index);
    return given == givenUp.end() || GetSteadyTime() - given->second >= SECONDS_WITHOUT;
}

void BlockRoom::Update()
{
    const int lowest = GetFinalHeight();
    if (!complete) {
        complete = true;
        for (const CBlockIndex* end : GetBranchEnds()) {
            if (end->nHeight >= lowest) branchTips.insert(end);
        }
        ForEachOffChain([this](CBlockIndex* index) {
            if (!(index->nStatus & BLOCK_HAVE_DATA) || WasConnected(*index)) return;
            const CDiskBlockPos pos(index->nFile, index->nBlockFilePos);
            stored.push_back({index, GetKnownProducer(GetSigner(*index), *index),
                              GetStoredSize(pos) + ENTRY_BYTES});
        });
        std::ranges::sort(stored, {},
                          [](const StoredBlock& block) { return block.index->nHeight; });
    }
    std::erase_if(branchTips,
                  [lowest](const CBlockIndex* index) { return index->nHeight < lowest; });
    std::erase_if(stored, [](const StoredBlock& block) {
        const bool pruned = !(block.index->nStatus & BLOCK_HAVE_DATA);
        return pruned || !WasNeverConnected(*block.index);
    });
    std::erase_if(placeless, [lowest](const CBlockIndex* index) {
        return index->nHeight < lowest || (index->nStatus & BLOCK_HAVE_DATA);
    });
    std::erase_if(givenUp, [this](const auto& entry) { return IsWorthFetching(*entry.first); });
}

std::vector<BlockRoom::StoredBlock>::iterator BlockRoom::FindSurplus()
{
    const CBlockIndex* tip = chainActive.Tip();
    const bool downloading =
        IsInitialBlockDownload() || !tip || tip->GetBlockTime() < GetTime() - SECONDS_BEHIND;
    std::map<CKeyID, uint64_t> parts;
    uint64_t sum = 0;
    awaitedBytes = 0;
    for (const StoredBlock& block : stored) {
        sum += block.bytes;
        if (downloading && IsAwaited(*block.index)) {
            awaitedBytes += block.bytes;
        } else {
            parts[block.producer] += block.bytes;
        }
    }
    if (sum <= MAX_BYTES || parts.empty()) return stored.end();
    const auto most =
        std::ranges::max_element(parts, {}, [](const auto& part) { return part.second; });
    return std::ranges::find_if(stored, [&](const StoredBlock& block) {
        return block.producer == most->first && !(downloading && IsAwaited(*block.index));
    });
}

bool EraseLostBranches()
{
    const int final = GetFinalHeight();
    if (final <= 0) return false;
    std::vector<bool> kept(mapBlockIndex.size());  // branches share blocks
    ForEachOffChain([&](const CBlockIndex* index) {
        const bool isHere = index->nChainTx != 0 && (index->nStatus & BLOCK_HAVE_DATA);
        if (index->nHeight < final && !isHere && !WasConnected(*index)) return;
        for (; !chainActive.Contains(index); index = index->pprev) {
            const size_t place = mapBlockIndex.PlaceOf(*index);
            if (kept[place]) break;
            kept[place] = true;
        }
    });
    std::vector<CBlockIndex*> lost;
    ForEachOffChain([&](CBlockIndex* index) {
        if (!kept[mapBlockIndex.PlaceOf(*index)]) lost.push_back(index);
    });
    if (lost.empty()) return false;
    for (const CBlockIndex* index : lost) {
        if (!(index->nStatus & BLOCK_HAVE_DATA)) continue;
        ReleasePlace(CDiskBlockPos(index->nFile, index->nBlockFilePos));
    }
    LogPrintMessage("Forgetting %u blocks of branches that this node never followed\n",
                    lost.size());
    // From the top down, since an index that lacks a parent does not load.
    std::ranges::sort(lost, {}, &CBlockIndex::nHeight);
    while (!lost.empty()) {
        const auto first = lost.end() - std::min(lost.size(), ERASED_AT_ONCE);
        EraseEntries(*pblocktree, {first, lost.end()});
        lost.erase(first, lost.end());
    }
    FreeReleasedPlaces();
    return true;
}

void BlockRoom::GiveUp(CBlockIndex& index)
{
    LogPrintMessage("Gave up the data of block %s at height %d, which was never connected\n",
                    index.GetBlockHash().ToString(), index.nHeight);
    // What stands on it waits for it again.
    for (const StoredBlock& block : stored) {
        CBlockIndex* above = block.index;
        if (above->nChainTx == 0 || above->GetAncestor(index.nHeight) != &index) continue;
        setBlockIndexCandidates.erase(above);
        above->nChainTx = 0;
        above->nSequenceId = 0;
        if (above != &index) mapBlocksUnlinked.emplace(above->pprev, above);
    }
    const auto [first, last] = mapBlocksUnlinked.equal_range(index.pprev);
    for (auto it = first; it != last;) {
        it = it->second == &index ? mapBlocksUnlinked.erase(it) : std::next(it);
    }
    ReleasePlace(CDiskBlockPos(index.nFile, index.nBlockFilePos));
    index.nStatus = (index.nStatus & BLOCK_FAILED_MASK) | BLOCK_VALID_TREE;
    index.nFile = 0;
    index.nBlockFilePos = 0;
    index.nTx = 0;
    setChangedBlockIndex.insert(&index);
    givenUp[&index] = GetSteadyTime();
}
