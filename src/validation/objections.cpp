#include "validation/objections.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/heights.h"
#include "consensus/sporkhooks.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/misc_warning.h"
#include "util/time.h"
#include "util/tinyformat.h"
#include "util/translation.h"
#include "validation/globals.h"
#include "validation/lockhooks.h"
#include "validation/loophooks.h"
#include "validation/payeehooks.h"
#include "validation/signers.h"
#include "validation/turn.h"
#include "validation/warnings.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <map>
#include <set>
#include <unordered_set>
#include <vector>

namespace
{
// The ages at which the network has decided about a block.
constexpr int64_t TURN_SECONDS = 300;
constexpr int64_t MONEY_SECONDS = 900;

// Two loops: no produced branch that leaves the chain further below the tip is taken.
constexpr int MAX_DEPTH = 18;
// Until the chain was compared with that of the peers, a start may go back further.
constexpr int MAX_DEPTH_AFTER_START = 100;

// So long after a node has first reached the best header, its peers have shown it their chains.
constexpr int64_t COMPARING_SECONDS = 300;
constexpr const char* TOO_DEEP = "too-deep";

// So many blocks of a branch show who stands behind it, one known signer for every four blocks.
constexpr int WITNESS_BLOCKS = 18;
constexpr size_t BLOCKS_PER_SIGNER = 4;
// Without a masternode list: blocks by known keys that a block by an unknown one needs above it.
constexpr int KNOWN_BLOCKS_ABOVE = 3;
// Nobody makes blocks any more on a chain whose tip is older, so any higher one will do.
constexpr int64_t DEAD_SECONDS = 3600;

// Blocks whose turn was right when their loop was at hand, and that were not connected yet.
std::set<const CBlockIndex*> inTurn;

// What was found against a block while it was connected. To ask again takes neither its coins nor
// its scripts.
struct Finding {
    int64_t since;
    std::function<const char*()> ask;  // the reason, or null when the ground is gone
};
std::map<const CBlockIndex*, Finding> findings;

// Blocks that came before this one in the order of their data are not objected to.
uint32_t firstJudgedBlock = 0;
// Since when the chain is compared with that of the peers, and whether that is over. For good: what
// resets the synchronisation later must not lift the limit.
int64_t comparingSince = 0;
bool compared = false;
bool leftBehind = false;
std::atomic<bool> holdsBack{false};
std::atomic<bool> reviewDue{false};

bool IsProduced(const CBlockIndex& index)
{
    return index.nHeight >= g_nStartJPOSHeight;
}

bool MayObject(const CBlockIndex& index)
{
    const bool waived = (index.nStatus & BLOCK_HAVE_DATA) && index.nSequenceId < firstJudgedBlock;
    return IsFullySynced() && !WasConnected(index) && !waived;
}

// A miner may date his block back, so its age counts from when it was first objected to.
int64_t GetAge(const CBlockIndex& index)
{
    const int64_t now = GetTime();
    if (IsProduced(index)) return now - index.GetBlockTime();
    const auto finding = findings.find(&index);
    return finding == findings.end() ? 0 : now - finding->second.since;
}

// Asks about the money of a block that is being connected, and remembers what speaks against it.
bool AskMoney(CValidationState& state, const CBlockIndex& index, std::function<const char*()> ask)
{
    const char* reason = ask();
    if (!reason) return true;
    const bool tested = index.nStatus == 0;
    if (!tested) {
        findings.try_emplace(&index, Finding{GetTime(), nullptr}).first->second.ask =
            std::move(ask);
    }
    return state.Object(reason);
}

bool IsTakenByLock(const COutPoint& outpoint, const uint256& spender)
{
    uint256 owner;
    return GetLockedOutPointTxHash(outpoint, owner) && owner != spender;
}

void FollowComparison()
{
    if (compared || !IsBlockchainSynced()) return;
    if (comparingSince == 0) comparingSince = GetTime();
    compared = GetTime() - comparingSince >= COMPARING_SECONDS;
}

bool IsTooDeep(const CBlockIndex& fork)
{
    FollowComparison();
    const CBlockIndex* tip = chainActive.Tip();
    return IsProduced(*tip) &&
           tip->nHeight - fork.nHeight > (compared ? MAX_DEPTH : MAX_DEPTH_AFTER_START);
}

// The blocks between the active chain and a candidate.
class Branch
{
public:
    Branch(const CBlockIndex& fork, const CBlockIndex* last) : fork(fork)
    {
        for (; last != &fork; last = last->pprev) blocks.push_back(last);
        std::ranges::reverse(blocks);
    }

