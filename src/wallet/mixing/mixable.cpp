/*
 * Picks the coins that the wallet brings into a mixing session and makes the collateral
 * transaction that goes with them. ListMixableCoins takes a shuffled snapshot of denominated coins
 * with their rounds, and the two selection functions work on such a list alone, without asking the
 * wallet. Their results depend on the order of the list, so the shuffle is what varies the choice.
 * Collaterals come from coins of a type of their own, which are turned into a signed transaction
 * with one input and one output.
 */
#include "wallet/mixing/mixable.h"

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "primitives/payload_class.h"
#include "script/sighash.h"
#include "script/sign.h"
#include "script/standard.h"
#include "util/random.h"
#include "util/translation.h"
#include "wallet/mixing/denominations.h"
#include "wallet/wallet.h"

#include <algorithm>

namespace
{
COutPoint OutPointOf(const COutput& coin)
{
    return {coin.tx->GetHash(), static_cast<uint32_t>(coin.i)};
}

CAmount ValueOf(const COutput& coin)
{
    return coin.tx->vout[coin.i].nValue;
}

// A masternode looks only at the chain, and wants signatures.
std::vector<COutput> CoinsForSession(const CWallet& wallet, AvailableCoinsType type)
{
    std::vector<COutput> coins;
    wallet.AvailableCoins(coins, {.type = type});
    std::erase_if(coins, [](const COutput& coin) { return !coin.fSpendable || coin.nDepth < 1; });
    return coins;
}
}  // namespace

CTxIn InputFrom(const COutput& coin)
{
    CTxIn txin(OutPointOf(coin));
    // The script of the spent output travels with the input, because signing needs it;
    // CreateCollateralTransaction reads it from there.
    txin.scriptPrevOut = coin.tx->vout[coin.i].scriptPubKey;
    return txin;
}

std::vector<MixableCoin> ListMixableCoins(const CWallet& wallet)
{
    std::vector<MixableCoin> coins;
    for (const COutput& coin : CoinsForSession(wallet, ONLY_DENOMINATED)) {
        coins.push_back({coin, wallet.mixingRounds.GetOutpointMixwellRounds(OutPointOf(coin))});
    }
    std::shuffle(coins.begin(), coins.end(), InsecureRand());
    return coins;
}

// Coins have to be added through here to keep nValue equal to their sum, on which the limits of
// the selections rest.
void MixingSelection::Add(const COutput& coin)
{
    nValue += ValueOf(coin);
    coins.push_back(coin);
}

bool SelectCoinsByDenominations(const std::vector<MixableCoin>& coins, int nDenom,
                                CAmount nValueMin, CAmount nValueMax, int nRoundsMin,
                                int nRoundsMax, MixingSelection& selected)
{
    // Starts afresh whatever the caller passed in. After a false result it may hold a partial
    // selection, which must not be used.
    selected = {};
    std::vector<int> bits;
    if (!CMixwell::GetDenominationsBits(nDenom, bits)) return false;

    // One of each comes first. Left to the lot, a rare one could be missing: the client could make
    // no entry for the seat that it took, and would be charged.
    int nDenomRet = 0;
    std::vector<const COutput*> others;
    for (const auto& [coin, nRounds] : coins) {
        // The lower bound is included, the upper one is not: 0 and 2 admit coins with 0 or 1
        // rounds.
        if (nRounds >= nRoundsMax || nRounds < nRoundsMin) continue;
        const CAmount value = ValueOf(coin);
        const auto bit = std::find_if(bits.begin(), bits.end(), [=](int i) {
            return CMixwell::vecStandardDenominations[i] == value;
        });
        if (bit == bits.end()) continue;
        if (nDenomRet & (1 << *bit)) {
            // These pointers lead into the caller's list, which must stay unchanged until the
            // second loop is done.
            others.push_back(&coin);
        } else {
            nDenomRet |= 1 << *bit;
            selected.Add(coin);
        }
    }
    // With nDenom 5 and suitable coins for entry 2 alone, nDenomRet is 4 and the selection fails.
    if (nDenomRet != nDenom || selected.nValue > nValueMax) return false;

    InsecureRand random;
    for (const COutput* coin : others) {
        // A coin that is too large is passed over rather than ending the loop, as a smaller one
        // further on may still fit.
        if (selected.nValue + ValueOf(*coin) > nValueMax) continue;
        if (selected.nValue >= nValueMin) {
            // How much goes into one session tells nothing about how much there is.
            nValueMax -= random(nValueMax / 5);
            if (std::ssize(selected.coins) > random(coins.size())) break;
        }
        // This coin was checked against the limit before it was lowered, so the new limit applies
        // to those after it. The sum still stays within the caller's maximum, because the limit
        // can't rise.
        selected.Add(*coin);
    }
    return selected.nValue >= nValueMin;
}

