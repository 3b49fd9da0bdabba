#include "chain/chain.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "storage/coins.h"
#include "util/log.h"
#include "validation/lookups.h"
#include "validation/pool/accept.h"
#include "wallet/storage/store.h"
#include "wallet/wallet.h"

#include <algorithm>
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
    // While a question stood open, another payment may have spent one of its coins.
    const bool fNew = mapWallet.count(txid) == 0;
    const auto isSpent = [this](const CTxIn& txin) { return IsSpent(txin.prevout); };
    if (fNew && std::ranges::any_of(wtxNew.vin, isSpent)) return {CommitResult::REFUSED};

    // The disk has the payment before the network does: otherwise a restart would forget it.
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

    // From here on the payment is made if the pool has it, whatever fails beside it: told
    // otherwise, the user would pay again.
    try {
        mapRequestCount[txid] = 0;
        CValidationState state;
        if (fBroadcastTransactions &&
            AcceptToMemoryPool(mempool, state, wtxNew, false, nullptr, false, true)) {
            wtxNew.RelayWalletTransaction(connman, wishes.quicklock);
        }
        std::set<uint256> updated;
        for (const CTxIn& txin : wtxNew.vin) {
            if (IsMine(txin) == MINE_NO || !updated.insert(txin.prevout.hash).second) continue;
            mapWallet.at(txin.prevout.hash).BindWallet(this);
            NotifyTransactionChanged(this, txin.prevout.hash, CHANGE_UPDATED);
        }
    } catch (const std::exception& e) {
        LogPrintError("CommitTransaction: %s", e.what());
    }
    if (!fBroadcastTransactions || wtxNew.InMempool()) return {CommitResult::DONE};

    LogPrintMessage("CommitTransaction(): Error: Transaction not valid\n");
    // The user will pay again, and this payment, resubmitted later, would pay a second time. One
    // whose coins a block has spent, unseen by the wallet, never can: it stays to keep them out of
    // the next attempt.
    const auto isGone = [this](const CTxIn& txin) {
        const CWalletTx* const from = GetWalletTx(txin.prevout.hash);
        CCoins coins;
        return from && from->GetDepthInMainChain(false) > 0 && !GetUTXOCoins(txin.prevout, coins);
    };
    if (std::ranges::any_of(wtxNew.vin, isGone)) return {CommitResult::REFUSED};
    // What cannot be given up for good may still be sent: it counts as made, and waits.
    return {AbandonTransaction(txid) ? CommitResult::REFUSED : CommitResult::DONE};
}
