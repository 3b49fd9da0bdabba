#include "messages/txrelay.h"

#include <algorithm>
#include <deque>
#include <optional>
#include <set>

#include "assets/txcheck.h"
#include "chain/chain.h"
#include "connections/local.h"
#include "consensus/limits.h"
#include "consensus/validation_state.h"
#include "keys/pubkey.h"
#include "mempool/txmempool.h"
#include "messages/extensions.h"
#include "messages/handlers.h"
#include "messages/itemrequests.h"
#include "messages/lockhooks.h"
#include "messages/mixingbroadcast.h"
#include "messages/mixinghooks.h"
#include "messages/orphans.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "messages/questiontime.h"
#include "net/bloom.h"
#include "primitives/payload_class.h"
#include "script/interpreter.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/options.h"
#include "util/time.h"
#include "validation/inputs.h"
#include "validation/lookups.h"
#include "validation/pool/accept.h"
#include "validation/tx_check.h"

namespace
{
// What follows a mixing transaction.
constexpr size_t MAX_SIGNER_BYTES = 200;

// Ordinary payments take less, whatever is wrong with them.
constexpr int64_t COSTLY_MICROS = 5000;

// Within this time, in seconds, a payment reaches everybody.
constexpr int64_t SPREADING_TIME = 60;

uint256 hashTipOfRejects;

// What was refused at that tip, so that it is not asked for again. Draws a random number when it is
// made, which must not happen before main().
CRollingBloomFilter& RecentRejects()
{
    static CRollingBloomFilter filter(120000, 0.000001);
    return filter;
}

bool IsInCoins(const uint256& txid)
{
    // Peers may ask for any number of ids: they do not stay in the cache.
    const bool fCached = pcoinsTip->HaveCoinsInCache(txid);
    const bool fHave = pcoinsTip->HaveCoins(txid);
    if (!fCached) pcoinsTip->Uncache(txid);
    return fHave;
}

bool HaveTransaction(const uint256& txid)
{
    const uint256 hashTip = chainActive.Tip()->GetBlockHash();
    if (hashTip != hashTipOfRejects) {
        ForgetRejects();
        hashTipOfRejects = hashTip;
    }
    return RecentRejects().contains(txid) || mempool.exists(txid) ||
           mapOrphanTransactions.contains(txid) || IsInCoins(txid);
}

// Nothing when the transaction may be offered to the pool, else what became of the message.
std::optional<bool> CheckMixingTransaction(const CUmbrixBroadcastTx& record)
{
    const uint256& hash = record.tx.GetHash();
    const COutPoint& collateral = record.masternodeVin.prevout;
    if (HaveMixingBroadcast(hash)) {
        LogPrintCategory("mixwell", "UBTX -- Already have %s, skipping...\n", hash.ToString());
        return true;
    }
    CPubKey key;
    bool fAllowed = false;
    if (!GetMixingPermission(collateral, key, fAllowed)) {
        LogPrintCategory("mixwell", "UBTX -- Can't find masternode %s to verify %s\n",
                         collateral.ToStringShort(), hash.ToString());
        return false;
    }
    if (!fAllowed) {
        LogPrintCategory("mixwell", "UBTX -- Masternode %s is sending too many transactions %s\n",
                         collateral.ToStringShort(), hash.ToString());
        return true;
    }
    if (!record.CheckSignature(key)) {
        LogPrintCategory("mixwell", "UBTX -- CheckSignature() failed for %s\n", hash.ToString());
        return false;
    }
    LogPrintMessage("UBTX -- Got Masternode transaction %s\n", hash.ToString());
    return std::nullopt;
}

// The score for a refused transaction: none when an honest peer may have sent it.
int GetScore(const CValidationState& state)
{
    int nDoS = 0;
    return state.IsInvalid(nDoS) && IsSenderAtFault(state) ? nDoS : 0;
}

// The transactions that waited for this one, and those that waited for them.
void AcceptOrphansOf(const uint256& txid, CConnman& connman)
{
    std::deque<uint256> accepted{txid};
    std::set<uint256> finished;
    std::set<NodeId> misbehaving;
    for (; !accepted.empty(); accepted.pop_front()) {
        const auto spenders = mapOrphanTransactionsByPrev.find(accepted.front());
        if (spenders == mapOrphanTransactionsByPrev.end()) continue;
        for (const uint256& hash : spenders->second) {
            const COrphanTx& orphan = mapOrphanTransactions.at(hash);
            if (finished.contains(hash) || misbehaving.contains(orphan.fromPeer)) continue;
            const int64_t nStart = GetSteadyMicros();
            CValidationState state;
            bool fMissingInputs = false;
            if (AcceptToMemoryPool(mempool, state, *orphan.tx, true, &fMissingInputs)) {
                LogPrintCategory("mempool", "   accepted orphan tx %s\n", hash.ToString());
                connman.RelayTransaction(*orphan.tx);
                accepted.push_back(hash);
                finished.insert(hash);
            } else if (!fMissingInputs) {
                if (const int nDoS = GetScore(state); nDoS > 0) {
                    Misbehaving(orphan.fromPeer, nDoS);
                    misbehaving.insert(orphan.fromPeer);
                    LogPrintCategory("mempool", "   invalid orphan tx %s\n", hash.ToString());
                }
                LogPrintCategory("mempool", "   removed orphan tx %s\n", hash.ToString());
                finished.insert(hash);
                RecentRejects().insert(hash);
                refusedPayments.TimeFor(orphan.tx->GetTotalSize()).Charge(nStart);
            }
            mempool.check(*pcoinsTip);
        }
    }
    for (const uint256& hash : finished) EraseOrphanTx(hash);
}

void OnAccepted(PeerMessage& message, const CInv& inv, const CUmbrixBroadcastTx& record)
{
    const CTransaction& tx = record.tx;
    CNode& from = message.from;
    if (inv.type == MSG_UBTX) {
        LogPrintMessage("UBTX -- Masternode transaction accepted, txid=%s, peer=%d\n",
                        inv.hash.ToString(), from.id);
        AddMixingBroadcast(record);
        // Not sooner: any peer can replay an old record.
        DisallowMixing(record.masternodeVin.prevout);
    } else if (inv.type == MSG_TXLOCK_REQUEST) {
        LogPrintMessage("TXLOCKREQUEST -- Transaction Lock Request accepted, txid=%s, peer=%d\n",
                        inv.hash.ToString(), from.id);
        AcceptLockRequest(tx, message.connman);
    }
    mempool.check(*pcoinsTip);
    message.connman.RelayTransaction(tx);
    from.nLastTXTime = GetSteadyMicros();
    LogPrintCategory("mempool", "AcceptToMemoryPool: peer=%d: accepted %s (poolsz %u txn, %u kB)\n",
                     from.id, inv.hash.ToString(), mempool.size(),
                     mempool.DynamicMemoryUsage() / 1000);
    AcceptOrphansOf(inv.hash, message.connman);
}

void OnOrphaned(const CTransaction& tx, NodeId peer)
{
    AddOrphanTx(tx, peer);
    const int64_t nMaxOrphans = std::max<int64_t>(0, GetNumberOption("-maxorphantx"));
    const unsigned int nEvicted = LimitOrphanTxSize(std::min<int64_t>(nMaxOrphans, UINT32_MAX));
    if (nEvicted > 0) {
        LogPrintCategory("mempool", "mapOrphan overflow, removed %u tx\n", nEvicted);
    }
}

bool IsDoubleSpend(const CValidationState& state)
{
    const std::string reason = state.GetRejectReason();
    return reason == "tx-txlock-conflict" || reason == "tx-txlockreq-mempool-conflict" ||
           reason == "txlockreq-tx-mempool-conflict";
}

// Whether no peer would punish us for a lock request that our pool refused.
bool IsSound(const CTransaction& tx, const CValidationState& state)
{
    if (IsSenderAtFault(state)) return false;
    // The pool stopped at its first objection. A cheat can name another user's coins, and a peer
    // that has no such objection goes on and punishes us for what it finds.
    const int height = chainActive.Height() + 1;
    std::vector<int> inputHeights;
    for (const CTxIn& in : tx.vin) inputHeights.push_back(GetUTXOHeight(in.prevout));
    CValidationState rest;
    CPayloadsSoFar alone;
    const CCoinsViewCache view(pcoinsTip.get());
    return CheckInputs(tx, rest, view, true, STANDARD_VERIFY_FLAGS, false) &&
           !ExistForbidTxin(height, inputHeights) && CheckAssetTxInputAndOutput(tx, rest, view) &&
           CheckAppTransaction(tx, rest, view, alone, height, false);
}

// The peers have to learn of a conflict, and one rival for each coin tells them. But what has votes
// has to reach everybody, and binds this node also when its own pool is stricter than the
// masternodes'.
void OnLockRequestRefused(const CTransaction& tx, const CValidationState& state, CConnman& connman)
{
    const bool fNeeded = HasVotedCoin(tx) || (IsDoubleSpend(state) && !HasRejectedRival(tx));
    if (!fNeeded || !IsSound(tx, state)) return ForgetLockRequest(tx);
    RejectLockRequest(tx);
    connman.RelayTransaction(tx);
}

void OnRefused(PeerMessage& message, const CInv& inv, const CTransaction& tx,
               const CValidationState& state)
{
    RecentRejects().insert(inv.hash);
    int nDoS = 0;
    // A node that passes on an invalid transaction is punished for it by its own peers.
    const bool fHarmless = !state.IsInvalid(nDoS) || nDoS == 0;
    if (inv.type == MSG_TXLOCK_REQUEST) OnLockRequestRefused(tx, state, message.connman);
    if (!message.from.fWhitelisted || !GetBoolOption("-whitelistforcerelay")) return;
    if (fHarmless) {
        LogPrintMessage("Force relaying tx %s from whitelisted peer=%d\n", inv.hash.ToString(),
                        message.from.id);
        message.connman.RelayTransaction(tx);
    } else {
        LogPrintMessage("Not relaying invalid transaction %s from whitelisted peer=%d (%s)\n",
                        inv.hash.ToString(), message.from.id, FormatStateMessage(state));
    }
}

void TellSender(PeerMessage& message, const uint256& txid, const CValidationState& state)
{
    if (!state.IsInvalid()) return;
    CNode& from = message.from;
    LogPrintCategory("mempoolrej", "%s from peer=%d was not accepted: %s\n", txid.ToString(),
                     from.id, FormatStateMessage(state));
    if (state.GetRejectCode() < REJECT_INTERNAL) {
        PushReject(&from, message.connman, message.command, state.GetRejectCode(),
                   state.GetRejectReason(), txid);
    }
    Misbehaving(from.id, GetScore(state));
}

// False for a lock request that is wrong.
bool OfferToPool(PeerMessage& message, const CInv& inv, const CUmbrixBroadcastTx& record)
{
    const CTransaction& tx = record.tx;
    const bool fLockRequest = inv.type == MSG_TXLOCK_REQUEST;
    if (fLockRequest && !ProcessLockRequest(tx, message.connman)) {
        LogPrintCategory("quicklock", "TXLOCKREQUEST -- failed %s\n", inv.hash.ToString());
        // The payer may be a block ahead, and has to offer it again.
        if (!mempool.exists(inv.hash)) {
            PushReject(&message.from, message.connman, message.command, REJECT_NONSTANDARD,
                       "txlockreq-invalid", inv.hash);
        }
        return false;
    }
    CValidationState state;
    bool fMissingInputs = false;
    const auto accept = [&] {
        if (inv.type == MSG_UBTX) {
            return AcceptMixingTransaction(state, tx, MixingOffer::FROM_PEER, &fMissingInputs);
        }
        // The transaction of a request may have come by itself first.
        return (fLockRequest && mempool.exists(inv.hash)) ||
               AcceptToMemoryPool(mempool, state, tx, true, &fMissingInputs);
    };
    if (!AlreadyHave(inv) && accept()) {
        OnAccepted(message, inv, record);
    } else if (fMissingInputs) {
        OnOrphaned(tx, message.from.id);
    } else {
        OnRefused(message, inv, tx, state);
    }
    TellSender(message, inv.hash, state);
    return true;
}
}  // namespace

