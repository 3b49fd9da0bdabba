#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/coins.h"
#include "storage/indexrecords.h"
#include "storage/outputs.h"
#include "util/translation.h"
#include "validation/lookups.h"
#include "wallet/spend/build.h"
#include "wallet/spend/coinchoice.h"

#include <optional>

namespace
{
// One operation on an asset: what the caller gave, and the rules that depend on its class.
class AssetOperation
{
public:
    AssetOperation(const CAppHeader& header, const AssetRecord& record)
        : header(header), record(record)
    {
    }

    bool Is(PayloadClass code) const { return header.GetClass() == code; }
    // Whether it spends units of the asset.
    bool SpendsAsset() const
    {
        return Is(PAYLOAD_TRANSFER_ASSET) || Is(PAYLOAD_DESTROY_ASSET) || Is(PAYLOAD_PUT_CANDY);
    }
    // Whether the asset exists and its administrator matters.
    bool HasAdmin() const { return !Is(PAYLOAD_ISSUE_ASSET) && !Is(PAYLOAD_CHANGE_ASSET); }

    template <typename Record>
    const Record& Data() const
    {
        return std::get<Record>(record);
    }

    uint256 AssetId() const
    {
        if (Is(PAYLOAD_ISSUE_ASSET)) return Data<CAssetData>().GetId();
        if (Is(PAYLOAD_PUT_CANDY)) return Data<CPutCandyData>().assetId;
        if (Is(PAYLOAD_GET_CANDY)) return Data<CPutCandy_IndexKey>().assetId;
        return Data<CCommonData>().assetId;
    }

    CAppHeader HeaderFor(PayloadClass code) const
    {
        return {header.nVersion, header.appId, static_cast<uint32_t>(code)};
    }

    PayloadBytes RecipientPayload(const CRecipient& recipient) const
    {
        if (!recipient.fAssetOutput) return CTxOut().vReserve;
        switch (header.GetClass()) {
            case PAYLOAD_ADD_ISSUE:
            case PAYLOAD_DESTROY_ASSET:
                return FillCommonData(header, Data<CCommonData>());
            case PAYLOAD_TRANSFER_ASSET:
                return FillCommonData(header, {AssetId(), recipient.nAmount, recipient.strRemarks});
            case PAYLOAD_PUT_CANDY:
                return FillPutCandyData(header, Data<CPutCandyData>());
            case PAYLOAD_GET_CANDY:
                return FillGetCandyData(header, {AssetId(), recipient.nAmount, ""});
            case PAYLOAD_ISSUE_ASSET:  // its outputs follow from the coins that pay for it
            case PAYLOAD_CHANGE_ASSET:
            case PAYLOAD_REGISTER_APP:
            case PAYLOAD_ADD_AUTH:
            case PAYLOAD_DELETE_AUTH:
            case PAYLOAD_EXTEND_DATA:
            case PAYLOAD_COIN_REMARK:
            case PAYLOAD_UNKNOWN:
                break;
        }
        return CTxOut().vReserve;
    }

    const CAppHeader& header;

private:
    const AssetRecord& record;
};

// Change of the administrator's coins or units goes back to him.
bool GetChangeScript(CTransactionBuilder& builder, const AssetOperation& operation,
                     const CoinSet& setCoins, const std::string& failure, CScript& script)
{
    if (builder.GetChosenChangeScript(script)) return true;
    if (operation.HasAdmin()) {
        CAssetId_AssetInfo_IndexValue info;
        if (!GetAssetInfoByAssetId(operation.AssetId(), info, false)) {
            return builder.Fail(_("Cannot get asset info by asset id"));
        }
        if (!builder.GetHolderScript(setCoins, info.adminAddress, failure, script)) return false;
        if (!script.empty()) return true;
    }
    return builder.GetNewChangeScript(setCoins, script);
}

// The administrator is the holder of the first coin that is spent. With it an issue may put candy.
bool AddIssueOutputs(CTransactionBuilder& builder, const AssetOperation& operation, CAmount nAmount)
{
    CMutableTransaction& txNew = builder.txNew;
    if (txNew.vin.empty()) return builder.Fail(_("Cannot get admin address"));
    const auto& asset = operation.Data<CAssetData>();
    txNew.vout.emplace_back(nAmount, txNew.vin[0].scriptPrevOut).vReserve =
        FillIssueData(operation.header, asset);
    if (!asset.payCandy) return true;

    const CQuenaryAddress candy(OnSelectedNetwork(g_strPutCandyAddress));
    txNew.vout.emplace_back(asset.candyAmount, GetScriptForDestination(candy.Get())).vReserve =
        FillPutCandyData(
            operation.HeaderFor(PAYLOAD_PUT_CANDY),
            {operation.AssetId(), asset.candyAmount, asset.candyExpired, asset.remarks});
    return true;
}

// A claim refers to the candy without spending it, so nobody signs for it. It comes last.
bool AddCandyInput(CTransactionBuilder& builder, const COutPoint& put)
{
    CCoins coins;
    if (!GetUTXOCoins(put, coins)) return builder.Fail(_("Get candy information failed"));
    CTxIn& txin = builder.txNew.vin.emplace_back(put, CScript(), CTransactionBuilder::SEQUENCE);
    txin.scriptPrevOut = coins.vout[put.n].scriptPubKey;
    builder.nUnsignedInputs = 1;
    return true;
}
}  // namespace

