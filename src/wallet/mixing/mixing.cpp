#include "chain/chain.h"
#include "connections/role.h"
#include "consensus/chainrules.h"
#include "consensus/collateral.h"
#include "keys/address.h"
#include "primitives/payload_class.h"
#include "util/endian.h"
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
#include <unordered_map>
#include <utility>
#include <variant>

namespace
{
constexpr CAmount SMALLEST_DENOMINATION = CMixwell::vecStandardDenominations.back();

// The sum of the wallet's unspent denominations of a transaction for which `counts` is true. An
// amount that will change as blocks pass is not remembered.
template <typename Counts>
CAmount DenominatedCredit(const CWalletTx& wtx, const char* operation, bool fUseCache, bool& known,
                          CAmount& amount, Counts counts)
{
    if (fUseCache && known) return amount;
    amount = 0;
    known = true;
    for (uint32_t i = 0; i < wtx.vout.size(); ++i) {
        boost::this_thread::interruption_point();
        const CTxOut& out = wtx.vout[i];
        if (CarriesPayload(out) || !CWallet::IsDenominatedAmount(out.nValue)) continue;
        if (out.nUnlockedHeight > 0) known = false;
        if (IsLockedTxOutByHeight(static_cast<int>(wtx.nCachedHeight), out, wtx.nVersion) ||
            wtx.pwallet->IsSpent(wtx.GetHash(), i) || !counts(i)) {
            continue;
        }
        amount += wtx.pwallet->GetCredit(out, MINE_SPENDABLE);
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
        if (CWallet::IsDenominatedAmount(coin.value) &&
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
        if (std::exchange(last, coin.tx) != coin.tx) total += amount(*coin.tx);
    });
    return total;
}

// Visits the coins of single addresses that mixing can use: all that the wallet can spend, or only
// those that still have to be mixed.
template <typename Visit>
void ForEachMixable(const CWallet& wallet, bool fSkipDenominated, bool fAnonymizable,
                    bool fSkipUnconfirmed, Visit visit)
{
    const auto isWanted = [&](const COutPoint& outpoint, CAmount value) {
        const bool fDenominated = CWallet::IsDenominatedAmount(value);
        if (fSkipDenominated && fDenominated) return false;
        return !fAnonymizable ||
               (!CWallet::IsCollateralAmount(value) && value > SMALLEST_DENOMINATION / 10 &&
                (!fDenominated ||
                 wallet.GetOutpointMixwellRounds(outpoint) < GetWantedMixwellRounds()));
    };
    // What is no plain payment may be locked, a new block's or the units of an asset.
    const auto isOpen = [&](const CWalletTx& wtx, const CTxOut& out) {
        const int height = static_cast<int>(wtx.nCachedHeight);
        return !CarriesPayload(out) && wtx.GetBlocksToMaturity() == 0 &&
               !IsLockedTxOutByHeight(height, out, wtx.nVersion) &&
               !(fAnonymizable && fMasterNode && out.nValue == MN_COLLATERAL_AMOUNT &&
                 GetLockedMonthByHeight(height, out, wtx.nVersion) != 0);
    };
    const CWalletTx* wtx = nullptr;
    bool fCounts = false;
    for (const auto& own : wallet.OwnUnspent()) {
        const auto& [outpoint, coin] = own;
        if (!coin.fSpendable || std::holds_alternative<CNoDestination>(coin.payee) ||
            !isWanted(outpoint, coin.value) ||
            (!coin.fPlain && !isOpen(*coin.tx, coin.tx->vout[outpoint.n])) || wallet.IsSpent(own) ||
            wallet.setFrozenCoins.contains(outpoint)) {
            continue;
        }
        if (std::exchange(wtx, coin.tx) != coin.tx) {
            fCounts =
                fSkipUnconfirmed ? wtx->IsTrusted() : wtx->nIndex != -1 || IsInChainOrPool(*wtx);
        }
        if (fCounts) visit(outpoint, coin);
    }
}

// Addresses are hashes: a part of one is as good as another.
struct PayeeHash {
    size_t operator()(const CTxDestination& payee) const
    {
        const auto* key = std::get_if<CKeyID>(&payee);
        const auto* script = std::get_if<CScriptID>(&payee);
        const uint160* id = key ? static_cast<const uint160*>(key) : script;
        return id ? ReadLE<uint64_t>(id->begin()) : 0;
    }
};
}  // namespace

bool CWallet::IsDenominatedAmount(CAmount nInputAmount)
{
    return CMixwell::IsStandardDenomination(nInputAmount);
}

