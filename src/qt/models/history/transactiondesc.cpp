#include "qt/models/history/transactiondesc.h"

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "keys/address.h"
#include "mempool/locktime.h"
#include "payload/limits.h"
#include "primitives/payload_class.h"
#include "qt/models/history/recordformat.h"
#include "qt/payments/certificates.h"
#include "qt/payments/paymentrequestplus.h"
#include "qt/util/assettext.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "quicklock/quicklock.h"
#include "script/standard.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "validation/lockhooks.h"
#include "wallet/maturity.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

using GUIUtil::HtmlEscape;

namespace
{
constexpr int DEVELOPER_PERSON = 2;

// In quotation marks, as markup.
QString Quoted(const std::string& text, int longest = OutsideText::LONGEST_LINE)
{
    return HtmlEscape(OutsideText::quoted(QString::fromStdString(text), longest));
}

// The least ownership among inputs or outputs.
template <typename Items>
isminetype LeastMine(const CWallet& wallet, const Items& items)
{
    isminetype least = MINE_SPENDABLE;
    for (const auto& item : items) least = std::min(least, wallet.IsMine(item));
    return least;
}

QString ConfirmationStatus(const CWalletTx& wtx, int depth)
{
    if (wtx.WaitsForPeer()) {
        return TransactionDesc::tr("0/unconfirmed, will be sent %1").arg(GUIUtil::whenSent());
    }
    if (!wtx.IsAbandoned() && TransactionRecord::seemsOffline(wtx)) {
        return TransactionDesc::tr("%1/offline").arg(depth);
    }
    if (depth >= TransactionRecord::RECOMMENDED_CONFIRMATIONS) {
        return TransactionDesc::tr("%1 confirmations").arg(depth);
    }
    if (depth > 0) {
        return TransactionDesc::tr("%1 of %2 recommended confirmations")
            .arg(depth)
            .arg(TransactionRecord::RECOMMENDED_CONFIRMATIONS);
    }
    const QString text = TransactionDesc::tr("0/unconfirmed, %1")
                             .arg(wtx.InMempool() ? TransactionDesc::tr("in memory pool")
                                                  : TransactionDesc::tr("not in memory pool"));
    return wtx.IsAbandoned() ? text + ", " + TransactionDesc::tr("abandoned") : text;
}

QString QuicklockStatus(const CWalletTx& wtx)
{
    const uint256& hash = wtx.GetHash();
    if (quicklock.IsLockedQuicklockTransaction(hash)) {
        return TransactionDesc::tr("verified via Quicklock");
    }
    if (quicklock.IsTxLockCandidateTimedOut(hash)) {
        return TransactionDesc::tr("Quicklock verification failed");
    }
    return TransactionDesc::tr("Quicklock verification in progress - %1 of %2 signatures")
        .arg(quicklock.GetTransactionLockSignatures(hash))
        .arg(GetMaxSignatures(wtx));
}
}  // namespace

QString TransactionDesc::FormatTxStatus(const CWalletTx& wtx)
{
    if (!CheckFinalTx(wtx)) {
        if (wtx.nLockTime >= LOCK_TIME_THRESHOLD) {
            return tr("Open until %1").arg(GUIUtil::dateTimeStr(qint64{wtx.nLockTime}));
        }
        return tr("Open for %n more block(s)", "",
                  static_cast<int>(wtx.nLockTime) - chainActive.Height());
    }
    const int depth = wtx.GetDepthInMainChain();
    if (depth < 0) return tr("conflicted");
    const QString text = ConfirmationStatus(wtx, depth);
    return HasTxLockRequest(wtx.GetHash()) ? text + " (" + QuicklockStatus(wtx) + ")" : text;
}

