#pragma once

class CBlock;
class CBlockIndex;
class COutPoint;
class CTransaction;
class uint256;

// Locks the inputs of a transaction by masternode votes before it is mined.
class CQuicklock
{
public:
    // Whether a lock candidate exists for the transaction.
    bool HasTxLockRequest(const uint256& txid) const;
    // The transaction to which a completed lock gave the outpoint; false when none did.
    bool GetLockedOutPointTxHash(const COutPoint& outpoint, uint256& txid) const;
    bool IsLockedQuicklockTransaction(const uint256& txid) const;
    // What a lock adds to the confirmations of a transaction.
    int GetConfirmations(const uint256& txid) const;

    void SyncTransaction(const CTransaction& tx, const CBlock* block);
    void UpdatedBlockTip(const CBlockIndex* tip);
};

extern CQuicklock quicklock;
