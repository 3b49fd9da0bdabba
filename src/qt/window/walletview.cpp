#include "qt/window/walletview.h"

#include "qt/dialogs/addressbookpage.h"
#include "qt/dialogs/askpassphrasedialog.h"
#include "qt/dialogs/signverifymessagedialog.h"
#include "qt/models/clientmodel.h"
#include "qt/models/history/transactiontablemodel.h"
#include "qt/models/history/updatetransaction.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/applications/applicationspage.h"
#include "qt/pages/assets/assetspage.h"
#include "qt/pages/candy/candypage.h"
#include "qt/pages/history/applicationsregistrecordview.h"
#include "qt/pages/history/assetsdistributerecordview.h"
#include "qt/pages/history/candyview.h"
#include "qt/pages/history/lockedtransactionview.h"
#include "qt/pages/history/transactionview.h"
#include "qt/pages/masternodes/masternodelist.h"
#include "qt/pages/overview/overviewpage.h"
#include "qt/pages/receive/receivecoinsdialog.h"
#include "qt/pages/send/sendcoinsdialog.h"
#include "qt/util/assettext.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/widgets/buttons.h"
#include "qt/window/quenarygui.h"
#include "util/ui_interface.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QSettings>
#include <QTableView>

#include <algorithm>

namespace
{
QLabel* AddLabel(QBoxLayout* bar, const QString& name, const QString& text, const char* role)
{
    QLabel* label = GUIUtil::withRole(role, GUIUtil::named<QLabel>(name, text));
    bar->addWidget(label);
    return label;
}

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

WalletView::WalletView(const PlatformStyle* style, QWidget* parent)
    : QStackedWidget(parent), platformStyle(style)
{
    auto* historyView = new TransactionView(style);
    overviewPage = new OverviewPage(style);
    historyPage = asPage(withBottomBar(historyView, "transaction"));
    lockedHistoryPage =
        asPage(withBottomBar(new LockedTransactionView(style), "lockedTransaction"));
    receivePage = new ReceiveCoinsDialog(style);
    sendPage = new SendCoinsDialog(style);
    candyPage = new CandyPage;
    candyPage->setGetHistoryTabLayout(withBottomBar(new CandyView(style), "candyTransaction"));
    assetsPage = new AssetsPage;
    assetsPage->setDistributeRecordLayout(
        withBottomBar(new AssetsDistributeRecordView(style), "assetsTransaction"));
    applicationsPage = new ApplicationsPage;
    applicationsPage->setRegistRecordLayout(
        withBottomBar(new ApplicationsRegistRecordView(style), "appTransaction", false));
    for (QWidget* page : QWidgetList{overviewPage, historyPage, lockedHistoryPage, receivePage,
                                     sendPage, candyPage, assetsPage, applicationsPage}) {
        addWidget(page);
    }
    if (QSettings().value("fShowMasternodesTab").toBool()) {
        masternodePage = new MasternodeList(style);
        addWidget(masternodePage);
    }

    using Book = AddressBookPage;
    sendingAddresses = new Book(style, Book::EditList, Book::SendTab, this);
    receivingAddresses = new Book(style, Book::EditList, Book::ReceiveTab, this);

    connect(overviewPage, &OverviewPage::transactionClicked, historyView,
            &RecordView::focusTransaction);
    connect(overviewPage, &OverviewPage::outOfSyncWarningClicked, this,
            &WalletView::outOfSyncWarningClicked);
    connect(sendPage, &SendCoinsDialog::message, this, &WalletView::message);
}

QVBoxLayout* WalletView::withBottomBar(RecordView* view, const QString& name, bool withSum)
{
    recordViews.push_back(view);
    connect(view, &RecordView::message, this, &WalletView::message);

    auto* bar = new QHBoxLayout;
    bar->setSpacing(8);
    if (const int limit = TransactionTableModel::displayLimit(); limit > 0) {
        AddLabel(bar, name + "MaxDisplayLabel", tr("Only display %1 recent record").arg(limit),
                 "caption");
    }
    bar->addStretch();
    if (withSum) {
        AddLabel(bar, name + "SumLabel", tr("Selected amount:"), "caption");
        QLabel* sum = AddLabel(bar, name + "Sum", {}, "amount");
        sum->setTextFormat(Qt::RichText);
        sum->setMinimumWidth(1);  // a stranger's name must not widen the window
        sum->setTextInteractionFlags(Qt::TextSelectableByMouse);
        connect(view, &RecordView::trxAmount, sum, &QLabel::setText);
        bar->addSpacing(10);
    }

    QPushButton* exportButton = GUIUtil::pushButton(
        name + "ExportButton", tr("&Export"), tr("Export the data in the current tab to a file"),
        platformStyle, "export");
    exportButton->setProperty("role", "primary");
    connect(exportButton, &QPushButton::clicked, view, &RecordView::exportClicked);
    bar->addWidget(exportButton);

    auto* rows = new QVBoxLayout;
    rows->setContentsMargins(0, 16, 0, 0);
    rows->setSpacing(14);
    rows->addWidget(view, 1);
    rows->addLayout(bar);
    return rows;
}

QWidget* WalletView::asPage(QVBoxLayout* records)
{
    records->setContentsMargins(24, 16, 24, 14);
    auto* page = new QWidget(this);
    page->setLayout(records);
    return page;
}

void WalletView::setQuenaryGUI(QuenaryGUI* gui)
{
    connect(overviewPage, &OverviewPage::transactionClicked, gui, &QuenaryGUI::gotoHistoryPage);
    connect(this, &WalletView::message, gui, &QuenaryGUI::message);
    connect(this, &WalletView::encryptionStatusChanged, gui, &QuenaryGUI::setEncryptionStatus);
    connect(this, &WalletView::incomingTransaction, gui, &QuenaryGUI::incomingTransaction);
    connect(this, &WalletView::hdEnabledStatusChanged, gui, &QuenaryGUI::setHDStatus);
}

void WalletView::setClientModel(ClientModel* model)
{
    clientModel = model;
    overviewPage->setClientModel(model);
    sendPage->setClientModel(model);
    candyPage->setClientModel(model);
    if (masternodePage) masternodePage->setClientModel(model);
}

void WalletView::setWalletModel(WalletModel* model)
{
    walletModel = model;
    for (RecordView* view : recordViews) view->setModel(model);
    overviewPage->setWalletModel(model);
    if (masternodePage) masternodePage->setWalletModel(model);
    receivePage->setModel(model);
    sendPage->setModel(model);
    assetsPage->setWalletModel(model);
    applicationsPage->setWalletModel(model);
    candyPage->setModel(model);
    sendingAddresses->setModel(model->getAddressTableModel());
    receivingAddresses->setModel(model->getAddressTableModel());

    connect(model, &WalletModel::message, this, &WalletView::message);
    connect(model, &WalletModel::encryptionStatusChanged, this,
            &WalletView::encryptionStatusChanged);
    connect(model, &WalletModel::requireUnlock, this, &WalletView::unlockWallet);
    connect(model, &WalletModel::showProgress, this,
            [this](const QString& title, int percent) { progress.show(title, percent); });
    followHistory();

    updateEncryptionStatus();
    Q_EMIT hdEnabledStatusChanged(model->hdEnabled());
}

void WalletView::followHistory()
{
    connect(walletModel, &WalletModel::loadWalletFinish, walletModel, &WalletModel::startUpdate);
    connect(walletModel->getTransactionTableModel(), &TransactionTableModel::rowsInserted, this,
            &WalletView::processNewTransaction);

    using Worker = CUpdateTransaction;
    const Worker* worker = walletModel->getUpdateTransaction();
    connect(worker, &Worker::updateOverviePage, overviewPage, &OverviewPage::updateAssetsInfo);
    connect(worker, &Worker::updateAssetPage, assetsPage, &AssetsPage::updateAssetsInfo);
    connect(worker, &Worker::updateCandyPage, candyPage, &CandyPage::updateAssetsInfo);
    connect(worker, &Worker::updateAssetDisplayInfo, sendPage,
            &SendCoinsDialog::updateAssetDisplayInfo_slot);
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
        notice->amount += table.index(row, Table::AmountColumn).data(Qt::EditRole).toLongLong();
        const QString label = cell.data(Table::LabelRole).toString();
        label.isEmpty() ? notice->addresses.append(cell.data(Table::AddressRole).toString())
                        : notice->labels.append(OutsideText::line(label));
    }
    for (const Notice& notice : notices) {
        const auto text = [&](int column, int role) {
            return table.index(notice.row, column).data(role).toString();
        };
        const QModelIndex cell = table.index(notice.row, 0);
        const bool isCoin = cell.data(Table::PlainCoinRole).toBool();
        const int unit = isCoin ? walletModel->getOptionsModel()->getDisplayUnit()
                                : cell.data(Table::AssetDecimalsRole).toInt();
        Q_EMIT incomingTransaction(text(Table::DateColumn, Qt::DisplayRole), unit, notice.amount,
                                   text(Table::TypeColumn, Qt::DisplayRole),
                                   ListOf(notice.addresses), ListOf(notice.labels), isCoin,
                                   AssetText::unit(text(0, Table::AssetUnitRole)), notice.currency);
    }
}