QString TransactionDesc::toHTML(const CWallet& wallet, const CWalletTx& wtx, const Record& record,
                                int unit, ModelKind kind)
{
    TransactionDesc desc(wallet, wtx, record, unit, kind);
    desc.statusAndDate();
    desc.origin();
    desc.recipient();
    desc.amounts();
    desc.lockOrNetAmount();
    desc.messageAndComment();
    if (kind == ModelKind::ApplicationRegistration) desc.application();
    if (kind == ModelKind::AssetDistribution) {
        record.type == Record::FirstDistribute ? desc.firstIssue() : desc.additionalIssue();
    }
    desc.candy();
    desc.identity();
    if (desc.isListOfPayments()) desc.orderForm();
    if (wtx.IsCoinBase()) desc.maturityNote();
    if (fDebug) desc.debugInformation();
    return "<html><font face='verdana, arial, helvetica, sans-serif'>" + desc.html +
           "</font></html>";
}

TransactionDesc::TransactionDesc(const CWallet& wallet, const CWalletTx& wtx, const Record& record,
                                 int unit, ModelKind kind)
    : wallet(wallet),
      wtx(wtx),
      record(record),
      unit(unit),
      kind(kind),
      isAsset(!record.coinRecord && IsAssetClass(record.appHeader.GetClass())),
      credit(wtx.GetCredit(MINE_ALL)),
      debit(wtx.GetDebit(MINE_ALL))
{
}

void TransactionDesc::statusAndDate()
{
    QString status = FormatTxStatus(wtx);
    const int requests = wtx.GetRequestCount();
    if (requests == 0 && !wtx.WaitsForPeer())
        status += tr(", has not been successfully broadcast yet");
    if (requests > 0) status += tr(", broadcast through %n node(s)", "", requests);
    field(tr("Status"), status);

    const qint64 time = wtx.GetTxTime();
    field(tr("Date"), time != 0 ? GUIUtil::dateTimeStr(time) : "");
    if (isAsset) {
        field(tr("Currency"),
              HtmlEscape(AssetText::name(record.assetData.assetName, record.payloadId)));
    }
}

void TransactionDesc::origin()
{
    if (wtx.IsCoinBase()) return field(tr("Source"), tr("Generated"));
    if (!note("from").empty()) return quote(tr("From"), note("from"));
    if (credit <= debit) return;

    const CQuenaryAddress address(record.address);
    const CAddressBookData* entry = wallet.addressBook.Find(address.Get());
    if (!address.IsValid() || !entry) return;
    QString owner =
        IsMine(wallet, address.Get()) == MINE_SPENDABLE ? tr("own address") : tr("watch-only");
    if (!entry->name.empty()) owner += ", " + tr("label") + ": " + Quoted(entry->name);
    field(tr("From"), tr("unknown"));
    field(tr("To"), HtmlEscape(record.address) + " (" + owner + ")");
}

void TransactionDesc::recipient()
{
    const std::string to = note("to");
    if (!to.empty()) field(tr("To"), labelled(CQuenaryAddress(to).Get(), to));
    if (!record.isBurnt()) return;
    record.appHeader.GetClass() == PAYLOAD_ISSUE_ASSET
        ? quote(tr("Cost of the asset"), record.assetData.assetName)
        : quote(tr("Cost of the application"), record.appData.appName);
}

void TransactionDesc::amounts()
{
    if (wtx.IsCoinBase() && credit == 0) return immatureCredit();
    if (credit > debit) {
        const CAmount amount = record.netAmount();
        if (!listsLocks()) field(tr("Credit"), isAsset ? units(amount) : coins(amount));
        return;
    }
    const isminetype fromMe = LeastMine(wallet, wtx.vin);
    if (fromMe == MINE_NO) return foreignPayment();
    ownPayment(fromMe == MINE_SPENDABLE, LeastMine(wallet, wtx.vout) != MINE_NO);
}

void TransactionDesc::immatureCredit()
{
    const bool accepted = wtx.GetDepthInMainChain() >= 1;
    const QString maturity = accepted
                                 ? tr("matures in %n more block(s)", "", wtx.GetBlocksToMaturity())
                                 : tr("not accepted");
    if (listsLocks()) {
        html += maturity + "<br>";
        return;
    }
    const QString amount = accepted ? coins(wallet.GetCredit(wtx, MINE_ALL)) + " " : "";
    field(tr("Credit"), amount + "(" + maturity + ")");
}

