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
#include "wallet/balances.h"
#include "wallet/spend/build.h"
#include "wallet/spend/coinchoice.h"

#include <algorithm>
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

// The steps of one transaction. Change of the administrator's coins or units goes back to him.
class AssetTransaction
{
public:
    AssetTransaction(CWallet& wallet, CTransactionBuilder& builder, const AssetOperation& operation,
                     const std::vector<CRecipient>& recipients, const CoinWishes& wishes,
                     const CQuenaryAddress* pAssetAddress)
        : wallet(wallet),
          builder(builder),
          operation(operation),
          recipients(recipients),
          wishes(wishes),
          assetWishes(wishes)
    {
        assetWishes.from = pAssetAddress;
        assetWishes.currency = operation.AssetId();
    }

    bool CheckRecipients()
    {
        for (const CRecipient& recipient : recipients) {
            if (!builder.AddAmount(recipient.fAssetOutput ? nUnits : nCoins, recipient.nAmount)) {
                return false;
            }
            if (recipient.nLockMonths > 0 && !operation.Is(PAYLOAD_TRANSFER_ASSET)) {
                return builder.Fail(_("Asset transfer transaction can use locked function only"));
            }
            if (!builder.CheckLockMonths(recipient.nLockMonths)) return false;
        }
        if (recipients.empty()) return builder.Fail(_("Transaction amounts must be positive"));
        return std::ranges::count(recipients, CScript(), &CRecipient::scriptPubKey) <= 1 ||
               builder.Fail(_("Issue asset need 1 admin only"));
    }

    // The caller holds cs_main and cs_wallet.
    bool Build()
    {
        if (!FindAdmin()) return false;
        const CoinChoice coins = CoinChoice::OfAddresses(wallet, wishes);
        std::optional<CoinChoice> units;
        if (operation.SpendsAsset()) units.emplace(CoinChoice::OfAddresses(wallet, assetWishes));
        return builder.Run([&] {
            CoinSet setCoins;
            if (!AddPayments() || !SpendCoins(coins, setCoins) ||
                (units && !SpendUnits(*units, setCoins))) {
                return false;
            }
            builder.AddInputs(setCoins);
            if (operation.Is(PAYLOAD_GET_CANDY)) return AddCandyInput();
            return !operation.Is(PAYLOAD_ISSUE_ASSET) || AddIssueOutputs();
        });
    }

private:
    // An issue has none yet.
    bool FindAdmin()
    {
        if (operation.Is(PAYLOAD_ISSUE_ASSET)) return true;
        CAssetId_AssetInfo_IndexValue info;
        if (!GetAssetInfoByAssetId(operation.AssetId(), info, false)) {
            return builder.Fail(_("Cannot get asset info by asset id"));
        }
        admin = info.adminAddress;
        return true;
    }

    bool AddPayments()
    {
        return std::ranges::all_of(recipients, [this](const CRecipient& recipient) {
            return recipient.scriptPubKey.empty() ||
                   builder.AddPayment(recipient, operation.RecipientPayload(recipient));
        });
    }

    bool SpendCoins(const CoinChoice& coins, CoinSet& setCoins)
    {
        if (builder.SpendCoins(coins, nCoins, admin, setCoins)) return true;
        const bool fPoor = !wishes.from && GetBalance(wallet) < nCoins + builder.GetFee();
        return fPoor && builder.Fail(_("Please transfer at least 0.01 KOVA to wallet."));
    }

    bool SpendUnits(const CoinChoice& units, CoinSet& setCoins)
    {
        CoinSet setUnits;
        CAmount nSelected = 0;
        if (!units.Select(nUnits, builder.room, setUnits, nSelected)) {
            return GetBalance(wallet, assetWishes.currency, assetWishes.from) < nUnits
                       ? builder.Fail(_("Insufficient asset funds."))
                       : builder.FailWaiting(true);
        }
        if (const CAmount nChange = nSelected - nUnits; nChange > 0) {
            CScript script;
            if (!builder.GetChangeScript(setUnits, admin, script)) return false;
            builder.txNew.vout.emplace_back(nChange, script).vReserve = FillCommonData(
                operation.HeaderFor(PAYLOAD_CHANGE_ASSET), {operation.AssetId(), nChange, ""});
        }
        setCoins.merge(setUnits);
        return true;
    }

    // A claim refers to the candy without spending it, so nobody signs for it. It comes last.
    bool AddCandyInput()
    {
        const COutPoint& put = operation.Data<CPutCandy_IndexKey>().outpoint;
        CCoins coins;
        if (!GetUTXOCoins(put, coins)) return builder.Fail(_("Get candy information failed"));
        CTxIn& txin = builder.txNew.vin.emplace_back(put, CScript(), CTransactionBuilder::SEQUENCE);
        txin.scriptPrevOut = coins.vout[put.n].scriptPubKey;
        builder.nUnsignedInputs = 1;
        return true;
    }

    // The administrator is the holder of the first coin that is spent. With it an issue may put
    // candy.
    bool AddIssueOutputs()
    {
        CMutableTransaction& txNew = builder.txNew;
        if (txNew.vin.empty()) return builder.Fail(_("Cannot get admin address"));
        const auto& asset = operation.Data<CAssetData>();
        txNew.vout.emplace_back(nUnits, txNew.vin[0].scriptPrevOut).vReserve =
            FillIssueData(operation.header, asset);
        if (!asset.payCandy) return true;

        const CQuenaryAddress candy(OnSelectedNetwork(g_strPutCandyAddress));
        txNew.vout.emplace_back(asset.candyAmount, GetScriptForDestination(candy.Get())).vReserve =
            FillPutCandyData(
                operation.HeaderFor(PAYLOAD_PUT_CANDY),
                {operation.AssetId(), asset.candyAmount, asset.candyExpired, asset.remarks});
        return true;
    }

    CWallet& wallet;
    CTransactionBuilder& builder;
    const AssetOperation& operation;
    const std::vector<CRecipient>& recipients;
    const CoinWishes& wishes;
    CoinWishes assetWishes;
    CAmount nCoins = 0;
    CAmount nUnits = 0;
    std::string admin;
};
}  // namespace

bool CWallet::CreateAssetTransaction(const CAppHeader& header, const AssetRecord& record,
                                     const std::vector<CRecipient>& vecRecipients,
                                     const CQuenaryAddress* pAssetAddress, CWalletTx& wtx,
                                     CReserveKey& reservekey, CAmount& nFeeRet, int& nChangePosRet,
                                     std::string& strFailReason, const CoinWishes& wishes)
{
    CTransactionBuilder builder(*this, wtx, reservekey, nFeeRet, nChangePosRet, strFailReason,
                                wishes);
    const AssetOperation operation(header, record);
    AssetTransaction transaction(*this, builder, operation, vecRecipients, wishes, pAssetAddress);
    if (!builder.CheckSynchronized() || !transaction.CheckRecipients()) return false;
    LOCK2(cs_main, cs_wallet);
    return transaction.Build();
}
