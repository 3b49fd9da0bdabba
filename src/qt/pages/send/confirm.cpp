#include "qt/pages/send/confirm.h"

#include "payload/limits.h"
#include "qt/util/assettext.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/util/units.h"
#include "util/ui_interface.h"
#include "wallet/fees.h"
#include "wallet/mixing/denominations.h"
#include "wallet/types.h"

using GUIUtil::HtmlEscape;

namespace
{

// Recipients with final terms are shown in any case.
constexpr int MAX_RECIPIENTS_SHOWN = 10;
const QString LINE_BREAK = QStringLiteral("<br />");

bool paysFromMixedCoins(const PreparedPayment& payment)
{
    return payment.wishes.type == ONLY_DENOMINATED;
}

QString fundsRemark(const PreparedPayment& payment)
{
    QString remark =
        SendTexts::tr("using") + " <b>" +
        (paysFromMixedCoins(payment) ? SendTexts::tr("anonymous funds")
                                     : SendTexts::tr("any available funds (not anonymous)")) +
        "</b>";
    if (payment.wishes.quicklock) remark += " " + SendTexts::tr("and Quicklock");
    return remark;
}

QString addressMarkup(const SendCoinsRecipient& recipient)
{
    // A merchant's request can name several, one below the other.
    QStringList addresses = recipient.address.split(LINE_BREAK);
    for (QString& address : addresses) address = HtmlEscape(address);
    return "<span style='font-family: monospace;'>" + addresses.join(LINE_BREAK) + "</span>";
}

QString quotedMarkup(const QString& text)
{
    return HtmlEscape(OutsideText::quoted(text));
}

QString payeeMarkup(const SendCoinsRecipient& recipient)
{
    if (recipient.paymentRequest.IsInitialized()) {
        return recipient.merchant.isEmpty() ? addressMarkup(recipient)
                                            : quotedMarkup(recipient.merchant);
    }
    return recipient.label.isEmpty()
               ? addressMarkup(recipient)
               : quotedMarkup(recipient.label) + " (" + addressMarkup(recipient) + ")";
}

// Warns of a misleading name, a lock and a public memo; empty for a plain payment.
QString finalTerms(const SendCoinsRecipient& recipient, const PreparedPayment& payment)
{
    QString text;
    if (const QString namesake = payment.namesakes.value(recipient.address); !namesake.isEmpty()) {
        text += LINE_BREAK + "<b>" +
                SendTexts::tr(
                    "The name comes from the link. Your address book has it for another "
                    "address:") +
                "</b> <span style='font-family: monospace;'>" + HtmlEscape(namesake) + "</span>";
    }
    if (recipient.nLockedMonths > 0) {
        text += LINE_BREAK + "<b>" +
                SendTexts::tr("Locked for %n month(s). Nothing frees it earlier.", "",
                              recipient.nLockedMonths) +
                "</b>";
    }
    if (!recipient.remarks.isEmpty()) {
        text += LINE_BREAK + SendTexts::tr("Memo that everybody can read for ever:") + " <i>" +
                GUIUtil::HtmlEscape2(OutsideText::line(recipient.remarks, MAX_REMARKS_BYTES)) +
                "</i>";
    }
    return text;
}

QString recipientLine(const SendCoinsRecipient& recipient, const PreparedPayment& payment, int unit)
{
    const QString amount = payment.asset
                               ? QString("<span style='white-space: nowrap;'>%1 %2</span>")
                                     .arg(HtmlEscape(recipient.assetAmount),
                                          HtmlEscape(AssetText::unit(payment.asset->unit)))
                               : QuenaryUnits::formatHtmlWithUnit(unit, recipient.amount);
    return SendTexts::tr("%1 to %2")
               .arg("<b>" + amount + "</b> " + fundsRemark(payment), payeeMarkup(recipient)) +
           finalTerms(recipient, payment);
}

QString feeLine(const PreparedPayment& payment, int unit)
{
    const QString remark =
        paysFromMixedCoins(payment)
            ? SendTexts::tr("(mixwell requires this amount to be rounded up to the nearest %1).")
                  .arg(
                      QuenaryUnits::formatWithUnit(unit, CMixwell::vecStandardDenominations.back()))
            : QString();
    return "<span style='color:#aa0000;'>" + QuenaryUnits::formatHtmlWithUnit(unit, payment.fee) +
           "</span> " + SendTexts::tr("are added as transaction fee") + " " + remark + " (" +
           QString::number(payment.bytes / 1000.0) + " kB)";
}

QString totalLine(const PreparedPayment& payment, int unit)
{
    if (payment.asset) {
        return SendTexts::tr("Total Amount = <b>%1 %2</b><br />")
            .arg(payment.asset->format(payment.total),
                 HtmlEscape(AssetText::unit(payment.asset->unit)));
    }
    const CAmount total = payment.total + payment.fee;
    QStringList inOtherUnits;
    for (const QuenaryUnits::Unit other : QuenaryUnits::availableUnits()) {
        if (other != unit) inOtherUnits.append(QuenaryUnits::formatHtmlWithUnit(other, total));
    }
    return SendTexts::tr("Total Amount = <b>%1</b><br />= %2")
        .arg(QuenaryUnits::formatHtmlWithUnit(unit, total), inOtherUnits.join("<br />= "));
}

}  // namespace

