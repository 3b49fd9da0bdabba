#include "chain/chain.h"
#include "connections/role.h"
#include "consensus/blockspacing.h"
#include "consensus/chainrules.h"
#include "consensus/collateral.h"
#include "keys/address.h"
#include "mempool/locktime.h"
#include "mempool/txmempool.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/translation.h"
#include "wallet/fees.h"
#include "wallet/mixing/denominations.h"
#include "wallet/spend/poolroom.h"
#include "wallet/wallet.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <optional>
#include <utility>

namespace
{
// Of a payment with one input and one output.
constexpr size_t SMALLEST_PAYMENT = 200;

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
            return IsDenominatedAmount(out.nValue);
        case ONLY_NOT1000IFMN:
            return !fMasterNode || !collateral();
        case ONLY_NONDENOMINATED_NOT1000IFMN:
            return !IsCollateralAmount(out.nValue) && !IsDenominatedAmount(out.nValue) &&
                   !(fMasterNode && collateral());
        case ONLY_1000:
            return collateral();
        case ONLY_MIXWELL_COLLATERAL:
            return IsCollateralAmount(out.nValue);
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
}  // namespace

void CWallet::AvailableCoins(std::vector<COutput>& vCoins, const CoinWishes& wishes,
                             const CoinListing& also) const
{
    vCoins.clear();
    const CCoinControl* const control = wishes.control;
    const CQuenaryAddress* const address = wishes.from;
    const bool fSelectedOnly = control && control->HasSelected() && !control->fAllowOtherInputs;
    const bool fWatchAllowed = control && control->fAllowWatchOnly;

    LOCK2(cs_main, cs_wallet);
    const int nQuicklockDepth = 6 * ConvertBlockConfirmationsByHeight(g_nChainHeight);
    const PoolRoom room(SMALLEST_PAYMENT);
    // Nothing when no output of the transaction can be spent.
    const auto usableDepth = [&](const CWalletTx& wtx, bool fPlain) -> std::optional<int> {
        const int nDepth = wtx.GetDepthInMainChain(false);
        if (!CheckFinalTx(wtx) || (nDepth <= 0 && !also.unconfirmed && !wtx.IsTrusted()) ||
            (!fPlain && wtx.GetBlocksToMaturity() > 0) || wtx.IsForbid()) {
            return std::nullopt;
        }
        if (wishes.quicklock && nDepth < nQuicklockDepth) return std::nullopt;
        if (nDepth <= 0 && (!wtx.InMempool() || !PoolRoom(room).Add(wtx.GetHash())))
            return std::nullopt;
        return nDepth;
    };
    // Until a scan has found all that spends, some coins only look unspent.
    const bool fUnscanned = nUnscannedFrom != -1 || !setScansFrom.empty();

    const CWalletTx* wtx = nullptr;
    std::optional<int> nDepth;
    const auto consider = [&](const OwnCoins::value_type& own) {
        boost::this_thread::interruption_point();
        const auto& [outpoint, coin] = own;
        if (std::exchange(wtx, coin.tx) != coin.tx) nDepth = usableDepth(*wtx, coin.fPlain);
        if (!nDepth) return;
        const CTxOut& out = wtx->vout[outpoint.n];
        const int nTxHeight = g_nChainHeight + 1 - std::max(0, *nDepth);
        if (!coin.fPlain && !also.timeLocked && wishes.type != ONLY_1000 &&
            IsLockedTxOutByHeight(nTxHeight, out, wtx->nVersion)) {
            return;
        }
        if ((coin.fPlain ? wishes.currency.IsAsset() : !IsOfKind(out, wishes.currency, *nDepth)) ||
            !IsOfType(out, nTxHeight, wtx->nVersion, wishes.type) ||
            (coin.value <= 0 && !also.zeroValue) ||
            (fSelectedOnly && !control->IsSelected(outpoint)) ||
            (!also.frozen && wishes.type != ONLY_1000 && setFrozenCoins.count(outpoint) > 0) ||
            IsSpent(own)) {
            return;
        }
        if (fUnscanned && *nDepth > 0 && !IsInUnspentSet(outpoint)) return;

        // The wallet may learn the script of a watched output later, which makes it solvable.
        const bool fSolvable = coin.fSpendable || IsMine(out) == MINE_WATCH_SOLVABLE;
        vCoins.emplace_back(wtx, static_cast<int>(outpoint.n), *nDepth,
                            coin.fSpendable || (fWatchAllowed && fSolvable), fSolvable);
    };

    const OwnCoins& unspent = OwnUnspent();
    if (!address || !address->IsValid()) {
        std::ranges::for_each(unspent, consider);
        return;
    }
    for (const COutPoint& paid : OutputsTo(address->Get())) {
        if (const auto own = unspent.find(paid); own != unspent.end()) consider(*own);
    }
}

// What the payloads of the outputs add to the fee; negative when one is too large.
static CAmount GetFeeOfPayloads(const CTransaction& tx)
{
    const CAmount nFee = GetTxAdditionalFee(tx);
    if (nFee <= 0) return nFee;
    unsigned int nBytes = 0;
    for (const CTxOut& out : tx.vout) nBytes += ::GetSerializeSize(out.vReserve, SER_NETWORK, 0);
    return nFee + GetMinimumFee(nBytes, nTxConfirmTarget, mempool);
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
