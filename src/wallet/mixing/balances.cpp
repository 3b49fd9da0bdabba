/*
 * Measures how far the wallet's coins are mixed and gathers those that still can be. The balances
 * of mixed and denominated coins walk the unspent denominations, and two of them add up credits
 * that are cached in the transactions. The anonymizable balance and the tally by address share a
 * stricter walk, which filters by value, rounds, locks and trust and then groups by payee. The
 * public functions hold cs_main and cs_wallet during a walk, since depth, spent state and rounds
 * must not shift under it.
 */
#include "wallet/mixing/balances.h"

#include "chain/chain.h"
#include "connections/role.h"
#include "consensus/chainrules.h"
#include "consensus/collateral.h"
#include "keys/address.h"
#include "primitives/payload_class.h"
#include "util/log.h"
#include "wallet/balances.h"
#include "wallet/mixing/denominations.h"
#include "wallet/mixing/mixable.h"
#include "wallet/servicehooks.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <limits>
#include <map>
#include <stdexcept>
#include <utility>
#include <variant>

namespace
{
constexpr CAmount SMALLEST_DENOMINATION = CMixwell::vecStandardDenominations.back();

// The sum of the wallet's unspent denominations of a transaction for which `counts` is true. An
// amount that will change as blocks pass is not remembered.
template <typename Counts>
CAmount DenominatedCredit(const CWalletTx& wtx, const char* operation, bool& known, CAmount& amount,
                          Counts counts)
{
    // The caller passes in its own cache fields. Once the flag is set, spends and rounds are not
    // looked at again until something clears it.
    if (known) return amount;
    amount = 0;
    known = true;
    for (uint32_t i = 0; i < wtx.vout.size(); ++i) {
        boost::this_thread::interruption_point();
        const CTxOut& out = wtx.vout[i];
        if (CarriesPayload(out) || !IsDenominatedAmount(out.nValue)) continue;
        // The sum is still returned this time, but the cleared flag makes the next call count
        // again, as the lock of this output depends on the height. This comes before the lock
        // test, so that outputs left out for now are noticed too.
        if (out.nUnlockedHeight > 0) known = false;
        if (IsLockedTxOutByHeight(static_cast<int>(wtx.nCachedHeight), out, wtx.nVersion) ||
            wtx.pwallet->IsSpent(wtx.GetHash(), i) || !counts(i)) {
            continue;
        }
        amount += wtx.pwallet->GetCredit(out, MINE_SPENDABLE);
        // The flag is cleared before the throw, or a later call would return the bad sum as if it
        // were known.
        if (!MoneyRange(amount)) {
            known = false;
            throw std::runtime_error(std::string(operation) + " : kova value out of range");
        }
    }
    return amount;
}

// Visits the unspent denominations of the wallet. Units of an asset are none, whatever their
// number.
template <typename Visit>
void ForEachDenomination(const CWallet& wallet, Visit visit)
{
    for (const auto& [outpoint, coin] : wallet.OwnUnspent()) {
        // The value alone can't decide, because an asset's number may equal a denomination. For a
        // coin marked fPlain the output need not be looked up.
        if (IsDenominatedAmount(coin.value) &&
            (coin.fPlain || !CarriesPayload(coin.tx->vout[outpoint.n]))) {
            visit(outpoint, coin);
        }
    }
}

// The sum of an amount of each transaction with such coins.
template <typename Amount>
CAmount SumOverDenominated(const CWallet& wallet, Amount amount)
{
    CAmount total = 0;
    const CWalletTx* last = nullptr;
    ForEachDenomination(wallet, [&](const COutPoint&, const OwnCoin& coin) {
        // The amount covers a whole transaction, so it is added once, when the transaction differs
        // from that of the coin before. This relies on OwnUnspent listing the outputs of a
        // transaction next to each other: two coins of A followed by one of B give two additions.
        if (std::exchange(last, coin.tx) != coin.tx) total += amount(*coin.tx);
    });
    return total;
}

// Visits the coins of single addresses that still have to be mixed.
template <typename Visit>
void ForEachMixable(const CWallet& wallet, bool fSkipDenominated, bool fSkipUnconfirmed,
                    Visit visit)
{
    // The value must exceed a tenth of the smallest denomination, 1000010 / 10 = 100001, and must
    // not be a collateral amount, which is kept for fees. A denomination stays wanted until it has
    // its rounds.
    const auto isWanted = [&](const COutPoint& outpoint, CAmount value) {
        const bool fDenominated = IsDenominatedAmount(value);
        return !(fSkipDenominated && fDenominated) && !IsCollateralAmount(value) &&
               value > SMALLEST_DENOMINATION / 10 &&
               (!fDenominated ||
                wallet.mixingRounds.GetOutpointMixwellRounds(outpoint) < GetWantedMixwellRounds());
    };
    // Outputs of other transactions than plain payments may be locked, immature or units of an
    // asset.
    const auto isOpen = [&](const CWalletTx& wtx, const CTxOut& out) {
        // On a masternode, an output of the collateral amount with a locked month is left out as
        // well, even if it is not locked at this height.
        const int height = static_cast<int>(wtx.nCachedHeight);
        return !CarriesPayload(out) && wtx.GetBlocksToMaturity() == 0 &&
               !IsLockedTxOutByHeight(height, out, wtx.nVersion) &&
               !(fMasterNode && out.nValue == MN_COLLATERAL_AMOUNT &&
                 GetLockedMonthByHeight(height, out, wtx.nVersion) != 0);
    };
    const CWalletTx* wtx = nullptr;
    bool fCounts = false;
    for (const auto& own : wallet.OwnUnspent()) {
        const auto& [outpoint, coin] = own;
        // The tests on the coin's own fields come before those that need a lookup. Plain coins
        // skip isOpen, and frozen ones are left out whatever their value.
        if (!coin.fSpendable || std::holds_alternative<CNoDestination>(coin.payee) ||
            !isWanted(outpoint, coin.value) ||
            (!coin.fPlain && !isOpen(*coin.tx, coin.tx->vout[outpoint.n])) || wallet.IsSpent(own) ||
            wallet.setFrozenCoins.contains(outpoint)) {
            continue;
        }
        // Trust is a matter of the transaction, so the answer is kept for its further outputs.
        // Without fSkipUnconfirmed it is enough that the transaction has an index or is found in
        // the chain or the pool.
        if (std::exchange(wtx, coin.tx) != coin.tx) {
            fCounts =
                fSkipUnconfirmed ? wtx->IsTrusted() : wtx->nIndex != -1 || IsInChainOrPool(*wtx);
        }
        if (fCounts) visit(outpoint, coin);
    }
}
}  // namespace

