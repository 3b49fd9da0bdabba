#include "chain/chain.h"
#include "consensus/blockspacing.h"
#include "consensus/chainrules.h"
#include "consensus/collateral.h"
#include "consensus/sporks.h"
#include "keys/address.h"
#include "mempool/locktime.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "util/log.h"
#include "util/money.h"
#include "util/process.h"
#include "util/random.h"
#include "util/translation.h"
#include "validation/globals.h"
#include "wallet/mixing/denominations.h"
#include "wallet/mixing/pledged.h"
#include "wallet/outputs.h"
#include "wallet/servicehooks.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <functional>
#include <limits>
#include <numeric>
#include <optional>

namespace
{
// Change below this is avoided where another set of coins does without it.
constexpr CAmount MIN_CHANGE = COIN / 100;

CAmount ValueOf(const COutput& coin)
{
    return coin.tx->vout[coin.i].nValue;
}

CAmount MaxValue(bool fUseQuicklock)
{
    return fUseQuicklock ? GetSporkValue(SPORK_5_QUICKLOCK_MAX_VALUE) * COIN
                         : std::numeric_limits<CAmount>::max();
}

// The pool must take a transaction that spends this unconfirmed one.
bool IsPackageFull(const uint256& txid)
{
    LOCK(mempool.cs_pool);
    const auto entry = mempool.mapTx.find(txid);
    if (entry == mempool.mapTx.end()) return false;
    CTxMemPool::EntrySet ancestors;
    std::string error;
    return !mempool.CalculateMemPoolAncestors(*entry, ancestors, GetPackageLimits(), error);
}

bool IsMasternodeCollateral(const CTxOut& out, int txHeight, int txVersion)
{
    return out.nValue == MN_COLLATERAL_AMOUNT &&
           GetLockedMonthByHeight(txHeight, out, txVersion) >= MN_COLLATERAL_MIN_MONTHS;
}

bool IsOfType(const CTxOut& out, int txHeight, int txVersion, AvailableCoinsType type)
{
    const auto collateral = [&] { return IsMasternodeCollateral(out, txHeight, txVersion); };
    switch (type) {
        case ONLY_DENOMINATED:
            return CWallet::IsDenominatedAmount(out.nValue);
        case ONLY_NOT1000IFMN:
            return !fMasterNode || !collateral();
        case ONLY_NONDENOMINATED_NOT1000IFMN:
            return !CWallet::IsCollateralAmount(out.nValue) &&
                   !CWallet::IsDenominatedAmount(out.nValue) && !(fMasterNode && collateral());
        case ONLY_1000:
            return collateral();
        case ONLY_MIXWELL_COLLATERAL:
            return CWallet::IsCollateralAmount(out.nValue);
        default:
            return true;
    }
}

// Whether a payload keeps an output out of the coins, or out of those of an asset. What creates
// units or registers an application counts only once it is in a block.
bool IsOfKind(const CTxOut& out, const Currency& currency, int nDepth)
{
    const PayloadClass code = GetPayloadClass(out).value_or(PAYLOAD_UNKNOWN);
    if (!currency.IsAsset()) return !IsAssetClass(code) && !(IsAppClass(code) && nDepth <= 0);
    const bool creates =
        code == PAYLOAD_ISSUE_ASSET || code == PAYLOAD_ADD_ISSUE || code == PAYLOAD_GET_CANDY;
    return !(creates && nDepth <= 0) && currency.IsHeldBy(out);
}

bool IsInUnspentSet(const COutPoint& outpoint)
{
    const CCoins* const coins = pcoinsTip->AccessCoins(outpoint.hash);
    return coins && coins->IsAvailable(outpoint.n);
}

// Looks at random for the coins that exceed the target least. The coins are sorted, the largest
// first, and reach the target together.
class SubsetSearch
{
public:
    SubsetSearch(const std::vector<COutput>& coins, CAmount total, CAmount target, CAmount limit)
        : nBest(total), best(coins.size()), target(target), limit(limit), taken(coins.size())
    {
        static constexpr int ROUNDS = 1000;
        // Only sets of many thousand coins take so long, and no transaction has room for them.
        static constexpr size_t MAX_STEPS = 5'000'000;

        for (const COutput& coin : coins) values.push_back(ValueOf(coin));
        std::iota(best.begin(), best.end(), size_t{0});
        for (int i = 0; i < ROUNDS && nSteps < MAX_STEPS && nBest != target; ++i) Try();
        std::ranges::sort(best);
        std::erase_if(best, [&](size_t i) {
            if (nBest - values[i] < target) return false;
            nBest -= values[i];
            return true;
        });
    }

