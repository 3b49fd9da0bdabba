#include "wallet/wallet.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/relay.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "messages/lockhooks.h"
#include "net/timedata.h"
#include "primitives/block.h"
#include "primitives/payload_class.h"
#include "util/log.h"
#include "util/misc_warning.h"
#include "util/process.h"
#include "util/random.h"
#include "validation/globals.h"
#include "validation/pool/accept.h"
#include "validation/pool/review.h"
#include "wallet/candylist.h"
#include "wallet/servicehooks.h"
#include "wallet/spend/candyclaim.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <exception>
#include <map>
#include <tuple>
#include <utility>

void CMerkleTx::SetMerkleBranch(const CBlock& block)
{
    hashBlock = block.GetHash();
    const auto found = std::ranges::find(block.vtx, GetHash(), &CTransaction::GetHash);
    const bool fFound = found != block.vtx.end();
    nIndex = fFound ? static_cast<int32_t>(found - block.vtx.begin()) : -1;
    if (!fFound) LogPrintError("SetMerkleBranch(): couldn't find tx in block");
}

bool CWalletTx::InMempool() const
{
    return mempool.exists(GetHash());
}

bool CWalletTx::WaitsForPeer() const
{
    return fUnsent && !IsAbandoned() && GetDepthInMainChain() == 0;
}

std::set<uint256> CWalletTx::GetConflicts() const
{
    std::set<uint256> conflicts;
    if (pwallet) conflicts = pwallet->GetConflicts(GetHash());
    conflicts.erase(GetHash());
    return conflicts;
}

int CWalletTx::GetRequestCount() const
{
    LOCK(pwallet->cs_wallet);
    const auto count = [this](const uint256& hash) {
        const auto found = pwallet->mapRequestCount.find(hash);
        return found == pwallet->mapRequestCount.end() ? -1 : found->second;
    };
    if (IsCoinBase()) return HasBlock() ? count(hashBlock) : -1;
    const int requests = count(GetHash());
    if (requests != 0 || !HasBlock()) return requests;
    const int blockRequests = count(hashBlock);
    return blockRequests == -1 ? 1 : blockRequests;  // another node's block has it, so it was sent
}

bool CWalletTx::WriteToDisk(CWalletDB& walletdb) const
{
    return walletdb.WriteTx(GetHash(), *this);
}

bool CWalletTx::RelayWalletTransaction(CConnman* connman, bool fLockRequest) const
{
    // A lock is no block: the miners still need it.
    if (IsCoinBase() || IsAbandoned() || GetDepthInMainChain(false) != 0 || !InMempool())
        return false;
    LogPrintMessage("Relaying wtx %s\n", GetHash().ToString());
    if (fUnsent) OfferTransaction(GetHash());
    if (!connman) return false;
    // What cannot be locked goes out all the same.
    if (fLockRequest && CanRequestLock(*this) && ProcessLockRequest(*this, *connman)) {
        AcceptLockRequest(*this, *connman);
    }
    connman->RelayTransaction(*this);
    return true;
}

isminetype CWallet::IsMine(const CTxOut& txout) const
{
    if (!BringsCoins(txout) && !IsAssetOutput(txout)) return MINE_NO;
    return ::IsMine(*this, txout.scriptPubKey);
}

isminetype CWallet::IsMine(const CTxIn& txin) const
{
    LOCK(cs_wallet);
    const auto found = mapWallet.find(txin.prevout.hash);
    if (found == mapWallet.end() || txin.prevout.n >= found->second.vout.size()) return MINE_NO;
    return IsMine(found->second.vout[txin.prevout.n]);
}

// Candy that was put aside can be claimed only while a block holds it.
static void UnlistCandy(const CTransaction& tx)
{
    for (uint32_t i = 0; i < tx.vout.size(); ++i) {
        if (GetPayloadClass(tx.vout[i]) == PAYLOAD_PUT_CANDY &&
            RemoveFromCandyList(COutPoint(tx.GetHash(), i))) {
            uiInterface.NotifyGetCandyListChanged();
        }
    }
}