CAmount CWalletTx::GetAnonymizedCredit() const
{
    // An immature reward returns before the cache is touched, so its 0 is not remembered and the
    // amount shows up once it matures.
    if (!pwallet || GetBlocksToMaturity() > 0) return 0;
    return DenominatedCredit(*this, "CWalletTx::GetAnonymizedCredit()", fAnonymizedCreditCached,
                             nAnonymizedCreditCached, [this](uint32_t i) {
                                 return pwallet->mixingRounds.GetOutpointMixwellRounds(
                                            {GetHash(), i}) >= GetWantedMixwellRounds();
                             });
}

CAmount CWalletTx::GetDenominatedCredit(bool unconfirmed) const
{
    if (!pwallet || GetBlocksToMaturity() > 0 || IsAbandoned()) return 0;
    const int depth = GetDepthInMainChain(false);
    if (depth < 0 || (depth == 0 && IsTrusted()) != unconfirmed) return 0;
    // The confirmed and unconfirmed sums have separate flags and amounts; sharing one pair would
    // let the first question answer the other.
    return DenominatedCredit(*this, "CWalletTx::GetDenominatedCredit()",
                             unconfirmed ? fDenomUnconfCreditCached : fDenomConfCreditCached,
                             unconfirmed ? nDenomUnconfCreditCached : nDenomConfCreditCached,
                             [](uint32_t) { return true; });
}

CAmount GetAnonymizedBalance(const CWallet& wallet)
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, wallet.cs_wallet);
    return SumOverDenominated(wallet, [](const CWalletTx& wtx) {
        return !wtx.IsForbid() && wtx.IsTrusted() ? wtx.GetAnonymizedCredit() : 0;
    });
}

float GetAverageAnonymizedRounds(const CWallet& wallet)
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, wallet.cs_wallet);
    float total = 0;
    float count = 0;
    ForEachDenomination(wallet, [&](const COutPoint& outpoint, const OwnCoin&) {
        // This is a plain mean over coins, not weighted by value: one small coin counts as much as
        // one large coin.
        total += wallet.mixingRounds.GetOutpointMixwellRounds(outpoint);
        ++count;
    });
    return count == 0 ? 0 : total / count;
}