    CAmount nBest;
    std::vector<size_t> best;  // places among the coins

private:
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

    const CAmount target;
    const CAmount limit;
    std::vector<CAmount> values;
    std::vector<char> taken;
    size_t nSteps = 0;
    InsecureRand random;
};
}  // namespace

void CWallet::AvailableCoins(std::vector<COutput>& vCoins, const CoinWishes& wishes,
                             const CoinListing& also) const
{
    vCoins.clear();
    const CCoinControl* const control = wishes.control;
    const CQuenaryAddress* const address = wishes.from;
    const bool fSelectedOnly = control && control->HasSelected() && !control->fAllowOtherInputs;

    LOCK2(cs_main, cs_wallet);
    const int nQuicklockDepth = 6 * ConvertBlockConfirmationsByHeight(g_nChainHeight);
    // Nothing when no output of the transaction can be spent.
    const auto usableDepth = [&](const CWalletTx& wtx) -> std::optional<int> {
        if (!CheckFinalTx(wtx) || (!also.unconfirmed && !wtx.IsTrusted()) ||
            wtx.GetBlocksToMaturity() > 0 || wtx.IsForbid()) {
            return std::nullopt;
        }
        const int nDepth = wtx.GetDepthInMainChain(false);
        if (wishes.quicklock && nDepth < nQuicklockDepth) return std::nullopt;
        if (nDepth <= 0 && (!wtx.InMempool() || IsPackageFull(wtx.GetHash()))) return std::nullopt;
        return nDepth;
    };
    // Until a scan has found all that spends, some coins only look unspent.
    const bool fScanning = !setScansFrom.empty();

    const bool fOneAddress = address && address->IsValid();
    std::set<COutPoint> paid;
    if (fOneAddress) {
        paid = OutputsTo(address->Get());
        std::erase_if(paid,
                      [&](const COutPoint& output) { return !OwnUnspent().contains(output); });
    }
    const CWalletTx* wtx = nullptr;
    std::optional<int> nDepth;
    for (const COutPoint& outpoint : fOneAddress ? paid : OwnUnspent()) {
        boost::this_thread::interruption_point();
        if (!wtx || wtx->GetHash() != outpoint.hash) {
            wtx = &mapWallet.at(outpoint.hash);
            nDepth = usableDepth(*wtx);
        }
        if (!nDepth) continue;
        const CTxOut& out = wtx->vout[outpoint.n];
        const int nTxHeight = g_nChainHeight + 1 - std::max(0, *nDepth);
        if (!also.timeLocked && wishes.type != ONLY_1000 &&
            IsLockedTxOutByHeight(nTxHeight, out, wtx->nVersion)) {
            continue;
        }
        if (!IsOfKind(out, wishes.currency, *nDepth) ||
            !IsOfType(out, nTxHeight, wtx->nVersion, wishes.type) ||
            (out.nValue <= 0 && !also.zeroValue) ||
            (fSelectedOnly && !control->IsSelected(outpoint)) ||
            (wishes.type != ONLY_1000 && setFrozenCoins.count(outpoint) > 0)) {
            continue;
        }
        const isminetype mine = IsMine(out);
        if (mine == MINE_NO || IsSpent(outpoint)) continue;
        if (fScanning && *nDepth > 0 && !IsInUnspentSet(outpoint)) continue;

        const bool fSolvable = mine & (MINE_SPENDABLE | MINE_WATCH_SOLVABLE);
        const bool fWatchAllowed = control && control->fAllowWatchOnly;
        vCoins.emplace_back(wtx, static_cast<int>(outpoint.n), *nDepth,
                            (mine & MINE_SPENDABLE) || (fWatchAllowed && fSolvable), fSolvable);
    }
}