bool CWallet::IsCollateralAmount(CAmount nInputAmount)
{
    return nInputAmount > MIXING_COLLATERAL && nInputAmount <= MIXING_MAX_COLLATERAL &&
           nInputAmount % MIXING_COLLATERAL == 0;
}

bool CWallet::IsDenominated(const COutPoint& outpoint) const
{
    LOCK(cs_wallet);
    const auto found = mapWallet.find(outpoint.hash);
    return found != mapWallet.end() && outpoint.n < found->second.vout.size() &&
           IsDenominatedAmount(found->second.vout[outpoint.n].nValue);
}

int CWallet::GetRealOutpointMixwellRounds(const COutPoint& outpoint) const
{
    static constexpr int NOT_IN_WALLET = -1;
    static constexpr int NOT_DENOMINATED = -2;
    static constexpr int COLLATERAL = -3;
    static constexpr int NO_SUCH_OUTPUT = -4;

    const CWalletTx* wtx = GetWalletTx(outpoint.hash);
    if (!wtx) return NOT_IN_WALLET;
    if (outpoint.n >= wtx->vout.size()) return NO_SUCH_OUTPUT;

    // Ancestors first: histories are longer than a recursion may be deep.
    std::vector<COutPoint> todo = {outpoint};
    while (!todo.empty()) {
        boost::this_thread::interruption_point();
        const COutPoint now = todo.back();
        const CWalletTx& tx = mapWallet.at(now.hash);
        const CAmount value = tx.vout[now.n].nValue;
        int rounds = 0;
        if (IsCollateralAmount(value)) {
            rounds = COLLATERAL;
        } else if (!IsDenominatedAmount(value)) {
            rounds = NOT_DENOMINATED;
        } else if (std::all_of(tx.vout.begin(), tx.vout.end(),
                               [](const CTxOut& out) { return IsDenominatedAmount(out.nValue); })) {
            int fewest = std::numeric_limits<int>::max();
            for (const CTxIn& txin : tx.vin) {
                if (IsMine(txin) == MINE_NO) continue;
                const auto known = mapMixingRounds.find(txin.prevout);
                if (known == mapMixingRounds.end()) {
                    todo.push_back(txin.prevout);
                } else if (known->second >= 0) {
                    fewest = std::min(fewest, known->second);
                }
            }
            if (todo.back() != now) continue;
            if (fewest < MAX_COUNTED_ROUNDS) rounds = fewest + 1;
            if (fewest == MAX_COUNTED_ROUNDS) rounds = MAX_COUNTED_ROUNDS;
        }
        mapMixingRounds[now] = rounds;
        LogPrintCategory("mixwell", "GetRealOutpointMixwellRounds UPDATED   %s %3d %3d\n",
                         now.hash.ToString(), now.n, rounds);
        todo.pop_back();
    }
    return mapMixingRounds.at(outpoint);
}

int CWallet::GetOutpointMixwellRounds(const COutPoint& outpoint) const
{
    LOCK(cs_wallet);
    return std::min<int>(GetRealOutpointMixwellRounds(outpoint), GetWantedMixwellRounds());
}

CAmount CWalletTx::GetAnonymizedCredit(bool fUseCache) const
{
    if (!pwallet || GetBlocksToMaturity() > 0) return 0;
    return DenominatedCredit(
        *this, "CWalletTx::GetAnonymizedCredit()", fUseCache, fAnonymizedCreditCached,
        nAnonymizedCreditCached, [this](uint32_t i) {
            return pwallet->GetOutpointMixwellRounds({GetHash(), i}) >= GetWantedMixwellRounds();
        });
}

CAmount CWalletTx::GetDenominatedCredit(bool unconfirmed, bool fUseCache) const
{
    if (!pwallet || GetBlocksToMaturity() > 0 || IsAbandoned()) return 0;
    const int depth = GetDepthInMainChain(false);
    if (depth < 0 || (depth == 0 && IsTrusted()) != unconfirmed) return 0;
    return DenominatedCredit(*this, "CWalletTx::GetDenominatedCredit()", fUseCache,
                             unconfirmed ? fDenomUnconfCreditCached : fDenomConfCreditCached,
                             unconfirmed ? nDenomUnconfCreditCached : nDenomConfCreditCached,
                             [](uint32_t) { return true; });
}

CAmount CWallet::GetAnonymizedBalance() const
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, cs_wallet);
    return SumOverDenominated(*this, [](const CWalletTx& wtx) {
        return !wtx.IsForbid() && wtx.IsTrusted() ? wtx.GetAnonymizedCredit() : 0;
    });
}

