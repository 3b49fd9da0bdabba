#include "chain/chain.h"
#include "connections/role.h"
#include "consensus/chainrules.h"
#include "consensus/collateral.h"
#include "primitives/payload_class.h"
#include "script/sighash.h"
#include "script/sign.h"
#include "script/standard.h"
#include "util/log.h"
#include "util/random.h"
#include "util/strencodings.h"
#include "util/translation.h"
#include "validation/globals.h"
#include "wallet/mixing/denominations.h"
#include "wallet/mixing/mixable.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <stdexcept>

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
    txin.scriptPrevOut = coin.tx->vout[coin.i].scriptPubKey;
    return txin;
}

std::vector<MixableCoin> ListMixableCoins(const CWallet& wallet)
{
    std::vector<MixableCoin> coins;
    for (const COutput& coin : CoinsForSession(wallet, ONLY_DENOMINATED)) {
        coins.push_back({coin, wallet.GetOutpointMixwellRounds(OutPointOf(coin))});
    }
    std::shuffle(coins.begin(), coins.end(), InsecureRand());
    return coins;
}

bool SelectByDenominations(const std::vector<MixableCoin>& coins, int nDenom, CAmount nValueMin,
                           CAmount nValueMax, int nRoundsMin, int nRoundsMax,
                           MixingSelection& selected)
{
    selected = {};
    std::vector<int> bits;
    if (!CMixwell::GetDenominationsBits(nDenom, bits)) return false;

    const auto take = [&](const COutput& coin) {
        selected.nValue += ValueOf(coin);
        selected.coins.push_back(coin);
    };

    // One of each comes first. Left to the lot, a rare one could be missing: the client could make
    // no entry for the seat that it took, and would be charged.
    int nDenomRet = 0;
    std::vector<const COutput*> others;
    for (const auto& [coin, nRounds] : coins) {
        if (nRounds >= nRoundsMax || nRounds < nRoundsMin) continue;
        const CAmount value = ValueOf(coin);
        const auto bit = std::find_if(bits.begin(), bits.end(), [=](int i) {
            return CMixwell::vecStandardDenominations[i] == value;
        });
        if (bit == bits.end()) continue;
        if (nDenomRet & (1 << *bit)) {
            others.push_back(&coin);
        } else {
            nDenomRet |= 1 << *bit;
            take(coin);
        }
    }
    if (nDenomRet != nDenom || selected.nValue > nValueMax) return false;

    InsecureRand random;
    for (const COutput* coin : others) {
        if (selected.nValue + ValueOf(*coin) > nValueMax) continue;
        if (selected.nValue >= nValueMin) {
            // How much goes into one session tells nothing about how much there is.
            nValueMax -= random(nValueMax / 5);
            if (std::ssize(selected.coins) > random(coins.size())) break;
        }
        take(*coin);
    }
    return selected.nValue >= nValueMin;
}

bool CWallet::SelectCoinsByDenominations(int nDenom, CAmount nValueMin, CAmount nValueMax,
                                         std::vector<CTxIn>& vecTxInRet,
                                         std::vector<COutput>& vCoinsRet, CAmount& nValueRet,
                                         int nRoundsMin, int nRoundsMax)
{
    LOCK2(cs_main, cs_wallet);
    MixingSelection selected;
    const bool fEnough = SelectByDenominations(ListMixableCoins(*this), nDenom, nValueMin,
                                               nValueMax, nRoundsMin, nRoundsMax, selected);
    vecTxInRet.clear();
    for (const COutput& coin : selected.coins) vecTxInRet.push_back(InputFrom(coin));
    vCoinsRet = std::move(selected.coins);
    nValueRet = selected.nValue;
    return fEnough;
}

