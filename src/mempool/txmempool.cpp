#include "mempool/txmempool.h"

#include "mempool/fees.h"
#include "mempool/policy.h"
#include "mempool/settings.h"
#include "serialize/streams.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "util/memusage.h"
#include "util/money.h"
#include "util/options.h"
#include "util/time.h"
#include "util/version.h"

#include <cassert>

namespace
{
// Beyond that many new descendants a returned transaction does without exact package sums.
constexpr int MAX_DESCENDANT_VISITS = 100;
// Readers of the fee estimates' file must be at least that new.
constexpr int32_t FEE_FILE_VERSION = 120000;
}  // namespace

bool CompareTxMemPoolEntryByDescendantScore::operator()(const CTxMemPoolEntry& a,
                                                        const CTxMemPoolEntry& b) const
{
    struct Score {
        double fees, size;
        explicit Score(const CTxMemPoolEntry& entry)
            : fees(entry.GetModifiedFee()), size(entry.GetTxSize())
        {
            const double packageFees = entry.GetModFeesWithDescendants();
            const double packageSize = entry.GetSizeWithDescendants();
            if (packageFees * size > fees * packageSize) {
                fees = packageFees;
                size = packageSize;
            }
        }
    };
    const Score scoreA(a), scoreB(b);
    const double rateA = scoreA.fees * scoreB.size, rateB = scoreB.fees * scoreA.size;
    return rateA == rateB ? a.GetTime() > b.GetTime() : rateA < rateB;
}

bool CompareTxMemPoolEntryByScore::operator()(const CTxMemPoolEntry& a,
                                              const CTxMemPoolEntry& b) const
{
    const double rateA = double(a.GetModifiedFee()) * b.GetTxSize();
    const double rateB = double(b.GetModifiedFee()) * a.GetTxSize();
    return rateA == rateB ? b.GetHash() < a.GetHash() : rateA > rateB;
}

CTxMemPool::CTxMemPool(const CFeeRate& minRelayFee)
    : pFeeEstimator(std::make_unique<CBlockPolicyEstimator>(minRelayFee)),
      minPoolRelayFee(minRelayFee)
{
    _clear();
}

CTxMemPool::~CTxMemPool() = default;

void CTxMemPool::_clear()
{
    mapLinks.clear();
    mapTx.clear();
    mapNextTx.clear();
    clearIndexes();
    totalTxSize = 0;
    cachedInnerUsage = 0;
    nRollingFeeTime = GetSteadyTime();
    fBlockSinceFeeBump = false;
    dRollingMinFee = 0;
    ++nUpdateCounter;
}

void CTxMemPool::clear()
{
    LOCK(cs_pool);
    _clear();
}

bool CTxMemPool::addUnchecked(const uint256& hash, const CTxMemPoolEntry& entry,
                              const CCoinsViewCache& view, const EntrySet& ancestors,
                              bool currentEstimate)
{
    LOCK(cs_pool);
    const entryIter added = mapTx.insert(entry).first;
    mapLinks.emplace(added, TxLinks());
    const auto deltas = mapPrioritisation.find(hash);
    if (deltas != mapPrioritisation.end() && deltas->second.second != 0) {
        const CAmount feeDelta = deltas->second.second;
        mapTx.modify(added, [&](CTxMemPoolEntry& e) { e.UpdateFeeDelta(feeDelta); });
    }
    cachedInnerUsage += entry.DynamicMemoryUsage();

    const CTransaction& tx = added->GetTx();
    for (uint32_t i = 0; i < tx.vin.size(); ++i) {
        if (IsCandyClaim(tx.vin[i], view)) continue;
        const COutPoint& prevout = tx.vin[i].prevout;
        mapNextTx[prevout] = {&tx, i};
        const entryIter parent = mapTx.find(prevout.hash);
        if (parent != mapTx.end()) UpdateParentLink(added, parent, true);
    }
    UpdateAncestorsOf(true, added, ancestors);

    ++nUpdateCounter;
    totalTxSize += entry.GetTxSize();
    pFeeEstimator->processTransaction(*added, currentEstimate);
    return true;
}

// Links between transactions.

size_t CTxMemPool::TxLinks::DynamicMemoryUsage() const
{
    return (setParents.size() + setChildren.size()) * NodeUsage<EntrySet>;
}

