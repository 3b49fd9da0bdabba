#include "wallet/spend/coinchoice.h"

#include "consensus/sporkhooks.h"
#include "storage/outputs.h"
#include "util/log.h"
#include "util/money.h"
#include "wallet/fees.h"
#include "wallet/mixing/denominations.h"
#include "wallet/mixing/pledged.h"
#include "wallet/servicehooks.h"
#include "wallet/spend/poolroom.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <limits>
#include <numeric>
#include <optional>
#include <span>
#include <string>
#include <utility>

namespace
{
// Change below this is avoided where another set of coins does without it.
constexpr CAmount MIN_CHANGE = COIN / 100;
// Each coin costs a fee, and with hundreds of them a transaction is too large.
constexpr size_t MANY_COINS = 10;

CAmount MaxValue(bool fUseQuicklock)
{
    return fUseQuicklock ? GetSporkValue(SPORK_5_QUICKLOCK_MAX_VALUE) * COIN
                         : std::numeric_limits<CAmount>::max();
}

// Looks at random for the coins that exceed the target least, but takes the largest instead of very
// many. The coins are sorted, the largest first, and reach the target together.
class SubsetSearch
{
public:
    SubsetSearch(const std::vector<CAmount>& values, CAmount total, CAmount target, CAmount limit,
                 const InsecureRand& random)
        : nBest(total),
          best(values.size()),
          values(values),
          target(target),
          limit(limit),
          taken(values.size()),
          random(random)
    {
        static constexpr int ROUNDS = 1000;
        // Only sets of many thousand coins take so long, and no transaction has room for them.
        static constexpr size_t MAX_STEPS = 5'000'000;

        std::iota(best.begin(), best.end(), size_t{0});
        const size_t few = std::min(values.size(), MANY_COINS);
        const CAmount most = std::accumulate(values.begin(), values.begin() + few, CAmount{0});
        if (most < target && TakeLargest()) return;

        for (int i = 0; i < ROUNDS && nSteps < MAX_STEPS && nBest != target; ++i) Try();
        std::ranges::sort(best);
        std::erase_if(best, [&](size_t i) {
            if (nBest - values[i] < target) return false;
            nBest -= values[i];
            return true;
        });
        if (best.size() > MANY_COINS) TakeLargest();
    }

    CAmount nBest;
    std::vector<size_t> best;  // places among the coins

private:
    // False, with the set kept, when they do not reach the target within the limit.
    bool TakeLargest()
    {
        std::vector<size_t> largest;
        CAmount sum = 0;
        for (size_t i = 0; i < values.size() && sum < target; ++i) {
            if (values[i] > limit - sum) continue;
            sum += values[i];
            largest.push_back(i);
        }
        if (sum < target) return false;
        nBest = sum;
        best = std::move(largest);
        return true;
    }

    void Try()
    {
        std::vector<size_t> chosen;
        CAmount sum = 0;
        bool reached = false;
        // At first each coin with a chance of one half, then those left out.
        for (int pass = 0; pass < 2 && !reached; ++pass) {
            for (size_t i = 0; i < values.size(); ++i, ++nSteps) {
                if (sum + values[i] < target) {
                    if (pass == 0 ? (random() & 1) == 0 : taken[i] != 0) continue;
                    sum += values[i];
                    taken[i] = true;
                    chosen.push_back(i);
                    continue;
                }
                // Of all that reach the target the smallest exceeds it least.
                const size_t end = std::partition_point(
                                       values.begin() + i, values.end(),
                                       [=, this](CAmount value) { return sum + value >= target; }) -
                                   values.begin();
                size_t last = end - 1;
                while (last > i && taken[last]) --last;
                i = end - 1;
                if (taken[last] || sum + values[last] > limit) continue;
                reached = true;
                if (sum + values[last] >= nBest) continue;
                nBest = sum + values[last];
                best = chosen;
                best.push_back(last);
            }
        }
        for (const size_t i : chosen) taken[i] = false;
    }

    const std::vector<CAmount>& values;
    const CAmount target;
    const CAmount limit;
    std::vector<char> taken;
    size_t nSteps = 0;
    InsecureRand random;
};
}  // namespace

static std::vector<COutput> ListCoins(const CWallet& wallet, const CoinWishes& wishes)
{
    std::vector<COutput> listed;
    wallet.AvailableCoins(listed, wishes);
    return listed;
}

CoinChoice::CoinChoice(const CWallet& wallet, const CoinWishes& wishes)
    : CoinChoice(wallet, wishes, ListCoins(wallet, wishes))
{
}

