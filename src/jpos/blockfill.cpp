#include "jpos/blockfill.h"

#include "assets/txcheck.h"
#include "consensus/validation_state.h"
#include "mempool/locktime.h"
#include "mempool/policy.h"
#include "mempool/settings.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/options.h"
#include "validation/tx_check.h"

#include <algorithm>
#include <queue>
#include <set>

namespace
{
// For the header, and for what a miner or producer adds to the coinbase.
constexpr uint64_t RESERVED_BYTES = 1000;
constexpr unsigned int RESERVED_SIGOPS = 100;
// Near the end of the block, so many transactions that do not fit are enough.
constexpr int MAX_MISFITS = 50;
constexpr uint64_t TAIL_BYTES = 1000;
constexpr uint64_t FULL_BYTES = 100;

using Entry = CTxMemPool::entryIter;

struct IsWorseByFee {
    bool operator()(const Entry& a, const Entry& b) const
    {
        return CompareTxMemPoolEntryByScore()(*b, *a);
    }
};
struct IsWorseByPriority {
    bool operator()(const std::pair<double, Entry>& a, const std::pair<double, Entry>& b) const
    {
        return a.first == b.first ? IsWorseByFee()(a.second, b.second) : a.first < b.first;
    }
};

// One pass over the pool. Lives under the pool's lock.
class Choice
{
public:
    Choice(const CTxMemPool& pool, const BlockLimits& limits)
        : pool(pool), limits(limits), priorityAreaOpen(limits.priorityBytes > 0)
    {
        if (priorityAreaOpen) FillPriorities();
    }

    std::vector<ChosenTransaction> Run();

private:
    using Set = CTxMemPool::EntrySet;

    double PriorityOf(const CTxMemPoolEntry& entry) const;
    void FillPriorities();
    bool WaitsForParent(Entry entry) const;
    void Add(Entry entry);
    void ReleaseChildren(Entry entry);

    const CTxMemPool& pool;
    const BlockLimits& limits;
    const bool printPriority = GetBoolOption("-printpriority");

    bool priorityAreaOpen;
    std::priority_queue<std::pair<double, Entry>, std::vector<std::pair<double, Entry>>,
                        IsWorseByPriority>
        byPriority;
    std::map<Entry, double, CTxMemPool::CompareIteratorByHash> waitingByPriority;
    Set waiting;
    std::priority_queue<Entry, std::vector<Entry>, IsWorseByFee> ready;