    // Moves `last` up to the last block that can be followed now, and says what holds the next one
    // back; null when nothing does.
    const char* Follow(const CBlockIndex*& last);
    // Whether masternodes that the chain knows stand behind it.
    bool HasEnoughSigners();

private:
    bool IsKnown(const CBlockIndex& block);
    bool HasKnownBlocksAbove(size_t place);
    const char* FindObjection(const CBlockIndex& block);
    bool ExtendsTip() const { return &fork == chainActive.Tip(); }
    bool LeavesLivingChain() const;

    const CBlockIndex& fork;
    std::vector<const CBlockIndex*> blocks;
    std::map<CKeyID, bool> known;
};

bool Branch::IsKnown(const CBlockIndex& block)
{
    const CKeyID signer = GetSigner(block);
    const auto [entry, isNew] = known.try_emplace(signer, false);
    if (isNew) entry->second = IsKnownSigner(signer, fork);
    return entry->second;
}

bool Branch::HasEnoughSigners()
{
    std::set<CKeyID> signers, own;
    const size_t counted = std::min<size_t>(blocks.size(), WITNESS_BLOCKS);
    for (size_t i = 0; i < counted; ++i) {
        if (IsKnown(*blocks[i])) signers.insert(GetSigner(*blocks[i]));
    }
    if (signers.size() * BLOCKS_PER_SIGNER >= counted) return true;
    for (const CBlockIndex* index = chainActive.Tip(); index != &fork; index = index->pprev) {
        if (IsKnown(*index)) own.insert(GetSigner(*index));
        if (own.size() > signers.size()) return false;  // the fork may be far
    }
    return !signers.empty();
}

// As many blocks as make a key known will do too: else nobody new could follow a network whose
// masternodes have all changed their keys.
bool Branch::HasKnownBlocksAbove(size_t place)
{
    if (blocks.size() - place > size_t(g_nKnownSignerBlocks)) return true;
    int found = 0;
    for (size_t i = place + 1; i < blocks.size() && found < KNOWN_BLOCKS_ABOVE; ++i) {
        if (IsKnown(*blocks[i])) ++found;
    }
    return found == KNOWN_BLOCKS_ABOVE;
}

// Unless the branch was the chain before.
bool Branch::LeavesLivingChain() const
{
    return !ExtendsTip() && IsProduced(*blocks.front()) && !WasConnected(*blocks.back()) &&
           GetTime() - chainActive.Tip()->GetBlockTime() < DEAD_SECONDS;
}

const char* FindTurnObjection(const CBlockIndex& block)
{
    if (!IsProduced(block) || inTurn.contains(&block)) return nullptr;
    // The block that ends a standstill may be quicker than the reselection thread.
    ReselectIfDue();
    const char* fault = FindTurnFault(GetSigner(block), pblocktree->ReadHeader(block),
                                      block.nHeight, GetLoopForHeight(block.nHeight));
    if (!fault) inTurn.insert(&block);
    return fault;
}

const char* Branch::FindObjection(const CBlockIndex& block)
{
    if (!MayObject(block)) return nullptr;
    if (const auto finding = findings.find(&block);
        finding != findings.end() && GetAge(block) < MONEY_SECONDS) {
        if (const char* reason = finding->second.ask()) return reason;
    }
    const bool decided = GetAge(block) >= TURN_SECONDS && HasEnoughSigners();
    return decided ? nullptr : FindTurnObjection(block);
}

const char* Branch::Follow(const CBlockIndex*& last)
{
    const bool judges = IsFullySynced();
    // A masternode that takes every slot of a chain of its own is faster than the network.
    const bool seesTurns = judges && !GetCurrentLoop().producers.empty();
    if (!seesTurns && LeavesLivingChain() && !HasEnoughSigners()) return "few-signers";
    for (size_t i = 0; i < blocks.size(); ++i) {
        const CBlockIndex& block = *blocks[i];
        if (!WasConnected(block)) {
            // The loop that judges it comes with the block before.
            if (i > 0 && judges && ExtendsTip()) break;
            if (const char* reason = judges ? FindObjection(block) : nullptr) return reason;
            // In this order, since the signers of what an import has read are on the disk.
            if (!judges && IsProduced(block) && !HasKnownBlocksAbove(i) && !IsKnown(block)) {
                return "unknown-signer";
            }
        }
        last = blocks[i];
    }
    return nullptr;
}

// The same for a branch that need not be in reach.
const char* Follow(const CBlockIndex& branchTip, const CBlockIndex*& last)
{
    const CBlockIndex* fork = chainActive.FindFork(&branchTip);
    return IsTooDeep(*fork) ? TOO_DEEP : Branch(*fork, &branchTip).Follow(last);
}

// The ends of the branches that are better than the chain, the best one first.
std::vector<const CBlockIndex*> FindBetterBranches()
{
    std::vector<const CBlockIndex*> ends;
    std::unordered_set<const CBlockIndex*> inner;
    for (const CBlockIndex* candidate : setBlockIndexCandidates) {
        if (!HasMoreChain(candidate, chainActive.Tip())) continue;
        ends.push_back(candidate);
        inner.insert(candidate->pprev);
    }
    std::erase_if(ends, [&inner](const CBlockIndex* index) { return inner.contains(index); });
    std::sort(ends.rbegin(), ends.rend(), CBlockIndexCandidateComparator());
    return ends;
}

// The way back to the network, when that has left this node's chain.
std::string DescribeWayBack(const CBlockIndex& fork)
{
    if (chainActive.Height() - fork.nHeight <= MAX_DEPTH_AFTER_START) {
        return tinyformat::format(_("Warning: The network may have left this node's chain after "
                                    "block %d. Restart the program to follow the higher chain.")
                                      .c_str(),
                                  fork.nHeight);
    }
    return tinyformat::format(_("Warning: The network may have left this node's chain after block "
                                "%d. To follow the higher chain, enter in the console: "
                                "invalidateblock %s")
                                  .c_str(),
                              fork.nHeight, chainActive.Next(&fork)->GetBlockHash().ToString());
}
}  // namespace

