#include "validation/pool/accept.h"

#include "assets/txcheck.h"
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "consensus/versionbits.h"
#include "mempool/limits.h"
#include "mempool/locktime.h"
#include "mempool/policy.h"
#include "mempool/rbf.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/money.h"
#include "util/options.h"
#include "util/time.h"
#include "validation/disk/flush.h"
#include "validation/inputs.h"
#include "validation/lockhooks.h"
#include "validation/signals.h"
#include "validation/tip.h"
#include "validation/tx_check.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <utility>

namespace
{
constexpr unsigned int MAX_STANDARD_TX_SIGOPS = 4000;
constexpr int ABSURD_FEE_MULTIPLE = 10000;
constexpr uint64_t MAX_REPLACED = 100;
// A transaction that reads no more outputs than this for its size and its coins never waits because
// of others that do. Who has the coins to fill a node's memory like that could have a masternode.
constexpr size_t BYTES_PER_OUTPUT = 10;
constexpr CAmount VALUE_PER_OUTPUT = COIN / 1000;
// Versions in this range use rules that must be active first.
constexpr int32_t FIRST_CSV_VERSION = 2;
constexpr int32_t LAST_CSV_VERSION = 101;

// Bounds how many bytes of transactions that pay less than the relay fee are let in.
class FreeLimiter
{
public:
    bool Admit(size_t size)
    {
        constexpr double decayPerSecond = 1 - 1.0 / 600;
        const double limit = GetNumberOption("-limitfreerelay") * 10000.0;
        LOCK(cs);
        const int64_t now = GetSteadyTime();
        bytes *= std::pow(decayPerSecond, double(now - lastTime));
        lastTime = now;
        if (bytes >= limit) return false;
        LogPrintCategory("mempool", "Rate limit dFreeCount: %g => %g\n", bytes, bytes + size);
        bytes += size;
        return true;
    }

private:
    CCriticalSection cs;
    double bytes = 0;
    int64_t lastTime = 0;
};

FreeLimiter freeLimiter;

// Whether others cannot do the same while it waits in the pool: take the name, or claim the candy.
bool ShutsOthersOut(const CTransaction& tx)
{
    return std::ranges::any_of(tx.vout, [](const CTxOut& out) {
        const std::optional<PayloadClass> payload = GetPayloadClass(out);
        return payload == PAYLOAD_REGISTER_APP || payload == PAYLOAD_ISSUE_ASSET ||
               payload == PAYLOAD_GET_CANDY;
    });
}

// One transaction on its way into the pool. The steps run in the order of Run(): what is cheap and
// needs nothing first, the scripts last.
class Acceptance
{
public:
    Acceptance(CTxMemPool& pool, CValidationState& state, const CTransaction& tx)
        : pool(pool), state(state), tx(tx), hash(tx.GetHash())
    {
    }

    bool limitFree = false;
    bool overrideLimit = false;
    bool rejectAbsurdFee = false;
    bool dryRun = false;
    bool missingInputs = false;
    size_t outputsRead = 0;
    // Records that the look-ups brought into the coin cache.
    std::vector<uint256> uncache;

    bool Run();

private:
    bool Reject(unsigned int code, const std::string& reason, const std::string& debug = "")
    {
        return state.DoS(0, false, code, reason, false, debug);
    }

    bool CheckAlone();
    bool CheckTransactionLocks();
    bool FindConflicts();
    bool FetchInputs();
    bool CheckFee();
    bool CheckSpentOutputs();
    bool CheckPayloads();
    void MakeEntry();
    bool CheckPolicy();
    bool FindAncestors();
    bool CheckReplacement();
    bool CheckScripts();
    bool Insert();

    CTxMemPool& pool;
    CValidationState& state;
    const CTransaction& tx;
    const uint256& hash;

    // The chain's coins, with those of the pool that this transaction spends once they are fetched.
    CCoinsViewCache view{pcoinsTip.get()};
    LockPoints lockPoints;
    std::set<uint256> conflicts;
    // The masternodes have decided against the conflicts, whatever these pay.
    bool outvotes = false;
    std::vector<CTransactionPtr> outvoted;

    CAmount fee = 0;
    CAmount modifiedFee = 0;
    CAmount minRelayFee = 0;
    std::optional<CTxMemPoolEntry> entry;