bool CWallet::SelectCoinsMinConf(const CAmount& nTargetValue, int nConfMine, int nConfTheirs,
                                 std::vector<COutput> vCoins, CoinSet& setCoinsRet,
                                 CAmount& nValueRet, const CoinWishes& wishes) const
{
    setCoinsRet.clear();
    nValueRet = 0;
    const auto take = [&](const COutput& coin) {
        setCoinsRet.emplace(coin.tx, coin.i);
        nValueRet += ValueOf(coin);
        return true;
    };

    std::erase_if(vCoins, [=](const COutput& coin) {
        if (!coin.fSpendable) return true;
        // Whatever the depth, it is enough or too little for both kinds.
        if (coin.nDepth >= std::max(nConfMine, nConfTheirs)) return false;
        if (coin.nDepth < std::min(nConfMine, nConfTheirs)) return true;
        return coin.nDepth < (coin.tx->GetDebit(MINE_ALL) > 0 ? nConfMine : nConfTheirs);
    });
    std::shuffle(vCoins.begin(), vCoins.end(), InsecureRand());
    const auto denominated = std::partition(vCoins.begin(), vCoins.end(), [](const COutput& coin) {
        return !IsDenominatedAmount(ValueOf(coin));
    });

    // Mixed coins are worth keeping: they are only looked at when the others do not reach.
    const CAmount nLimit = MaxValue(wishes.quicklock);
    std::vector<COutput> lower;
    CAmount nTotalLower = 0;
    std::optional<COutput> larger;  // the smallest coin that is large enough alone
    for (const bool fDenominated : {false, true}) {
        LogPrintCategory("selectcoins", "tryDenom: %d\n", fDenominated);
        for (auto coin = fDenominated ? denominated : vCoins.begin();
             coin != (fDenominated ? vCoins.end() : denominated); ++coin) {
            const CAmount value = ValueOf(*coin);
            if (value == nTargetValue) return take(*coin);
            if (value < nTargetValue + MIN_CHANGE) {
                lower.push_back(*coin);
                nTotalLower += value;
            } else if (value < (larger ? ValueOf(*larger) : nLimit)) {
                larger = *coin;
            }
        }
        if (nTotalLower >= nTargetValue) break;
        if (larger) return take(*larger);
        if (fDenominated) return false;
    }
    if (nTotalLower == nTargetValue) {
        for (const COutput& coin : lower) take(coin);
        return true;
    }

    std::sort(lower.begin(), lower.end(),
              [](const COutput& a, const COutput& b) { return ValueOf(a) > ValueOf(b); });
    std::optional<SubsetSearch> subset(std::in_place, lower, nTotalLower, nTargetValue, nLimit);
    if (subset->nBest != nTargetValue && nTotalLower >= nTargetValue + MIN_CHANGE) {
        subset.emplace(lower, nTotalLower, nTargetValue + MIN_CHANGE, nLimit);
    }
    const bool fSmallChange =
        subset->nBest != nTargetValue && subset->nBest < nTargetValue + MIN_CHANGE;
    if (larger && (fSmallChange || ValueOf(*larger) <= subset->nBest)) return take(*larger);

    std::string text = "CWallet::SelectCoinsMinConf best subset: ";
    for (const size_t i : subset->best) {
        take(lower[i]);
        text += FormatMoney(ValueOf(lower[i])) + " ";
    }
    LogPrintCategory("selectcoins", "%s - total %s\n", text, FormatMoney(subset->nBest));
    return true;
}