void CWallet::SyncTransaction(const CTransaction& tx, const CBlock* pblock)
{
    if (!pblock) UnlistCandy(tx);
    LOCK2(cs_main, cs_wallet);
    const size_t nKeys = mapHdPubKeys.size();
    const bool fInvolved = AddToWalletIfInvolvingMe(tx, pblock, true);
    // Earlier blocks may have paid keys that only this payment led to: the next start looks there.
    if (mapHdPubKeys.size() > nKeys) fKeysMissing = true;
    if (!fInvolved) return;
    ReviewClaimedCandy(tx);
    // It may have lost its block, or its place in the pool.
    if (!pblock && fBroadcastTransactions) setToSubmit.insert(tx.GetHash());
}

static void Announce(CWallet& wallet, const uint256& hash, bool fNew)
{
    wallet.NotifyTransactionChanged(&wallet, hash, fNew ? CHANGE_NEW : CHANGE_UPDATED);
    RunNotifyCommand("-walletnotify", hash.GetHex());
}

bool CWallet::AddToWalletIfInvolvingMe(const CTransaction& tx, const CBlock* pblock, bool fUpdate)
{
    const uint256& txid = tx.GetHash();
    const bool fExisted = mapWallet.count(txid) > 0;
    if (pblock && (!fExisted || fRivals)) {
        for (const CTxIn& txin : tx.vin) {
            const auto [begin, end] = mapTxSpends.equal_range(txin.prevout);
            if (begin == end || IsCandyClaimInput(txin)) continue;
            for (auto spend = begin; spend != end; ++spend) {
                const uint256& other = spend->second->GetHash();
                if (other == txid) continue;
                const uint256 hashBlock = pblock->GetHash();
                LogPrintMessage(
                    "Transaction %s (in block %s) conflicts with wallet transaction %s (both spend "
                    "%s:%i)\n",
                    txid.ToString(), hashBlock.ToString(), other.ToString(),
                    txin.prevout.hash.ToString(), txin.prevout.n);
                MarkConflicted(hashBlock, other, true);
            }
        }
    }

    if (fExisted && !fUpdate) return false;
    // An input of the wallet counts whatever it is worth: its output is gone.
    const auto mine = [this](const auto& item) { return IsMine(item) != MINE_NO; };
    if (!fExisted && std::none_of(tx.vout.begin(), tx.vout.end(), mine) &&
        std::none_of(tx.vin.begin(), tx.vin.end(), mine)) {
        return false;
    }

    if (TakeOutUsedKeys(tx) && pblock) {
        // Earlier transactions of the block that pay the new keys were not recognised.
        for (const CTransaction& other : pblock->vtx) {
            if (other.GetHash() == txid) break;
            if (mapWallet.count(other.GetHash()) == 0) {
                AddToWalletIfInvolvingMe(other, pblock, fUpdate);
            }
        }
    }
    CWalletTx wtx(this, tx);
    if (pblock) wtx.SetMerkleBranch(*pblock);
    // A deposit is there whatever the disk says, and SetBestChain stores it later.
    if (!AddToWallet(std::move(wtx), false, nullptr)) Announce(*this, txid, !fExisted);
    return true;
}

// There is room for one warning, so another one stays.
static void WarnOfWalletFile(bool fFailing)
{
    const std::string warning =
        _("Warning: The wallet file cannot be written. Make sure that there is room on the disk.");
    if (GetMiscWarning() != (fFailing ? "" : warning)) return;
    SetMiscWarning(fFailing ? warning : "");
    uiInterface.NotifyAlertChanged(uint256(), CHANGE_UPDATED);
}

// Not made durable at once: the flushing thread does that, and a payment in a block comes back.
bool CWallet::StoreTx(const CWalletTx& wtx, CWalletDB* pwalletdb)
{
    const uint256& hash = wtx.GetHash();
    const bool fStored =
        Store([&](CWalletDB& db) { return wtx.WriteToDisk(db); }, pwalletdb, false);
    if (fStored) {
        setUnstored.erase(hash);
    } else {
        setUnstored.insert(hash);
        LogPrintError("CWallet: transaction %s could not be written to the wallet file",
                      hash.ToString());
    }
    WarnOfWalletFile(!setUnstored.empty());
    return fStored;
}