bool CWallet::CreateAssetTransaction(const CAppHeader& header, const AssetRecord& record,
                                     const std::vector<CRecipient>& vecRecipients,
                                     const CQuenaryAddress* pAssetAddress, CWalletTx& wtx,
                                     CReserveKey& reservekey, CAmount& nFeeRet, int& nChangePosRet,
                                     std::string& strFailReason, const CoinWishes& wishes)
{
    CTransactionBuilder builder(*this, wtx, reservekey, nFeeRet, nChangePosRet, strFailReason,
                                wishes);
    if (!builder.CheckSynchronized()) return false;
    const AssetOperation operation(header, record);
    CAmount nCoins = 0;
    CAmount nUnits = 0;
    for (const CRecipient& recipient : vecRecipients) {
        if (!builder.AddAmount(recipient.fAssetOutput ? nUnits : nCoins, recipient.nAmount)) {
            return false;
        }
        if (recipient.nLockMonths > 0 && !operation.Is(PAYLOAD_TRANSFER_ASSET)) {
            return builder.Fail(_("Asset transfer transaction can use locked function only"));
        }
        if (!builder.CheckLockMonths(recipient.nLockMonths)) return false;
    }
    if (vecRecipients.empty()) return builder.Fail(_("Transaction amounts must be positive"));

    const uint256 assetId = operation.AssetId();
    CoinWishes assetWishes = wishes;
    assetWishes.from = pAssetAddress;
    assetWishes.currency = assetId;
    LOCK2(cs_main, cs_wallet);
    std::vector<COutput> vCoins;
    AvailableCoins(vCoins, wishes);
    // The coins decide on administrator and change, and anybody can send us one without an address.
    std::erase_if(vCoins,
                  [](const COutput& coin) { return !GetTxOutAddress(coin.tx->vout[coin.i]); });
    const CoinChoice coins(*this, wishes, vCoins);
    std::optional<CoinChoice> assets;
    if (operation.SpendsAsset()) assets.emplace(*this, assetWishes);

    const auto failCoins = [&](CAmount nNeeded, CAmount nSelected) {
        if (nSelected >= nNeeded) return false;
        if (GetBalance({}, wishes.from) >= nNeeded) {
            return builder.FailWaiting();
        }
        if (!wishes.from) return builder.Fail(_("Please transfer at least 0.01 KOVA to wallet."));
        return builder.FailPoorAddress(*wishes.from);
    };
    const auto selectAssets = [&](CoinSet& setAssets) {
        CAmount nSelected = 0;
        if (!assets->Select(nUnits, builder.room, setAssets, nSelected)) {
            if (nSelected >= nUnits) return false;
            return GetBalance(assetId, pAssetAddress) < nUnits
                       ? builder.Fail(_("Insufficient asset funds."))
                       : builder.FailWaiting(true);
        }
        if (nSelected <= nUnits) return true;
        CScript script;
        if (!GetChangeScript(builder, operation, setAssets, _("Invalid asset coins"), script)) {
            return false;
        }
        builder.txNew.vout.emplace_back(nSelected - nUnits, script).vReserve = FillCommonData(
            operation.HeaderFor(PAYLOAD_CHANGE_ASSET), {assetId, nSelected - nUnits, ""});
        return true;
    };

    return builder.Run([&] {
        for (const CRecipient& recipient : vecRecipients) {
            if (recipient.scriptPubKey.empty()) continue;
            CTxOut out(recipient.nAmount, recipient.scriptPubKey,
                       CTransactionBuilder::UnlockHeight(recipient.nLockMonths));
            out.vReserve = operation.RecipientPayload(recipient);
            if (CTransactionBuilder::IsDust(out)) {
                return builder.Fail(_("Transaction amount too small"));
            }
            builder.txNew.vout.push_back(out);
        }

        const CAmount nToSelect = nCoins + nFeeRet;
        CoinSet setCoins;
        CAmount nSelected = 0;
        if (!coins.Select(nToSelect, builder.room, setCoins, nSelected)) {
            return failCoins(nToSelect, nSelected);
        }
        if (nSelected > nToSelect) {
            CScript script;
            if (!GetChangeScript(builder, operation, setCoins, _("Invalid kova coins"), script)) {
                return false;
            }
            builder.PlaceChange(CTxOut(nSelected - nToSelect, script));
        }
        if (operation.SpendsAsset()) {
            CoinSet setAssets;
            if (!selectAssets(setAssets)) return false;
            setCoins.merge(setAssets);
        }
        builder.AddInputs(setCoins);

        if (operation.Is(PAYLOAD_GET_CANDY)) {
            return AddCandyInput(builder, operation.Data<CPutCandy_IndexKey>().outpoint);
        }
        if (!operation.Is(PAYLOAD_ISSUE_ASSET)) return true;
        bool fIssued = false;
        for (const CRecipient& recipient : vecRecipients) {
            if (!recipient.scriptPubKey.empty()) continue;
            if (fIssued) return builder.Fail(_("Issue asset need 1 admin only"));
            fIssued = true;
            if (!AddIssueOutputs(builder, operation, recipient.nAmount)) return false;
        }
        return true;
    });
}
