/*
 * Adds up what the wallet's transactions are worth, in coins or in assets. The counting functions
 * share one walk that holds both locks from start to end, so the sums of one call belong to the
 * same state of chain and wallet. Trust, depth and presence in the pool decide which sums a
 * transaction enters, and the transaction itself supplies the amounts. Counting assets adds to
 * what the caller's entries already hold.
 */
#include "wallet/balances.h"

#include "chain/chain.h"
#include "connections/role.h"
#include "primitives/transaction.h"
#include "wallet/outputs.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <set>

namespace
{
// Only transactions with unspent outputs of the wallet can add to a balance.
template <typename Visit>
void ForEachTx(const CWallet& wallet, Visit visit)
{
    LOCK2(cs_main, wallet.cs_wallet);
    for (const CWalletTx* wtx : wallet.TxsWithOwnUnspent()) {
        boost::this_thread::interruption_point();
        visit(*wtx);
    }
}

// Watched coins count apart, and there may be none.
void Add(WalletBalances& sums, const CWalletTx& wtx, const Currency& currency,
         const CQuenaryAddress* pAddress, bool fWatching)
{
    const bool fTrusted = wtx.IsTrusted();
    const bool fExists = fTrusted || IsInChainOrPool(wtx);
    // An untrusted transaction with a depth above 0 enters neither balance nor unconfirmed, though
    // its locked and immature credit can still count.
    const bool fUnconfirmed = !fTrusted && fExists && wtx.GetDepthInMainChain() == 0;
    if (!wtx.IsForbid()) {
        if (fTrusted) sums.balance += wtx.GetAvailableCredit(currency, pAddress);
        if (fUnconfirmed) sums.unconfirmed += wtx.GetAvailableCredit(currency, pAddress);
        if (fExists) sums.locked += wtx.GetLockedCredit(currency, pAddress);
        sums.immature += wtx.GetImmatureCredit(currency, pAddress);
    }
    if (!fWatching) return;
    if (fTrusted) sums.watchOnly += wtx.GetAvailableWatchOnlyCredit(currency, pAddress);
    if (fUnconfirmed) sums.watchUnconfirmed += wtx.GetAvailableWatchOnlyCredit(currency, pAddress);
    if (fExists) sums.watchLocked += wtx.GetLockedWatchOnlyCredit(currency, pAddress);
    sums.watchImmature += wtx.GetImmatureWatchOnlyCredit(currency, pAddress);
}
}  // namespace

bool IsInChainOrPool(const CWalletTx& wtx)
{
    const int depth = wtx.GetDepthInMainChain();
    // A negative depth, the mark of a conflict, fails both tests.
    return depth > 0 || (depth == 0 && wtx.InMempool());
}

CAmount GetBalance(const CWallet& wallet, const Currency& currency, const CQuenaryAddress* pAddress)
{
    CAmount total = 0;
    ForEachTx(wallet, [&](const CWalletTx& wtx) {
        // The same test as for the balance in Add; if they differed, this and CountBalances would
        // disagree.
        if (!wtx.IsForbid() && wtx.IsTrusted()) total += wtx.GetAvailableCredit(currency, pAddress);
    });
    return total;
}

void CountAssets(const CWallet& wallet, std::map<uint256, WalletBalances>& assets)
{
    ForEachTx(wallet, [&](const CWalletTx& wtx) {
        // Credit is asked of the whole transaction, so an asset with two outputs of 5 must be
        // added once, or its 10 would count twice.
        std::set<uint256> held;
        for (const CTxOut& out : wtx.vout) {
            if (const auto id = GetHeldAsset(out)) held.insert(*id);
        }
        for (const uint256& id : held) {
            const auto asset = assets.find(id);
            // Looking up with find keeps assets that the caller did not ask for out of the map.
            if (asset == assets.end()) continue;
            Add(asset->second, wtx, id, nullptr, false);
        }
    });
}

WalletBalances CountBalances(const CWallet& wallet, const Currency& currency,
                             const CQuenaryAddress* pAddress)
{
    // GetAnonymizedCredit takes neither currency nor address, so its result fits only a count of
    // all coins.
    const bool fMixing = !fLiteMode && !currency.IsAsset() && !pAddress;
    const bool fWatching = wallet.HaveWatchOnly();
    WalletBalances sums;
    ForEachTx(wallet, [&](const CWalletTx& wtx) {
        Add(sums, wtx, currency, pAddress, fWatching);
        if (fMixing && !wtx.IsForbid() && wtx.IsTrusted()) {
            sums.anonymized += wtx.GetAnonymizedCredit();
        }
    });
    return sums;
}
