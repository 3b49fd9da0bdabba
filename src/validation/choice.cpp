#include "validation/choice.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "validation/globals.h"
#include "validation/objections.h"
#include "validation/signers.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>
#include <unordered_set>

namespace
{
constexpr int CANDIDATE_DEPTH = 1000;

// Counts the masternodes that signed blocks above a fork.
class SignerCount
{
public:
    explicit SignerCount(const CBlockIndex& fork) : fork(fork) {}
    void Add(const CBlockIndex& block)
    {
        const CKeyID signer = GetSigner(block);
        if (seen.insert(signer).second && IsKnownSigner(signer, fork)) ++count;
    }
    size_t Get() const { return count; }

private:
    const CBlockIndex& fork;
    std::set<CKeyID> seen;
    size_t count = 0;
};

const CBlockIndex* FindFork(const CBlockIndex* a, const CBlockIndex* b)
{
    const int height = std::min(a->nHeight, b->nHeight);
    a = a->GetAncestor(height);
    b = b->GetAncestor(height);
    for (; a != b; a = a->pprev, b = b->pprev) {
        if (a->pskip != b->pskip) a = a->pskip, b = b->pskip;
    }
    return a;
}

// Whether so many masternodes signed the active chain's own blocks above the fork.
bool HasSigners(const CBlockIndex& fork, size_t count)
{
    SignerCount signers(fork);
    for (int height = fork.nHeight + 1; signers.Get() < count; ++height) {
        if (height > chainActive.Height()) return false;
        signers.Add(*chainActive[height]);
    }
    return true;
}

using Ends = std::vector<CBlockIndex*>;
// By their first blocks.
using Camps = std::map<const CBlockIndex*, Ends>;

// Visits each block above the fork that votes, once.
template <typename Visit>
void ForEachBlock(const Camps::value_type& camp, Visit visit)
{
    std::unordered_set<const CBlockIndex*> seen;
    for (const CBlockIndex* end : camp.second) {
        for (; end != camp.first->pprev && seen.insert(end).second; end = end->pprev) {
            if (HasVote(*end)) visit(*end);
        }
    }
}

// The side on which most masternodes have built last.
const CBlockIndex* FindBest(const CBlockIndex& fork, const Camps& camps)
{
    struct Vote {
        uint32_t time = 0;
        std::set<const CBlockIndex*> sides;  // several, if he signed at the same second
    };
    std::map<CKeyID, Vote> votes;
    std::map<const CBlockIndex*, int> heights;
    for (const auto& camp : camps) {
        ForEachBlock(camp, [&](const CBlockIndex& block) {
            Vote& vote = votes[GetSigner(block)];
            if (block.nTime > vote.time) vote = {block.nTime, {}};
            if (block.nTime == vote.time) vote.sides.insert(camp.first);
            heights[camp.first] = std::max(heights[camp.first], block.nHeight);
        });
    }
    std::map<const CBlockIndex*, size_t> counts;
    for (const auto& [key, vote] : votes) {
        if (!IsKnownSigner(key, fork)) continue;
        for (const CBlockIndex* side : vote.sides) ++counts[side];
    }
    return std::ranges::max_element(camps, {}, [&](const Camps::value_type& camp) {
               const CBlockIndex* first = camp.first;
               // Of mined blocks the work has decided.
               const int height = std::max(heights[first], g_nStartJPOSHeight - 1);
               return std::tuple(counts[first], height, chainActive.Contains(first),
                                 WasConnected(*first), -int64_t{first->nSequenceId});
           })->first;
}

// Whether more masternodes have built last on the chain's own blocks than there are in the camp.
bool IsOutvoted(const Camps::value_type& camp)
{
    const CBlockIndex& fork = *camp.first->pprev;
    std::map<CKeyID, uint32_t> theirs;
    ForEachBlock(camp, [&](const CBlockIndex& block) {
        const CKeyID signer = GetSigner(block);
        if (!IsKnownSigner(signer, fork)) return;
        uint32_t& time = theirs[signer];
        time = std::max(time, block.nTime);
    });
    std::set<CKeyID> seen;
    size_t own = 0;
    for (const CBlockIndex* index = chainActive.Tip(); index != &fork && own <= theirs.size();
         index = index->pprev) {
        const CKeyID signer = GetSigner(*index);
        if (!seen.insert(signer).second || !IsKnownSigner(signer, fork)) continue;
        const auto found = theirs.find(signer);
        if (found == theirs.end() || found->second < index->nTime) ++own;
    }
    return own > theirs.size();
}

// The tip, and the ends of branches that the chain's own blocks do not outvote. There are few, while
// anybody can make thousands of others.
Ends FindRivals(const Ends& ends)
{
    Ends rivals;
    Camps camps;
    for (CBlockIndex* end : ends) {
        const CBlockIndex* fork = chainActive.FindFork(end);
        if (!fork || fork == end) {
            rivals.push_back(end);
        } else {
            camps[end->GetAncestor(fork->nHeight + 1)].push_back(end);
        }
    }
    for (const auto& camp : camps) {
        if (IsOutvoted(camp)) continue;
        rivals.insert(rivals.end(), camp.second.begin(), camp.second.end());
    }
    return rivals;
}
}  // namespace

CBlockIndex* ChooseBranch(Ends ends)
{
    const auto byWork = [](const CBlockIndex* a, const CBlockIndex* b) {
        return a->GetMinedWork() < b->GetMinedWork();
    };
    const CBlockIndex* most = *std::ranges::max_element(ends, byWork);
    std::erase_if(ends, [&](const CBlockIndex* end) { return byWork(end, most); });
    // Branches may be held back from the same block on.
    std::ranges::sort(ends);
    ends.erase(std::unique(ends.begin(), ends.end()), ends.end());

    Ends rivals = FindRivals(ends);
    while (rivals.size() > 1) {
        const CBlockIndex* fork = rivals.front();
        for (const CBlockIndex* end : rivals) fork = FindFork(fork, end);
        Camps camps;
        for (CBlockIndex* end : ends) {
            if (end == fork || end->GetAncestor(fork->nHeight) != fork) continue;
            camps[end->GetAncestor(fork->nHeight + 1)].push_back(end);
        }
        const CBlockIndex* best = FindBest(*fork, camps);
        std::erase_if(rivals, [best](const CBlockIndex* end) {
            return end->GetAncestor(best->nHeight) != best;
        });
    }
    return rivals.front();
}

bool MayWin(const CBlockIndex& branchTip)
{
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip || HasMoreChain(&branchTip, tip)) return true;
    const CBlockIndex* fork = chainActive.FindFork(&branchTip);
    // Below that the chain knows nobody.
    if (fork->nHeight < g_nStartJPOSHeight || fork == &branchTip) return false;
    SignerCount signers(*fork);
    size_t missing = 0;
    for (const CBlockIndex* index = &branchTip; index != fork; index = index->pprev) {
        if (index->nStatus & BLOCK_HAVE_DATA) {
            signers.Add(*index);
        } else {
            ++missing;
        }
    }
    return !HasSigners(*fork, signers.Get() + missing);
}

bool MayBecomeTip(const CBlockIndex& index)
{
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip || &index == tip) return true;
    if (chainActive.Contains(&index)) return false;
    if (index.GetMinedWork() != tip->GetMinedWork()) return HasMoreChain(&index, tip);
    return index.nHeight > tip->nHeight - CANDIDATE_DEPTH;
}