void CTxMemPool::UpdateLink(EntrySet& links, entryIter other, bool add)
{
    if (add && links.insert(other).second) {
        cachedInnerUsage += NodeUsage<EntrySet>;
    } else if (!add && links.erase(other)) {
        cachedInnerUsage -= NodeUsage<EntrySet>;
    }
}

void CTxMemPool::UpdateParentLink(entryIter entry, entryIter parent, bool add)
{
    UpdateLink(mapLinks.at(entry).setParents, parent, add);
}

void CTxMemPool::UpdateChild(entryIter entry, entryIter child, bool add)
{
    UpdateLink(mapLinks.at(entry).setChildren, child, add);
}

const CTxMemPool::EntrySet& CTxMemPool::GetMemPoolParents(entryIter entry) const
{
    const auto links = mapLinks.find(entry);
    assert(links != mapLinks.end());
    return links->second.setParents;
}

const CTxMemPool::EntrySet& CTxMemPool::GetMemPoolChildren(entryIter entry) const
{
    const auto links = mapLinks.find(entry);
    assert(links != mapLinks.end());
    return links->second.setChildren;
}

void CTxMemPool::UpdateAncestorsOf(bool add, entryIter entry, const EntrySet& ancestors)
{
    for (const entryIter& parent : GetMemPoolParents(entry)) UpdateChild(parent, entry, add);
    const int64_t sign = add ? 1 : -1;
    const int64_t size = sign * int64_t(entry->GetTxSize());
    const CAmount fee = sign * entry->GetModifiedFee();
    for (const entryIter& ancestor : ancestors) {
        mapTx.modify(ancestor, [&](CTxMemPoolEntry& e) { e.UpdateState(size, fee, sign); });
    }
}

bool CTxMemPool::CalculateMemPoolAncestors(const CTxMemPoolEntry& entry, EntrySet& ancestors,
                                           const PackageLimits& limits, std::string& error,
                                           bool searchForParents) const
{
    EntrySet candidates;
    if (searchForParents) {
        for (const CTxIn& in : entry.GetTx().vin) {
            const entryIter parent = mapTx.find(in.prevout.hash);
            if (parent == mapTx.end()) continue;
            const std::vector<CTxOut>& outputs = parent->GetTx().vout;
            if (in.prevout.n < outputs.size() && IsCandyClaim(in, outputs[in.prevout.n])) continue;
            candidates.insert(parent);
        }
    } else {
        candidates = GetMemPoolParents(mapTx.iterator_to(entry));
    }
    return CollectAncestors(std::move(candidates), entry.GetTxSize(), ancestors, limits, error);
}

bool CTxMemPool::CollectAncestors(EntrySet candidates, uint64_t ownSize, EntrySet& ancestors,
                                  const PackageLimits& limits, std::string& error) const
{
    if (!candidates.empty() && candidates.size() + 1 > limits.ancestorCount) {
        error =
            tinyformat::format("too many unconfirmed parents [limit: %u]", limits.ancestorCount);
        return false;
    }
    uint64_t size = ownSize;
    while (!candidates.empty()) {
        const entryIter staged = *candidates.begin();
        ancestors.insert(staged);
        candidates.erase(candidates.begin());
        size += staged->GetTxSize();
        if (staged->GetSizeWithDescendants() + ownSize > limits.descendantSize) {
            error = tinyformat::format("exceeds descendant size limit for tx %s [limit: %u]",
                                       staged->GetHash().ToString(), limits.descendantSize);
            return false;
        }
        if (staged->GetCountWithDescendants() + 1 > limits.descendantCount) {
            error = tinyformat::format("too many descendants for tx %s [limit: %u]",
                                       staged->GetHash().ToString(), limits.descendantCount);
            return false;
        }
        if (size > limits.ancestorSize) {
            error =
                tinyformat::format("exceeds ancestor size limit [limit: %u]", limits.ancestorSize);
            return false;
        }
        for (const entryIter& parent : GetMemPoolParents(staged)) {
            if (!ancestors.count(parent)) candidates.insert(parent);
            if (candidates.size() + ancestors.size() + 1 > limits.ancestorCount) {
                error = tinyformat::format("too many unconfirmed ancestors [limit: %u]",
                                           limits.ancestorCount);
                return false;
            }
        }
    }
    return true;
}

