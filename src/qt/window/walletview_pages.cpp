#include "qt/models/clientmodel.h"
#include "qt/models/history/transactiontablemodel.h"
#include "qt/models/history/updatetransaction.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/applications/applicationsregistry.h"
#include "qt/pages/assets/assetsdistribute.h"
#include "qt/pages/candy/candypage.h"
#include "qt/pages/history/recordview.h"
#include "qt/pages/masternodes/masternodelist.h"
#include "qt/pages/overview/overviewpage.h"
#include "qt/pages/receive/receivecoinsdialog.h"
#include "qt/pages/send/sendcoinsdialog.h"
#include "qt/util/forms.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/payloadfields.h"
#include "qt/window/walletview.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QSettings>
#include <QTabWidget>
#include <QTableView>

namespace
{
using Worker = CUpdateTransaction;

QLabel* AddLabel(QBoxLayout* bar, const QString& name, const QString& text, const char* role)
{
    QLabel* label = GUIUtil::withRole(role, GUIUtil::named<QLabel>(name, text));
    bar->addWidget(label);
    return label;
}

// The records above their bar: the display limit, the sum of the selection, the export button. The
// name begins the object names of the labels.
QVBoxLayout* WithBottomBar(WalletView& wallet, ModelKind kind, const QString& name,
                           bool withSum = true)
{
    auto* records = new RecordView(kind);
    auto* bar = new QHBoxLayout;
    bar->setSpacing(8);
    if (const int limit = TransactionTableModel::displayLimit(); limit > 0) {
        AddLabel(bar, name + "MaxDisplayLabel",
                 WalletView::tr("Only display %1 recent record").arg(limit), "caption");
    }
    bar->addStretch();
    if (withSum) {
        AddLabel(bar, name + "SumLabel", WalletView::tr("Selected amount:"), "caption");
        QLabel* sum = AddLabel(bar, name + "Sum", {}, "amount");
        sum->setTextFormat(Qt::RichText);
        sum->setMinimumWidth(1);  // a stranger's name must not widen the window
        sum->setTextInteractionFlags(Qt::TextSelectableByMouse);
        QObject::connect(records, &RecordView::trxAmount, sum, &QLabel::setText);
        QObject::connect(records, &RecordView::trxAmount, sum, &QLabel::setToolTip);
        bar->addSpacing(10);
    }

    QPushButton* exportButton = GUIUtil::pushButton(
        name + "ExportButton", WalletView::tr("&Export"),
        WalletView::tr("Export the data in the current tab to a file"), "export");
    exportButton->setProperty("role", "primary");
    QObject::connect(exportButton, &QPushButton::clicked, records, &RecordView::exportClicked);
    bar->addWidget(exportButton);

    auto* rows = new QVBoxLayout;
    rows->setContentsMargins(0, 16, 0, 0);
    rows->setSpacing(14);
    rows->addWidget(records, 1);
    rows->addLayout(bar);

    QObject::connect(records, &RecordView::message, &wallet, &WalletView::message);
    records->setModel(wallet.walletModel);
    return rows;
}

class RecordsPage : public QWidget
{
public:
    explicit RecordsPage(QVBoxLayout* records)
    {
        records->setContentsMargins(24, 16, 24, 14);
        setLayout(records);
    }

protected:
    void showEvent(QShowEvent*) override
    {
        // Left to itself, the focus goes to the first filter, which the arrow keys would change.
        if (!focusWidget()) findChild<QTableView*>()->setFocus();
    }
};

QWidget* NewOverview(WalletView& wallet)
{
    auto* page = new OverviewPage;
    page->setClientModel(wallet.clientModel);
    page->setWalletModel(wallet.walletModel);
    QObject::connect(wallet.walletModel->getUpdateTransaction(), &Worker::updateOverviePage, page,
                     &OverviewPage::updateAssetsInfo);
    return page;
}

QWidget* NewSend(WalletView& wallet)
{
    auto* page = new SendCoinsDialog;
    QObject::connect(page, &SendCoinsDialog::message, &wallet, &WalletView::message);
    page->setClientModel(wallet.clientModel);
    page->setModel(wallet.walletModel);
    QObject::connect(wallet.walletModel->getUpdateTransaction(), &Worker::updateAssetDisplayInfo,
                     page, &SendCoinsDialog::updateAssetDisplayInfo_slot);
    return page;
}

QWidget* NewReceive(WalletView& wallet)
{
    auto* page = new ReceiveCoinsDialog;
    page->setModel(wallet.walletModel);
    return page;
}

QWidget* NewHistory(WalletView& wallet)
{
    return new RecordsPage(WithBottomBar(wallet, ModelKind::History, "transaction"));
}

QWidget* NewLockedHistory(WalletView& wallet)
{
    return new RecordsPage(WithBottomBar(wallet, ModelKind::Locked, "lockedTransaction"));
}

void AddTabs(QWidget* page, QWidget* form, const QString& formTitle, QVBoxLayout* records,
             const QString& recordsName, const QString& recordsTitle)
{
    auto* recordsTab = GUIUtil::named<QWidget>(recordsName);
    recordsTab->setLayout(records);
    QTabWidget* tabs = PayloadFields::tabs(page);
    tabs->addTab(PayloadFields::formTab("tabDistribute", "distributeFrame", form, 960), formTitle);
    tabs->addTab(recordsTab, recordsTitle);
}

QWidget* NewAssets(WalletView& wallet)
{
    auto* page = GUIUtil::named<QWidget>("AssetsPage");
    auto* form = new AssetsDistribute(page);
    form->setWalletModel(wallet.walletModel);
    QObject::connect(wallet.walletModel->getUpdateTransaction(), &Worker::updateAssetPage, form,
                     &AssetsDistribute::updateAssetsInfo);
    AddTabs(page, form, WalletView::tr("Distribute"),
            WithBottomBar(wallet, ModelKind::AssetDistribution, "assetsTransaction"),
            "tabDistributeRecord", WalletView::tr("Distribute Record"));
    return page;
}

QWidget* NewApplications(WalletView& wallet)
{
    auto* page = GUIUtil::named<QWidget>("ApplicationsPage");
    auto* form = new ApplicationsRegistry(page);
    form->setWalletModel(wallet.walletModel);
    AddTabs(page, form, WalletView::tr("Regist"),
            WithBottomBar(wallet, ModelKind::ApplicationRegistration, "appTransaction", false),
            "tabRegistRecord", WalletView::tr("Regist Record"));
    return page;
}

QWidget* NewCandy(WalletView& wallet)
{
    auto* page = new CandyPage;
    page->setGetHistoryTabLayout(WithBottomBar(wallet, ModelKind::Candy, "candyTransaction"));
    page->setClientModel(wallet.clientModel);
    page->setModel(wallet.walletModel);
    QObject::connect(wallet.walletModel->getUpdateTransaction(), &Worker::updateCandyPage, page,
                     &CandyPage::updateAssetsInfo);
    return page;
}

QWidget* NewMasternodes(WalletView& wallet)
{
    auto* page = new MasternodeList;
    page->setClientModel(wallet.clientModel);
    page->setWalletModel(wallet.walletModel);
    return page;
}
}  // namespace

