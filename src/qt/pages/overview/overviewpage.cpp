#include "qt/pages/overview/overviewpage.h"

#include "connections/role.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/overview/balancecard.h"
#include "qt/pages/overview/mixingpanel.h"
#include "qt/pages/overview/overviewentry.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/units.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QScrollArea>

using namespace GUIUtil;

OverviewPage::OverviewPage(QWidget* parent) : QWidget(parent)
{
    setObjectName("OverviewPage");

    mixingPanel = new MixingPanel;
    entries = named<QVBoxLayout>("entries");
    entries->setSpacing(6);

    auto* contents = named<QWidget>("scrollAreaWidgetContents");
    auto* rows = new QVBoxLayout(contents);
    rows->setContentsMargins(24, 24, 24, 14);
    rows->setSpacing(0);
    rows->addWidget(createBalances());
    rows->addSpacing(16);
    rows->addWidget(mixingPanel);
    rows->addWidget(assetsHeading = createAssetsHeading());
    rows->addLayout(entries);
    rows->addStretch(1);

    auto* scrollArea = named<QScrollArea>("OverviewScrollArea");
    scrollArea->setWidgetResizable(true);
    scrollArea->setWidget(contents);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(scrollArea);
}

QWidget* OverviewPage::createBalances()
{
    auto* frame = named<QFrame>("frame");
    auto* grid = new QGridLayout(frame);
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(12);
    grid->setVerticalSpacing(8);
    available = addColumn(grid, 0, "Available", tr("Available:"), tr("Watch Only Available:"));
    pending = addColumn(grid, 1, "Pending", tr("Pending:"), tr("Watch Only Pending:"));
    immature = addColumn(grid, 2, "Immature", tr("Immature:"), tr("Watch Only Immature:"));
    locked = addColumn(grid, 3, "Locked", tr("Locked:"), tr("Watch Only Locked:"));
    total = addColumn(grid, 4, "Total", tr("Total:"), tr("Watch Only Total:"));
    return frame;
}

OverviewPage::Column OverviewPage::addColumn(QGridLayout* grid, int column, const QString& name,
                                             const QString& caption, const QString& watchedCaption)
{
    auto* own = named<BalanceCard>("label" + name, caption);
    // An amount takes the place of its caption, so only the eye and the tip say what it is.
    auto* watched = withRole("watched", named<BalanceCard>("labelWatch" + name, watchedCaption));
    if (!fLiteMode) {
        own->setIcon(themeIcon(name.toLower()));
        watched->setIcon(themeIcon("eye"));
    }
    grid->addWidget(own, 0, column);
    grid->addWidget(watched, 1, column);
    return {own, watched};
}

QWidget* OverviewPage::createAssetsHeading()
{
    auto* frame = named<QFrame>("frameOtherAssets");
    auto* row = new QHBoxLayout(frame);
    row->setContentsMargins(0, 20, 0, 6);
    row->addWidget(withRole("heading", named<QLabel>("labelOtherBalanceText", tr("Other assets"))));
    row->addStretch();
    frame->hide();  // until there is one
    return frame;
}

void OverviewPage::setClientModel(ClientModel* model)
{
    mixingPanel->setClientModel(model);
}

void OverviewPage::setWalletModel(WalletModel* model)
{
    if (!model || !model->getOptionsModel()) return;
    walletModel = model;
    mixingPanel->setWalletModel(model);

    connect(model, &WalletModel::balanceChanged, this, &OverviewPage::setBalance);
    // An empty wallet's balances never change.
    connect(model, &WalletModel::loadWalletFinish, this,
            [this] { setBalance(walletModel->getBalances()); });
    connect(model->getOptionsModel(), &OptionsModel::displayUnitChanged, this,
            &OverviewPage::showBalances);
    connect(model, &WalletModel::notifyWatchonlyChanged, this,
            &OverviewPage::updateWatchOnlyLabels);
    updateWatchOnlyLabels(model->haveWatchOnly());
}

void OverviewPage::setBalance(const WalletBalances& newBalances)
{
    balances = newBalances;
    showBalances();
}

void OverviewPage::showBalances()
{
    if (!balances || !walletModel) return;
    const int unit = walletModel->getOptionsModel()->getDisplayUnit();
    const auto format = [unit](CAmount amount) {
        return QuenaryUnits::floorWithUnit(unit, amount, false, QuenaryUnits::GroupAlways);
    };
    const auto show = [&](const Column& column, CAmount own, CAmount watched) {
        column.own->showAmount(format(own));
        column.watched->showAmount(format(watched), false);
    };

    const WalletBalances& b = *balances;
    show(available, b.balance, b.watchOnly);
    show(pending, b.unconfirmed, b.watchUnconfirmed);
    show(immature, b.immature, b.watchImmature);
    show(locked, b.locked, b.watchLocked);
    show(total, b.balance + b.unconfirmed + b.immature + b.locked,
         b.watchOnly + b.watchUnconfirmed + b.watchImmature + b.watchLocked);
    immature.own->setVisible(b.immature != 0 || b.watchImmature != 0);
    immature.watched->setVisible(b.watchImmature != 0);

    mixingPanel->setBalance(b);
}

void OverviewPage::updateWatchOnlyLabels(bool showWatchOnly)
{
    for (const Column& column : {available, pending, locked, total}) {
        column.watched->setVisible(showWatchOnly);
    }
    if (!showWatchOnly) immature.watched->hide();
}

void OverviewPage::updateAssetsInfo(const QList<AssetBalance>& assets)
{
    if (!assets.isEmpty()) assetsHeading->show();
    for (const AssetBalance& asset : assets) {
        OverViewEntry*& entry = entryByAsset[asset.id];
        if (entry) {
            entry->setAssetsInfo(asset);
        } else {
            entry = new OverViewEntry(asset);
            entries->insertWidget(0, entry);
        }
    }
}
