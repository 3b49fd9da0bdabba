/*
 * Computes a record's status from the wallet's view of its transaction, and answers small
 * questions about locks, burnt coins and tables. updateStatus() reads depth and maturity, then
 * leaves the choice of a code to one of two helpers, by whether the coins were mined. It stamps
 * the result with the chain height and the lock counter; statusUpdateNeeded() compares those
 * stamps with the globals, so that a caller can skip the costly part.
 */
#include "qt/models/history/transactionrecord.h"

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "mempool/locktime.h"
#include "net/timedata.h"
#include "primitives/payload_class.h"
#include "quicklock/quicklock.h"
#include "util/log.h"
#include "wallet/wallettx.h"

#include <algorithm>
#include <limits>

namespace
{
using Status = TransactionRecordStatus;

Status::Code MinedStatus(const CWalletTx& wtx, const Status& status)
{
    if (status.maturesIn == 0) return Status::Confirmed;
    if (status.depth <= 0) return Status::NotAccepted;
    return TransactionRecord::seemsOffline(wtx) ? Status::MaturesWarning : Status::Immature;
}

Status::Code PaymentStatus(const CWalletTx& wtx, const Status& status)
{
    // The order decides, as several of these may hold at once: at depth 0, a transaction that
    // seems offline reads Offline, not Unconfirmed. Depths 1 to 5 are Confirming, 6 and more
    // Confirmed.
    if (status.depth < 0) return Status::Conflicted;
    // Peers do not request an abandoned transaction either, so this comes before "offline".
    if (wtx.IsAbandoned()) return Status::Abandoned;
    if (wtx.WaitsForPeer()) return Status::Unsent;
    if (TransactionRecord::seemsOffline(wtx)) return Status::Offline;
    if (status.depth == 0) return Status::Unconfirmed;
    return status.depth < TransactionRecord::RECOMMENDED_CONFIRMATIONS ? Status::Confirming
                                                                       : Status::Confirmed;
}
}  // namespace

bool TransactionRecord::showTransaction(const CWalletTx& wtx)
{
    return !wtx.IsCoinBase() || wtx.GetDepthInMainChain() >= 1;
}

bool TransactionRecord::seemsOffline(const CWalletTx& wtx)
{
    static constexpr int64_t SECONDS_TO_BE_ASKED = 120;
    return GetAdjustedTime() - wtx.nTimeReceived > SECONDS_TO_BE_ASKED &&
           wtx.GetRequestCount() == 0;
}

std::string TransactionRecord::noteOf(const CWalletTx& wtx, const std::string& key)
{
    const auto found = wtx.mapValue.find(key);
    return found == wtx.mapValue.end() ? std::string() : found->second;
}

void TransactionRecord::updateStatus(const CWalletTx& wtx)
{
    // Read first: a lock that completes meanwhile then asks for another update.
    status.curNumQuicklockLocks = nCompleteTXLocks;
    status.curNumBlocks = g_nChainHeight;

    const CBlockIndex* block = nullptr;
    status.depth = wtx.GetDepthInMainChain(block);
    status.maturesIn = wtx.GetBlocksToMaturity();
    status.countsForBalance = status.depth > 0 && status.maturesIn == 0 && wtx.IsTrusted();
    // Zero padding lets a plain comparison of strings order the numbers: "0000000099" comes before
    // "0000000100". Without a block the height is the largest int, so such transactions compare
    // after those in blocks.
    status.sortKey = tinyformat::format("%010d-%01d-%010u-%03d",
                                        block ? block->nHeight : std::numeric_limits<int>::max(),
                                        wtx.IsCoinBase() ? 1 : 0, wtx.nTimeReceived, idx);

    if (CheckFinalTx(wtx)) {
        status.status = type == Mined ? MinedStatus(wtx, status) : PaymentStatus(wtx, status);
    } else if (wtx.nLockTime >= LOCK_TIME_THRESHOLD) {
        status.status = Status::OpenUntilDate;
        status.openFor = wtx.nLockTime;
    } else {
        status.status = Status::OpenUntilBlock;
        // Lock time 105 at height 100 leaves 5. States that are not open leave openFor as it was,
        // so read it only beside an open status.
        status.openFor = qint64{wtx.nLockTime} - status.curNumBlocks;
    }
}

bool TransactionRecord::statusUpdateNeeded() const
{
    // Inequality also catches a chain that has become shorter. A new record holds -1 in both
    // stamps and so counts as stale.
    return status.curNumBlocks != g_nChainHeight || status.curNumQuicklockLocks != nCompleteTXLocks;
}

QString TransactionRecord::formatSubTxId(const uint256& hash, int outputIndex)
{
    // Index 7 ends in "-007"; from 1000 on the suffix grows longer.
    return QString::fromStdString(tinyformat::format("%s-%03d", hash.ToString(), outputIndex));
}

qint64 TransactionRecord::getRealUnlockHeight() const
{
    return GetEffectiveUnlockHeight(static_cast<int>(txHeight), unlockedHeight, txVersion);
}

bool TransactionRecord::isStillLocked() const
{
    // With unlock height 100, the output is free once the chain stands at 100.
    return getRealUnlockHeight() > g_nChainHeight;
}

bool TransactionRecord::isBurnt() const
{
    const PayloadClass code = appHeader.GetClass();
    return coinRecord && (code == PAYLOAD_REGISTER_APP || code == PAYLOAD_ISSUE_ASSET);
}

bool TransactionRecord::belongsTo(ModelKind kind) const
{
    return std::ranges::find(modelKinds, kind) != modelKinds.end();
}