void TransactionDesc::ownPayment(bool fromSpendable, bool toMe)
{
    if (!fromSpendable) field(tr("From"), tr("watch-only"));
    isAsset && !paysUnits() ? ownUnits() : payments(fromSpendable, toMe);
    const CAmount fee = debit - wtx.GetValueOut(false);
    if (!listsLocks() && fee > 0) field(tr("Transaction fee"), coins(-fee));
}

void TransactionDesc::payments(bool fromSpendable, bool toMe)
{
    for (const CTxOut& out : wtx.vout) {
        const isminetype toSelf = wallet.IsMine(out);
        if (toSelf == MINE_SPENDABLE && fromSpendable) continue;  // change
        outputRecipient(out);

        // A row of coins does not know the asset's decimals.
        if (listsLocks() || (IsAssetOutput(out) && !isAsset)) continue;
        const CAmount value = toSelf != MINE_NO ? out.nValue : -out.nValue;
        field(toSelf != MINE_NO ? tr("Credit") : tr("Debit"),
              IsAssetOutput(out) ? units(value) : coins(value));
    }
    if (listsLocks() || isAsset || !toMe) return;
    const CAmount moved = credit - wtx.GetChange();
    const auto total = [this](CAmount amount) {
        return QuenaryUnits::formatHtmlWithUnit(unit, amount, false, QuenaryUnits::GroupAlways);
    };
    field(tr("Total debit"), total(-moved));
    field(tr("Total credit"), total(moved));
}

// The row is about one output: whatever else the transaction did has rows of its own.
void TransactionDesc::ownUnits()
{
    // These rows show the amount in a section of their own.
    if (listsLocks() || kind == ModelKind::AssetDistribution || record.type == Record::GetCandy) {
        return;
    }
    field(RecordFormat::typeName(record),
          units(std::max(record.netAmount(), wtx.vout[record.idx].nValue)));
}

void TransactionDesc::outputRecipient(const CTxOut& out)
{
    const bool listed =
        kind == ModelKind::History ||
        (kind == ModelKind::Locked && record.type != Record::PaymentToSelf &&
         IsLockedTxOutByHeight(static_cast<int>(wtx.nCachedHeight), out, wtx.nVersion));
    CTxDestination dest;
    if (!listed || !note("to").empty() || !ExtractDestination(out.scriptPubKey, dest)) return;

    QString to = labelled(dest, CQuenaryAddress(dest).ToString());
    const isminetype toSelf = wallet.IsMine(out);
    if (toSelf != MINE_NO) to += toSelf == MINE_SPENDABLE ? " (own address)" : " (watch-only)";
    field(tr("To"), to);
}

void TransactionDesc::foreignPayment()
{
    if (record.assetRecord) {
        const CQuenaryAddress address(record.address);
        field(tr("Credit"), units(wtx.GetCredit(MINE_ALL, record.payloadId, &address), false,
                                  QuenaryUnits::GroupNever));
        return;
    }
    if (listsLocks() || !record.coinRecord) return;
    ownDebits();
    for (const CTxOut& out : wtx.vout) {
        if (wallet.IsMine(out) == MINE_NO || IsAssetOutput(out)) continue;
        field(tr("Credit"), coins(wallet.GetCredit(out, MINE_ALL)));
    }
}

void TransactionDesc::ownDebits()
{
    for (const CTxIn& in : wtx.vin) {
        if (wallet.IsMine(in) != MINE_NO) field(tr("Debit"), coins(-wallet.GetDebit(in, MINE_ALL)));
    }
}

CAmount TransactionDesc::netUnits() const
{
    if (!paysUnits()) return record.netAmount();
    return wtx.GetCredit(MINE_ALL, record.payloadId) - wtx.GetDebit(MINE_ALL, record.payloadId);
}

void TransactionDesc::lockOrNetAmount()
{
    const auto format = [this](CAmount amount, bool plusSign) {
        return isAsset ? units(amount, plusSign) : coins(amount, plusSign);
    };
    if (record.isStillLocked()) {
        const QString term = tr("for %n month(s) from the payment on", "", record.lockedMonth);
        const QString amount = format(std::abs(record.lockedAmount), false);
        field(tr("Locked"), listsLocks() ? term : amount + " " + term);
    }
    if (kind == ModelKind::History) {
        field(tr("Net amount"), format(isAsset ? netUnits() : credit - debit, true));
    }
    if (!listsLocks()) return;
    field(tr("Locked amount"), format(record.lockedAmount, true));
    field(tr("Unlocked height"), QString::number(record.getRealUnlockHeight()));
}