bool CWallet::SelectCoinsUmbrix(CAmount nValueMin, CAmount nValueMax,
                                std::vector<CTxIn>& vecTxInRet, CAmount& nValueRet, int nRoundsMin,
                                int nRoundsMax) const
{
    vecTxInRet.clear();
    nValueRet = 0;
    LOCK2(cs_main, cs_wallet);
    std::vector<COutput> vCoins =
        CoinsForSession(*this, nRoundsMin < 0 ? ONLY_NONDENOMINATED_NOT1000IFMN : ONLY_DENOMINATED);
    std::sort(vCoins.begin(), vCoins.end(),
              [](const COutput& a, const COutput& b) { return a.Priority() < b.Priority(); });

    for (const COutput& coin : vCoins) {
        const CTxOut& out = coin.tx->vout[coin.i];
        if (out.nValue < nValueMin / 10 || IsCollateralAmount(out.nValue)) continue;
        if (fMasterNode && out.nValue == MN_COLLATERAL_AMOUNT &&
            GetLockedMonthByHeight(static_cast<int>(coin.tx->nCachedHeight), out,
                                   coin.tx->nVersion) != 0) {
            continue;
        }
        const int rounds = GetOutpointMixwellRounds(OutPointOf(coin));
        if (nValueRet + out.nValue > nValueMax || rounds >= nRoundsMax || rounds < nRoundsMin) {
            continue;
        }
        nValueRet += out.nValue;
        vecTxInRet.push_back(InputFrom(coin));
    }
    return nValueRet >= nValueMin;
}

bool CWallet::ConvertList(const std::vector<CTxIn>& vecTxIn, std::vector<CAmount>& vecAmounts) const
{
    LOCK(cs_wallet);
    for (const CTxIn& txin : vecTxIn) {
        const auto found = mapWallet.find(txin.prevout.hash);
        if (found == mapWallet.end()) {
            LogPrintMessage("CWallet::ConvertList -- Couldn't find transaction\n");
        } else if (txin.prevout.n < found->second.vout.size()) {
            vecAmounts.push_back(found->second.vout[txin.prevout.n].nValue);
        }
    }
    return true;
}

int CWallet::CountInputsWithAmount(CAmount nInputAmount) const
{
    if (!IsDenominatedAmount(nInputAmount)) return 0;
    LOCK2(cs_main, cs_wallet);
    return std::ranges::count_if(OwnUnspent(), [&](const OwnCoins::value_type& own) {
        const auto& [outpoint, coin] = own;
        if (coin.value != nInputAmount || !coin.fSpendable) return false;
        const CWalletTx& wtx = *coin.tx;
        const CTxOut& out = wtx.vout[outpoint.n];
        return !CarriesPayload(out) &&
               !IsLockedTxOutByHeight(static_cast<int>(wtx.nCachedHeight), out, wtx.nVersion) &&
               wtx.IsTrusted() && !IsSpent(own);
    });
}

bool CWallet::GetCollateralTxIn(CTxIn& txinRet, CAmount& nValueRet) const
{
    LOCK2(cs_main, cs_wallet);
    const std::vector<COutput> vCoins = CoinsForSession(*this, ONLY_MIXWELL_COLLATERAL);
    if (vCoins.empty()) return false;
    const COutput& coin = vCoins.front();
    txinRet = InputFrom(coin);
    nValueRet = coin.tx->vout[coin.i].nValue;
    return true;
}

bool CWallet::HasCollateralInputs(bool fOnlyConfirmed) const
{
    std::vector<COutput> vCoins;
    AvailableCoins(vCoins, {.type = ONLY_MIXWELL_COLLATERAL}, {.unconfirmed = !fOnlyConfirmed});
    return std::ranges::any_of(vCoins, &COutput::fSpendable);
}

