#include "assets/queries.h"
#include "chain/chain.h"
#include "keys/address.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/indexrecords.h"
#include "util/translation.h"
#include "wallet/spend/build.h"
#include "wallet/spend/coinchoice.h"

#include <algorithm>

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

// The address that gets the change if it holds one of the spent coins: the administrator's, or that
// of the user who puts data on the chain. A registration has none yet.
bool GetHolder(CTransactionBuilder& builder, const CAppHeader& header,
               const CQuenaryAddress* pAddress, std::string& holder)
{
    if (header.GetClass() == PAYLOAD_REGISTER_APP) return true;
    CAppId_AppInfo_IndexValue info;
    if (!GetAppInfoByAppId(header.appId, info, false)) {
        return builder.Fail(_("Cannot get app info by app id"));
    }
    holder = header.GetClass() == PAYLOAD_EXTEND_DATA ? pAddress->ToString() : info.adminAddress;
    return true;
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
    if (std::ranges::count(vecRecipients, CScript(), &CRecipient::scriptPubKey) > 1) {
        return builder.Fail(_("Register app need 1 admin only"));
    }

    LOCK2(cs_main, cs_wallet);
    std::string holder;
    if (!GetHolder(builder, header, wishes.from, holder)) return false;
    const CoinChoice choice = CoinChoice::OfAddresses(*this, wishes);
    const PayloadBytes payload = RecipientPayload(header, record, wishes.from);
    return builder.Run([&] {
        CAmount nAdminAmount = 0;
        for (const CRecipient& recipient : vecRecipients) {
            if (recipient.scriptPubKey.empty()) {
                nAdminAmount = recipient.nAmount;
            } else if (!builder.AddPayment(recipient, payload)) {
                return false;
            }
        }
        CoinSet setCoins;
        if (!builder.SpendCoins(choice, nTotal, holder, setCoins)) return false;
        builder.AddInputs(setCoins);
        return header.GetClass() != PAYLOAD_REGISTER_APP ||
               AddAdminOutput(builder, header, std::get<CAppData>(record), nAdminAmount);
    });
}
