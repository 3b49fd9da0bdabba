#include "qt/window/walletview.h"

#include "qt/dialogs/addressbookpage.h"
#include "qt/dialogs/askpassphrasedialog.h"
#include "qt/dialogs/signverifymessagedialog.h"
#include "qt/models/clientmodel.h"
#include "qt/models/history/transactiontablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/util/assettext.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "util/paths.h"
#include "util/ui_interface.h"
#include "wallet/wallet.h"

#include <algorithm>

namespace
{
// What a new transaction moves in one currency, freely or with the same lock.
struct Notice {
    QString currency;
    QString lockedMonths;  // empty without a lock
    int row;               // the first
    CAmount amount = 0;
    QStringList labels = {};
    QStringList addresses = {};
};

// As many as a notification has room for.
QString ListOf(QStringList names)
{
    static constexpr int MOST = 3;
    names.removeDuplicates();
    names.removeAll({});
    return names.mid(0, MOST).join(", ") + (names.size() > MOST ? ", ..." : "");
}

void BringUp(QWidget* window)
{
    window->show();
    window->raise();
    window->activateWindow();
}
}  // namespace

WalletView::WalletView(ClientModel* clientModel, WalletModel* walletModel)
    : clientModel(clientModel), walletModel(walletModel)
{
    for (const Page& page : pages()) addWidget(page.create(*this));

    using Book = AddressBookPage;
    sendingAddresses = new Book(Book::EditList, Book::SendTab, this);
    receivingAddresses = new Book(Book::EditList, Book::ReceiveTab, this);
    sendingAddresses->setModel(walletModel->getAddressTableModel());
    receivingAddresses->setModel(walletModel->getAddressTableModel());

    connect(walletModel, &WalletModel::requireUnlock, this, &WalletView::unlockWallet);
    connect(walletModel, &WalletModel::showProgress, this,
            [this](const QString& title, int percent) { progress.show(title, percent); });
    connect(walletModel, &WalletModel::loadWalletFinish, walletModel, &WalletModel::startUpdate);
    connect(walletModel->getTransactionTableModel(), &TransactionTableModel::rowsInserted, this,
            &WalletView::processNewTransaction);
}

void WalletView::processNewTransaction(int firstRow, int lastRow)
{
    if (clientModel->inInitialBlockDownload()) return;

    using Table = TransactionTableModel;
    const Table& table = *walletModel->getTransactionTableModel();
    std::vector<Notice> notices;
    for (int row = firstRow; row <= lastRow; ++row) {
        const QModelIndex cell = table.index(row, 0);
        const QString currency = cell.data(Table::CurrencyRole).toString();
        const QString months = cell.data(Table::LockedMonthRole).toString();
        auto notice = std::ranges::find_if(notices, [&](const Notice& known) {
            return known.currency == currency && known.lockedMonths == months;
        });
        if (notice == notices.end()) notice = notices.insert(notice, {currency, months, row});
        notice->amount += cell.data(Table::AmountRole).toLongLong();
        const QString label = cell.data(Table::LabelRole).toString();
        label.isEmpty() ? notice->addresses.append(cell.data(Table::AddressRole).toString())
                        : notice->labels.append(OutsideText::line(label));
    }
    for (const Notice& notice : notices) {
        const QModelIndex cell = table.index(notice.row, 0);
        const auto text = [&cell](int role) { return cell.data(role).toString(); };
        const bool isCoin = cell.data(Table::PlainCoinRole).toBool();
        const int unit = isCoin ? walletModel->getOptionsModel()->getDisplayUnit()
                                : cell.data(Table::AssetDecimalsRole).toInt();
        Q_EMIT incomingTransaction(text(Table::DateRole), unit, notice.amount,
                                   text(Table::TypeTextRole), ListOf(notice.addresses),
                                   ListOf(notice.labels), isCoin,
                                   AssetText::unit(text(Table::AssetUnitRole)), notice.currency);
    }
}

SignVerifyMessageDialog* WalletView::newSignVerifyDialog()
{
    auto* dialog = new SignVerifyMessageDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setModel(walletModel);
    return dialog;
}

void WalletView::signMessage()
{
    newSignVerifyDialog()->showTab_SM(true);
}

void WalletView::verifyMessage()
{
    newSignVerifyDialog()->showTab_VM(true);
}

void WalletView::askPassphrase(int mode)
{
    AskPassphraseDialog dialog(static_cast<AskPassphraseDialog::Mode>(mode), this);
    dialog.setModel(walletModel);
    dialog.exec();
}

void WalletView::encryptWallet(bool status)
{
    askPassphrase(status ? AskPassphraseDialog::Encrypt : AskPassphraseDialog::Decrypt);
}

void WalletView::changePassphrase()
{
    askPassphrase(AskPassphraseDialog::ChangePassphrase);
}

void WalletView::unlockWallet(bool fAnonymizeOnly)
{
    const auto status = walletModel->getEncryptionStatus();
    if (status != WalletModel::Locked && status != WalletModel::UnlockedForMixingOnly) return;
    askPassphrase(fAnonymizeOnly ? AskPassphraseDialog::UnlockForMixingOnly
                                 : AskPassphraseDialog::Unlock);
}

void WalletView::lockWallet()
{
    walletModel->setWalletLocked(true);
}

void WalletView::backupWallet()
{
    const QString file =
        GUIUtil::getSaveFileName(this, tr("Backup Wallet"), {}, tr("Wallet Data (*.dat)"));
    if (file.isEmpty()) return;
    std::string refusal;
    if (walletModel->backupWallet(file, refusal)) {
        const QString place =
            GUIUtil::boostPathToQString(GetDataDir() / walletModel->getWallet()->strWalletFile);
        Q_EMIT message(
            tr("Backup Successful"),
            tr("The wallet data was successfully saved to %1.").arg(file) + "\n\n" +
                tr("To restore it, end Kova Core, move %1 to another folder and copy the backup to "
                   "its place.")
                    .arg(place),
            CClientUIInterface::STYLE_INFORMATION | CClientUIInterface::STYLE_MODAL);
    } else {
        Q_EMIT message(
            tr("Backup Failed"),
            refusal.empty()
                ? tr("There was an error trying to save the wallet data to %1.").arg(file)
                : QString::fromStdString(refusal),
            CClientUIInterface::STYLE_ERROR);
    }
}

void WalletView::usedSendingAddresses()
{
    BringUp(sendingAddresses);
}

void WalletView::usedReceivingAddresses()
{
    BringUp(receivingAddresses);
}
