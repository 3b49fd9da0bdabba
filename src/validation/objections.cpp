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
#include "validation/choice.h"
#include "validation/globals.h"
#include "validation/lockhooks.h"
#include "validation/loophooks.h"
#include "validation/payeehooks.h"
#include "validation/signers.h"
#include "validation/turn.h"
#include "validation/warnings.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <map>
#include <set>
#include <vector>

namespace
{
// The ages at which the network has decided about a block.
constexpr int64_t TURN_SECONDS = 300;
constexpr int64_t MONEY_SECONDS = 900;
// The age of a branch's first block from which on all blocks vote, whosever turn it was. Block by
// block two halves of a network would each see the other one some minutes behind, and stay apart.
constexpr int64_t BRANCH_SECONDS = 1800;

// A produced block is followed half a slot before its time. By a fast clock its producer would take
// the slot before its own.
constexpr int64_t EARLY_SECONDS = 15;

// Objections end by the clock, so what is held back is asked again so often.
constexpr int64_t REVIEW_SECONDS = 5;

// Findings about blocks so far below the tip are forgotten.
constexpr int KEPT_DEPTH = 100;

// Blocks that were not connected yet, and that came in turn or were let pass. For good: else a
// branch might lose its blocks as soon as the node goes there, and the node would go to and fro.
std::set<const CBlockIndex*> inTurn;
// Those that have voted, for the same reason.
std::set<const CBlockIndex*> voters;

// What was found against a block while it was connected. To ask again takes neither its coins nor
// its scripts.
struct Finding {
    int64_t since;
    std::function<const char*()> ask;  // the reason, or null when the ground is gone
};
std::map<const CBlockIndex*, Finding> findings;

// Blocks that came before this one in the order of their data count as old.
uint32_t firstJudgedBlock = 0;
std::atomic<bool> holdsBack{false};
std::atomic<bool> reviewDue{false};
std::atomic<int64_t> lastReview{0};

bool IsProduced(const CBlockIndex& index)
{
    return index.nHeight >= g_nStartJPOSHeight;
}

bool MayObject(const CBlockIndex& index)
{
    return IsFullySynced() && !WasConnected(index);
}

bool IsWaived(const CBlockIndex& index)
{
    return (index.nStatus & BLOCK_HAVE_DATA) && index.nSequenceId < firstJudgedBlock;
}

// A miner may date his block back, so its age counts from when it was first objected to.
int64_t GetAge(const CBlockIndex& index)
{
    if (IsWaived(index)) return INT64_MAX;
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

// Whether the chain up to there is too short to tell its masternodes from strangers.
bool IsYoung(const CBlockIndex& last)
{
    return last.nHeight - g_nStartJPOSHeight + 1 < g_nKnownSignerBlocks;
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
    // The same for how far it takes part in the choice; notes which blocks vote.
    const char* Vote(const CBlockIndex*& last);

private:
    size_t CountWitnessed() const;
    size_t CountVouched(size_t witnessed) const;

    const CBlockIndex& fork;
    std::vector<const CBlockIndex*> blocks;
    const bool judges = IsFullySynced();
    const bool onTip = &fork == chainActive.Tip();
};

// How many blocks there are up to the last one by a masternode that the chain knows: anybody can
// add others. As many blocks as make a key known will do too, else nobody new could follow a
// network whose masternodes have all changed their keys.
size_t Branch::CountWitnessed() const
{
    size_t count = blocks.size();
    if (IsYoung(fork) || count > size_t(g_nKnownSignerBlocks)) return count;
    while (count > 0 && !IsKnownSigner(GetSigner(*blocks[count - 1]), fork)) --count;
    return count;
}

// How many of them another masternode than their own has built on. Nobody vouches for himself.
size_t Branch::CountVouched(size_t witnessed) const
{
    if (witnessed == 0) return 0;
    const CKeyID last = GetSigner(*blocks[witnessed - 1]);
    const auto isOther = [&](const CBlockIndex& block) {
        const CKeyID signer = GetSigner(block);
        return signer != last && IsKnownSigner(signer, fork);
    };
    while (witnessed > 0 && !isOther(*blocks[witnessed - 1])) --witnessed;
    return witnessed;
}

// Beside the tip strangers have no turn: else they could have any number of loops selected.
const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header, const CBlockIndex& prev)
{
    if (&prev != chainActive.Tip() && !IsYoung(prev) && !IsKnownSigner(signer, prev)) {
        return "unknown-signer";
    }
    return FindTurnFault(signer, header, prev.nHeight + 1, GetLoop(prev, header.nTime));
}

const char* FindTurnObjection(const CBlockIndex& block)
{
    if (!IsProduced(block)) return nullptr;
    if (GetAge(block) < -EARLY_SECONDS) return "time-too-new";
    return FindTurnFault(GetSigner(block), pblocktree->ReadHeader(block), *block.pprev);
}

const char* FindMoneyObjection(const CBlockIndex& block)
{
    const auto finding = findings.find(&block);
    const bool asked = finding != findings.end() && MayObject(block) && GetAge(block) < MONEY_SECONDS;
    return asked ? finding->second.ask() : nullptr;
}

const char* Branch::Follow(const CBlockIndex*& last)
{
    const size_t witnessed = CountWitnessed();
    const size_t vouched = judges && onTip ? CountVouched(witnessed) : witnessed;
    for (size_t i = 0; i < blocks.size(); ++i) {
        const CBlockIndex& block = *blocks[i];
        if (!WasConnected(block)) {
            const bool old = !judges || GetAge(block) >= TURN_SECONDS;
            const bool decided =
                inTurn.contains(&block) || (old && i < (IsWaived(block) ? witnessed : vouched));
            if (!judges && !decided) return "unknown-signer";
            if (const char* reason = FindMoneyObjection(block)) return reason;
            const char* reason = decided || !MayObject(block) ? nullptr : FindTurnObjection(block);
            if (reason) return reason;
            // Not in a first download, which never goes to and fro.
            if (judges || !onTip) inTurn.insert(&block);
        }
        last = blocks[i];
    }
    return nullptr;
}

const char* Branch::Vote(const CBlockIndex*& last)
{
    const CBlockIndex* step = nullptr;
    if (const char* reason = Follow(step); !step) return reason;
    const bool all = GetAge(*blocks.front()) >= BRANCH_SECONDS;
    for (size_t i = 0; i < blocks.size(); ++i) {
        const CBlockIndex& block = *blocks[i];
        if (judges && !WasConnected(block)) {
            if (const char* reason = FindMoneyObjection(block)) return reason;
            const bool passes = all || !MayObject(block) || inTurn.contains(&block);
            if (passes || !FindTurnObjection(block)) voters.insert(&block);
        }
        last = blocks[i];
    }
    return nullptr;
}

// The same for a branch that need not be in reach.
const char* Follow(const CBlockIndex& branchTip, const CBlockIndex*& last, bool votes = false)
{
    const CBlockIndex* fork = chainActive.FindFork(&branchTip);
    // Else the node would fail on the way back.
    const CBlockIndex* next = chainActive.Next(fork);
    if (next && !(next->nStatus & BLOCK_HAVE_DATA)) return "pruned";
    Branch branch(*fork, &branchTip);
    return votes ? branch.Vote(last) : branch.Follow(last);
}
}  // namespace