// What a dirty entry depends on is dirty too, and counts nothing. So the walk stays short, however
// long the chain has grown by blocks that were taken back.
CTxMemPool::EntrySet CTxMemPool::GetCountingAncestors(entryIter entry) const
{
    EntrySet ancestors;
    std::vector<entryIter> staged{entry};
    while (!staged.empty()) {
        const entryIter next = staged.back();
        staged.pop_back();
        for (const entryIter& parent : GetMemPoolParents(next)) {
            if (!parent->IsDirty() && ancestors.insert(parent).second) staged.push_back(parent);
        }
    }
    return ancestors;
}

void CTxMemPool::CalculateDescendants(entryIter entry, EntrySet& descendants) const
{
    std::vector<entryIter> staged;
    if (descendants.insert(entry).second) staged.push_back(entry);
    while (!staged.empty()) {
        const entryIter next = staged.back();
        staged.pop_back();
        for (const entryIter& child : GetMemPoolChildren(next)) {
            if (descendants.insert(child).second) staged.push_back(child);
        }
    }
}

// A new entry is taken to have no children. Those of a returned transaction stayed in the pool
// while it was in a block, and are linked here.
void CTxMemPool::UpdateTransactionsFromBlock(const std::vector<uint256>& hashes)
{
    LOCK(cs_pool);
    const std::set<uint256> returned(hashes.begin(), hashes.end());
    DescendantCache cache;
    // From the last to the first, so that the descendants of its children are known already.
    for (auto hash = hashes.rbegin(); hash != hashes.rend(); ++hash) {
        const entryIter entry = mapTx.find(*hash);
        if (entry == mapTx.end()) continue;
        for (const auto& [prevout, spend] : SpendsOf(*hash)) {
            const entryIter child = mapTx.find(spend.ptx->GetHash());
            assert(child != mapTx.end());
            if (returned.count(child->GetHash())) continue;
            UpdateChild(entry, child, true);
            UpdateParentLink(child, entry, true);
        }
        if (!UpdateForDescendants(entry, MAX_DESCENDANT_VISITS, cache, returned)) {
            mapTx.modify(entry, [](CTxMemPoolEntry& e) { e.SetDirty(); });
        }
    }
}

// Adds the descendants that stayed in the pool to the entry's sums; those that returned with it are
// counted already. False, with nothing changed, when that would take too many visits.
bool CTxMemPool::UpdateForDescendants(entryIter entry, int maxVisits, DescendantCache& cache,
                                      const std::set<uint256>& exclude)
{
    const auto isNew = [&](entryIter e) { return !exclude.count(e->GetHash()); };
    EntrySet staged = GetMemPoolChildren(entry);
    EntrySet all;
    int visits = 0;
    while (!staged.empty()) {
        const entryIter next = *staged.begin();
        if (next->IsDirty()) return false;
        all.insert(next);
        staged.erase(staged.begin());
        for (const entryIter& child : GetMemPoolChildren(next)) {
            const auto known = cache.find(child);
            if (known != cache.end()) {
                for (const entryIter& member : known->second) {
                    if (all.insert(member).second && isNew(member) && !staged.count(member)) {
                        ++visits;
                    }
                }
            } else if (!all.count(child) && staged.insert(child).second && isNew(child)) {
                ++visits;
            }
            if (visits > maxVisits) return false;
        }
    }

    int64_t size = 0, count = 0;
    CAmount fees = 0;
    EntrySet& added = cache[entry];
    for (const entryIter& descendant : all) {
        if (!isNew(descendant)) continue;
        size += descendant->GetTxSize();
        fees += descendant->GetModifiedFee();
        ++count;
        added.insert(descendant);
    }
    mapTx.modify(entry, [&](CTxMemPoolEntry& e) { e.UpdateState(size, fees, count); });
    return true;
}

// Questions.

bool CTxMemPool::exists(const uint256& hash) const
{
    LOCK(cs_pool);
    return mapTx.count(hash) != 0;
}

CTransactionPtr CTxMemPool::get(const uint256& hash) const
{
    LOCK(cs_pool);
    const auto entry = mapTx.find(hash);
    return entry == mapTx.end() ? nullptr : entry->GetSharedTx();
}