float CWallet::GetAverageAnonymizedRounds() const
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, cs_wallet);
    float total = 0;
    float count = 0;
    ForEachDenomination(*this, [&](const COutPoint& outpoint, const OwnCoin&) {
        total += GetOutpointMixwellRounds(outpoint);
        ++count;
    });
    return count == 0 ? 0 : total / count;
}

CAmount CWallet::GetNormalizedAnonymizedBalance() const
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, cs_wallet);
    CAmount total = 0;
    ForEachDenomination(*this, [&](const COutPoint& outpoint, const OwnCoin& coin) {
        if (coin.tx->GetDepthInMainChain() < 0) return;
        total += GetOutpointMixwellRounds(outpoint) * coin.value / GetWantedMixwellRounds();
    });
    return total;
}

CAmount CWallet::GetDenominatedBalance(bool unconfirmed) const
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, cs_wallet);
    return SumOverDenominated(
        *this, [=](const CWalletTx& wtx) { return wtx.GetDenominatedCredit(unconfirmed); });
}

CAmount CWallet::GetAnonymizableBalance(bool fSkipDenominated, bool fSkipUnconfirmed) const
{
    if (fLiteMode) return 0;
    LOCK2(cs_main, cs_wallet);
    std::unordered_map<CTxDestination, CAmount, PayeeHash> amounts;
    ForEachMixable(
        *this, fSkipDenominated, true, fSkipUnconfirmed,
        [&](const COutPoint&, const OwnCoin& coin) { amounts[coin.payee] += coin.value; });
    CAmount total = 0;
    for (const auto& [payee, amount] : amounts) {
        const bool fDenominated = IsDenominatedAmount(amount);
        if (fSkipDenominated && fDenominated) continue;
        // What must be divided first also pays a collateral.
        const CAmount least = SMALLEST_DENOMINATION + (fDenominated ? 0 : MIXING_COLLATERAL);
        if (amount >= least) total += amount;
    }
    return total;
}

CAmount CWallet::GetNeedsToBeAnonymizedBalance(CAmount nMinBalance) const
{
    if (fLiteMode) return 0;
    const CAmount anonymizable = GetAnonymizableBalance(false, true);
    if (anonymizable < nMinBalance) return 0;
    const CAmount needed = GetWantedMixedAmount() - GetAnonymizedBalance() + nMinBalance;
    return std::min({needed, anonymizable, MAX_MIXED_AT_ONCE});
}

bool CWallet::SelectCoinsGrouppedByAddresses(std::vector<CompactTallyItem>& vecTallyRet,
                                             bool fSkipDenominated, bool fAnonymizable,
                                             bool fSkipUnconfirmed) const
{
    LOCK2(cs_main, cs_wallet);
    const bool fCacheable = fAnonymizable && fSkipUnconfirmed;
    bool& fCached = fSkipDenominated ? fTallyCachedNonDenom : fTallyCachedAll;
    auto& vecCached = fSkipDenominated ? vecTallyCachedNonDenom : vecTallyCachedAll;
    if (fCacheable && fCached) {
        vecTallyRet = vecCached;
        LogPrintCategory("selectcoins",
                         "SelectCoinsGrouppedByAddresses - using cache for %s inputs %d\n",
                         fSkipDenominated ? "non-denom" : "all", vecTallyRet.size());
        return !vecTallyRet.empty();
    }

    std::map<CTxDestination, CompactTallyItem> tally;
    ForEachMixable(*this, fSkipDenominated, fAnonymizable, fSkipUnconfirmed,
                   [&](const COutPoint& outpoint, const OwnCoin& coin) {
                       CompactTallyItem& item = tally[coin.payee];
                       item.txdest = coin.payee;
                       item.nAmount += coin.value;
                       item.vecTxIn.emplace_back(outpoint);
                   });

    vecTallyRet.clear();
    for (auto& [dest, item] : tally) {
        if (!fAnonymizable || item.nAmount >= SMALLEST_DENOMINATION) {
            vecTallyRet.push_back(std::move(item));
        }
    }
    std::sort(vecTallyRet.begin(), vecTallyRet.end(),
              [](const auto& a, const auto& b) { return a.nAmount < b.nAmount; });
    if (fCacheable) {
        vecCached = vecTallyRet;
        fCached = true;
    }

    if (LogAcceptCategory("selectcoins")) {
        std::string text = "SelectCoinsGrouppedByAddresses - vecTallyRet:\n";
        for (const CompactTallyItem& item : vecTallyRet) {
            text += tinyformat::format("  %s %f\n", CQuenaryAddress(item.txdest).ToString(),
                                       InCoins(item.nAmount));
        }
        LogPrintMessage("%s", text);
    }
    return !vecTallyRet.empty();
}