bool CWallet::SelectCoins(const CAmount& nTargetValue, CoinSet& setCoinsRet, CAmount& nValueRet,
                          const CoinWishes& wishes) const
{
    std::vector<COutput> vAvailable;
    AvailableCoins(vAvailable, wishes);
    return SelectCoinsFrom(vAvailable, nTargetValue, setCoinsRet, nValueRet, wishes);
}

bool CWallet::SelectCoinsFrom(const std::vector<COutput>& vListed, const CAmount& nTargetValue,
                              CoinSet& setCoinsRet, CAmount& nValueRet,
                              const CoinWishes& wishes) const
{
    const CCoinControl* const control = wishes.control;
    std::vector<COutput> vAvailable = vListed;
    std::erase_if(vAvailable, [](const COutput& coin) { return IsPledged(*coin.tx, coin.i); });
    const auto take = [&](const COutput& coin) {
        setCoinsRet.emplace(coin.tx, coin.i);
        nValueRet += ValueOf(coin);
    };
    const auto isMixed = [this](const COutput& coin) {
        return GetOutpointMixwellRounds({coin.tx->GetHash(), static_cast<uint32_t>(coin.i)}) >=
               GetWantedMixwellRounds();
    };
    const bool fSelected = control && control->HasSelected();

    if (fSelected && !control->fAllowOtherInputs) {
        for (const COutput& coin : vAvailable) {
            if (coin.fSpendable && (wishes.type != ONLY_DENOMINATED || isMixed(coin))) take(coin);
        }
        return nValueRet >= nTargetValue;
    }

    if (wishes.type == ONLY_DENOMINATED) {
        // The surplus goes to the miners, so it stays below the smallest denomination.
        const CAmount nBelow = nTargetValue + CMixwell::vecStandardDenominations.back();
        for (const CAmount nDenomination : CMixwell::vecStandardDenominations) {
            for (const COutput& coin : vAvailable) {
                if (ValueOf(coin) == nDenomination && nValueRet + nDenomination < nBelow &&
                    coin.fSpendable && isMixed(coin)) {
                    take(coin);
                }
            }
        }
        return nValueRet >= nTargetValue;
    }

    // What the user selected comes first. A selected output of the other kind, coins beside an
    // asset, takes no part.
    CoinSet setPreset;
    CAmount nPreset = 0;
    if (fSelected) {
        for (const COutPoint& outpoint : control->setSelected) {
            const auto found = mapWallet.find(outpoint.hash);
            if (found == mapWallet.end() || outpoint.n >= found->second.vout.size() ||
                IsPledged(found->second, outpoint.n)) {
                return false;
            }
            const CTxOut& out = found->second.vout[outpoint.n];
            if (!wishes.currency.IsHeldBy(out)) continue;
            nPreset += out.nValue;
            setPreset.emplace(&found->second, outpoint.n);
        }
    }

    bool fFound = nTargetValue <= nPreset;
    if (!fFound) {
        std::vector<COutput> others;
        std::copy_if(vAvailable.begin(), vAvailable.end(), std::back_inserter(others),
                     [&](const COutput& coin) {
                         return setPreset.count({coin.tx, static_cast<unsigned int>(coin.i)}) == 0;
                     });
        // By how settled the coins are: confirmations of the wallet's own and of others' payments.
        static constexpr std::pair<int, int> DEPTHS[] = {{1, 6}, {1, 1}, {0, 1}};
        for (const auto& [nMine, nTheirs] : DEPTHS) {
            if (nMine == 0 && !bSpendZeroConfChange) break;
            fFound = SelectCoinsMinConf(nTargetValue - nPreset, nMine, nTheirs, others, setCoinsRet,
                                        nValueRet, wishes);
            if (fFound) break;
        }
    }
    setCoinsRet.insert(setPreset.begin(), setPreset.end());
    nValueRet += nPreset;

    if (!fFound && nValueRet == 0 && wishes.quicklock) {
        for (const COutput& coin : vAvailable) {
            if (coin.fSpendable) nValueRet += ValueOf(coin);
        }
    }
    return fFound;
}

