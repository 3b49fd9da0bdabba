#include "qt/pages/send/sendcoinsdialog.h"

#include "qt/models/addresstablemodel.h"
#include "qt/models/clientmodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodeltransaction.h"
#include "qt/pages/send/coincontroldialog.h"
#include "qt/pages/send/coincontrolpanel.h"
#include "qt/pages/send/confirm.h"
#include "qt/pages/send/feesection.h"
#include "qt/pages/send/sendcoinsentry.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/questionbox.h"
#include "qt/widgets/assetselector.h"
#include "qt/widgets/typednumber.h"
#include "util/ui_interface.h"
#include "wallet/wallet.h"

#include <QScopedValueRollback>

void SendCoinsDialog::sendClicked()
{
    if (!model || sending) return;
    // Amounts that were entered for another currency are never sent.
    if (!assetSelector->confirmChoice(tr("Kova Core")) || updateCurrentAsset()) return;
    const std::optional<QList<SendCoinsRecipient>> recipients = readForm();
    if (!recipients) return;

    const QScopedValueRollback<bool> busy(sending, true);
    send(*recipients);
}

std::optional<QList<SendCoinsRecipient>> SendCoinsDialog::readForm()
{
    const CCoinControl& choices = *CoinControlDialog::coinControl;
    QList<SendCoinsRecipient> recipients;
    QWidget* fault = nullptr;
    for (SendCoinsEntry* entry : rows()) {
        if (QWidget* const wrong = entry->findFault()) {
            if (!fault) fault = wrong;
            continue;
        }
        recipients.append(entry->getValue());
        if (recipients.back().nLockedMonths > 0 && (choices.fUseMixwell || choices.fUseQuicklock)) {
            GUIUtil::showMessage(
                this, QMessageBox::Critical, tr("Kova Core"),
                tr("Can not use Mixwell or Quicklock if you create locked transaction"), tr("Yes"));
            return std::nullopt;
        }
    }
    // For an asset the fee section is hidden, and the user could not see its mark.
    QWidget* const wrongFee = asset ? nullptr : feeSection->findFault();
    if (!fault) fault = wrongFee;
    if (fault) {
        fault->setFocus();
        bringIntoView(fault);
        TypedNumber::tellFault(fault);
        return std::nullopt;
    }

    return recipients;
}

void SendCoinsDialog::send(const QList<SendCoinsRecipient>& recipients)
{
    const CCoinControl* const choices = CoinControlDialog::coinControl;
    CoinWishes wishes;
    if (choices->fUseMixwell) wishes.type = ONLY_DENOMINATED;
    wishes.quicklock = choices->fUseQuicklock;
    if (!asset && model->getOptionsModel()->getCoinControlFeatures()) {
        coinControlPanel->settleChangeAddress();
        wishes.control = choices;
    }
    WalletModelTransaction transaction(recipients, wishes);
    const WalletModel::SendCoinsReturn prepared = model->prepareTransaction(
        transaction, asset.has_value(), asset ? assetSelector->currency().name : std::string());
    const CAmount fee = transaction.getTransactionFee();
    if (!processSendCoinsReturn(prepared, fee)) return;

    const AddressTableModel& book = *model->getAddressTableModel();
    QMap<QString, QString> namesakes;
    for (const SendCoinsRecipient& to : recipients) {
        // A link's, as the book has no name for the address.
        if (to.fLabelFilledIn && !to.label.isEmpty() &&
            book.labelForAddress(to.address).isEmpty()) {
            namesakes[to.address] = book.namesakeOf(to.address, to.label);
        }
    }
    const PreparedPayment payment{
        transaction.getRecipients(),
        transaction.getTotalTransactionAmount(asset.has_value(), asset ? asset->decimals : 0),
        fee,
        transaction.getTransactionSize(),
        asset,
        namesakes,
        wishes};
    const SendTexts::Question question = SendTexts::confirmation(payment, displayUnit());
    auto* const box = new QMessageBox(QMessageBox::Question, tr("Confirm send coins"),
                                      question.recipients, QMessageBox::NoButton, this);
    box->setTextFormat(Qt::RichText);
    box->setInformativeText(question.totals);
    if (!GUIUtil::isAgreedTo(box, tr("Yes"), tr("Cancel"))) return;

    const WalletModel::SendCoinsReturn sent =
        payment.asset ? model->sendAssets(transaction) : model->sendCoins(transaction);
    if (!processSendCoinsReturn(sent, fee)) return;
    clear();
    coinControlPanel->clearSelection();
    updateBalance();
    // It leaves now, and the notice that each transaction brings tells enough. There is none until
    // the node has caught up.
    if (clientModel->getNumConnections() > 0 && model->getWallet()->GetBroadcastTransactions() &&
        !clientModel->inInitialBlockDownload()) {
        return;
    }
    Q_EMIT message(tr("Send Coins"),
                   tr("The payment leaves %1. The page Transactions shows when it has been sent.")
                       .arg(GUIUtil::whenSent()),
                   CClientUIInterface::STYLE_INFORMATION | CClientUIInterface::STYLE_MODAL);
}

bool SendCoinsDialog::processSendCoinsReturn(WalletModel::SendCoinsReturn result, CAmount fee)
{
    if (const auto refusal = SendTexts::refusal(result.status, fee, displayUnit())) {
        Q_EMIT message(tr("Send Coins"), refusal->text, refusal->style);
    }
    return result.status == WalletModel::Ok;
}