    CTxMemPool::EntrySet ancestors;
    // What a replacement evicts: the conflicts with all that depends on them.
    CTxMemPool::EntrySet replaced;
    CAmount replacedFees = 0;
    size_t replacedSize = 0;
};

bool Acceptance::Run()
{
    if (!CheckAlone() || !CheckTransactionLocks() || !FindConflicts() || !FetchInputs() ||
        !CheckFee() || !CheckSpentOutputs() || !CheckPayloads()) {
        return false;
    }
    MakeEntry();
    if (!CheckPolicy()) return false;
    bool accepted = false;
    {
        LOCK(pool.cs_pool);
        if (!FindAncestors() || !CheckReplacement()) return false;
        if (dryRun) return true;
        accepted = CheckScripts() && Insert();
    }
    for (const CTransactionPtr& rival : outvoted) GetMainSignals().SyncTransaction(*rival, nullptr);
    if (accepted) GetMainSignals().SyncTransaction(tx, nullptr);
    return accepted;
}

bool Acceptance::CheckAlone()
{
    if (!CheckTransaction(tx, state, TX_SRC_NEW, -1) ||
        !ContextualCheckTransaction(tx, state, chainActive.Tip())) {
        return false;
    }
    if (tx.IsCoinBase()) return state.DoS(100, false, REJECT_INVALID, "coinbase");
    if (fRequireStandard) {
        std::string reason;
        if (!IsStandardTx(tx, reason)) return Reject(REJECT_NONSTANDARD, reason);
        if (tx.nVersion >= FIRST_CSV_VERSION && tx.nVersion <= LAST_CSV_VERSION &&
            VersionBitsTipState(Params().GetConsensus(), Consensus::DEPLOY_CSV) !=
                THRESHOLD_ACTIVE) {
            return Reject(REJECT_NONSTANDARD, "premature-version2-tx");
        }
    }
    if (!CheckFinalTx(tx, STANDARD_LOCKTIME_VERIFY_FLAGS)) {
        return Reject(REJECT_NONSTANDARD, "non-final");
    }
    if (pool.exists(hash)) return Reject(REJECT_INTERNAL_KNOWN, "txn-already-in-mempool");
    return true;
}

bool Acceptance::CheckTransactionLocks()
{
    if (HasTxLockRequest(hash) && !IsValidLockRequest(tx)) {
        LogPrintError("AcceptToMemoryPool : CTxLockRequest %s is invalid", hash.ToString());
        return state.DoS(10, false, REJECT_INVALID, "bad-txlockrequest");
    }
    for (const CTxIn& in : tx.vin) {
        uint256 owner;
        if (GetLockedOutPointTxHash(in.prevout, owner) && owner != hash) {
            LogPrintError(
                "AcceptToMemoryPool : Transaction %s conflicts with completed Transaction Lock %s",
                hash.ToString(), owner.ToString());
            return state.DoS(10, false, REJECT_INVALID, "tx-txlock-conflict");
        }
    }
    return true;
}

bool Acceptance::FindConflicts()
{
    // Quicklock is asked without the pool's lock.
    std::vector<CTransactionPtr> spenders;
    {
        LOCK(pool.cs_pool);
        for (const CTxIn& in : tx.vin) {
            const auto spend = pool.mapNextTx.find(in.prevout);
            if (spend == pool.mapNextTx.end()) continue;
            const uint256& id = spend->second.ptx->GetHash();
            if (conflicts.insert(id).second) spenders.push_back(pool.get(id));
        }
    }
    outvotes = !spenders.empty() && HasAllLockVotes(hash);
    if (outvotes) return true;
    for (const CTransactionPtr& spender : spenders) {
        const std::string id = spender->GetHash().ToString();
        if (HasTxLockRequest(spender->GetHash())) {
            LogPrintError(
                "AcceptToMemoryPool : Transaction %s conflicts with Transaction Lock Request %s",
                hash.ToString(), id);
            return Reject(REJECT_INVALID, "tx-txlockreq-mempool-conflict");
        }
        if (HasTxLockRequest(hash)) {
            LogPrintError(
                "AcceptToMemoryPool : Transaction Lock Request %s conflicts with transaction %s",
                hash.ToString(), id);
            return Reject(REJECT_INVALID, "txlockreq-tx-mempool-conflict");
        }
        if (!fEnableReplacement || !SignalsOptInRBF(*spender)) {
            return Reject(REJECT_INTERNAL_CONFLICT, "txn-mempool-conflict");
        }
    }
    return true;
}

bool Acceptance::FetchInputs()
{
    LOCK(pool.cs_pool);
    const auto fetch = [&](const uint256& txid) {
        if (const CTransactionPtr waiting = pool.get(txid)) {
            *view.ModifyNewCoins(txid) = CCoins(*waiting, MEMPOOL_HEIGHT);
            return true;
        }
        const bool cached = pcoinsTip->HaveCoinsInCache(txid);
        const bool found = view.HaveCoins(txid);
        if (!cached) uncache.push_back(txid);
        return found;
    };
    if (fetch(hash)) return Reject(REJECT_INTERNAL_KNOWN, "txn-already-known");
    std::set<uint256> payments;
    for (const CTxIn& in : tx.vin) {
        if (!payments.insert(in.prevout.hash).second) continue;
        if (!fetch(in.prevout.hash)) {
            missingInputs = true;
            return false;
        }
        const CCoins* coins = view.AccessCoins(in.prevout.hash);
        // One with a long script or payload counts for several.
        if (coins) outputsRead += coins->DynamicMemoryUsage() / sizeof(CTxOut);
        if (outputsRead > MAX_OUTPUTS_READ) {
            return Reject(REJECT_NONSTANDARD, "spends-from-too-large-payments");
        }
    }
    if (!view.HaveInputs(tx)) return Reject(REJECT_DUPLICATE, "bad-txns-inputs-spent");
    if (!CheckSequenceLocks(tx, STANDARD_LOCKTIME_VERIFY_FLAGS, &lockPoints)) {
        return Reject(REJECT_NONSTANDARD, "non-BIP68-final");
    }
    return true;
}

bool Acceptance::CheckFee()
{
    if (fRequireStandard && !AreInputsStandard(tx, view)) {
        return Reject(REJECT_NONSTANDARD, "1-bad-txns-nonstandard-inputs");
    }
    const CAmount valueIn = view.GetValueIn(tx, false);
    const CAmount valueOut = tx.GetValueOut(false);
    // A transaction that creates coins would also spoil every block made from the pool.
    if (valueIn < valueOut) {
        return state.DoS(100, false, REJECT_INVALID, "bad-txns-in-belowout", false,
                         tinyformat::format("value in (%s) < value out (%s)", FormatMoney(valueIn),
                                            FormatMoney(valueOut)));
    }
    double priorityDelta = 0;
    fee = valueIn - valueOut;
    modifiedFee = fee;
    pool.ApplyDeltas(hash, priorityDelta, modifiedFee);
    return true;
}

bool Acceptance::CheckSpentOutputs()
{
    const int nextHeight = g_nChainHeight + 1;
    std::vector<int> heights;
    for (const CTxIn& in : tx.vin) {
        const CCoins* coins = view.AccessCoins(in.prevout.hash);
        if (!coins || !coins->IsAvailable(in.prevout.n)) {
            return Reject(REJECT_DUPLICATE, "2-bad-txns-inputs-spent");
        }
        heights.push_back(coins->nHeight);
    }
    if (SpendsLockedOutput(tx, view, g_nChainHeight)) {
        state.SetHeightDependent();
        return state.DoS(100, false, REJECT_NONSTANDARD, "invalid-txin-locked");
    }
    if (ExistForbidTxin(nextHeight, heights)) {
        LogPrintError("%s: contain forbidden transaction(%s) txin", "AcceptToMemoryPoolWorker",
                      hash.GetHex());
        state.SetHeightDependent();
        return state.DoS(50, false, REJECT_INVALID, "bad-txns-forbid");
    }
    return true;
}

bool Acceptance::CheckPayloads()
{
    CPayloadsSoFar alone;
    return CheckAssetTxInputAndOutput(tx, state, view) &&
           CheckAppTransaction(tx, state, view, alone, chainActive.Height() + 1, true);
}

void Acceptance::MakeEntry()
{
    const int height = chainActive.Height();
    CAmount inChainValue = 0;
    const double priority = view.GetPriority(tx, height, inChainValue);
    const bool spendsCoinbase = std::any_of(tx.vin.begin(), tx.vin.end(), [&](const CTxIn& in) {
        return view.AccessCoins(in.prevout.hash)->fCoinBase;
    });
    const unsigned int sigOps = GetLegacySigOpCount(tx) + GetP2SHSigOpCount(tx, view);
    const size_t allowed = tx.GetTotalSize() / BYTES_PER_OUTPUT + inChainValue / VALUE_PER_OUTPUT;
    entry.emplace(std::make_shared<const CTransaction>(tx), fee, GetTime(), priority, height,
                  pool.HasNoInputsOf(tx), inChainValue, spendsCoinbase, sigOps, lockPoints,
                  outputsRead - std::min(outputsRead, allowed));
    minRelayFee = minRelayTxFee.GetFee(entry->GetTxSize());
}

bool Acceptance::CheckPolicy()
{
    const size_t size = entry->GetTxSize();
    const unsigned int sigOps = entry->GetSigOpCount();
    if (sigOps > MAX_STANDARD_TX_SIGOPS ||
        (nBytesPerSigOp != 0 && sigOps > size / nBytesPerSigOp)) {
        return Reject(REJECT_NONSTANDARD, "bad-txns-too-many-sigops", std::to_string(sigOps));
    }
    const CAmount poolFee = pool.GetMinFee(GetMaxMempoolBytes()).GetFee(size);
    if (!overrideLimit && poolFee > 0 && modifiedFee < poolFee) {
        return Reject(REJECT_INSUFFICIENTFEE, "mempool min fee not met",
                      tinyformat::format("%d < %d", fee, poolFee));
    }
    if (modifiedFee < minRelayFee) {
        if (GetBoolOption("-relaypriority") &&
            entry->GetPriority(chainActive.Height() + 1) <= FREE_RELAY_PRIORITY) {
            return Reject(REJECT_INSUFFICIENTFEE, "insufficient priority");
        }
        if (limitFree && !freeLimiter.Admit(size)) {
            return Reject(REJECT_INSUFFICIENTFEE, "rate limited free transaction");
        }
    }
    const CAmount absurdFee = minRelayFee * ABSURD_FEE_MULTIPLE;
    if (rejectAbsurdFee && fee > absurdFee) {
        return Reject(REJECT_INTERNAL_HIGHFEE, "absurdly-high-fee",
                      tinyformat::format("%d > %d", fee, absurdFee));
    }
    return true;
}

bool Acceptance::FindAncestors()
{
    const bool mustBeMined = !overrideLimit && ShutsOthersOut(tx);
    std::string error;
    if (!pool.CalculateMemPoolAncestors(*entry, ancestors, GetPackageLimits(), error)) {
        return Reject(REJECT_NONSTANDARD, "too-long-mempool-chain", error);
    }
    for (const CTxMemPool::entryIter& ancestor : ancestors) {
        const uint256& id = ancestor->GetHash();
        if (conflicts.count(id)) {
            LogPrintError("AcceptToMemoryPool: %s spends conflicting transaction %s",
                          hash.ToString(), id.ToString());
            return state.DoS(10, false, REJECT_INVALID, "bad-txns-spends-conflicting-tx");
        }
        if (mustBeMined &&
            ancestor->GetModifiedFee() < minRelayTxFee.GetFee(ancestor->GetTxSize())) {
            return Reject(REJECT_INSUFFICIENTFEE,
                          "its coins come from a payment with too low a fee: wait for a block",
                          id.ToString());
        }
    }
    return true;
}

// A replacement pays a better rate than each transaction that it replaces, all their fees together,
// and its own relay.
bool Acceptance::CheckReplacement()
{
    if (conflicts.empty() || outvotes) return true;
    const std::string id = hash.ToString();
    const CFeeRate rate(modifiedFee, entry->GetTxSize());
    std::vector<CTxMemPool::entryIter> direct;
    std::set<uint256> parents;
    uint64_t count = 0;
    for (const uint256& conflict : conflicts) {
        const CTxMemPool::entryIter old = pool.mapTx.find(conflict);
        if (old == pool.mapTx.end()) continue;
        if (old->IsDirty()) {
            LogPrintError(
                "AcceptToMemoryPool: rejecting replacement %s; cannot replace tx %s with untracked "
                "descendants",
                id, conflict.ToString());
            return Reject(REJECT_NONSTANDARD, "too many potential replacements");
        }
        const CFeeRate oldRate(old->GetModifiedFee(), old->GetTxSize());
        if (rate <= oldRate) {
            LogPrintError(
                "AcceptToMemoryPool: rejecting replacement %s; new feerate %s <= old feerate %s",
                id, rate.ToString(), oldRate.ToString());
            return Reject(REJECT_INSUFFICIENTFEE, "insufficient fee");
        }
        for (const CTxIn& in : old->GetTx().vin) parents.insert(in.prevout.hash);
        count += old->GetCountWithDescendants();
        direct.push_back(old);
    }
    if (count > MAX_REPLACED) {
        LogPrintError(
            "AcceptToMemoryPool: rejecting replacement %s; too many potential replacements (%d > "
            "%d)\n",
            id, count, MAX_REPLACED);
        return Reject(REJECT_NONSTANDARD, "too many potential replacements");
    }
    for (const CTxMemPool::entryIter& old : direct) pool.CalculateDescendants(old, replaced);
    for (const CTxMemPool::entryIter& old : replaced) {
        replacedFees += old->GetModifiedFee();
        replacedSize += old->GetTxSize();
    }
    for (size_t j = 0; j < tx.vin.size(); ++j) {
        const uint256& parent = tx.vin[j].prevout.hash;
        if (!parents.count(parent) && pool.exists(parent)) {
            LogPrintError("AcceptToMemoryPool: replacement %s adds unconfirmed input, idx %d", id,
                          j);
            return Reject(REJECT_NONSTANDARD, "replacement-adds-unconfirmed");
        }
    }
    if (modifiedFee < replacedFees) {
        LogPrintError(
            "AcceptToMemoryPool: rejecting replacement %s, less fees than conflicting txs; %s < %s",
            id, FormatMoney(modifiedFee), FormatMoney(replacedFees));
        return Reject(REJECT_INSUFFICIENTFEE, "insufficient fee");
    }
    if (modifiedFee - replacedFees < minRelayFee) {
        LogPrintError(
            "AcceptToMemoryPool: rejecting replacement %s, not enough additional fees to relay; %s "
            "< %s",
            id, FormatMoney(modifiedFee - replacedFees), FormatMoney(minRelayFee));
        return Reject(REJECT_INSUFFICIENTFEE, "insufficient fee");
    }
    return true;
}

bool Acceptance::CheckScripts()
{
    if (!CheckInputs(tx, state, view, true, STANDARD_VERIFY_FLAGS, true)) return false;
    // Whatever passes the stricter rules must pass those of blocks, or the pool would spoil them.
    if (!CheckInputs(tx, state, view, true, MANDATORY_VERIFY_FLAGS, true)) {
        return LogPrintError(
            "%s: BUG! PLEASE REPORT THIS! ConnectInputs failed against MANDATORY but not STANDARD "
            "flags %s, %s",
            "AcceptToMemoryPoolWorker", hash.ToString(), FormatStateMessage(state));
    }
    return true;
}

bool Acceptance::Insert()
{
    const size_t size = entry->GetTxSize();
    for (const CTxMemPool::entryIter& old : replaced) {
        LogPrintCategory("mempool",
                         "replacing tx %s with %s for %s KOVA additional fees, %d delta bytes\n",
                         old->GetHash().ToString(), hash.ToString(),
                         FormatMoney(modifiedFee - replacedFees), int(size) - int(replacedSize));
    }
    pool.RemoveStaged(replaced);
    if (outvotes) pool.removeConflicts(tx, outvoted);
    pool.addUnchecked(hash, *entry, view, ancestors, !IsInitialBlockDownload());
    pool.addIndexes(*entry, view);
    if (!overrideLimit) {
        LimitMempoolSize(pool, GetMaxMempoolBytes(), GetMempoolExpirySeconds());
        if (!pool.exists(hash)) return Reject(REJECT_INSUFFICIENTFEE, "mempool full");
    }
    return true;
}
}  // namespace

