#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "util/log.h"
#include "validation/pool/accept.h"
#include "wallet/servicehooks.h"
#include "wallet/storage/store.h"
#include "wallet/wallet.h"

#include <exception>

std::string DescribeNotStored()
{
    return _(
        "The transaction could not be stored in the wallet and was not sent. Make sure that "
        "there is room on the disk.");
}

CommitResult CWallet::CommitTransaction(CWalletTx& wtxNew, CReserveKey& reservekey,
                                        CConnman* connman, const CoinWishes& wishes)
{
    LOCK2(cs_main, cs_wallet);
    const uint256& txid = wtxNew.GetHash();
    LogPrintMessage("CommitTransaction:\n%s", wtxNew.ToString());
    if (wishes.quicklock && !CanRequestLock(wtxNew)) return {CommitResult::REFUSED};

    // The disk has the payment before the network does: otherwise a restart would forget it.
    const bool fNew = mapWallet.count(txid) == 0;
    bool fStored = false;
    wtxNew.fUnsent = true;
    try {
        reservekey.KeepKey();  // by itself, or a kill could leave it both listed and in the pool
        FileTransaction file(*this);
        fStored = AddToWallet(wtxNew, false, nullptr) && file.Commit();
    } catch (const std::exception& e) {
        LogPrintError("CommitTransaction: %s", e.what());
    }
    if (!fStored) {
        if (fNew) RemoveFromMemory(txid);
        LogPrintError("CommitTransaction: transaction %s was not stored and is not sent",
                      txid.ToString());
        return {CommitResult::NOT_STORED};
    }

    std::set<uint256> updated;
    for (const CTxIn& txin : wtxNew.vin) {
        if (IsMine(txin) == MINE_NO || !updated.insert(txin.prevout.hash).second) continue;
        mapWallet.at(txin.prevout.hash).BindWallet(this);
        NotifyTransactionChanged(this, txin.prevout.hash, CHANGE_UPDATED);
    }
    mapRequestCount[txid] = 0;

    if (!fBroadcastTransactions) return {CommitResult::DONE};
    CValidationState state;
    bool fMissingInputs = false;
    if (!AcceptToMemoryPool(mempool, state, wtxNew, false, &fMissingInputs, false, true)) {
        LogPrintMessage("CommitTransaction(): Error: Transaction not valid\n");
        // The user will pay again, and this payment, resubmitted at the next start, would pay a
        // second time. With missing inputs it never can, and stays to keep them out of the next
        // attempt.
        if (!fMissingInputs) AbandonTransaction(txid);
        return {CommitResult::REFUSED};
    }
    wtxNew.RelayWalletTransaction(connman, wishes.quicklock);
    return {CommitResult::DONE};
}