bool CWallet::CreateCollateralTransaction(CMutableTransaction& txCollateral, std::string& strReason)
{
    txCollateral.vin.clear();
    txCollateral.vout.clear();
    CTxIn txin;
    CAmount nValue = 0;
    if (!GetCollateralTxIn(txin, nValue)) {
        strReason =
            _("Mixwell requires a collateral transaction and could not locate an "
              "acceptable input!");
        return false;
    }

    CReserveKey reservekey(this);
    CPubKey pubkey;
    if (!reservekey.GetReservedKey(pubkey, true)) {
        strReason = _("Keypool ran out, please call keypoolrefill first");
        return false;
    }
    // A masternode may publish the transaction at any time, so the key is never used again.
    reservekey.KeepKey();

    txCollateral.vin.push_back(txin);
    txCollateral.vout.emplace_back(nValue - MIXING_COLLATERAL,
                                   GetScriptForDestination(pubkey.GetID()));
    if (!SignSignature(*this, txin.scriptPrevOut, txCollateral, 0,
                       SIGHASH_ALL | SIGHASH_ANYONECANPAY)) {
        strReason = _("Unable to sign collateral transaction!");
        return false;
    }
    return true;
}

bool CWallet::GetMasternodeOutpointAndKeys(COutPoint& outpointRet, CPubKey& pubKeyRet, CKey& keyRet,
                                           const std::string& strTxHash,
                                           const std::string& strOutputIndex) const
{
    if (fImporting || fReindex) return false;
    std::vector<COutput> vCoins;
    AvailableCoins(vCoins, {.type = ONLY_1000});
    if (vCoins.empty()) {
        LogPrintMessage(
            "CWallet::GetMasternodeOutpointAndKeys -- Could not locate any valid "
            "masternode vin\n");
        return false;
    }
    auto coin = vCoins.begin();
    if (!strTxHash.empty()) {
        const uint256 txid = uint256S(strTxHash);
        const int index = atoi(strOutputIndex);
        coin = std::find_if(coin, vCoins.end(), [&](const COutput& candidate) {
            return candidate.i == index && candidate.tx->GetHash() == txid;
        });
    }
    if (coin == vCoins.end()) {
        LogPrintMessage(
            "CWallet::GetMasternodeOutpointAndKeys -- Could not locate specified "
            "masternode vin\n");
        return false;
    }
    return GetOutpointAndKeysFromOutput(*coin, outpointRet, pubKeyRet, keyRet);
}

bool CWallet::GetOutpointAndKeysFromOutput(const COutput& out, COutPoint& outpointRet,
                                           CPubKey& pubKeyRet, CKey& keyRet) const
{
    if (fImporting || fReindex) return false;
    outpointRet = OutPointOf(out);
    CTxDestination dest;
    ExtractDestination(out.tx->vout[out.i].scriptPubKey, dest);
    const CKeyID* keyID = std::get_if<CKeyID>(&dest);
    if (!keyID) {
        LogPrintMessage(
            "CWallet::GetOutpointAndKeysFromOutput -- Address does not refer to a "
            "key\n");
        return false;
    }
    bool fKnown = false;
    try {
        fKnown = GetKey(*keyID, keyRet);
    } catch (const std::runtime_error& e) {
        // A locked HD chain: the masternode's own thread asks again after the wallet was locked.
        LogPrintError("CWallet::GetOutpointAndKeysFromOutput -- %s", e.what());
    }
    if (!fKnown) {
        LogPrintMessage(
            "CWallet::GetOutpointAndKeysFromOutput -- Private key for address is not "
            "known\n");
        return false;
    }
    pubKeyRet = keyRet.GetPubKey();
    return true;
}

bool CWallet::GetBudgetSystemCollateralTX(CWalletTx& tx, const uint256& hash, CAmount amount,
                                          bool fUseQuicklock)
{
    CRecipient fee;
    fee.scriptPubKey = CScript() << OP_RETURN
                                 << std::vector<unsigned char>(hash.begin(), hash.end());
    fee.nAmount = amount;
    CReserveKey reservekey(this);
    CAmount nFee = 0;
    int nChangePos = -1;
    std::string strReason;
    if (!CreateTransaction({fee}, tx, reservekey, nFee, nChangePos, strReason,
                           {.quicklock = fUseQuicklock})) {
        LogPrintMessage("CWallet::GetBudgetSystemCollateralTX -- Error: %s\n", strReason);
        return false;
    }
    // Back in the pool it would be the next address to be handed out.
    if (nChangePos != -1) reservekey.KeepKey();
    return true;
}
