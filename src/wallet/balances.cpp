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

// How a transaction stands decides which sums it counts in.
struct Standing {
    explicit Standing(const CWalletTx& wtx)
        : fForbidden(wtx.IsForbid()),
          fTrusted(wtx.IsTrusted()),
          fExists(fTrusted || IsInChainOrPool(wtx)),
          fUnconfirmed(!fTrusted && fExists && wtx.GetDepthInMainChain() == 0)
    {
    }

    const bool fForbidden;
    const bool fTrusted;
    const bool fExists;
    const bool fUnconfirmed;
    const bool fAny = true;
};

struct SumRule {
    CAmount WalletBalances::*sum;
    const bool Standing::*counts;
    CAmount (CWalletTx::*credit)(const Currency&, const CQuenaryAddress*) const;
    bool fWatched = false;
};

constexpr SumRule SUMS[] = {
    {&WalletBalances::balance, &Standing::fTrusted, &CWalletTx::GetAvailableCredit},
    {&WalletBalances::unconfirmed, &Standing::fUnconfirmed, &CWalletTx::GetAvailableCredit},
    {&WalletBalances::immature, &Standing::fAny, &CWalletTx::GetImmatureCredit},
    {&WalletBalances::locked, &Standing::fExists, &CWalletTx::GetLockedCredit},
    {&WalletBalances::watchOnly, &Standing::fTrusted, &CWalletTx::GetAvailableWatchOnlyCredit,
     true},
    {&WalletBalances::watchUnconfirmed, &Standing::fUnconfirmed,
     &CWalletTx::GetAvailableWatchOnlyCredit, true},
    {&WalletBalances::watchImmature, &Standing::fAny, &CWalletTx::GetImmatureWatchOnlyCredit, true},
    {&WalletBalances::watchLocked, &Standing::fExists, &CWalletTx::GetLockedWatchOnlyCredit, true},
};

// Adds the transaction to those sums that are wanted.
template <typename Wanted>
void Add(WalletBalances& sums, const CWalletTx& wtx, const Currency& currency,
         const CQuenaryAddress* pAddress, Wanted wanted)
{
    const Standing standing(wtx);
    for (const SumRule& rule : SUMS) {
        if (wanted(rule) && standing.*rule.counts && (rule.fWatched || !standing.fForbidden)) {
            sums.*rule.sum += (wtx.*rule.credit)(currency, pAddress);
        }
    }
}

CAmount SumOf(const CWallet& wallet, CAmount WalletBalances::*sum, const Currency& currency,
              const CQuenaryAddress* pAddress)
{
    WalletBalances sums;
    ForEachTx(wallet, [&](const CWalletTx& wtx) {
        Add(sums, wtx, currency, pAddress, [=](const SumRule& rule) { return rule.sum == sum; });
    });
    return sums.*sum;
}
}  // namespace

bool IsInChainOrPool(const CWalletTx& wtx)
{
    const int depth = wtx.GetDepthInMainChain();
    return depth > 0 || (depth == 0 && wtx.InMempool());
}

CAmount CWallet::GetBalance(const Currency& currency, const CQuenaryAddress* pAddress) const
{
    return SumOf(*this, &WalletBalances::balance, currency, pAddress);
}

CAmount CWallet::GetUnconfirmedBalance(const Currency& currency,
                                       const CQuenaryAddress* pAddress) const
{
    return SumOf(*this, &WalletBalances::unconfirmed, currency, pAddress);
}

CAmount CWallet::GetImmatureBalance(const Currency& currency, const CQuenaryAddress* pAddress) const
{
    return SumOf(*this, &WalletBalances::immature, currency, pAddress);
}

CAmount CWallet::GetLockedBalance(const Currency& currency, const CQuenaryAddress* pAddress) const
{
    return SumOf(*this, &WalletBalances::locked, currency, pAddress);
}

CAmount CWallet::GetWatchOnlyBalance(const Currency& currency,
                                     const CQuenaryAddress* pAddress) const
{
    return SumOf(*this, &WalletBalances::watchOnly, currency, pAddress);
}

CAmount CWallet::GetUnconfirmedWatchOnlyBalance(const Currency& currency,
                                                const CQuenaryAddress* pAddress) const
{
    return SumOf(*this, &WalletBalances::watchUnconfirmed, currency, pAddress);
}

CAmount CWallet::GetImmatureWatchOnlyBalance(const Currency& currency,
                                             const CQuenaryAddress* pAddress) const
{
    return SumOf(*this, &WalletBalances::watchImmature, currency, pAddress);
}

CAmount CWallet::GetLockedWatchOnlyBalance(const Currency& currency,
                                           const CQuenaryAddress* pAddress) const
{
    return SumOf(*this, &WalletBalances::watchLocked, currency, pAddress);
}

void CountAssets(const CWallet& wallet, std::map<uint256, WalletBalances>& assets)
{
    ForEachTx(wallet, [&](const CWalletTx& wtx) {
        std::set<uint256> held;
        for (const CTxOut& out : wtx.vout) {
            if (const auto id = GetHeldAsset(out)) held.insert(*id);
        }
        for (const uint256& id : held) {
            const auto asset = assets.find(id);
            if (asset == assets.end()) continue;
            Add(asset->second, wtx, id, nullptr,
                [](const SumRule& rule) { return !rule.fWatched; });
        }
    });
}

WalletBalances CountBalances(const CWallet& wallet, const Currency& currency,
                             const CQuenaryAddress* pAddress)
{
    const bool fMixing = !fLiteMode && !currency.IsAsset() && !pAddress;
    const bool fWatching = wallet.HaveWatchOnly();
    WalletBalances sums;
    ForEachTx(wallet, [&](const CWalletTx& wtx) {
        Add(sums, wtx, currency, pAddress,
            [=](const SumRule& rule) { return fWatching || !rule.fWatched; });
        if (fMixing && !wtx.IsForbid() && wtx.IsTrusted()) {
            sums.anonymized += wtx.GetAnonymizedCredit();
        }
    });
    return sums;
}