CoinChoice CoinChoice::OfAddresses(const CWallet& wallet, const CoinWishes& wishes)
{
    std::vector<COutput> listed = ListCoins(wallet, wishes);
    std::erase_if(listed,
                  [](const COutput& coin) { return !GetTxOutAddress(coin.tx->vout[coin.i]); });
    return CoinChoice(wallet, wishes, listed);
}

CoinChoice::CoinChoice(const CWallet& wallet, const CoinWishes& wishes,
                       const std::vector<COutput>& listed)
    : wallet(wallet), wishes(wishes)
{
    coins.reserve(listed.size());
    for (const COutput& coin : listed) {
        const uint32_t n = coin.i;
        if (!coin.fSpendable || IsPledged(*coin.tx, n)) continue;
        coins.push_back({coin.tx->vout[n].nValue, coin.tx, n, coin.nDepth});
    }
    // Which of several equal coins comes first tells nothing about the wallet.
    std::shuffle(coins.begin(), coins.end(), InsecureRand());
    std::ranges::sort(coins, std::greater(), &Coin::value);
}

bool CoinChoice::IsMixed(const Coin& coin) const
{
    return wallet.mixingRounds.GetOutpointMixwellRounds({coin.tx->GetHash(), coin.n}) >=
           GetWantedMixwellRounds();
}

std::set<const CWalletTx*> CoinChoice::FindUsable(PoolRoom room, size_t nMaxChain) const
{
    std::set<const CWalletTx*> usable;
    if (nMaxChain == 0) return usable;
    for (const Coin& coin : coins) {
        if (coin.nDepth <= 0 && room.Add(coin.tx->GetHash(), nMaxChain)) usable.insert(coin.tx);
    }
    return usable;
}

bool CoinChoice::Select(CAmount nTarget, PoolRoom& room, CoinSet& setCoins, CAmount& nSum) const
{
    const CCoinControl* const control = wishes.control;
    const bool fSelected = control && control->HasSelected();
    const auto take = [&](const Coin& coin) {
        setCoins.emplace(coin.tx, coin.n);
        nSum += coin.value;
        room.Add(coin.tx->GetHash());
    };

    if (fSelected && !control->fAllowOtherInputs) {
        for (const Coin& coin : coins) {
            if (wishes.type != ONLY_DENOMINATED || IsMixed(coin)) take(coin);
        }
        return nSum >= nTarget;
    }

    if (wishes.type == ONLY_DENOMINATED) {
        // The surplus goes to the miners, so it stays below the smallest denomination.
        const CAmount nBelow = nTarget + CMixwell::vecStandardDenominations.back();
        for (const Coin& coin : coins) {
            if (nSum + coin.value < nBelow && IsMixed(coin) && room.Add(coin.tx->GetHash())) {
                take(coin);
            }
        }
        return nSum >= nTarget;
    }

    // What the user selected comes first. A selected output of the other kind, coins beside an
    // asset, takes no part.
    CoinSet setPreset;
    CAmount nPreset = 0;
    if (fSelected) {
        for (const COutPoint& outpoint : control->setSelected) {
            const CWalletTx* wtx = wallet.GetWalletTx(outpoint.hash);
            if (!wtx || outpoint.n >= wtx->vout.size() || IsPledged(*wtx, outpoint.n)) return false;
            const CTxOut& out = wtx->vout[outpoint.n];
            if (!wishes.currency.IsHeldBy(out)) continue;
            nPreset += out.nValue;
            setPreset.emplace(wtx, outpoint.n);
            room.Add(outpoint.hash);
        }
    }

    bool fFound = nTarget <= nPreset;
    // By how settled the coins are: confirmations of the wallet's own and of others' payments, and
    // how long a chain of unconfirmed ones may get. A short chain leaves room for more coins.
    struct Pass {
        int nMine;
        int nTheirs;
        size_t nMaxChain;
    };
    static constexpr Pass PASSES[] = {{1, 6, 0}, {1, 1, 0}, {0, 1, 3}, {0, 1, 9}, {0, 1, SIZE_MAX}};
    std::set<const CWalletTx*> setUsable;
    for (const Pass& pass : PASSES) {
        // Fresh change is better than many settled coins: anybody can send those, and each costs.
        if (fFound && setCoins.size() <= MANY_COINS) break;
        if (pass.nMine == 0 && !bSpendZeroConfChange) break;
        std::set<const CWalletTx*> setNow = FindUsable(room, pass.nMaxChain);
        if (pass.nMine == 0 && setNow == setUsable) continue;  // the same coins again
        setUsable = std::move(setNow);
        CoinSet setPass;
        CAmount nPass = 0;
        if (!SelectMinConf(nTarget - nPreset, pass.nMine, pass.nTheirs, setUsable, setPreset,
                           setPass, nPass) ||
            (fFound && setPass.size() > MANY_COINS)) {
            continue;
        }
        fFound = true;
        setCoins = std::move(setPass);
        nSum = nPass;
    }
    for (const auto& [tx, n] : setCoins) room.Add(tx->GetHash());
    setCoins.merge(setPreset);
    nSum += nPreset;

    if (!fFound && nSum == 0 && wishes.quicklock) {
        for (const Coin& coin : coins) nSum += coin.value;
    }
    return fFound;
}