bool AcceptToMemoryPool(CTxMemPool& pool, CValidationState& state, const CTransaction& tx,
                        bool limitFree, bool* missingInputs, bool overrideLimit,
                        bool rejectAbsurdFee, bool dryRun)
{
    Acceptance acceptance(pool, state, tx);
    acceptance.limitFree = limitFree;
    acceptance.overrideLimit = overrideLimit;
    acceptance.rejectAbsurdFee = rejectAbsurdFee;
    acceptance.dryRun = dryRun;
    const bool accepted = acceptance.Run();
    if (missingInputs) *missingInputs = acceptance.missingInputs;
    if (!accepted) {
        LogPrintCategory("mempool", "%s: %s %s\n", "AcceptToMemoryPool", tx.GetHash().ToString(),
                         state.GetRejectReason());
    }
    // A refused transaction must not fill the cache.
    if (!accepted || dryRun) {
        for (const uint256& txid : acceptance.uncache) pcoinsTip->Uncache(txid);
    }
    CValidationState flushState;
    FlushStateToDisk(flushState, FLUSH_MODE_PERIODIC);
    return accepted;
}

bool IsSenderAtFault(const CValidationState& state)
{
    // What records and other transactions contradict costs that at most.
    constexpr int LIGHT_SCORE = 10;
    int score = 0;
    return state.IsInvalid(score) && score > LIGHT_SCORE && !state.IsHeightDependent();
}

void LimitMempoolSize(CTxMemPool& pool, size_t limit, int64_t age)
{
    const int expired = pool.Expire(GetTime() - age);
    if (expired != 0) {
        LogPrintCategory("mempool", "Expired %i transactions from the memory pool\n", expired);
    }
    std::vector<uint256> unused;
    pool.TrimToSize(limit, &unused);
    for (const uint256& txid : unused) pcoinsTip->Uncache(txid);
}