void TransactionDesc::messageAndComment()
{
    if (isListOfPayments() && !note("message").empty()) box(tr("Message"), note("message"));

    if (!note("comment").empty()) {
        box(tr("Comment"), note("comment"));
    } else if (record.appHeader.GetClass() == PAYLOAD_COIN_REMARK) {
        box(tr("Comment"), record.transferKovaData.remarks);
    } else if (record.appHeader.GetClass() == PAYLOAD_TRANSFER_ASSET) {
        box(tr("Comment"), record.commonData.remarks);
    }
}

void TransactionDesc::application()
{
    const CAppData& app = record.appData;
    const bool personal = app.devType == DEVELOPER_PERSON;
    quote(tr("Application Name"), app.appName);
    field(tr("Application Dev Type"), HtmlEscape(personal ? tr("Personal") : tr("Company")));
    quote(personal ? tr("Personal Name") : tr("Company Name"), app.devName);
    if (app.devType == DEVELOPER_COMPANY) {
        quote(tr("Application Web URL"), app.webUrl);
        quote(tr("Application Logo URL"), app.logoUrl);
        quote(tr("Application Cover URL"), app.coverUrl);
    }
    box(tr("Application Desc"), app.appDesc);
    field(tr("Application ID"), HtmlEscape(record.payloadId.ToString()));
    field(tr("Manager Address"), HtmlEscape(record.address));
}

void TransactionDesc::firstIssue()
{
    const CAssetData& asset = record.assetData;
    quote(tr("Asset Name"), asset.assetName);
    quote(tr("Asset Short Name"), asset.shortName);
    quote(tr("Assets Unit"), asset.assetUnit);
    field(tr("Assets Total Amount"), units(asset.totalAmount));
    field(tr("Assets First Issue Amount"), units(asset.firstIssueAmount));
    field(tr("Assets Actual Amount"), units(asset.firstActualAmount));
    field(tr("Assets Decimals"), QString::number(asset.decimals));
    box(tr("Assets Desc"), asset.assetDesc);
    box(tr("Assets Remarks"), asset.remarks);
    field(tr("Assets Destory"), asset.destory ? tr("Yes") : tr("No"));
    field(tr("Pay Candy"), asset.payCandy ? tr("Yes") : tr("No"));
    field(tr("Assets Candy Amount"), units(asset.candyAmount));
    field(tr("Assets Candy Expired"), QString::number(asset.candyExpired));
    field(tr("Assets ID"), HtmlEscape(record.payloadId.ToString()));
}

void TransactionDesc::additionalIssue()
{
    box(tr("Add Assets Remarks"), record.commonData.remarks);
    field(tr("Assets ID"), HtmlEscape(record.payloadId.ToString()));
    field(tr("Add Assets ID"), HtmlEscape(record.commonData.assetId.ToString()));
    field(tr("Add Assets Amount"), units(record.commonData.amount));
    box(tr("Assets Remarks"), record.assetData.remarks);
}

void TransactionDesc::candy()
{
    if (record.type == Record::PutCandy && kind == ModelKind::History) {
        box(tr("Comment"), record.putCandyData.remarks);
    }
    if (record.type != Record::GetCandy) return;

    if (kind == ModelKind::Candy) {
        quote(tr("Asset Name"), record.assetData.assetName);
        quote(tr("Asset Short Name"), record.assetData.shortName);
    }
    if (kind == ModelKind::Candy || kind == ModelKind::History) {
        field(tr("Get Candy Amount"), units(record.getCandyData.amount));
    }
    if (kind == ModelKind::Candy) {
        field(tr("Get Candy Address"), HtmlEscape(record.address));
        field(tr("Candy Asset ID"), HtmlEscape(record.getCandyData.assetId.ToString()));
    }
}

