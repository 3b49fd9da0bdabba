#include "validation/choice.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/checkpoints.h"
#include "consensus/heights.h"
#include "util/time.h"
#include "validation/branches.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"
#include "validation/loophooks.h"
#include "validation/objections.h"
#include "validation/signers.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <unordered_set>

namespace
{
// The age of a side's first block from which on all its blocks vote, whosever turn it was. Were it
// asked block by block, two halves of a network would each see the other one some minutes behind,
// and stay apart.
constexpr int64_t SIDE_SECONDS = 1800;
// On the last blocks, or beside them, a single masternode could show a node that is cut off any
// number of confirmations. Further below two parts of a network may have one masternode each.
constexpr int LONE_BLOCKS = 20;
// So long a lower branch has time to become complete before this node goes there.
constexpr int64_t FETCH_SECONDS = 60;

using Ends = std::vector<CBlockIndex*>;

// What stands on a fork: the first block, and the ends of all branches on it.
struct Side {
    CBlockIndex* first;
    Ends ends;
};
using Sides = std::vector<Side>;

Sides Split(const CBlockIndex& fork, const Ends& ends)
{
    Sides sides;
    for (CBlockIndex* end : ends) {
        CBlockIndex* first = end->GetAncestor(fork.nHeight + 1);
        const auto side = std::ranges::find(sides, first, &Side::first);
        if (side == sides.end()) {
            sides.push_back({first, {end}});
        } else {
            side->ends.push_back(end);
        }
    }
    return sides;
}

// No node goes back further on a produced chain.
bool IsInReach(const CBlockIndex& fork)
{
    const bool isNear = fork.nHeight > chainActive.Height() - MAX_BRANCH_DEPTH;
    return (isNear || fork.nHeight < g_nStartJPOSHeight) && HasWayBackTo(fork);
}

template <typename Visit>
void ForEachBlock(const Side& side, Visit visit)
{
    std::unordered_set<const CBlockIndex*> seen{side.first->pprev};
    for (const CBlockIndex* index : side.ends) {
        for (; seen.insert(index).second; index = index->pprev) visit(*index);
    }
}

// While the node can say whose turn it was, on all sides of a fork.
bool IsYoung(const Side& side)
{
    return IsFullySynced() && GetTime() - side.first->GetBlockTime() < SIDE_SECONDS;
}

// Whether this node can tell masternodes from strangers at a fork. On a young chain only the list
// knows them. And on the last mined block a branch may have millions of blocks.
bool HasVoters(const CBlockIndex& fork)
{
    const bool isYoung = fork.nHeight < g_nStartJPOSHeight + g_nKnownSignerBlocks - 1;
    return fork.nHeight > chainActive.Height() - MAX_BRANCH_DEPTH &&
           fork.nHeight >= g_nStartJPOSHeight - 1 && (!isYoung || IsFullySynced());
}

// A masternode may have signed none of the last blocks. Where there are thousands most have not, and
// one that has could replace all their blocks in its turn.
int Weigh(const CKeyID& signer, const Electorate& voters)
{
    return std::max(voters.GetWeight(signer), IsFullySynced() && IsListed(signer) ? 1 : 0);
}

// Whether the active chain wins at a fork whatever the blocks beside it are worth: more masternodes
// have built on it alone than beside it. Mostly its last two or three blocks tell.
bool IsBeyondReach(const Sides& sides, const CBlockIndex& fork, const Electorate& voters)
{
    if (!HasVoters(fork)) return false;
    std::set<CKeyID> signers;
    const auto weighNew = [&](const CBlockIndex& block) {
        const CKeyID signer = GetSigner(block);
        return signers.insert(signer).second ? Weigh(signer, voters) : 0;
    };
    int theirs = 0;
    for (const Side& side : sides) {
        if (chainActive.Contains(side.first)) continue;
        ForEachBlock(side, [&](const CBlockIndex& block) { theirs += weighNew(block); });
    }
    int ours = 0;
    for (const CBlockIndex* index = chainActive.Tip(); index != &fork; index = index->pprev) {
        ours += weighNew(*index);
        if (voters.CountVotes(ours) > voters.CountVotes(theirs)) return true;
    }
    return false;
}

// The height of the last block up to which masternodes stand behind some branches that pass a
// block: anybody can add branches. As many blocks as make a key known will do too, else nobody new
// could follow a network whose masternodes have all changed their keys.
int FindWitness(const CBlockIndex& from, const Ends& ends)
{
    int needed = 0;
    std::optional<Electorate> voters;
    if (IsFullySynced()) {
        voters.emplace(from);
        const bool isNear = from.nHeight > chainActive.Height() - LONE_BLOCKS;
        if (isNear) needed = voters->GetGreatestWeight();
    }
    int highest = from.nHeight;
    for (const CBlockIndex* end : ends) {
        const bool isLong = end->nHeight - from.nHeight > g_nKnownSignerBlocks;
        if (isLong || !HasVoters(from)) return end->nHeight;
        std::set<CKeyID> signers;
        int weight = 0;
        for (; end->nHeight > highest; end = end->pprev) {
            const CKeyID signer = GetSigner(*end);
            if (signers.insert(signer).second) {
                weight += voters ? Weigh(signer, *voters) : IsKnownSigner(signer, from);
            }
            if (weight > needed) highest = end->nHeight;
        }
    }
    return highest;
}

// Goes up from one block towards another one through which all these branches pass. Gives the last
// one that this node may stand on now, and what is held against the next.
CBlockIndex* Climb(CBlockIndex* from, CBlockIndex* to, const Ends& ends, const char*& objection)
{
    std::vector<CBlockIndex*> blocks;
    for (CBlockIndex* index = to; index != from; index = index->pprev) blocks.push_back(index);
    std::optional<int> witness;
    for (CBlockIndex* last = from; !blocks.empty(); blocks.pop_back()) {
        CBlockIndex* block = blocks.back();
        if (!WasConnected(*block) && block->nHeight >= g_nStartJPOSHeight) {
            const bool isDecided = IsDecided(*block);
            if (isDecided && !witness) witness = FindWitness(*from, ends);
            objection =
                isDecided && block->nHeight <= *witness ? nullptr : FindTurnObjection(*block);
            if (objection) return last;
        }
        last = block;
    }
    return to;
}

bool MayEnter(const Side& side)
{
    const char* objection = nullptr;
    return Climb(side.first->pprev, side.first, side.ends, objection) == side.first;
}

// The side on which most masternodes have built last; null when this node may enter none.
const Side* FindBest(const Sides& sides, const Electorate& voters)
{
    struct Vote {
        uint32_t time = 0;
        std::set<const Side*> sides;  // several, if he signed at the same second
    };
    struct Result {
        const Side* side;
        int weight = 0;
        int height = g_nStartJPOSHeight - 1;  // of mined blocks the work decides
    };
    const bool hasVoters = HasVoters(*sides[0].first->pprev);
    std::map<CKeyID, Vote> votes;
    std::vector<Result> results;
    for (const Side& side : sides) {
        if (!MayEnter(side)) continue;
        Result& result = results.emplace_back(Result{&side});
        const bool isYoung = IsYoung(side);
        for (const CBlockIndex* end : side.ends) {
            if (!hasVoters) result.height = std::max(result.height, end->nHeight);
        }
        if (!hasVoters) continue;
        ForEachBlock(side, [&](const CBlockIndex& block) {
            if (isYoung && FindTurnObjection(block)) return;
            result.height = std::max(result.height, block.nHeight);
            Vote& vote = votes[GetSigner(block)];
            if (block.nTime > vote.time) vote = {block.nTime, {}};
            if (block.nTime == vote.time) vote.sides.insert(&side);
        });
    }
    if (results.empty()) return nullptr;
    for (Result& result : results) {
        for (const auto& [signer, vote] : votes) {
            if (!vote.sides.contains(result.side)) continue;
            result.weight += Weigh(signer, voters);
        }
    }
    const auto rank = [&](const Result& result) {
        const CBlockIndex* first = result.side->first;
        const auto work = [](const CBlockIndex* end) { return end->GetMinedWork(); };
        const CBlockIndex* hardest = *std::ranges::max_element(result.side->ends, {}, work);
        return std::tuple(hardest->GetMinedWork(), voters.CountVotes(result.weight), result.height,
                          chainActive.Contains(first), WasConnected(*first),
                          -int64_t{first->nSequenceId});
    };
    return std::ranges::max_element(results, {}, rank)->side;
}

// The way up from a block beside or on top of the active chain.
CBlockIndex* Ascend(CBlockIndex* from, Ends ends)
{
    for (;;) {
        std::erase(ends, from);
        if (ends.empty()) return from;
        const Sides sides = Split(*from, ends);
        const Side* best = sides.size() == 1 ? &sides[0] : FindBest(sides, Electorate(*from));
        if (!best) return from;
        ends = best->ends;
        const CBlockIndex* fork = ends[0];
        for (const CBlockIndex* end : ends) fork = FindCommonBlock(fork, end);
        CBlockIndex* const next = ends[0]->GetAncestor(fork->nHeight);
        const char* objection = nullptr;
        from = Climb(from, next, ends, objection);
        if (from != next) return from;
    }
}

// Whether more blocks of a branch are known than are here. Meanwhile the tip need not fall and rise
// again, but a peer that withholds them must not hold up this node.
bool IsBeingFetched(const CBlockIndex& target)
{
    static uint256 awaited;  // the first block of the branch, and since when
    static int64_t since = 0;
    const CBlockIndex& first = *target.GetAncestor(chainActive.FindFork(&target)->nHeight + 1);
    if (awaited != first.GetBlockHash()) {
        awaited = first.GetBlockHash();
        since = GetTime();
    }
    return GetTime() - since < FETCH_SECONDS &&
           std::ranges::any_of(GetBranchEnds(), [&](const CBlockIndex* end) {
               return end->nChainTx == 0 && end->IsValid(BLOCK_VALID_TREE) &&
                      end->GetAncestor(target.nHeight) == &target;
           });
}
}  // namespace