CBlockIndex* FindFollowable(CBlockIndex* candidate)
{
    if (!chainActive.Tip()) return candidate;
    const CBlockIndex* last = nullptr;
    if (Follow(*candidate, last)) holdsBack = true;
    return last ? candidate->GetAncestor(last->nHeight) : nullptr;
}

bool CheckTurn(const CBlock& block, CValidationState& state, const CBlockIndex& prev)
{
    const int height = prev.nHeight + 1;
    if (height < g_nStartJPOSHeight || !IsFullySynced()) return true;
    ReselectIfDue();
    const char* fault = FindTurnFault(GetSigner(block), block, height, GetLoopForHeight(height));
    return !fault || state.Object(fault);
}

bool CheckLocks(const CBlock& block, CValidationState& state, const CBlockIndex& index)
{
    if (!MayObject(index) || GetAge(index) >= MONEY_SECONDS ||
        !IsSporkActive(SPORK_3_QUICKLOCK_BLOCK_FILTERING)) {
        return true;
    }
    for (const CTransaction& tx : block.vtx) {
        for (const CTxIn& in : tx.vin) {
            if (!IsTakenByLock(in.prevout, tx.GetHash())) continue;
            return AskMoney(state, index, [outpoint = in.prevout, spender = tx.GetHash()] {
                return IsSporkActive(SPORK_3_QUICKLOCK_BLOCK_FILTERING) &&
                               IsTakenByLock(outpoint, spender)
                           ? "conflict-tx-lock"
                           : nullptr;
            });
        }
    }
    return true;
}

