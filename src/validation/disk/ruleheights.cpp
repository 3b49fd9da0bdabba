#include "validation/disk/ruleheights.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "consensus/heights.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/blockundo.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/jpos_check.h"

#include <algorithm>
#include <limits>

namespace
{
// A week of produced blocks. They are connected again within minutes.
constexpr int MOST_TAKEN_BACK = 20160;
constexpr int32_t NEVER = std::numeric_limits<int32_t>::max();

struct RuleHeights {
    int32_t nSignedFrom = NEVER;
    int32_t nExactFrom = NEVER;
    // 0 stands for older versions, which did not note it: only a later height frees blocks.
    int32_t nOrderedFrom = 0;

    bool operator==(const RuleHeights&) const = default;
    SERIALIZATION_OP
    {
        READ_WRITE(self.nSignedFrom, self.nExactFrom);
        // Older versions end the record here.
        if constexpr (action.ForRead()) {
            if (s.size() == 0) return;
        }
        READ_WRITE(self.nOrderedFrom);
    }
};

RuleHeights HeightsOfThisProgram()
{
    const Consensus::Params& params = Params().GetConsensus();
    return {std::max(params.nSignedBlocksHeight, g_nStartJPOSHeight), params.nExactRulesHeight,
            params.nOrderedTimesHeight};
}

// The first height at which this program connects blocks in another way than the last one did.
// Nothing speaks against a signature where none is needed.
int FirstDifference(const RuleHeights& then, const RuleHeights& now)
{
    int first = NEVER;
    if (now.nSignedFrom < then.nSignedFrom) first = now.nSignedFrom;
    if (now.nExactFrom != then.nExactFrom) {
        first = std::min({first, now.nExactFrom, then.nExactFrom});
    }
    return first;
}

// The last block that was connected by a program which knew of such heights.
struct LastBlock {
    uint256 hash;
    RuleHeights heights;

    SERIALIZATION_OP { READ_WRITE(self.hash, self.heights); }
};

const std::string& RecordKey()
{
    static const std::string key = "ruleheights";
    return key;
}

// The first mined block that is older than its parent against the rule. The times themselves tell,
// so that no record has to.
int FindDisorder()
{
    const int nFrom = std::max(Params().GetConsensus().nOrderedTimesHeight, 1);
    const int nMined = std::min(chainActive.Height(), g_nStartJPOSHeight - 1);
    for (int height = nFrom; height <= nMined; ++height) {
        if (chainActive[height]->GetBlockTime() < chainActive[height - 1]->GetBlockTime())
            return height;
    }
    return NEVER;
}

std::optional<int> FindOutdatedBlock(const RuleHeights& now)
{
    int first;
    if (LastBlock last; pblocktree->Read(RecordKey(), last)) {
        const CBlockIndex* const index = LookupBlockIndex(last.hash);
        const int nKnown = index ? chainActive.FindFork(index)->nHeight : 0;
        first = FirstDifference(last.heights, now);
        if (first > nKnown) first = std::max(nKnown + 1, FirstDifference({}, now));
    } else {
        // A rule that holds from the beginning is as old as the chain.
        const bool fAlwaysSigned = now.nSignedFrom == g_nStartJPOSHeight;
        first = FirstDifference(
            {fAlwaysSigned ? now.nSignedFrom : NEVER, now.nExactFrom == 0 ? now.nExactFrom : NEVER},
            now);
    }
    first = std::min(first, FindDisorder());
    return first <= chainActive.Height() ? std::optional(first) : std::nullopt;
}

bool TakeBackFrom(int height)
{
    if (chainActive.Height() - height >= MOST_TAKEN_BACK) return false;
    LogPrintMessage("Connecting the blocks from %d on anew: newer rules hold there\n", height);
    CBlockIndex* const first = chainActive[height];
    CValidationState state;
    // The check of the coins reads them from the disk.
    return InvalidateBlock(state, Params().GetConsensus(), first) &&
           ReconsiderBlock(state, first) && FlushStateToDisk(state, FLUSH_MODE_ALWAYS);
}

bool BeganWithoutSignatures()
{
    if (HeightsOfThisProgram().nSignedFrom > g_nStartJPOSHeight) return false;
    const CBlockIndex* first = chainActive[g_nStartJPOSHeight];
    while (first && !(first->nStatus & BLOCK_HAVE_DATA)) first = chainActive.Next(first);
    CBlock block;
    CValidationState state;
    // The check of the database will name what cannot be read.
    return first && ReadBlockFromDisk(block, first, Params().GetConsensus()) &&
           !CheckJPOSBlock(block, state, first->nHeight);
}
}  // namespace

void NoteRules(CBlockIndexBatch& batch, const uint256& hashBlock)
{
    batch.Write(RecordKey(), LastBlock{hashBlock, HeightsOfThisProgram()});
}

bool IsStateOfThisProgram()
{
    LastBlock last;
    if (!pblocktree->Read(RecordKey(), last) || last.heights != HeightsOfThisProgram())
        return false;
    uint256 hashStored;
    int nHeight;
    if (!pblocktree->ReadLastIndexedBlock(hashStored, nHeight)) return true;
    // Some blocks may have been taken back since.
    const CBlockIndex* index = LookupBlockIndex(last.hash);
    if (index && index->nHeight > nHeight) index = index->GetAncestor(nHeight);
    return index && index->GetBlockHash() == hashStored;
}

std::string FindWrongHeight()
{
    LOCK(cs_main);
    const std::string network =
        Params().NetworkName() == CBaseChainParams::MAIN ? "MAIN_" : "TEST_";
    if (BeganWithoutSignatures()) return network + "SIGNED_BLOCKS_HEIGHT";
    if (Params().GetConsensus().nOrderedTimesHeight == 0 && FindDisorder() != NEVER) {
        return network + "ORDERED_TIMES_HEIGHT";
    }
    return "";
}

std::optional<int> AdoptChain()
{
    LOCK(cs_main);
    const RuleHeights now = HeightsOfThisProgram();
    const std::optional<int> first = FindOutdatedBlock(now);
    if (first && !TakeBackFrom(*first)) {
        return ShutdownRequested() ? std::nullopt : first;  // the next start goes on
    }
    LastBlock last{{}, now};
    int nHeight;
    pblocktree->ReadLastIndexedBlock(last.hash, nHeight);
    CDBBatch batch(pblocktree->GetObfuscateKey());
    batch.Write(RecordKey(), last);
    pblocktree->WriteBatch(batch);
    return std::nullopt;
}