bool CoinChoice::SelectMinConf(CAmount nTarget, int nConfMine, int nConfTheirs,
                               const std::set<const CWalletTx*>& usable, const CoinSet& setPreset,
                               CoinSet& setCoins, CAmount& nSum) const
{
    const auto take = [&](const Coin& coin) {
        setCoins.emplace(coin.tx, coin.n);
        nSum += coin.value;
        return true;
    };
    const auto isSettled = [=](const Coin& coin) {
        if (coin.nDepth <= 0 && !usable.contains(coin.tx)) return false;
        // Whatever the depth, it is enough or too little for both kinds.
        if (coin.nDepth >= std::max(nConfMine, nConfTheirs)) return true;
        if (coin.nDepth < std::min(nConfMine, nConfTheirs)) return false;
        return coin.nDepth >= (coin.tx->GetDebit(MINE_ALL) > 0 ? nConfMine : nConfTheirs);
    };
    const auto isAbove = [](CAmount value) {
        return [=](const Coin& coin) { return coin.value > value; };
    };

    const CAmount nLimit = MaxValue(wishes.quicklock);
    std::vector<Coin> eligible;
    std::span<const Coin> lower;
    CAmount nTotalLower = 0;
    const Coin* larger = nullptr;  // the smallest coin that is large enough alone
    // Mixed coins are worth keeping: they are only looked at when the other coins do not reach the
    // target.
    for (const bool fDenominated : {false, true}) {
        LogPrintCategory("selectcoins", "tryDenom: %d\n", fDenominated);
        eligible.clear();
        std::ranges::copy_if(coins, std::back_inserter(eligible), [&](const Coin& coin) {
            return isSettled(coin) && (fDenominated || !IsDenominatedAmount(coin.value)) &&
                   (setPreset.empty() || !setPreset.contains({coin.tx, coin.n}));
        });
        const auto exact = std::ranges::partition_point(eligible, isAbove(nTarget));
        if (exact != eligible.end() && exact->value == nTarget) return take(*exact);

        const auto first =
            std::ranges::partition_point(eligible, isAbove(nTarget + MIN_CHANGE - 1));
        if (first != eligible.begin() && std::prev(first)->value < nLimit) {
            larger = &*std::prev(first);
        }
        lower = {first, eligible.end()};
        nTotalLower = 0;
        for (const Coin& coin : lower) nTotalLower += coin.value;
        if (nTotalLower >= nTarget) break;
        if (larger) return take(*larger);
        if (fDenominated) return false;
    }

    std::vector<CAmount> values;
    std::ranges::transform(lower, std::back_inserter(values), &Coin::value);
    std::optional<SubsetSearch> subset(std::in_place, values, nTotalLower, nTarget, nLimit, random);
    if (subset->nBest != nTarget && nTotalLower >= nTarget + MIN_CHANGE) {
        SubsetSearch roomier(values, nTotalLower, nTarget + MIN_CHANGE, nLimit, random);
        // Small change costs less than many more coins.
        if (roomier.best.size() <= subset->best.size() + MANY_COINS) {
            subset.emplace(std::move(roomier));
        }
    }
    const bool fSmallChange = subset->nBest != nTarget && subset->nBest < nTarget + MIN_CHANGE;
    const bool fMany = subset->best.size() > MANY_COINS;
    if (larger && (fMany || fSmallChange || larger->value <= subset->nBest)) return take(*larger);

    std::string text = "CWallet::SelectCoinsMinConf best subset: ";
    for (const size_t i : subset->best) {
        take(lower[i]);
        text += FormatMoney(values[i]) + " ";
    }
    LogPrintCategory("selectcoins", "%s - total %s\n", text, FormatMoney(subset->nBest));
    return true;
}