bool CheckPayments(const CBlock& block, CValidationState& state, const CBlockIndex& index,
                   CAmount reward)
{
    if (!MayObject(index) || GetAge(index) >= MONEY_SECONDS) return true;
    return AskMoney(state, index, [coinbase = block.vtx[0], height = index.nHeight, reward] {
        if (!IsBlockValueExpected(coinbase, height, reward)) return "bad-cb-amount";
        return IsBlockPayeeValid(coinbase, height, reward) ? nullptr : "bad-cb-payee";
    });
}

void NoteStoredBlock(const CBlock& block, const CBlockIndex& index)
{
    NoteSigner(block, index);
    FollowComparison();
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip) return;
    const bool aheadOfTip = index.pprev != tip && index.GetAncestor(tip->nHeight) == tip;
    if (!aheadOfTip && MayObject(index) && GetAge(index) < TURN_SECONDS) FindTurnObjection(index);
    // What was connected since, or never will be.
    const auto isOver = [tip](const CBlockIndex* noted) {
        return WasConnected(*noted) || noted->nHeight < tip->nHeight - MAX_DEPTH_AFTER_START;
    };
    std::erase_if(inTurn, isOver);
    std::erase_if(findings, [&](const auto& finding) { return isOver(finding.first); });
}

void ReviewObjections()
{
    // Whether a block is held back may be decided at this very moment.
    reviewDue = true;
}

bool TakeReview()
{
    if (!holdsBack || !reviewDue) return false;
    // What still stands is found again.
    reviewDue = holdsBack = false;
    return true;
}

void WaiveObjections()
{
    firstJudgedBlock = nNextSequenceId;
}

std::string GetObjection(const CBlockIndex& branchTip)
{
    if (branchTip.nChainTx == 0 || !HasMoreChain(&branchTip, chainActive.Tip())) return "";
    const CBlockIndex* last = nullptr;
    const char* reason = Follow(branchTip, last);
    return reason ? reason : "";
}

bool IsLeftBehind()
{
    return leftBehind;
}

void TellOwner()
{
    std::string warning;
    leftBehind = false;
    // Anybody can make any number of higher branches with keys that the chain does not know. They
    // hide no other one, and those that part late are judged once.
    std::set<const CBlockIndex*> judged;
    for (const CBlockIndex* branchTip : FindBetterBranches()) {
        const std::string reason = GetObjection(*branchTip);
        if (reason == TOO_DEEP) {
            const CBlockIndex* fork = chainActive.FindFork(branchTip);
            const CBlockIndex* witness = branchTip->GetAncestor(
                std::min(branchTip->nHeight, fork->nHeight + WITNESS_BLOCKS));
            if (!judged.insert(witness).second) continue;
            leftBehind = Branch(*fork, witness).HasEnoughSigners();
            if (!leftBehind) continue;
            warning = DescribeWayBack(*fork);
            break;
        }
        if (reason.empty() || !warning.empty()) continue;
        warning = tinyformat::format(
            _("This node holds a higher chain back for a while (%s)").c_str(), reason);
    }
    if (SetChainWarning(warning) && leftBehind) AlertNotify(warning);
}

void ForgetObjections()
{
    inTurn.clear();
    findings.clear();
    firstJudgedBlock = 0;
    comparingSince = 0;
    compared = leftBehind = holdsBack = reviewDue = false;
    SetChainWarning("");
    ForgetSigners();
}