void WalletView::ShowHistoryPage()
{
    walletModel->ShowHistoryPage();
}

bool WalletView::handlePaymentRequest(const SendCoinsRecipient& recipient)
{
    return sendPage->handlePaymentRequest(recipient);
}

void WalletView::showOutOfSyncWarning(bool fShow)
{
    overviewPage->showOutOfSyncWarning(fShow);
}

void WalletView::updateEncryptionStatus()
{
    Q_EMIT encryptionStatusChanged(walletModel->getEncryptionStatus());
}

void WalletView::gotoOverviewPage()
{
    setCurrentWidget(overviewPage);
}

void WalletView::gotoHistoryPage()
{
    showRecords(historyPage);
}

void WalletView::gotoLockedHistoryPage()
{
    showRecords(lockedHistoryPage);
}

void WalletView::showRecords(QWidget* page)
{
    // Left to itself, the focus goes to the first filter, which the wheel would then change.
    if (!page->focusWidget()) page->findChild<QTableView*>()->setFocus();
    setCurrentWidget(page);
}

void WalletView::gotoAssetsPage()
{
    setCurrentWidget(assetsPage);
}

void WalletView::gotoApplicationPage()
{
    setCurrentWidget(applicationsPage);
}

void WalletView::gotoCandyPage()
{
    setCurrentWidget(candyPage);
}