void TransactionDesc::identity()
{
    field(tr("Transaction ID"), QString::fromStdString(wtx.GetHash().ToString()));
    if (kind == ModelKind::Locked) {
        field(tr("Transaction total size"), QString::number(wtx.GetTotalSize()) + " bytes");
    }
}

void TransactionDesc::orderForm()
{
    for (const auto& [key, value] : wtx.vOrderForm) {
        if (key != "Message") continue;
        html += "<br>";
        box(tr("Message"), value);
    }
    for (const auto& [key, value] : wtx.vOrderForm) {
        PaymentRequestPlus request;
        QString merchant;
        if (key == "PaymentRequest" && request.parse(QByteArray::fromStdString(value)) &&
            request.getMerchant(getCertStore(), merchant)) {
            field(tr("Merchant"), HtmlEscape(OutsideText::quoted(merchant)));
        }
    }
}

void TransactionDesc::maturityNote()
{
    const int blocks =
        chainActive.Height() < g_nStartJPOSHeight ? MINED_REWARD_DEPTH : PRODUCED_REWARD_DEPTH;
    html += "<br>" +
            tr("Generated coins must mature %1 blocks before they can be spent. When you generated "
               "this block, it was broadcast to the network to be added to the block chain. If it "
               "fails to get into the chain, its state will change to \"not accepted\" and it "
               "won't be spendable. This may occasionally happen if another node generates a block "
               "within a few seconds of yours.")
                .arg(blocks) +
            "<br>";
}

void TransactionDesc::debugInformation()
{
    html += "<hr><br>" + tr("Debug information") + "<br><br>";
    ownDebits();
    for (const CTxOut& out : wtx.vout) {
        if (wallet.IsMine(out) == MINE_NO) continue;
        field(tr("Credit"), IsAssetOutput(out) ? units(out.nValue) : coins(out.nValue));
    }
    html += "<br><b>" + tr("Transaction") + ":</b><br>" + HtmlEscape(wtx.ToString(), true);
    debugInputs();
}

void TransactionDesc::debugInputs()
{
    const auto truth = [](bool value) { return value ? tr("true") : tr("false"); };
    html += "<br><b>" + tr("Inputs") + ":</b><ul>";
    for (const CTxIn& in : wtx.vin) {
        CCoins previous;
        if (!pcoinsTip->GetCoins(in.prevout.hash, previous) ||
            !previous.IsAvailable(in.prevout.n)) {
            continue;
        }
        const CTxOut& spent = previous.vout[in.prevout.n];
        html += "<li>";
        CTxDestination dest;
        if (ExtractDestination(spent.scriptPubKey, dest)) {
            html += labelled(dest, CQuenaryAddress(dest).ToString());
        }
        const isminetype mine = wallet.IsMine(spent);
        html += " " + tr("Amount") + "=" + coins(spent.nValue) +
                " IsMine=" + truth(mine & MINE_SPENDABLE) +
                " IsWatchOnly=" + truth(mine & MINE_WATCH_ONLY) + "</li>";
    }
    html += "</ul>";
}

void TransactionDesc::field(const QString& label, const QString& value)
{
    html += "<b>" + label + ":</b> " + value + "<br>";
}

void TransactionDesc::quote(const QString& label, const std::string& value)
{
    field(label, Quoted(value, std::numeric_limits<int>::max()));
}

void TransactionDesc::box(const QString& label, const std::string& value)
{
    if (value.empty()) return field(label, {});
    html += "<b>" + label + ":</b>" + OutsideText::box(QString::fromStdString(value));
}

QString TransactionDesc::coins(CAmount amount, bool plusSign) const
{
    return QuenaryUnits::formatHtmlWithUnit(unit, amount, plusSign);
}

QString TransactionDesc::units(CAmount amount, bool plusSign,
                               QuenaryUnits::SeparatorStyle separators) const
{
    return QuenaryUnits::formatHtmlWithUnit(record.assetData.decimals, amount, plusSign, separators,
                                            true, AssetText::unit(record.assetData.assetUnit));
}

QString TransactionDesc::labelled(const CTxDestination& dest, const std::string& address) const
{
    const std::string name = wallet.addressBook.AccountOf(dest);
    return (name.empty() ? "" : Quoted(name) + " ") + HtmlEscape(address);
}