// The time to show for a transaction that was first seen in a block: between that of the newest
// transaction known before it and the present, and the block's own time if that lies there.
uint32_t CWallet::SmartTime(const CWalletTx& wtx, int64_t nBlockTime) const
{
    static constexpr int64_t TOLERANCE = 300;
    int64_t latestNow = wtx.nTimeReceived;
    const int64_t latestTolerated = latestNow + TOLERANCE;
    int64_t latestEntry = 0;
    for (auto item = mapOrderedTx.rbegin(); item != mapOrderedTx.rend(); ++item) {
        const auto [other, entry] = item->second;
        const int64_t time = other ? other->GetTxTime() : entry->nTime;
        if (time > latestTolerated) continue;
        latestEntry = time;
        latestNow = std::max(latestNow, time);
        break;
    }
    return static_cast<uint32_t>(std::max(latestEntry, std::min(nBlockTime, latestNow)));
}

// True for one that -zapwallettxes has set aside. It may come back after the scan, with its block.
bool CWallet::RestoreNotes(CWalletTx& wtx, CWalletDB* pwalletdb) const
{
    CWalletTx old;
    const auto read = [&](CWalletDB& db) { return db.ReadTxAside(wtx.GetHash(), old); };
    if (!fFileBacked || !Store(read, pwalletdb, false)) return false;
    wtx.mapValue = old.mapValue;
    wtx.vOrderForm = old.vOrderForm;
    wtx.nTimeReceived = old.nTimeReceived;
    wtx.nTimeSmart = old.nTimeSmart;
    wtx.fFromMe = old.fFromMe;
    wtx.strFromAccount = old.strFromAccount;
    wtx.nOrderPos = old.nOrderPos;
    return true;
}

bool CWallet::AddToWallet(CWalletTx wtxIn, bool fFromLoadWallet, CWalletDB* pwalletdb)
{
    const uint256 hash = wtxIn.GetHash();
    int64_t nHeight = g_nChainHeight + 1;
    int64_t nBlockTime = 0;
    bool fBlockKnown = false;
    if (!wtxIn.IsMarkedConflicted()) {
        LOCK(cs_main);
        if (const CBlockIndex* index = LookupBlockIndex(wtxIn.hashBlock)) {
            fBlockKnown = true;
            nHeight = index->nHeight;
            nBlockTime = index->GetBlockTime();
        } else if (!fFromLoadWallet) {
            LogPrintMessage("CWallet::AddToWallet, failed find height for tx: %s\n",
                            hash.ToString());
        }
    }

    if (fFromLoadWallet) {
        // The file has them in the order of their hashes.
        CWalletTx& wtx =
            mapWallet.insert_or_assign(mapWallet.end(), hash, std::move(wtxIn))->second;
        wtx.nCachedHeight = nHeight;
        wtx.BindWallet(this);
        if (wtx.fUnsent) mapRequestCount[hash] = 0;
        return true;  // LinkLoaded does the rest for all of them
    }

    LOCK(cs_wallet);
    const auto [found, fInserted] = mapWallet.try_emplace(hash, std::move(wtxIn));
    CWalletTx& wtx = found->second;
    wtx.nCachedHeight = nHeight;
    wtx.BindWallet(this);

    bool fUpdated = false;
    const bool fNoted = fInserted && RestoreNotes(wtx, pwalletdb);
    if (fInserted) {
        if (!fNoted) {
            wtx.nTimeReceived = static_cast<uint32_t>(GetAdjustedTime());
            wtx.nOrderPos = IncOrderPosNext(pwalletdb);
            wtx.nTimeSmart = fBlockKnown ? SmartTime(wtx, nBlockTime) : wtx.nTimeReceived;
        }
        mapOrderedTx.emplace(wtx.nOrderPos, TxPair(&wtx, nullptr));
        if (!fBlockKnown && wtx.HasBlock()) {
            LogPrintMessage("AddToWallet(): found %s in block %s not in index\n", hash.ToString(),
                            wtx.hashBlock.ToString());
        }
        AddToSpends(wtx);
        AddPayees(wtx);
        accountSums.Add(hash);
        // Payments that were known before this one brought their coins now spend the wallet's.
        for (auto spend = mapTxSpends.lower_bound(COutPoint(hash, 0));
             spend != mapTxSpends.end() && spend->first.hash == hash; ++spend) {
            spend->second->MarkDirty();
            accountSums.Change(spend->second->GetHash());
            mixingRounds.Forget();
        }
    } else {
        accountSums.Change(hash);
        const auto take = [&](auto& field, const auto& value) {
            fUpdated |= field != value;
            field = value;
        };
        if (wtxIn.HasBlock()) take(wtx.hashBlock, wtxIn.hashBlock);
        if (wtxIn.hashBlock.IsNull() && wtx.IsAbandoned()) take(wtx.hashBlock, uint256());
        if (wtxIn.nIndex != -1) take(wtx.nIndex, wtxIn.nIndex);
        if (wtxIn.fFromMe) take(wtx.fFromMe, wtxIn.fFromMe);
    }

    if (fInserted || fUpdated) {
        UpdateUnspentAround(wtx);
        LogPrintMessage("AddToWallet %s  %s%s\n", hash.ToString(), fInserted ? "new" : "",
                        fUpdated ? "update" : "");
        if (!StoreTx(wtx, pwalletdb)) return false;
        if (fNoted) Store([&](CWalletDB& db) { return db.EraseTxAside(hash); }, pwalletdb, false);
    }

    Announce(*this, hash, fInserted);
    return true;
}