bool IsOriginSecret(const CTxMemPoolEntry& entry)
{
    const int64_t nAge = GetTime() - entry.GetTime();
    return nAge >= 0 && nAge < SPREADING_TIME;  // the clock may have been set back
}

bool HasOnlyPayments(const CTransaction& tx, bool fLockRequest)
{
    const auto refuse = [&](const char* what) {
        LogPrintMessage("%s tx is conflicted with %s\n", fLockRequest ? "quicklock" : "mixwell",
                        what);
        return false;
    };
    for (const CTxOut& out : tx.vout) {
        if (out.nUnlockedHeight > 0) return refuse("locked txout");
        const PayloadClass nClass = GetPayloadClass(out).value_or(PAYLOAD_UNKNOWN);
        if (IsAppClass(nClass) && !(fLockRequest && nClass == PAYLOAD_EXTEND_DATA)) {
            return refuse(fLockRequest ? "app txout (beyond create extend txout)" : "app txout");
        }
        if (IsAssetClass(nClass)) return refuse("asset txout");
    }
    return true;
}

bool AlreadyHave(const CInv& inv)
{
    if (inv.type == MSG_TX) return HaveTransaction(inv.hash);
    if (inv.type == MSG_BLOCK) return LookupBlockIndex(inv.hash) != nullptr;
    return HaveExtensionItem(inv);
}