SendTexts::Question SendTexts::confirmation(const PreparedPayment& payment, int displayUnit)
{
    QStringList lines;
    for (int i = 0; i < payment.recipients.size(); ++i) {
        const SendCoinsRecipient& recipient = payment.recipients[i];
        if (i < MAX_RECIPIENTS_SHOWN || !finalTerms(recipient, payment).isEmpty()) {
            lines.append(recipientLine(recipient, payment, displayUnit));
        }
    }

    QString recipients = tr("Are you sure you want to send?") + "<br /><br />";
    if (payment.asset) {
        const QString name = AssetText::name(payment.asset->name, payment.asset->id);
        recipients += tr("You pay in %1.").arg("<b>" + HtmlEscape(name) + "</b>") + "<br /><br />";
    }
    recipients += lines.join(LINE_BREAK);
    QString totals;
    if (payment.fee > 0) totals = "<hr />" + feeLine(payment, displayUnit);
    totals +=
        "<hr />" + totalLine(payment, displayUnit) + "<hr />" +
        tr("<b>(%1 of %2 entries displayed)</b>").arg(lines.size()).arg(payment.recipients.size());
    // Left to itself, a message box is so narrow that every recipient takes three lines.
    return {"<table width='640' cellspacing='0' cellpadding='0'><tr><td>" + recipients +
                "</td></tr></table>",
            totals};
}

std::optional<SendTexts::Refusal> SendTexts::refusal(WalletModel::SendStatus status, CAmount fee,
                                                     int displayUnit)
{
    const auto warning = [](const QString& text) {
        return Refusal{text, CClientUIInterface::STYLE_WARNING};
    };
    const auto error = [](const QString& text) {
        return Refusal{text, CClientUIInterface::STYLE_ERROR};
    };
    switch (status) {
        case WalletModel::Ok:
        case WalletModel::AssetCreationReported:
        case WalletModel::UnlockRefused:
            break;
        case WalletModel::AmountNotPositive:
            return warning(tr("The amount to pay must be larger than 0."));
        case WalletModel::AddressInvalid:
            return warning(tr("The recipient address is not valid. Please recheck."));
        case WalletModel::AmountAboveBalance:
            return warning(tr("The amount exceeds your balance."));
        case WalletModel::TotalWithFeeExceedsBalance:
            return warning(
                tr("The total exceeds your balance when the %1 transaction fee is included.")
                    .arg(QuenaryUnits::formatWithUnit(displayUnit, fee)));
        case WalletModel::AddressRepeated:
            return warning(tr("Duplicate address found: addresses should only be used once each."));
        case WalletModel::CreationFailed:
            return error(tr("Transaction creation failed!"));
        case WalletModel::CommitRejected:
        case WalletModel::AssetCommitRejected:
            return error(
                tr("The transaction was rejected! This might happen if some of the coins in your "
                   "wallet were already spent, such as if you used a copy of wallet.dat and coins "
                   "were spent in the copy but not marked as spent here."));
        case WalletModel::FeeTooHigh:
            return warning(tr("A fee higher than %1 is considered an absurdly high fee.")
                               .arg(QuenaryUnits::formatWithUnit(displayUnit, maxTxFee)));
        case WalletModel::RequestExpired:
            return error(tr("Payment request expired."));
        case WalletModel::WalletUnavailable:
            return error(tr("Wallet unavailable."));
        case WalletModel::AssetAddressInvalid:
            return error(tr("Invalid receiver's address."));
        case WalletModel::AssetIdLookupFailed:
            return error(tr("Get asset id fail."));
        case WalletModel::AssetIdInvalid:
            return error(tr("Invalid asset id."));
        case WalletModel::AssetIdNonexistent:
            return error(tr("Non-existent asset id."));
        case WalletModel::AssetAmountOutOfRange:
            return error(tr("Amount out of range."));
        case WalletModel::AssetAmountInvalid:
            return error(tr("Invalid asset amount."));
        case WalletModel::LockedMonthInvalid:
            return error(tr("Invalid locked month (min: 1, max: 120)."));
        case WalletModel::RemarksInvalid:
            return error(tr("Invalid remarks."));
        case WalletModel::WalletLocked:
            return error(tr("Please enter the wallet passphrase with walletpassphrase first."));
        case WalletModel::PeerToPeerDisabled:
            return error(tr("Peer-to-peer functionality missing or disabled."));
        case WalletModel::InsufficientCoinFunds:
            return error(tr("Insufficient KOVA funds."));
        case WalletModel::InsufficientAssetFunds:
            return error(tr("Insufficient asset funds."));
        case WalletModel::AssetCreationFailed:
            return error(tr("This asset transaction create fail!"));
        case WalletModel::AmountSealed:
            return error(tr(
                "The transaction was rejected! The transaction (partial) amount has been sealed."));
        case WalletModel::NotSynchronized:
            return warning(
                tr("The payment was not sent, because the wallet does not know the newest blocks "
                   "of the network yet. You can send it as soon as the wallet is up to date, which "
                   "needs a connection to the network."));
        case WalletModel::NotStored:
            return error(QString::fromStdString(DescribeNotStored()));
    }
    return std::nullopt;
}