void CWallet::RemoveFromMemory(const uint256& hash)
{
    const auto found = mapWallet.find(hash);
    if (found == mapWallet.end()) return;
    const std::vector<CTxIn> vin = found->second.vin;
    RemovePayees(found->second);
    for (uint32_t i = 0; i < found->second.vout.size(); ++i) ownUnspent.erase({hash, i});
    std::erase_if(mapOrderedTx,
                  [&](const auto& item) { return item.second.first == &found->second; });
    for (const CTxIn& txin : vin) {
        const auto [begin, end] = mapTxSpends.equal_range(txin.prevout);
        for (auto spend = begin; spend != end;) {
            const bool own = spend->second == &found->second;
            spend = own ? mapTxSpends.erase(spend) : std::next(spend);
        }
    }
    mapWallet.erase(found);
    accountSums.Remove(hash);
    setUnstored.erase(hash);
    WarnOfWalletFile(!setUnstored.empty());
    for (const CTxIn& txin : vin) UpdateUnspent(txin.prevout);
    NotifyTransactionChanged(this, hash, CHANGE_DELETED);
}

std::vector<uint256> CWallet::MarkWithDescendants(
    const uint256& hashTx, const uint256& mark,
    const std::function<bool(const CWalletTx&)>& applies, bool fStore)
{
    std::vector<uint256> marked;
    std::set<uint256> todo = {hashTx};
    std::set<uint256> done;
    while (!todo.empty()) {
        const uint256 now = todo.extract(todo.begin()).value();
        done.insert(now);
        const auto found = mapWallet.find(now);
        if (found == mapWallet.end() || !applies(found->second)) continue;

        CWalletTx& wtx = found->second;
        wtx.nIndex = -1;
        wtx.hashBlock = mark;
        wtx.MarkDirty();
        accountSums.Change(now);
        if (fStore) StoreTx(wtx, nullptr);
        marked.push_back(now);

        for (auto spend = mapTxSpends.lower_bound(COutPoint(now, 0));
             spend != mapTxSpends.end() && spend->first.hash == now; ++spend) {
            const uint256& spender = spend->second->GetHash();
            if (done.count(spender) == 0) todo.insert(spender);
        }
    }
    for (const uint256& hash : marked) UpdateUnspentAround(mapWallet.at(hash));
    return marked;
}

void CWallet::MarkConflicted(const uint256& hashBlock, const uint256& hashTx, bool fStore)
{
    LOCK2(cs_main, cs_wallet);
    const CBlockIndex* index = LookupBlockIndex(hashBlock);
    if (!index || !chainActive.Contains(index)) return;
    const int conflictDepth = index->nHeight - chainActive.Height() - 1;
    // A deeper conflict stays: it is the one less likely to go away.
    MarkWithDescendants(
        hashTx, hashBlock,
        [=](const CWalletTx& wtx) { return conflictDepth < wtx.GetDepthInMainChain(); }, fStore);
}

// A conflict, or a reward that another branch has never paid out. That branch lasts as long as its
// first block.
static uint256 FindBlockAgainst(const CWalletTx& wtx)
{
    if (wtx.IsMarkedConflicted()) return wtx.hashBlock;
    const CBlockIndex* block = wtx.IsCoinBase() ? LookupBlockIndex(wtx.hashBlock) : nullptr;
    // The chain is empty when a start follows on one that ended early in a -reindex.
    const CBlockIndex* fork = block ? chainActive.FindFork(block) : nullptr;
    if (!fork || fork == block) return {};
    const CBlockIndex* rival = chainActive.Next(fork);
    return rival ? rival->GetBlockHash() : uint256();
}