void ForgetRejects()
{
    RecentRejects().reset();
}

bool AcceptsTransactionsFrom(const CNode& node)
{
    return fRelayTxes || (node.fWhitelisted && GetBoolOption("-whitelistrelay"));
}

bool HandleTransaction(PeerMessage& message)
{
    CNode& from = message.from;
    const size_t nBytes = message.payload.size();
    if (nBytes > MAX_TX_BYTES + MAX_SIGNER_BYTES) {
        if (message.command == NetMsgType::TX) message.Punish(100);
        return LogPrintError("message %s size = %u", message.command, nBytes);
    }
    CInv inv(MSG_TX, uint256());
    CUmbrixBroadcastTx record;  // only a mixing transaction fills more than the transaction
    if (message.command == NetMsgType::UBTX) {
        inv.type = MSG_UBTX;
        message.payload >> record;
    } else {
        if (message.command == NetMsgType::TXLOCKREQUEST) inv.type = MSG_TXLOCK_REQUEST;
        message.payload >> record.tx;
    }
    const CTransaction& tx = record.tx;
    inv.hash = tx.GetHash();
    if (!AcceptsTransactionsFrom(from)) {
        LogPrintCategory("net", "transaction sent in violation of protocol peer=%d\n", from.id);
        return true;
    }
    if (inv.type != MSG_TX && !HasOnlyPayments(tx, inv.type == MSG_TXLOCK_REQUEST)) return false;

    from.AddInventoryKnown(inv);
    itemRequests.Finish(from.id, inv);
    if (inv.type == MSG_UBTX) {
        if (const std::optional<bool> fHandled = CheckMixingTransaction(record)) return *fHandled;
    }

    LOCK(cs_main);
    const int64_t nStart = GetSteadyMicros();
    const bool fHandled = OfferToPool(message, inv, record);
    if (!mempool.exists(inv.hash)) {
        refusedPayments.TimeFor(nBytes).Charge(nStart);
        if (GetSteadyMicros() - nStart > COSTLY_MICROS) from.nLastTXTime = 0;
    }
    return fHandled;
}