bool CTxMemPool::lookup(const uint256& hash, CTransaction& tx) const
{
    const CTransactionPtr found = get(hash);
    if (found) tx = *found;
    return found != nullptr;
}

void CTxMemPool::queryHashes(std::vector<uint256>& hashes) const
{
    hashes.clear();
    LOCK(cs_pool);
    hashes.reserve(mapTx.size());
    for (const CTxMemPoolEntry& entry : mapTx) hashes.push_back(entry.GetHash());
}

CTxMemPool::Spends CTxMemPool::SpendsOf(const uint256& hash) const
{
    return {mapNextTx.lower_bound(COutPoint(hash, 0)),
            mapNextTx.upper_bound(COutPoint(hash, UINT32_MAX))};
}

void CTxMemPool::pruneSpent(const uint256& hash, CCoins& coins) const
{
    LOCK(cs_pool);
    for (const auto& [prevout, spend] : SpendsOf(hash)) coins.Spend(prevout.n);
}

bool CTxMemPool::HasNoInputsOf(const CTransaction& tx) const
{
    LOCK(cs_pool);
    return std::none_of(tx.vin.begin(), tx.vin.end(),
                        [&](const CTxIn& in) { return mapTx.count(in.prevout.hash) != 0; });
}

size_t CTxMemPool::size() const
{
    LOCK(cs_pool);
    return mapTx.size();
}

uint64_t CTxMemPool::GetTotalTxSize() const
{
    LOCK(cs_pool);
    return totalTxSize;
}

CFeeRate CTxMemPool::GetRateToBeat() const
{
    LOCK(cs_pool);
    return std::max(rateToBeatLast, FindRateToBeat());
}

CFeeRate CTxMemPool::FindRateToBeat() const
{
    // Half of what producers fill unless they choose otherwise: more may come before the block.
    static constexpr uint64_t ROOM = DefaultOf<int64_t>("-blockmaxsize") / 2;
    uint64_t waiting = 0;
    uint64_t outputsRead = 0;
    for (const CTxMemPoolEntry& entry : mapTx.get<mining_score>()) {
        if (entry.GetModifiedFee() < minRelayTxFee.GetFee(entry.GetTxSize())) break;
        // What spends outputs of a free payment may wait for ever with it.
        if (!entry.WasClearAtEntry()) continue;
        // No block holds more of these, so they take no room from others.
        if (outputsRead + entry.GetOutputsRead() > MAX_OUTPUTS_READ) continue;
        outputsRead += entry.GetOutputsRead();
        waiting += entry.GetTxSize();
        if (waiting >= ROOM) return CFeeRate(entry.GetModifiedFee(), entry.GetTxSize());
    }
    return CFeeRate(0);
}

size_t CTxMemPool::DynamicMemoryUsage() const
{
    LOCK(cs_pool);
    // Each order keeps three pointers in an entry's node; the shared transaction has two counters.
    constexpr size_t entryUsage = MallocUsage(sizeof(CTxMemPoolEntry) + 4 * 3 * sizeof(void*)) +
                                  MallocUsage(sizeof(CTransaction) + 2 * sizeof(void*));
    return mapTx.size() * entryUsage + mapNextTx.size() * NodeUsage<decltype(mapNextTx)> +
           mapPrioritisation.size() * NodeUsage<decltype(mapPrioritisation)> +
           mapLinks.size() * NodeUsage<decltype(mapLinks)> + cachedInnerUsage;
}

unsigned int CTxMemPool::GetTransactionsUpdated() const
{
    LOCK(cs_pool);
    return nUpdateCounter;
}

void CTxMemPool::AddTransactionsUpdated(unsigned int count)
{
    LOCK(cs_pool);
    nUpdateCounter += count;
}

// Changes to priority and fee by hand.