MixingSelection SelectCoinsUmbrix(const std::vector<MixableCoin>& coins, CAmount nValueMax,
                                  int nRoundsMax)
{
    MixingSelection selected;
    for (const auto& [coin, nRounds] : coins) {
        // Takes what fits in the order of the list: three coins of 1000010 with a maximum of
        // 2500000 give two, worth 2000020. The result may be empty.
        if (nRounds < nRoundsMax && selected.nValue + ValueOf(coin) <= nValueMax) {
            selected.Add(coin);
        }
    }
    return selected;
}

int CountInputsWithAmount(const CWallet& wallet, CAmount nInputAmount)
{
    if (!IsDenominatedAmount(nInputAmount)) return 0;
    LOCK2(cs_main, wallet.cs_wallet);
    return std::ranges::count_if(wallet.OwnUnspent(), [&](const OwnCoins::value_type& own) {
        const auto& [outpoint, coin] = own;
        if (coin.value != nInputAmount || !coin.fSpendable) return false;
        const CWalletTx& wtx = *coin.tx;
        const CTxOut& out = wtx.vout[outpoint.n];
        // The value and fSpendable were compared first, so these slower tests run for few coins.
        // An asset whose number equals the amount is dropped here.
        return !CarriesPayload(out) &&
               !IsLockedTxOutByHeight(static_cast<int>(wtx.nCachedHeight), out, wtx.nVersion) &&
               wtx.IsTrusted() && !wallet.IsSpent(own);
    });
}

// When unconfirmed coins are let in, true does not promise that CreateCollateralTransaction will
// succeed, since that one wants a depth of at least 1.
bool HasCollateralInputs(const CWallet& wallet, bool fOnlyConfirmed)
{
    std::vector<COutput> vCoins;
    wallet.AvailableCoins(vCoins, {.type = ONLY_MIXWELL_COLLATERAL},
                          {.unconfirmed = !fOnlyConfirmed});
    return std::ranges::any_of(vCoins, &COutput::fSpendable);
}

bool CreateCollateralTransaction(CWallet& wallet, CMutableTransaction& txCollateral,
                                 std::string& strReason)
{
    LOCK2(cs_main, wallet.cs_wallet);
    // Inputs and outputs are replaced, but nLockTime is left alone, and IsCollateralValid accepts
    // no value other than 0. After a failure to sign, the transaction stays filled but is not
    // usable.
    txCollateral.vin.clear();
    txCollateral.vout.clear();
    const std::vector<COutput> vCoins = CoinsForSession(wallet, ONLY_MIXWELL_COLLATERAL);
    if (vCoins.empty()) {
        strReason =
            _("Mixwell requires a collateral transaction and could not locate an "
              "acceptable input!");
        return false;
    }

    CReserveKey reservekey(&wallet);
    CPubKey pubkey;
    if (!reservekey.GetReservedKey(pubkey, true)) {
        strReason = _("Keypool ran out, please call keypoolrefill first");
        return false;
    }
    // A masternode may publish the transaction at any time, so the key is never used again.
    reservekey.KeepKey();

    const COutput& coin = vCoins.front();
    txCollateral.vin.push_back(InputFrom(coin));
    // The difference is the fee, exactly the least that IsCollateralValid accepts. A coin of
    // 400000 leaves 300000, then 200000, both collateral amounts again, and then 100000, which is
    // none: three collaterals in all.
    txCollateral.vout.emplace_back(ValueOf(coin) - MIXING_COLLATERAL,
                                   GetScriptForDestination(pubkey.GetID()));
    // The signature covers all outputs but, of the inputs, its own alone.
    if (!SignSignature(wallet, txCollateral.vin[0].scriptPrevOut, txCollateral, 0,
                       SIGHASH_ALL | SIGHASH_ANYONECANPAY)) {
        strReason = _("Unable to sign collateral transaction!");
        return false;
    }
    return true;
}