std::vector<WalletView::Page> WalletView::pages()
{
    std::vector<Page> pages = {
        {"overview", "overview", Qt::Key_1, tr("  &Overview"),
         tr("Show general overview of wallet"), NewOverview},
        {"send", "send", Qt::Key_2, tr("  &Send"), tr("Send coins to a Kova address"), NewSend,
         true},
        {"receive", "receiving_addresses", Qt::Key_3, tr("  &Receive"),
         tr("Request payments (generates QR codes and kova: URIs)"), NewReceive, true},
        {"history", "history", Qt::Key_4, tr("  &Transactions"), tr("Browse transaction history"),
         NewHistory},
        {"lockedHistory", "locked_history", Qt::Key_5, tr("  &Locked"),
         tr("Browse locked transaction history"), NewLockedHistory},
        {"assets", "assets", Qt::Key_7, tr("  &Assets"), tr("Browse Assets distribution"),
         NewAssets},
        {"applications", "application", Qt::Key_6, tr("  A&pplications"),
         tr("Browse applications regist"), NewApplications},
        {"candy", "candy", Qt::Key_8, tr("  &Candy"), tr("Browse Candy"), NewCandy},
    };
    if (QSettings().value("fShowMasternodesTab").toBool()) {
        pages.push_back({"masternodes", "masternodes", Qt::Key_9, tr("  &Masternodes"),
                         tr("Browse masternodes"), NewMasternodes});
    }
    return pages;
}