void CWallet::RuleOutSpenders(bool fStore)
{
    for (const auto& [hash, wtx] : mapWallet) {
        const uint256 hashBlock = FindBlockAgainst(wtx);
        if (hashBlock.IsNull()) continue;
        for (auto spend = mapTxSpends.lower_bound(COutPoint(hash, 0));
             spend != mapTxSpends.end() && spend->first.hash == hash; ++spend) {
            MarkConflicted(hashBlock, spend->second->GetHash(), fStore);
        }
    }
}

bool CWallet::AbandonTransaction(const uint256& hashTx)
{
    LOCK2(cs_main, cs_wallet);
    const CWalletTx* wtx = GetWalletTx(hashTx);
    if (!wtx || wtx->GetDepthInMainChain() > 0 || wtx->InMempool()) return false;
    std::map<uint256, std::pair<uint256, int32_t>> before;
    const auto applies = [&](const CWalletTx& tx) {
        if (tx.GetDepthInMainChain() != 0 || tx.IsAbandoned() || tx.InMempool()) return false;
        before[tx.GetHash()] = {tx.hashBlock, tx.nIndex};
        return true;
    };
    const auto isUnstored = [&](const uint256& hash) { return setUnstored.contains(hash); };
    bool fStored = false;
    try {
        FileTransaction file(*this);
        const std::vector<uint256> marked =
            MarkWithDescendants(hashTx, CMerkleTx::ABANDON_HASH, applies, true);
        fStored = std::ranges::none_of(marked, isUnstored) && file.Commit();
    } catch (const std::exception& e) {
        LogPrintError("AbandonTransaction: %s", e.what());
    }
    if (!fStored) {
        // The next start would send what only the memory has given up.
        for (const auto& [hash, place] : before) {
            CWalletTx& tx = mapWallet.at(hash);
            std::tie(tx.hashBlock, tx.nIndex) = place;
            tx.MarkDirty();
            accountSums.Change(hash);
            setUnstored.insert(hash);
        }
        for (const auto& [hash, place] : before) UpdateUnspentAround(mapWallet.at(hash));
        return LogPrintError("AbandonTransaction: %s could not be stored as given up",
                             hashTx.ToString());
    }
    for (const auto& [hash, place] : before) NotifyTransactionChanged(this, hash, CHANGE_UPDATED);
    return true;
}

void CWallet::ReacceptWalletTransactions()
{
    if (!fBroadcastTransactions || fReindex || fImporting) return;
    LOCK2(cs_main, cs_wallet);
    for (const auto& [hash, wtx] : mapWallet) {
        if (!wtx.IsCoinBase() && wtx.GetDepthInMainChain(false) == 0) setToSubmit.insert(hash);
    }
    SubmitWaiting();
}

void CWallet::SubmitWaiting()
{
    // What a block had ruled out left its coins to newer ones, and does not take them back. A copy
    // is no newer payment: a producer can make one that no pool takes.
    const auto isReplaced = [this](const CWalletTx& wtx) {
        return fRivals && std::ranges::any_of(wtx.vin, [&](const CTxIn& txin) {
                   const auto [begin, end] = mapTxSpends.equal_range(txin.prevout);
                   return std::any_of(begin, end, [&](const auto& spend) {
                       const CWalletTx& other = *spend.second;
                       return other.nOrderPos > wtx.nOrderPos && !other.IsAbandoned() &&
                              other.GetDepthInMainChain(false) == 0 && !other.IsEquivalentTo(wtx);
                   });
               });
    };
    std::multimap<int64_t, const CWalletTx*> waiting;
    for (const uint256& hash : setToSubmit) {
        const CWalletTx* wtx = GetWalletTx(hash);
        if (wtx && !wtx->IsAbandoned() && wtx->GetDepthInMainChain(false) == 0) {
            waiting.emplace(wtx->nOrderPos, wtx);
        }
    }
    setToSubmit.clear();
    for (const auto& [position, wtx] : waiting) {
        CValidationState state;
        if (!wtx->InMempool() &&
            (isReplaced(*wtx) ||
             !AcceptToMemoryPool(mempool, state, *wtx, false, nullptr, false, true))) {
            if (IsRuledOut(*wtx)) {
                MarkConflicted(chainActive.Tip()->GetBlockHash(), wtx->GetHash(), true);
            } else {
                setToSubmit.insert(wtx->GetHash());
            }
        } else if (wtx->fUnsent) {
            OfferTransaction(wtx->GetHash());
        }
    }
}

