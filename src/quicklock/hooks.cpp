// Quicklock's answers to validation, the peers and the wallet.
#include "messages/lockhooks.h"
#include "quicklock/quicklock.h"
#include "validation/lockhooks.h"
#include "wallet/servicehooks.h"

bool HasTxLockRequest(const uint256& txid)
{
    return quicklock.HasTxLockRequest(txid);
}

bool IsValidLockRequest(const CTransaction& tx)
{
    return IsLockable(tx);
}

bool HasAllLockVotes(const uint256& txid)
{
    return quicklock.HasAllVotes(txid);
}

bool GetLockedOutPointTxHash(const COutPoint& outpoint, uint256& txid)
{
    return quicklock.GetLockedOutPointTxHash(outpoint, txid);
}

bool ProcessLockRequest(const CTransaction& tx, CConnman& connman)
{
    return quicklock.ProcessTxLockRequest(tx, connman);
}

void AcceptLockRequest(const CTransaction& tx, CConnman& connman)
{
    quicklock.AcceptLockRequest(tx);
    quicklock.Vote(tx.GetHash(), connman);
}

void RejectLockRequest(const CTransaction& tx)
{
    quicklock.RejectLockRequest(tx);
}

void ForgetLockRequest(const CTransaction& tx)
{
    quicklock.ForgetLockRequest(tx.GetHash());
}

bool HasRejectedRival(const CTransaction& tx)
{
    return quicklock.HasRejectedRival(tx);
}

bool HasVotedCoin(const CTransaction& tx)
{
    return quicklock.HasVotedCoin(tx);
}

bool CanRequestLock(const CTransaction& tx)
{
    return quicklock.CanRequestLock(tx);
}

CAmount GetLockRequestFee(const CTransaction& tx)
{
    return GetLockFee(tx.vin.size(), ::GetSerializeSize(tx, SER_NETWORK, PROTOCOL_VERSION));
}

int GetLockConfirmations(const uint256& txid)
{
    return quicklock.GetConfirmations(txid);
}
