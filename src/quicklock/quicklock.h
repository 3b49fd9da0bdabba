#pragma once

#include "primitives/amount.h"
#include "primitives/transaction.h"

#include <atomic>

class CBlock;
class CBlockIndex;
class CConnman;
class COutPoint;

// A transaction whose sender asks for a lock of its inputs.
class CTxLockRequest : public CTransaction
{
public:
    explicit CTxLockRequest(const CTransaction& tx) : CTransaction(tx) {}

    // Whether its inputs are confirmed, its amount is within the limit and its fee is high enough.
    bool IsValid() const;
    // The fee that it must pay at least: masternodes vote on each input.
    CAmount GetMinFee() const;
    // The votes that it has when every masternode that may vote has voted.
    int GetMaxSignatures() const;
};

// Locks the inputs of a transaction by masternode votes before it is mined.
class CQuicklock
{
public:
    // Whether anybody could lock a transaction. Whoever asks for a lock must not get a payment
    // without one.
    bool IsAvailable() const;
    // Whether a lock candidate exists for the transaction.
    bool HasTxLockRequest(const uint256& txid) const;
    // The transaction to which a completed lock gave the outpoint; false when none did.
    bool GetLockedOutPointTxHash(const COutPoint& outpoint, uint256& txid) const;
    bool IsLockedQuicklockTransaction(const uint256& txid) const;
    // What a lock adds to the confirmations of a transaction.
    int GetConfirmations(const uint256& txid) const;
    // The votes that its candidate has; negative when there is none or Quicklock is not in force.
    int GetTransactionLockSignatures(const uint256& txid) const;
    // Whether its candidate has waited too long for the missing votes.
    bool IsTxLockCandidateTimedOut(const uint256& txid) const;

    // Starts or joins the vote on a request. False when there can be none.
    bool ProcessTxLockRequest(const CTxLockRequest& request, CConnman& connman);
    // What became of the request's transaction when it was offered to the pool.
    void AcceptLockRequest(const CTxLockRequest& request);
    void RejectLockRequest(const CTxLockRequest& request);
    // This node's own vote, when it is a masternode. The caller holds cs_main.
    void Vote(const uint256& txid, CConnman& connman);

    void SyncTransaction(const CTransaction& tx, const CBlock* block);
    void UpdatedBlockTip(const CBlockIndex* tip);
};

extern CQuicklock quicklock;

// Counts the locks completed for transactions of the wallet. The windows watch it for changes.
inline std::atomic<int> nCompleteTXLocks{0};

// Settings, written from the options at start-up.
inline std::atomic<bool> fEnableQuicklock{true};
inline std::atomic<int> nQuicklockDepth{5};  // the confirmations that a lock is worth