void CWallet::UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork, bool initialDownload)
{
    LOCK2(cs_main, cs_wallet);
    // After blocks were only taken back, the other branch begins with the next one.
    const bool otherBranch = std::exchange(pindexLastTip, tip == fork ? nullptr : tip) != fork;
    if (otherBranch) {
        // Payments that a block had ruled out spend their inputs again once it is gone.
        MarkDirty();
        RuleOutSpenders(true);
    }
    nLastTipTime = tip->GetBlockTime();
    if (initialDownload) return;
    // The disk may have room again.
    if (!setUnstored.empty()) SetBestChain(chainActive.GetLocator(tip));
    if (otherBranch) {
        ReacceptWalletTransactions();  // such payments are in no pool and do not wait
    } else {
        SubmitWaiting();
    }
}

void CWallet::ResendWalletTransactions(int64_t nBestBlockTime, CConnman* connman)
{
    const int64_t now = GetSteadyTime();
    if (now < nNextResend || !fBroadcastTransactions) return;
    const bool fFirst = nNextResend == 0;
    nNextResend = now + GetRand(30 * 60);  // not to be told from other senders by the time
    if (fFirst || nBestBlockTime < nLastResend) return;

    nLastResend = now;
    const int64_t nBestBlockDate = GetTime() - (now - nBestBlockTime);
    const std::vector<uint256> relayed =
        ResendWalletTransactionsBefore(nBestBlockDate - 5 * 60, connman);
    if (!relayed.empty()) {
        LogPrintMessage("%s: rebroadcast %u unconfirmed transactions\n", "ResendWalletTransactions",
                        relayed.size());
    }
}

std::vector<uint256> CWallet::ResendWalletTransactionsBefore(int64_t nTime, CConnman* connman)
{
    LOCK2(cs_main, cs_wallet);
    std::multimap<uint32_t, const CWalletTx*> byTime;
    for (const auto& [hash, wtx] : mapWallet) {
        if (wtx.nTimeReceived <= nTime) byTime.emplace(wtx.nTimeReceived, &wtx);
        // The pool sends no signal for a transaction that it drops.
        if (fBroadcastTransactions && wtx.GetDepthInMainChain(false) == 0 &&
            wtx.GetDebit(MINE_ALL) > 0) {
            setToSubmit.insert(hash);
        }
    }
    SubmitWaiting();
    std::vector<uint256> relayed;
    for (const auto& [time, wtx] : byTime) {
        if (wtx->RelayWalletTransaction(connman)) relayed.push_back(wtx->GetHash());
    }
    return relayed;
}

void CWallet::SetBestChain(const CBlockLocator& locator)
{
    LOCK(cs_wallet);
    for (const uint256& hash : std::set<uint256>(setUnstored)) {
        if (!StoreTx(mapWallet.at(hash), nullptr)) return;
    }
    if (nUnscannedFrom != -1 || !setScansFrom.empty() || fKeysMissing) return;
    Store([&](CWalletDB& walletdb) { return walletdb.WriteBestBlock(locator); });
}

bool CWallet::UpdatedTransaction(const uint256& hash)
{
    LOCK(cs_wallet);
    if (mapWallet.count(hash) == 0) return false;
    NotifyTransactionChanged(this, hash, CHANGE_UPDATED);
    return true;
}

void CWallet::Inventory(const uint256& hash)
{
    LOCK(cs_wallet);
    const auto found = mapRequestCount.find(hash);
    if (found == mapRequestCount.end()) return;
    ++found->second;
    SetUnsent(hash, false);
}

void CWallet::ResetRequestCount(const uint256& hash)
{
    LOCK(cs_wallet);
    mapRequestCount[hash] = 0;
    SetUnsent(hash, true);
}

void CWallet::SetUnsent(const uint256& hash, bool fUnsent)
{
    const auto found = mapWallet.find(hash);
    if (found == mapWallet.end() || found->second.fUnsent == fUnsent) return;
    found->second.fUnsent = fUnsent;
    StoreTx(found->second, nullptr);
    NotifyTransactionChanged(this, hash, CHANGE_UPDATED);
}