    Set inBlock;
    std::vector<ChosenTransaction> chosen;
    uint64_t bytes = RESERVED_BYTES + limits.coinbaseBytes;
    unsigned int sigOps = RESERVED_SIGOPS + limits.coinbaseSigOps;
    uint64_t outputsRead = 0;
};

double Choice::PriorityOf(const CTxMemPoolEntry& entry) const
{
    double priority = entry.GetPriority(limits.height);
    CAmount ignored = 0;
    pool.ApplyDeltas(entry.GetTx().GetHash(), priority, ignored);
    return priority;
}

void Choice::FillPriorities()
{
    std::vector<std::pair<double, Entry>> entries;
    entries.reserve(pool.mapTx.size());
    for (Entry entry = pool.mapTx.begin(); entry != pool.mapTx.end(); ++entry) {
        entries.emplace_back(PriorityOf(*entry), entry);
    }
    byPriority = decltype(byPriority)(IsWorseByPriority(), std::move(entries));
}

bool Choice::WaitsForParent(Entry entry) const
{
    const Set& parents = pool.GetMemPoolParents(entry);
    return std::any_of(parents.begin(), parents.end(),
                       [this](const Entry& parent) { return !inBlock.contains(parent); });
}

std::vector<ChosenTransaction> Choice::Run()
{
    const auto& byFee = pool.mapTx.get<mining_score>();
    auto next = byFee.begin();
    double priority = 0;
    int misfits = 0;
    while (next != byFee.end() || !ready.empty()) {
        const bool goesByPriority = priorityAreaOpen && !byPriority.empty();
        Entry entry;
        if (goesByPriority) {
            std::tie(priority, entry) = byPriority.top();
            byPriority.pop();
        } else if (ready.empty()) {
            entry = pool.mapTx.project<0>(next++);
        } else {
            entry = ready.top();
            ready.pop();
        }

        if (inBlock.contains(entry)) continue;
        if (WaitsForParent(entry)) {
            if (goesByPriority)
                waitingByPriority.emplace(entry, priority);
            else
                waiting.insert(entry);
            continue;
        }

        const uint64_t size = entry->GetTxSize();
        if (priorityAreaOpen &&
            (bytes + size >= limits.priorityBytes || priority <= FREE_RELAY_PRIORITY)) {
            priorityAreaOpen = false;
            waitingByPriority.clear();
        }
        if (!goesByPriority && entry->GetModifiedFee() < minRelayTxFee.GetFee(size) &&
            bytes >= limits.minBytes) {
            break;
        }
        if (bytes + size >= limits.maxBytes) {
            if (bytes + FULL_BYTES > limits.maxBytes || misfits > MAX_MISFITS) break;
            if (bytes + TAIL_BYTES > limits.maxBytes) ++misfits;
            continue;
        }
        if (!IsFinalTx(entry->GetTx(), limits.height, limits.lockTimeCutoff)) continue;
        if (sigOps + entry->GetSigOpCount() >= limits.maxSigOps) {
            if (sigOps > limits.maxSigOps - 2) break;
            continue;
        }
        if (outputsRead + entry->GetOutputsRead() > MAX_OUTPUTS_READ) continue;
        Add(entry);
        ReleaseChildren(entry);
    }
    return std::move(chosen);
}

void Choice::Add(Entry entry)
{
    chosen.push_back({entry->GetSharedTx(), entry->GetFee(), entry->GetSigOpCount()});
    inBlock.insert(entry);
    bytes += entry->GetTxSize();
    sigOps += entry->GetSigOpCount();
    outputsRead += entry->GetOutputsRead();
    if (printPriority) {
        LogPrintMessage("priority %.1f fee %s txid %s\n", PriorityOf(*entry),
                        CFeeRate(entry->GetModifiedFee(), entry->GetTxSize()).ToString(),
                        entry->GetTx().GetHash().ToString());
    }
}

void Choice::ReleaseChildren(Entry entry)
{
    for (const Entry& child : pool.GetMemPoolChildren(entry)) {
        if (const auto found = waitingByPriority.find(child); found != waitingByPriority.end()) {
            byPriority.emplace(found->second, child);
            waitingByPriority.erase(found);
        }
        if (waiting.erase(child)) ready.push(child);
    }
}

bool HasPayload(const CTransaction& tx)
{
    return std::any_of(tx.vout.begin(), tx.vout.end(),
                       [](const CTxOut& out) { return GetPayloadClass(out).has_value(); });
}

// The pool also holds transactions that the next block cannot: those that wait for another one of
// the pool, versions that are not allowed yet, locks that have become too short, and spends of
// outputs that are locked again since the tip went back. Judges them as the block's own checks
// will.
void DropRefused(const CTxMemPool& pool, int height, std::vector<ChosenTransaction>& chosen)
{
    // On top of the main cache itself, which needs no copies of the records.
    CCoinsViewCache view(pcoinsTip.get());
    CPayloadsSoFar payloads;
    std::set<uint256> dropped;
    std::erase_if(chosen, [&](const ChosenTransaction& choice) {
        const CTransaction& tx = *choice.tx;
        for (const CTxIn& in : tx.vin) {
            if (view.HaveCoinsInCache(in.prevout.hash)) continue;
            const CTransactionPtr parent = pool.get(in.prevout.hash);
            if (parent) *view.ModifyNewCoins(in.prevout.hash) = CCoins(*parent, MEMPOOL_HEIGHT);
        }
        CValidationState state;
        const bool dependsOnDropped =
            !dropped.empty() && std::any_of(tx.vin.begin(), tx.vin.end(), [&](const CTxIn& in) {
                return dropped.contains(in.prevout.hash);
            });
        const bool drop =
            dependsOnDropped || !CheckTransaction(tx, state, TX_SRC_BLOCK, height) ||
            SpendsLockedOutput(tx, view, height - 1) ||
            (HasPayload(tx) && !CheckAppTransaction(tx, state, view, payloads, height, false));
        if (drop) dropped.insert(tx.GetHash());
        return drop;
    });
}
}  // namespace

std::vector<ChosenTransaction> ChooseTransactions(const CTxMemPool& pool, const BlockLimits& limits)
{
    std::vector<ChosenTransaction> chosen;
    {
        LOCK(pool.cs_pool);
        chosen = Choice(pool, limits).Run();
    }
    DropRefused(pool, limits.height, chosen);
    return chosen;
}
