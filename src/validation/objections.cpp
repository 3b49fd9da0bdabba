#include "validation/objections.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/heights.h"
#include "consensus/sporkhooks.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/lockhooks.h"
#include "validation/loophooks.h"
#include "validation/payeehooks.h"
#include "validation/signers.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <utility>

namespace
{
// The ages at which the network has decided about a block. Three slots and a half: until then two
// neighbours could put a block of theirs into the slot before their own, and outvote the one there.
constexpr int64_t TURN_SECONDS = 105;
constexpr int64_t MONEY_SECONDS = 900;

// A produced block may come half a slot before its time. By a fast clock a producer would take the
// slot before its own.
constexpr int64_t EARLY_SECONDS = 15;

// Produced blocks that came in turn and were not connected yet. By a later list their slots may be
// those of others.
std::set<const CBlockIndex*> inTurn;

// What was found against a block while it was connected. To ask again takes neither its coins nor
// its scripts.
struct Finding {
    int64_t since;
    std::function<const char*()> ask;  // the reason, or null when the ground is gone
    bool isOverruled = false;
};
std::map<const CBlockIndex*, Finding> findings;

bool hasList = false;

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
    const auto finding = findings.find(&index);
    const bool isOverruled = finding != findings.end() && finding->second.isOverruled;
    return HasList() && !WasConnected(index) && !isOverruled;
}

// A miner may date his block back, so its age counts from when it was first objected to.
int64_t GetAge(const CBlockIndex& index)
{
    if ((index.nStatus & BLOCK_HAVE_DATA) && index.nSequenceId < firstJudgedBlock) return INT64_MAX;
    if (IsProduced(index)) return GetTime() - index.GetBlockTime();
    const auto finding = findings.find(&index);
    return finding == findings.end() ? 0 : GetSteadyTime() - finding->second.since;
}

// Asks about the money of a block that is being connected, and remembers what speaks against it.
bool AskMoney(CValidationState& state, const CBlockIndex& index, std::function<const char*()> ask)
{
    const char* reason = ask();
    if (!reason) return true;
    const bool tested = index.nStatus == 0;
    if (!tested) {
        findings.try_emplace(&index, Finding{GetSteadyTime(), nullptr}).first->second.ask =
            std::move(ask);
    }
    return state.Object(reason);
}

// The transaction that has locked what another one spends; null when there is none.
uint256 FindLockedRival(const COutPoint& outpoint, const uint256& spender)
{
    uint256 owner;
    return GetLockedOutPointTxHash(outpoint, owner) && owner != spender ? owner : uint256();
}
}  // namespace

bool HasList()
{
    return hasList;
}

void LookForList()
{
    hasList = IsFullySynced() && HasMasternodes();
}

bool IsEarly(const CBlockIndex& block)
{
    return IsProduced(block) && GetAge(block) < -EARLY_SECONDS;
}

bool IsDecided(const CBlockIndex& block)
{
    return !HasList() || GetAge(block) >= TURN_SECONDS;
}

const char* FindTurnObjection(const CBlockIndex& block)
{
    if (!HasList()) {
        HoldBack();
        return "unknown-signer";
    }
    if (!MayObject(block) || inTurn.contains(&block)) return nullptr;
    const char* fault =
        FindTurnFault(GetSigner(block), pblocktree->ReadHeader(block), *block.pprev);
    if (fault) {
        HoldBack();
    } else {
        inTurn.insert(&block);
    }
    return fault;
}

const char* CutBack(CBlockIndex*& end)
{
    const char* objection = nullptr;
    for (; IsEarly(*end); end = end->pprev) objection = "early";
    const CBlockIndex& top = *end;
    for (auto& [block, finding] : findings) {
        if (end->GetAncestor(block->nHeight) != block || !MayObject(*block) ||
            GetAge(*block) >= MONEY_SECONDS) {
            continue;
        }
        const char* reason = finding.ask();
        // The network has decided. Waiting longer only lets the producer do the same in his next
        // turn, and keep this node apart.
        finding.isOverruled = &top != block && HasMajority(*block->pprev, top);
        if (!reason || finding.isOverruled) continue;
        objection = reason;
        end = block->pprev;
    }
    if (objection) HoldBack();
    return objection;
}

bool CheckTurn(const CBlock& block, CValidationState& state, const CBlockIndex& prev)
{
    if (prev.nHeight + 1 < g_nStartJPOSHeight || !HasList()) return true;
    const char* fault = FindTurnFault(GetSigner(block), block, prev);
    return !fault || state.Object(fault);
}

bool CheckLocks(const CBlock& block, CValidationState& state, const CBlockIndex& index)
{
    if (!MayObject(index) || GetAge(index) >= MONEY_SECONDS) return true;
    if (!IsSporkActive(SPORK_3_QUICKLOCK_BLOCK_FILTERING)) {
        LogPrintMessage("CheckBlock(KOVA): spork is off, skipping transaction locking checks\n");
        return true;
    }
    for (const CTransaction& tx : block.vtx) {
        for (const CTxIn& in : tx.vin) {
            const uint256 rival = FindLockedRival(in.prevout, tx.GetHash());
            if (rival.IsNull()) continue;
            LogPrintError("CheckBlock(KOVA): transaction %s conflicts with transaction lock %s",
                          tx.GetHash().ToString(), rival.ToString());
            return AskMoney(state, index, [outpoint = in.prevout, spender = tx.GetHash()] {
                return IsSporkActive(SPORK_3_QUICKLOCK_BLOCK_FILTERING) &&
                               !FindLockedRival(outpoint, spender).IsNull()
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
    const bool passes =
        AskMoney(state, index, [coinbase = block.vtx[0], height = index.nHeight, reward] {
            if (!IsBlockValueExpected(coinbase, height, reward)) return "bad-cb-amount";
            return IsBlockPayeeValid(coinbase, height, reward) ? nullptr : "bad-cb-payee";
        });
    if (!passes && state.GetRejectReason() == "bad-cb-payee") {
        LogPrintError("ConnectBlock(KOVA): couldn't find masternode or superblock payments");
    }
    return passes;
}

void ReviewObjections()
{
    // Whether a block is held back may be decided at this very moment.
    reviewDue = true;
}

bool TakeReview()
{
    const int64_t now = GetTime();
    if (!holdsBack || (!reviewDue && now == lastReview)) return false;
    // What still stands is found again.
    reviewDue = holdsBack = false;
    lastReview = now;
    return true;
}

void HoldBack()
{
    holdsBack = true;
}

void WaiveObjections()
{
    firstJudgedBlock = nNextSequenceId;
}

void NoteStoredBlock(const CBlock& block, const CBlockIndex& index)
{
    NoteSigner(block, index);
    const CBlockIndex* tip = chainActive.Tip();
    if (!tip) return;
    // What was connected since, or never will be.
    const auto isOver = [tip](const CBlockIndex* noted) {
        return WasConnected(*noted) || noted->nHeight < tip->nHeight - TURN_DEPTH;
    };
    std::erase_if(inTurn, isOver);
    std::erase_if(findings, [&](const auto& finding) { return isOver(finding.first); });
}

void ForgetObjections()
{
    inTurn.clear();
    findings.clear();
    firstJudgedBlock = 0;
    hasList = holdsBack = reviewDue = false;
    lastReview = 0;
    ForgetSigners();
}
