#include "assets/queries.h"
#include "chain/chain.h"
#include "keys/address.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/indexrecords.h"
#include "storage/outputs.h"
#include "util/translation.h"
#include "wallet/spend/build.h"
#include "wallet/spend/coinchoice.h"

namespace
{
// The payload of the recipients' outputs. A registration has none there.
PayloadBytes RecipientPayload(const CAppHeader& header, const AppRecord& record,
                              const CQuenaryAddress* pAddress)
{
    if (const auto* change = std::get_if<CAuthData>(&record)) {
        return FillAuthData(pAddress->ToString(), header, *change);
    }
    if (const auto* data = std::get_if<CExtendData>(&record)) return FillExtendData(header, *data);
    return CTxOut().vReserve;
}

// The administrator is the holder of the first coin that is spent.
bool AddAdminOutput(CTransactionBuilder& builder, const CAppHeader& header, const CAppData& data,
                    CAmount nAmount)
{
    CMutableTransaction& txNew = builder.txNew;
    CTxDestination admin;
    if (txNew.vin.empty() || !ExtractDestination(txNew.vin[0].scriptPrevOut, admin)) {
        return builder.Fail(_("Cannot get admin address"));
    }
    CTxOut& out = txNew.vout.emplace_back(nAmount, txNew.vin[0].scriptPrevOut);
    out.vReserve = FillRegisterData(CQuenaryAddress(admin).ToString(), header, data);
    return true;
}

// Change of the administrator's coins goes back to him.
bool GetChangeScript(CTransactionBuilder& builder, const CAppHeader& header,
                     const CQuenaryAddress* pAddress, const CoinSet& setCoins, CScript& script)
{
    if (builder.GetChosenChangeScript(script)) return true;
    if (header.GetClass() != PAYLOAD_REGISTER_APP) {
        CAppId_AppInfo_IndexValue info;
        if (!GetAppInfoByAppId(header.appId, info, false)) {
            return builder.Fail(_("Cannot get app info by app id"));
        }
        if (!builder.GetHolderScript(setCoins, info.adminAddress, _("Invalid kova coins"),
                                     script)) {
            return false;
        }
        if (script.empty() && header.GetClass() == PAYLOAD_EXTEND_DATA) {
            script = GetScriptForDestination(pAddress->Get());
        }
        if (!script.empty()) return true;
    }
    return builder.GetNewChangeScript(setCoins, script);
}
}  // namespace

bool CWallet::CreateAppTransaction(const CAppHeader& header, const AppRecord& record,
                                   const std::vector<CRecipient>& vecRecipients, CWalletTx& wtx,
                                   CReserveKey& reservekey, CAmount& nFeeRet, int& nChangePosRet,
                                   std::string& strFailReason, const CoinWishes& wishes)
{
    CTransactionBuilder builder(*this, wtx, reservekey, nFeeRet, nChangePosRet, strFailReason,
                                wishes);
    if (!builder.CheckSynchronized()) return false;
    CAmount nTotal = 0;
    for (const CRecipient& recipient : vecRecipients) {
        if (!builder.AddAmount(nTotal, recipient.nAmount)) return false;
    }
    if (vecRecipients.empty()) return builder.Fail(_("Transaction amounts must be positive"));

    LOCK2(cs_main, cs_wallet);
    std::vector<COutput> vAvailable;
    AvailableCoins(vAvailable, wishes);
    // The coins decide on administrator and change, and anybody can send us one without an address.
    std::erase_if(vAvailable,
                  [](const COutput& coin) { return !GetTxOutAddress(coin.tx->vout[coin.i]); });
    const CoinChoice choice(*this, wishes, vAvailable);

    return builder.Run([&] {
        for (const CRecipient& recipient : vecRecipients) {
            if (recipient.scriptPubKey.empty()) continue;
            CTxOut out(recipient.nAmount, recipient.scriptPubKey);
            out.vReserve = RecipientPayload(header, record, wishes.from);
            if (CTransactionBuilder::IsDust(out)) {
                return builder.Fail(_("Transaction amount too small"));
            }
            builder.txNew.vout.push_back(out);
        }

        const CAmount nToSelect = nTotal + nFeeRet;
        CoinSet setCoins;
        CAmount nSelected = 0;
        if (!choice.Select(nToSelect, builder.room, setCoins, nSelected)) {
            return builder.FailSelection(nToSelect, nSelected);
        }
        if (!builder.CheckQuicklockLimit(nSelected)) return false;
        if (nSelected > nToSelect) {
            CScript script;
            if (!GetChangeScript(builder, header, wishes.from, setCoins, script)) return false;
            builder.PlaceChange(CTxOut(nSelected - nToSelect, script));
        }
        builder.AddInputs(setCoins);

        if (header.GetClass() != PAYLOAD_REGISTER_APP) return true;
        bool fAdmin = false;
        for (const CRecipient& recipient : vecRecipients) {
            if (!recipient.scriptPubKey.empty()) continue;
            if (fAdmin) return builder.Fail(_("Register app need 1 admin only"));
            fAdmin = true;
            if (!AddAdminOutput(builder, header, std::get<CAppData>(record), recipient.nAmount)) {
                return false;
            }
        }
        return true;
    });
}