void WalletView::gotoReceiveCoinsPage()
{
    setCurrentWidget(receivePage);
}

void WalletView::gotoMasternodePage()
{
    if (masternodePage) setCurrentWidget(masternodePage);
}

void WalletView::gotoSendCoinsPage(const QString& addr)
{
    setCurrentWidget(sendPage);
    if (!addr.isEmpty()) sendPage->setAddress(addr);
}

SignVerifyMessageDialog* WalletView::newSignVerifyDialog()
{
    auto* dialog = new SignVerifyMessageDialog(platformStyle, this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setModel(walletModel);
    return dialog;
}

void WalletView::gotoSignMessageTab(const QString& addr)
{
    SignVerifyMessageDialog* dialog = newSignVerifyDialog();
    dialog->showTab_SM(true);
    if (!addr.isEmpty()) dialog->setAddress_SM(addr);
}

void WalletView::gotoVerifyMessageTab(const QString& addr)
{
    SignVerifyMessageDialog* dialog = newSignVerifyDialog();
    dialog->showTab_VM(true);
    if (!addr.isEmpty()) dialog->setAddress_VM(addr);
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
    // The action has checked itself, whatever the user did then.
    updateEncryptionStatus();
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
    if (walletModel->backupWallet(file)) {
        Q_EMIT message(tr("Backup Successful"),
                       tr("The wallet data was successfully saved to %1.").arg(file),
                       CClientUIInterface::STYLE_INFORMATION | CClientUIInterface::STYLE_MODAL);
    } else {
        Q_EMIT message(tr("Backup Failed"),
                       tr("There was an error trying to save the wallet data to %1.").arg(file),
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
