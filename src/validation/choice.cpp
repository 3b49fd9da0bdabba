#include "validation/choice.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "util/time.h"
#include "validation/branches.h"
#include "validation/disk/blockfiles.h"
#include "validation/globals.h"
#include "validation/loophooks.h"
#include "validation/objections.h"
#include "validation/reach.h"
#include "validation/signers.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <tuple>
#include <utility>

namespace
{
// From this age of a side's first block on all that stands on it votes, whosever turn it was. Lists
// may have differed while it grew, and soon nobody can tell the turns any more.
constexpr int64_t SIDE_SECONDS = TURN_DEPTH * 30;
// A branch may replace less than so many blocks for each that it has. Far below the tip nobody can
// have many compared, and yet no invented chain keeps the network's out.
constexpr int REPLACED_BY_ONE = 10;
// So long a lower branch has time to become complete before this node goes there.
constexpr int64_t FETCH_SECONDS = 60;

using Ends = std::vector<CBlockIndex*>;

// Whether a branch that leaves the chain there may be followed.
bool IsInReach(const CBlockIndex& fork, const CBlockIndex& end)
{
    const int replaced = chainActive.Height() - fork.nHeight;
    return fork.nHeight > GetFinalHeight() &&
           end.nHeight - fork.nHeight > replaced / REPLACED_BY_ONE;
}

// Each masternode of the list has one vote. Without the list each of the last 1,000 blocks up to
// the fork is a vote of its signer.
int CountVotes(const CKeyID& signer, const CBlockIndex& fork)
{
    return HasList() ? HasVote(signer, fork) : CountSigned(signer, fork);
}

// What strangers put on top of a branch takes no part, or anybody could have thousands compared. No
// node would enter it.
bool IsByStranger(const CBlockIndex& block, const CBlockIndex& fork)
{
    if (!HasList() || block.nHeight < g_nStartJPOSHeight) return false;
    const CKeyID signer = GetSigner(block);
    return !HasVote(signer, fork) && !HasVote(signer, block) && FindTurnObjection(block);
}

// The height of the last block of a branch up to which masternodes stand behind it: two, where a
// single one could show a node that is cut off any number of confirmations. Further below two parts
// of a network may have one masternode each. Without the list as many blocks as make a key known
// will do too, else a node in lite mode could never follow masternodes that have all changed their
// keys.
int FindWitness(const CBlockIndex& from, const CBlockIndex& end)
{
    const bool isLong = end.nHeight - from.nHeight > g_nKnownSignerBlocks;
    if (!HasList() && (isLong || IsYoung(from))) return end.nHeight;
    const bool isNear = from.nHeight >= chainActive.Height() - TURN_DEPTH;
    const int needed = HasList() && isNear ? 2 : 1;
    std::set<CKeyID> signers;
    const CBlockIndex* index = &end;
    for (int votes = 0; index != &from; index = index->pprev) {
        const CKeyID signer = GetSigner(*index);
        if (signers.insert(signer).second) votes += CountVotes(signer, from);
        if (votes >= needed) break;
    }
    return index->nHeight;
}

// Goes up from one block of a branch towards another one. Gives the last one that this node may
// stand on now, and what is held against the next.
CBlockIndex* Climb(CBlockIndex* from, CBlockIndex* to, const CBlockIndex& end,
                   const char*& objection)
{
    std::vector<CBlockIndex*> blocks;
    for (CBlockIndex* index = to; index != from; index = index->pprev) blocks.push_back(index);
    std::optional<int> witness;
    for (CBlockIndex* last = from; !blocks.empty(); blocks.pop_back()) {
        CBlockIndex* block = blocks.back();
        if (!WasConnected(*block) && block->nHeight >= g_nStartJPOSHeight) {
            const bool isDecided = IsDecided(*block);
            if (isDecided && !witness) witness = FindWitness(*from, end);
            objection =
                isDecided && block->nHeight <= *witness ? nullptr : FindTurnObjection(*block);
            if (objection) return last;
        }
        last = block;
    }
    return to;
}

// The branch on which most masternodes have built last since a fork. Those that this node may not
// enter yet take no part, unless that holds for all.
CBlockIndex* FindBest(CBlockIndex& fork, Ends rivals)
{
    const auto isOpen = [&](CBlockIndex* end) {
        const char* objection = nullptr;
        return Climb(&fork, end->GetAncestor(fork.nHeight + 1), *end, objection) != &fork;
    };
    // Each is asked once: the clock and the list of masternodes may move meanwhile.
    Ends open;
    std::ranges::copy_if(rivals, std::back_inserter(open), isOpen);
    if (!open.empty()) rivals = std::move(open);
    if (rivals.size() == 1) return rivals[0];

    struct Signer {
        int votes = 0;
        int height = 0;                     // of his highest block
        std::set<const CBlockIndex*> ends;  // several, if he signed at the same height
    };
    std::map<CKeyID, Signer> signers;
    std::map<const CBlockIndex*, int> votes, blocks;
    // The present branch comes last. Mostly its last two or three blocks tell that more have signed
    // on it alone than beside it.
    CBlockIndex* const present = rivals[0];
    int alone = 0, beside = 0;
    for (const CBlockIndex* end : std::views::reverse(rivals)) {
        const int64_t start = end->GetAncestor(fork.nHeight + 1)->GetBlockTime();
        const bool isNew = HasList() && GetTime() - start < SIDE_SECONDS;
        // This node's own branch may be early, once its clock was set right.
        const CBlockIndex* block = end;
        while (block != &fork && IsEarly(*block)) block = block->pprev;
        // Only the last 1,000: two branches may have millions.
        const int below =
            std::max({fork.nHeight, g_nStartJPOSHeight - 1, end->nHeight - MAX_BRANCH_DEPTH});
        for (; block->nHeight > below; block = block->pprev) {
            if (isNew && FindTurnObjection(*block)) continue;
            const CKeyID key = GetSigner(*block);
            const auto [known, isFirst] = signers.try_emplace(key);
            Signer& signer = known->second;
            if (isFirst) {
                signer.votes = CountVotes(key, fork);
                (end == present ? alone : beside) += signer.votes;
                if (alone > beside) return present;
            }
            // Else a side would look longer to those who have followed it than to others.
            if (signer.votes == 0 && HasList()) continue;
            ++blocks[end];
            if (block->nHeight > signer.height) {
                signer.height = block->nHeight;
                signer.ends.clear();
            }
            if (block->nHeight == signer.height) signer.ends.insert(end);
        }
    }
    for (const auto& [key, signer] : signers) {
        for (const CBlockIndex* end : signer.ends) votes[end] += signer.votes;
    }
    return *std::ranges::max_element(rivals, {}, [&](const CBlockIndex* end) {
        const CBlockIndex* first = end->GetAncestor(fork.nHeight + 1);
        return std::tuple(votes[end], end->GetMinedWork(), blocks[end], chainActive.Contains(first),
                          -int64_t{first->nSequenceId});
    });
}

// The branch that wins among these. Of all that stands on a side of a fork only the winner goes on
// to it: nodes tell each other of no other, so what else votes there could differ for ever.
CBlockIndex* FindWinner(CBlockIndex* trunk, const Ends& others)
{
    std::map<int, Ends, std::greater<>> forks;  // what leaves the trunk, from the top down
    for (CBlockIndex* end : others) {
        const int height = FindCommonBlock(trunk, end)->nHeight;
        if (height < end->nHeight) forks[height].push_back(end);
    }
    CBlockIndex* winner = trunk;
    for (const auto& [height, ends] : forks) {
        CBlockIndex* const fork = trunk->GetAncestor(height);
        std::map<const CBlockIndex*, Ends> sides;
        for (CBlockIndex* end : ends) sides[end->GetAncestor(height + 1)].push_back(end);
        Ends rivals;
        if (winner != fork) rivals.push_back(winner);
        for (const auto& [first, side] : sides) {
            rivals.push_back(FindWinner(side[0], side));
        }
        winner = rivals.size() == 1 ? rivals[0] : FindBest(*fork, rivals);
    }
    return winner;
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
        since = GetSteadyTime();
    }
    return GetSteadyTime() - since < FETCH_SECONDS &&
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
    LookForList();
    Ends rivals;
    std::set<const CBlockIndex*> seen;  // thousands may stand on the same block
    for (CBlockIndex* end : ends) {
        CutBack(end);
        const CBlockIndex& fork = *chainActive.FindFork(end);
        if (!HasWayBackTo(fork)) continue;
        while (end != &fork && seen.insert(end).second) {
            if (!IsByStranger(*end, fork)) {
                if (IsInReach(fork, *end)) rivals.push_back(end);
                break;
            }
            end = end->pprev;
        }
    }
    CBlockIndex* const winner = FindWinner(tip, rivals);
    CBlockIndex* const from = chainActive[chainActive.FindFork(winner)->nHeight];
    const char* objection = nullptr;
    CBlockIndex* const target = Climb(from, winner, *winner, objection);
    // The clock may have moved since the branch was open.
    if (target == from) return tip;
    if (from == tip || !HasMoreChain(tip, target) || !IsBeingFetched(*target)) return target;
    HoldBack();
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
    const CBlockIndex* fork = chainActive.FindFork(&branchTip);
    return !fork || (fork != &branchTip && HasWayBackTo(*fork) && MayBecomeTip(branchTip));
}

bool MayBecomeTip(const CBlockIndex& index)
{
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip || &index == tip) return true;
    if (chainActive.Contains(&index)) return false;
    const bool isMined = index.nHeight < g_nStartJPOSHeight;
    if (isMined && index.GetMinedWork() != tip->GetMinedWork()) return HasMoreChain(&index, tip);
    return IsInReach(*chainActive.FindFork(&index), index);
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
        Climb(from, end, *end, lower);
        if (lower) objection = lower;
    }
    return objection ? objection : "";
}