// What the payloads of the outputs add to the fee; negative when one is too large.
static CAmount GetFeeOfPayloads(const CTransaction& tx)
{
    const CAmount nFee = GetTxAdditionalFee(tx);
    if (nFee <= 0) return nFee;
    unsigned int nBytes = 0;
    for (const CTxOut& out : tx.vout) nBytes += ::GetSerializeSize(out.vReserve, SER_NETWORK, 0);
    return nFee + CWallet::GetMinimumFee(nBytes, nTxConfirmTarget, mempool);
}

bool CWallet::FundTransaction(CMutableTransaction& tx, CAmount& nFeeRet, int& nChangePosRet,
                              std::string& strFailReason, bool includeWatching)
{
    // Units of an asset are no coins: they would be taken for them, and paid as a fee.
    const auto refuse = [&] {
        strFailReason = _("Transactions of assets cannot be funded");
        return false;
    };
    LOCK2(cs_main, cs_wallet);
    std::vector<CRecipient> vecRecipients;
    for (const CTxOut& out : tx.vout) {
        if (IsAssetOutput(out)) return refuse();
        CRecipient recipient;
        recipient.scriptPubKey = out.scriptPubKey;
        recipient.nAmount = out.nValue;
        vecRecipients.push_back(recipient);
    }
    CCoinControl coinControl;
    coinControl.fAllowOtherInputs = true;
    coinControl.fAllowWatchOnly = includeWatching;
    for (const CTxIn& txin : tx.vin) {
        const auto spent = mapWallet.find(txin.prevout.hash);
        if (spent != mapWallet.end() && txin.prevout.n < spent->second.vout.size() &&
            IsAssetOutput(spent->second.vout[txin.prevout.n])) {
            return refuse();
        }
        coinControl.Select(txin.prevout);
    }

    // The builder sees no payload, so one payment stands in for their fee. Only its inputs and its
    // change are taken over.
    const CAmount nPayloadFee = GetFeeOfPayloads(tx);
    if (nPayloadFee < 0) {
        strFailReason = _("Transaction reserver is too large");
        return false;
    }
    if (nPayloadFee > 0 && MoneyRange(vecRecipients[0].nAmount)) {
        vecRecipients[0].nAmount += nPayloadFee;
    }

    CReserveKey reservekey(this);
    CWalletTx wtx;
    if (!CreateTransaction(vecRecipients, wtx, reservekey, nFeeRet, nChangePosRet, strFailReason,
                           {.control = &coinControl}, false)) {
        return false;
    }
    nFeeRet += nPayloadFee;
    if (nChangePosRet != -1) {
        // Back in the pool it would be the next address to be handed out.
        reservekey.KeepKey();
        tx.vout.insert(tx.vout.begin() + nChangePosRet, wtx.vout[nChangePosRet]);
    }
    for (const CTxIn& txin : wtx.vin) {
        if (!coinControl.IsSelected(txin.prevout)) tx.vin.push_back(txin);
    }
    return true;
}

CAmount CWallet::GetMinimumFee(unsigned int nTxBytes, unsigned int nConfirmTarget,
                               const CTxMemPool& pool)
{
    CAmount fee = payTxFee.GetFee(nTxBytes);
    if (fee == 0) fee = pool.estimateSmartFee(nConfirmTarget).GetFee(nTxBytes);
    if (fee == 0) fee = fallbackFee.GetFee(nTxBytes);
    return std::min(maxTxFee, std::max(fee, GetRequiredFee(nTxBytes)));
}
