#include "qt/models/walletmodel.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <optional>
#include <unordered_map>
#include <vector>

// The callers of these hold cs_main and the wallet's lock.
namespace
{
// Nothing when the wallet does not know the output, or its transaction is in conflict.
std::optional<COutput> FindOutput(const CWallet& wallet, const COutPoint& outpoint)
{
    const CWalletTx* const wtx = wallet.GetWalletTx(outpoint.hash);
    if (!wtx || outpoint.n >= wtx->vout.size()) return std::nullopt;
    const int depth = wtx->GetDepthInMainChain();
    if (depth < 0) return std::nullopt;
    return COutput(wtx, static_cast<int>(outpoint.n), depth, true, true);
}

// Change is followed back, along the first inputs, to the payment that it is left of. Many coins
// can have one history, so each of its steps is taken once.
class Origins
{
public:
    explicit Origins(const CWallet& wallet) : wallet(wallet) {}

    const CTxOut& Of(const COutput& coin)
    {
        const CWalletTx* wtx = coin.tx;
        const CTxOut* out = &wtx->vout[coin.i];
        std::vector<const CTxOut*> way;
        while (!known.contains(out)) {
            way.push_back(out);
            if (!wallet.IsUnlabelled(*out) || wtx->vin.empty() ||
                wallet.IsMine(wtx->vin[0]) == MINE_NO) {
                break;
            }
            const COutPoint& spent = wtx->vin[0].prevout;
            wtx = wallet.GetWalletTx(spent.hash);
            if (!wtx) break;
            out = &wtx->vout[spent.n];
        }
        const auto found = known.find(out);
        const CTxOut* origin = found == known.end() ? out : found->second;
        for (const CTxOut* step : way) known[step] = origin;
        return *origin;
    }

private:
    const CWallet& wallet;
    std::unordered_map<const CTxOut*, const CTxOut*> known;
};
}  // namespace

void WalletModel::getOutputs(const std::vector<COutPoint>& outpoints,
                             std::vector<COutput>& outputs) const
{
    LOCK2(cs_main, wallet->cs_wallet);
    for (const COutPoint& outpoint : outpoints) {
        if (const std::optional<COutput> coin = FindOutput(*wallet, outpoint)) {
            outputs.push_back(*coin);
        }
    }
}

void WalletModel::listCoins(std::map<QString, std::vector<COutput>>& coinsByAddress) const
{
    LOCK2(cs_main, wallet->cs_wallet);
    std::vector<COutput> coins;
    wallet->AvailableCoins(coins, {}, {.timeLocked = true});
    for (const COutPoint& frozen : wallet->setFrozenCoins) {
        const std::optional<COutput> coin = FindOutput(*wallet, frozen);
        if (!coin || wallet->IsSpent(frozen)) continue;
        // Units of an asset would be listed as coins.
        const CTxOut& out = coin->tx->vout[frozen.n];
        if (wallet->IsMine(out) == MINE_SPENDABLE && !IsAssetOutput(out)) coins.push_back(*coin);
    }

    Origins origins(*wallet);
    for (const COutput& coin : coins) {
        CTxDestination origin;
        if (coin.fSpendable && ExtractDestination(origins.Of(coin).scriptPubKey, origin)) {
            coinsByAddress[QString::fromStdString(CQuenaryAddress(origin).ToString())].push_back(
                coin);
        }
    }
}

bool WalletModel::isSpent(const COutPoint& outpoint) const
{
    LOCK2(cs_main, wallet->cs_wallet);
    return wallet->IsSpent(outpoint);
}

bool WalletModel::isFrozenCoin(const uint256& hash, unsigned int n) const
{
    LOCK2(cs_main, wallet->cs_wallet);
    return wallet->setFrozenCoins.contains({hash, n});
}

void WalletModel::freezeCoin(const COutPoint& outpoint)
{
    LOCK2(cs_main, wallet->cs_wallet);
    wallet->setFrozenCoins.insert(outpoint);
}

void WalletModel::unfreezeCoin(const COutPoint& outpoint)
{
    LOCK2(cs_main, wallet->cs_wallet);
    wallet->setFrozenCoins.erase(outpoint);
}

void WalletModel::listFrozenCoins(std::vector<COutPoint>& outpoints) const
{
    LOCK2(cs_main, wallet->cs_wallet);
    outpoints.assign(wallet->setFrozenCoins.begin(), wallet->setFrozenCoins.end());
}
