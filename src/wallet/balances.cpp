#include "wallet/balances.h"

#include "chain/chain.h"
#include "primitives/transaction.h"
#include "util/process.h"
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

template <typename Amount>
CAmount Sum(const CWallet& wallet, Amount amount)
{
    CAmount total = 0;
    ForEachTx(wallet, [&](const CWalletTx& wtx) { total += amount(wtx); });
    return total;
}

bool IsUnconfirmed(const CWalletTx& wtx)
{
    return !wtx.IsTrusted() && wtx.GetDepthInMainChain() == 0 && wtx.InMempool();
}
}  // namespace

bool IsInChainOrPool(const CWalletTx& wtx)
{
    const int depth = wtx.GetDepthInMainChain();
    return depth > 0 || (depth == 0 && wtx.InMempool());
}

CAmount CWallet::GetBalance(bool fAsset, const uint256* pAssetId,
                            const CQuenaryAddress* pAddress) const
{
    return Sum(*this, [=](const CWalletTx& wtx) {
        if (wtx.IsForbid() || !wtx.IsTrusted()) return CAmount(0);
        return wtx.GetAvailableCredit(fAsset, pAssetId, pAddress);
    });
}

CAmount CWallet::GetUnconfirmedBalance(bool fAsset, const uint256* pAssetId,
                                       const CQuenaryAddress* pAddress) const
{
    return Sum(*this, [=](const CWalletTx& wtx) {
        if (wtx.IsForbid() || !IsUnconfirmed(wtx)) return CAmount(0);
        return wtx.GetAvailableCredit(fAsset, pAssetId, pAddress);
    });
}

CAmount CWallet::GetImmatureBalance(bool fAsset, const uint256* pAssetId,
                                    const CQuenaryAddress* pAddress) const
{
    return Sum(*this, [=](const CWalletTx& wtx) {
        return wtx.IsForbid() ? 0 : wtx.GetImmatureCredit(fAsset, pAssetId, pAddress);
    });
}

CAmount CWallet::GetLockedBalance(bool fAsset, const uint256* pAssetId,
                                  const CQuenaryAddress* pAddress) const
{
    return Sum(*this, [=](const CWalletTx& wtx) {
        if (wtx.IsForbid() || !IsInChainOrPool(wtx)) return CAmount(0);
        return wtx.GetLockedCredit(fAsset, pAssetId, pAddress);
    });
}

CAmount CWallet::GetWatchOnlyBalance(bool fAsset, const uint256* pAssetId,
                                     const CQuenaryAddress* pAddress) const
{
    return Sum(*this, [=](const CWalletTx& wtx) {
        return wtx.IsTrusted() ? wtx.GetAvailableWatchOnlyCredit(fAsset, pAssetId, pAddress) : 0;
    });
}

CAmount CWallet::GetUnconfirmedWatchOnlyBalance(bool fAsset, const uint256* pAssetId,
                                                const CQuenaryAddress* pAddress) const
{
    return Sum(*this, [=](const CWalletTx& wtx) {
        return IsUnconfirmed(wtx) ? wtx.GetAvailableWatchOnlyCredit(fAsset, pAssetId, pAddress) : 0;
    });
}

CAmount CWallet::GetImmatureWatchOnlyBalance(bool fAsset, const uint256* pAssetId,
                                             const CQuenaryAddress* pAddress) const
{
    return Sum(*this, [=](const CWalletTx& wtx) {
        return wtx.GetImmatureWatchOnlyCredit(fAsset, pAssetId, pAddress);
    });
}

CAmount CWallet::GetLockedWatchOnlyBalance(bool fAsset, const uint256* pAssetId,
                                           const CQuenaryAddress* pAddress) const
{
    return Sum(*this, [=](const CWalletTx& wtx) {
        return IsInChainOrPool(wtx) ? wtx.GetLockedWatchOnlyCredit(fAsset, pAssetId, pAddress) : 0;
    });
}

bool CWallet::GetAssetBalance(const uint256* pAssetId, CAmount& available, CAmount& unconfirmed,
                              CAmount& locked) const
{
    if (!pAssetId) return false;
    std::map<uint256, AssetBalances> assets{{*pAssetId, {}}};
    CountAssets(*this, assets);
    const AssetBalances& sums = assets.begin()->second;
    available = sums.available;
    unconfirmed = sums.unconfirmed;
    locked = sums.locked;
    return true;
}

void CountAssets(const CWallet& wallet, std::map<uint256, AssetBalances>& assets)
{
    ForEachTx(wallet, [&](const CWalletTx& wtx) {
        std::set<uint256> held;
        for (const CTxOut& out : wtx.vout) {
            if (const auto id = GetHeldAsset(out)) held.insert(*id);
        }
        if (held.empty() || wtx.IsForbid()) return;
        for (const uint256& id : held) {
            const auto asset = assets.find(id);
            if (asset == assets.end()) continue;
            AssetBalances& sums = asset->second;
            if (wtx.IsTrusted()) {
                sums.available += wtx.GetAvailableCredit(true, &id);
            } else if (IsUnconfirmed(wtx)) {
                sums.unconfirmed += wtx.GetAvailableCredit(true, &id);
            }
            if (IsInChainOrPool(wtx)) sums.locked += wtx.GetLockedCredit(true, &id);
        }
    });
}

WalletBalances CountBalances(const CWallet& wallet, bool fAsset, const uint256* pAssetId,
                             const CQuenaryAddress* pAddress)
{
    const bool fMixing = !fLiteMode && !fAsset && !pAddress;
    const bool fWatching = wallet.HaveWatchOnly();
    WalletBalances sums;
    ForEachTx(wallet, [&](const CWalletTx& wtx) {
        const bool fTrusted = wtx.IsTrusted();
        const bool fAvailable = fTrusted || IsUnconfirmed(wtx);
        const bool fExists = IsInChainOrPool(wtx);
        if (!wtx.IsForbid()) {
            if (fAvailable) {
                (fTrusted ? sums.balance : sums.unconfirmed) +=
                    wtx.GetAvailableCredit(fAsset, pAssetId, pAddress);
            }
            sums.immature += wtx.GetImmatureCredit(fAsset, pAssetId, pAddress);
            if (fExists) sums.locked += wtx.GetLockedCredit(fAsset, pAssetId, pAddress);
            if (fTrusted && fMixing) sums.anonymized += wtx.GetAnonymizedCredit();
        }
        if (!fWatching) return;
        if (fAvailable) {
            (fTrusted ? sums.watchOnly : sums.watchUnconfirmed) +=
                wtx.GetAvailableWatchOnlyCredit(fAsset, pAssetId, pAddress);
        }
        sums.watchImmature += wtx.GetImmatureWatchOnlyCredit(fAsset, pAssetId, pAddress);
        if (fExists) sums.watchLocked += wtx.GetLockedWatchOnlyCredit(fAsset, pAssetId, pAddress);
    });
    return sums;
}