CBlockIndex* ChooseTip(const Ends& ends)
{
    CBlockIndex* const tip = chainActive.Tip();
    if (!tip) {
        const auto isWorse = [](const CBlockIndex* a, const CBlockIndex* b) {
            return HasMoreChain(b, a);
        };
        return ends.empty() ? nullptr : *std::ranges::max_element(ends, isWorse);
    }
    std::map<int, Ends> forks;
    for (CBlockIndex* end : ends) {
        CutBack(end);
        if (!chainActive.Contains(end)) forks[chainActive.FindFork(end)->nHeight].push_back(end);
    }
    std::optional<Electorate> voters;
    for (auto fork = forks.begin(); fork != forks.end(); ++fork) {
        CBlockIndex* const from = chainActive[fork->first];
        if (from == tip) return Ascend(tip, fork->second);
        if (!IsInReach(*from)) continue;
        if (!voters) voters.emplace(*from);
        voters->MoveUp(*from);
        Sides sides = Split(*from, fork->second);
        Side& ours = sides.emplace_back(Side{chainActive.Next(from), {tip}});
        if (IsBeyondReach(sides, *from, *voters)) continue;
        for (auto above = std::next(fork); above != forks.end(); ++above) {
            ours.ends.insert(ours.ends.end(), above->second.begin(), above->second.end());
        }
        const Side* best = FindBest(sides, *voters);
        if (best == &ours) continue;
        CBlockIndex* const target = Ascend(from, best->ends);
        if (!HasMoreChain(tip, target) || !IsBeingFetched(*target)) return target;
        HoldBack();
        return tip;
    }
    return tip;
}