void CTxMemPool::PrioritiseTransaction(const uint256& hash, const std::string& hashText,
                                       double priorityDelta, CAmount feeDelta)
{
    {
        LOCK(cs_pool);
        auto& deltas = mapPrioritisation[hash];
        deltas.first += priorityDelta;
        // More than all money changes no order, and the sums over packages stay in range.
        const CAmount most = std::clamp(feeDelta, -2 * MAX_MONEY, 2 * MAX_MONEY) + deltas.second;
        feeDelta = std::clamp(most, -MAX_MONEY, MAX_MONEY) - deltas.second;
        deltas.second += feeDelta;
        const entryIter entry = mapTx.find(hash);
        if (entry != mapTx.end()) {
            mapTx.modify(entry, [&](CTxMemPoolEntry& e) { e.UpdateFeeDelta(deltas.second); });
            for (const entryIter& ancestor : GetCountingAncestors(entry)) {
                mapTx.modify(ancestor, [&](CTxMemPoolEntry& e) { e.UpdateState(0, feeDelta, 0); });
            }
        }
    }
    LogPrintMessage("PrioritiseTransaction: %s priority += %f, fee += %d\n", hashText,
                    priorityDelta, FormatMoney(feeDelta));
}

void CTxMemPool::ApplyDeltas(const uint256& hash, double& priorityDelta, CAmount& feeDelta) const
{
    LOCK(cs_pool);
    const auto deltas = mapPrioritisation.find(hash);
    if (deltas == mapPrioritisation.end()) return;
    priorityDelta += deltas->second.first;
    feeDelta += deltas->second.second;
}

void CTxMemPool::ClearPrioritisation(const uint256& hash)
{
    LOCK(cs_pool);
    mapPrioritisation.erase(hash);
}

// Estimates. The estimator has no lock of its own.

void CTxMemPool::UpdateMinFee(const CFeeRate& minRelayFee)
{
    LOCK(cs_pool);
    if (minRelayFee == minPoolRelayFee) return;
    pFeeEstimator = std::make_unique<CBlockPolicyEstimator>(minRelayFee);
    minPoolRelayFee = minRelayFee;
}

CFeeRate CTxMemPool::estimateFee(int blocks) const
{
    LOCK(cs_pool);
    return pFeeEstimator->estimateFee(blocks);
}

CFeeRate CTxMemPool::estimateSmartFee(int blocks, int* answeredBlocks) const
{
    LOCK(cs_pool);
    return pFeeEstimator->estimateSmartFee(blocks, answeredBlocks, GetMinFee(GetMaxMempoolBytes()));
}

double CTxMemPool::estimatePriority(int blocks) const
{
    LOCK(cs_pool);
    return pFeeEstimator->estimatePriority(blocks);
}

double CTxMemPool::estimateSmartPriority(int blocks, int* answeredBlocks) const
{
    LOCK(cs_pool);
    return pFeeEstimator->estimateSmartPriority(blocks, answeredBlocks,
                                                GetMinFee(GetMaxMempoolBytes()));
}

bool CTxMemPool::WriteFeeEstimates(CAutoFile& file) const
{
    try {
        LOCK(cs_pool);
        file << FEE_FILE_VERSION << int32_t{CLIENT_VERSION};
        pFeeEstimator->Write(file);
        return true;
    } catch (const std::exception&) {
        LogPrintMessage(
            "CTxMemPool::WriteFeeEstimates(): unable to write policy estimator data (non-fatal)\n");
        return false;
    }
}

bool CTxMemPool::ReadFeeEstimates(CAutoFile& file)
{
    try {
        int32_t required, writer;
        file >> required >> writer;
        if (required > CLIENT_VERSION) {
            return LogPrintError(
                "CTxMemPool::ReadFeeEstimates(): up-version (%d) fee estimate file", required);
        }
        LOCK(cs_pool);
        pFeeEstimator->Read(file);
        return true;
    } catch (const std::exception&) {
        LogPrintMessage(
            "CTxMemPool::ReadFeeEstimates(): unable to read policy estimator data (non-fatal)\n");
        return false;
    }
}

CCoinsViewMemPool::CCoinsViewMemPool(CCoinsView* base, const CTxMemPool& pool)
    : CCoinsViewBacked(base), pool(pool)
{
}

bool CCoinsViewMemPool::GetCoins(const uint256& txid, CCoins& coins) const
{
    if (const CTransactionPtr tx = pool.get(txid)) {
        coins = CCoins(*tx, MEMPOOL_HEIGHT);
        return true;
    }
    return base->GetCoins(txid, coins) && !coins.IsFullySpent();
}

CTxMemPool mempool{CFeeRate(DEFAULT_MIN_RELAY_TX_FEE)};