bool HasVote(const CBlockIndex& block)
{
    return WasConnected(block) || !IsFullySynced() || voters.contains(&block);
}

CBlockIndex* FindFollowable(CBlockIndex* candidate, bool votes)
{
    if (!chainActive.Tip()) return candidate;
    const CBlockIndex* last = nullptr;
    if (Follow(*candidate, last, votes)) holdsBack = true;
    return last ? candidate->GetAncestor(last->nHeight) : nullptr;
}

bool CheckTurn(const CBlock& block, CValidationState& state, const CBlockIndex& prev)
{
    if (prev.nHeight + 1 < g_nStartJPOSHeight || !IsFullySynced()) return true;
    const char* fault = FindTurnFault(GetSigner(block), block, prev);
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
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip) return;
    // What was connected since, or never will be.
    const auto isOver = [tip](const CBlockIndex* noted) {
        return WasConnected(*noted) || noted->nHeight < tip->nHeight - KEPT_DEPTH;
    };
    std::erase_if(inTurn, isOver);
    std::erase_if(voters, isOver);
    std::erase_if(findings, [&](const auto& finding) { return isOver(finding.first); });
}

void ReviewObjections()
{
    // Whether a block is held back may be decided at this very moment.
    reviewDue = true;
}

bool TakeReview()
{
    const int64_t now = GetTime();
    const bool due = reviewDue || std::abs(now - lastReview) >= REVIEW_SECONDS;
    if (!holdsBack || !due) return false;
    // What still stands is found again.
    reviewDue = holdsBack = false;
    lastReview = now;
    return true;
}

void WaiveObjections()
{
    firstJudgedBlock = nNextSequenceId;
}

std::string GetObjection(const CBlockIndex& branchTip)
{
    if (branchTip.nChainTx == 0 || !MayWin(branchTip)) return "";
    const CBlockIndex* last = nullptr;
    const char* reason = Follow(branchTip, last);
    return reason ? reason : "";
}

void TellOwner()
{
    // The one that this node would follow if it objected to nothing.
    std::vector<CBlockIndex*> all(setBlockIndexCandidates.begin(), setBlockIndexCandidates.end());
    const std::string reason = holdsBack ? GetObjection(*ChooseBranch(std::move(all))) : "";
    SetChainWarning(reason.empty() ? ""
                                   : tinyformat::format(_("This node holds a higher chain back for "
                                                          "a while (%s)")
                                                            .c_str(),
                                                        reason));
}

void ForgetObjections()
{
    inTurn.clear();
    voters.clear();
    findings.clear();
    firstJudgedBlock = 0;
    holdsBack = reviewDue = false;
    SetChainWarning("");
    ForgetSigners();
}