bool HasWayBackTo(const CBlockIndex& fork)
{
    const CBlockIndex* index = fHavePruned ? chainActive.Tip() : &fork;
    while (index != &fork && (index->nStatus & BLOCK_HAVE_DATA)) index = index->pprev;
    return index == &fork;
}

bool MayWin(const CBlockIndex& branchTip)
{
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip) return true;
    const CBlockIndex* fork = chainActive.FindFork(&branchTip);
    if (!IsInReach(*fork)) return false;
    if (HasMoreChain(&branchTip, tip)) return true;
    const int blocks = branchTip.nHeight - fork->nHeight;
    return blocks > 0 && HasVoters(*fork) && blocks >= CountBlocksToWin(*fork);
}

bool MayBecomeTip(const CBlockIndex& index)
{
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip || &index == tip) return true;
    if (chainActive.Contains(&index)) return false;
    if (index.GetMinedWork() != tip->GetMinedWork()) return HasMoreChain(&index, tip);
    return index.nHeight > tip->nHeight - MAX_BRANCH_DEPTH;
}

std::string GetObjection(const CBlockIndex& branchTip)
{
    const bool isRival = branchTip.nChainTx != 0 && !chainActive.Contains(&branchTip);
    if (!isRival || !MayWin(branchTip)) return "";
    CBlockIndex* const from = chainActive[chainActive.FindFork(&branchTip)->nHeight];
    CBlockIndex* end = LookupBlockIndex(branchTip.GetBlockHash());
    const char* objection = CutBack(end);
    if (end->nHeight > from->nHeight) {
        const char* lower = nullptr;
        Climb(from, end, {end}, lower);
        if (lower) objection = lower;
    }
    return objection ? objection : "";
}