CAmount GetNormalizedAnonymizedBalance(const CWallet& wallet)
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, wallet.cs_wallet);
    CAmount total = 0;
    ForEachDenomination(wallet, [&](const COutPoint& outpoint, const OwnCoin& coin) {
        if (coin.tx->GetDepthInMainChain() < 0) return;
        // With 8 rounds wanted, a coin of 1000010000 with 2 rounds counts as 250002500.
        // Multiplying first keeps the integer division from cutting the share to 0.
        total += wallet.mixingRounds.GetOutpointMixwellRounds(outpoint) * coin.value /
                 GetWantedMixwellRounds();
    });
    return total;
}

CAmount GetDenominatedBalance(const CWallet& wallet, bool unconfirmed)
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, wallet.cs_wallet);
    return SumOverDenominated(
        wallet, [=](const CWalletTx& wtx) { return wtx.GetDenominatedCredit(unconfirmed); });
}

CAmount GetAnonymizableBalance(const CWallet& wallet, bool fSkipDenominated, bool fSkipUnconfirmed)
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, wallet.cs_wallet);
    std::map<CTxDestination, CAmount> amounts;
    // Coins are added up by address first, so several small ones at one address can reach the
    // threshold together.
    ForEachMixable(
        wallet, fSkipDenominated, fSkipUnconfirmed,
        [&](const COutPoint&, const OwnCoin& coin) { amounts[coin.payee] += coin.value; });
    CAmount total = 0;
    for (const auto& [payee, amount] : amounts) {
        const bool fDenominated = IsDenominatedAmount(amount);
        // This tests the sum of an address. Single denominations were already left out by the
        // walk, but other coins may add up to one.
        if (fSkipDenominated && fDenominated) continue;
        // An amount that must be divided first also pays a collateral.
        const CAmount least = SMALLEST_DENOMINATION + (fDenominated ? 0 : MIXING_COLLATERAL);
        // An undivided amount needs 1000010 + 100000 = 1100010, so an address with 1050000 adds
        // nothing, while one with exactly 1000010 counts.
        if (amount >= least) total += amount;
    }
    return total;
}

CAmount GetNeedsToBeAnonymizedBalance(const CWallet& wallet, CAmount nMinBalance)
{
    if (fLiteMode) return 0;
    const CAmount anonymizable = GetAnonymizableBalance(wallet);
    if (anonymizable < nMinBalance) return 0;
    // The shortfall sinks to zero or below once the mixed balance reaches the wanted amount plus
    // the minimum.
    const CAmount needed = GetWantedMixedAmount() - GetAnonymizedBalance(wallet) + nMinBalance;
    return std::min({needed, anonymizable, MAX_MIXED_AT_ONCE});
}

std::vector<CompactTallyItem> SelectCoinsGrouppedByAddresses(const CWallet& wallet,
                                                             bool fSkipDenominated)
{
    LOCK2(cs_main, wallet.cs_wallet);
    std::map<CTxDestination, CompactTallyItem> tally;
    ForEachMixable(wallet, fSkipDenominated, true,
                   [&](const COutPoint& outpoint, const OwnCoin& coin) {
                       CompactTallyItem& item = tally[coin.payee];
                       item.txdest = coin.payee;
                       item.nAmount += coin.value;
                       item.vecTxIn.emplace_back(outpoint);
                   });

    std::vector<CompactTallyItem> items;
    for (auto& [dest, item] : tally) {
        // No collateral is added to the threshold here, unlike in GetAnonymizableBalance, so this
        // list may hold addresses which that balance leaves out.
        if (item.nAmount >= SMALLEST_DENOMINATION) items.push_back(std::move(item));
    }
    std::ranges::sort(items, {}, &CompactTallyItem::nAmount);

    // The text is built under this condition because encoding the addresses costs time even if
    // nothing is logged.
    if (LogAcceptCategory("selectcoins")) {
        std::string text = "SelectCoinsGrouppedByAddresses - vecTallyRet:\n";
        for (const CompactTallyItem& item : items) {
            text += tinyformat::format("  %s %f\n", CQuenaryAddress(item.txdest).ToString(),
                                       InCoins(item.nAmount));
        }
        LogPrintMessage("%s", text);
    }
    return items;
}
