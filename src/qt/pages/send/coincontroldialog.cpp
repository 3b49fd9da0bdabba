#include "qt/pages/send/coincontroldialog.h"

#include "masternode/config.h"
#include "mixwell/client.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/send/coincontrolfigures.h"
#include "qt/pages/send/coincontrolsummary.h"
#include "qt/pages/send/coincontroltreewidget.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/units.h"
#include "qt/widgets/buttons.h"
#include "wallet/types.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QSettings>

#include <algorithm>

using namespace GUIUtil;
using Tree = CoinControlTreeWidget;

namespace
{

constexpr char LIST_MODE_KEY[] = "nCoinControlMode";
constexpr char SORT_COLUMN_KEY[] = "nCoinControlSortColumn";
constexpr char SORT_ORDER_KEY[] = "nCoinControlSortOrder";
// The settings know two of the columns by numbers of their own.
constexpr int STORED_AMOUNT_COLUMN = 9;
constexpr int STORED_DATE_COLUMN = 10;

CCoinControl choices;

int toStoredColumn(int column)
{
    if (column == Tree::COLUMN_AMOUNT) return STORED_AMOUNT_COLUMN;
    return column == Tree::COLUMN_DATE ? STORED_DATE_COLUMN : column;
}

int fromStoredColumn(int stored)
{
    if (stored == STORED_DATE_COLUMN) return Tree::COLUMN_DATE;
    return stored > Tree::COLUMN_CHECKBOX && stored < Tree::COLUMN_COUNT ? stored
                                                                         : Tree::COLUMN_AMOUNT;
}

// Under its address, a coin leaves out what that row already says.
QString textOrParents(const CoinRow& row, int column)
{
    return row.text(column).isEmpty() && row.parent() ? row.parent()->text(column)
                                                      : row.text(column);
}

}  // namespace

CCoinControl* const CoinControlDialog::coinControl = &choices;

CoinControlDialog::CoinControlDialog(QWidget* parent) : QDialog(parent)
{
    setObjectName("CoinControlDialog");
    setWindowTitle(tr("Coin Selection"));
    resize(QSize(1094, 560).boundedTo(screen()->availableGeometry().size()));

    figures = new CoinControlFigures;
    auto* card = withRole("card", new QFrame);
    auto* cardLayout = new QVBoxLayout(card);
    cardLayout->setContentsMargins(16, 12, 16, 12);
    cardLayout->addWidget(figures);

    treeWidget = new Tree(*coinControl);
    connect(treeWidget, &Tree::ticksChanged, this, &CoinControlDialog::ticksChanged);
    connect(treeWidget, &Tree::customContextMenuRequested, this, &CoinControlDialog::showMenu);

    auto* buttonBox = named<QDialogButtonBox>("buttonBox", QDialogButtonBox::Ok);
    withRole("primary", buttonBox->button(QDialogButtonBox::Ok))->setText(tr("Ok"));
    connect(buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 20);
    layout->setSpacing(12);
    layout->addWidget(card);
    layout->addLayout(buildControls());
    layout->addWidget(treeWidget);
    layout->addWidget(buttonBox);

    restoreSettings();
    treeWidget->setFocus();
}

CoinControlDialog::~CoinControlDialog()
{
    QSettings settings;
    settings.setValue(LIST_MODE_KEY, !radioTreeMode->isChecked());
    settings.setValue(SORT_COLUMN_KEY, toStoredColumn(treeWidget->sortedColumn()));
    settings.setValue(SORT_ORDER_KEY, static_cast<int>(treeWidget->sortOrder()));
}

QBoxLayout* CoinControlDialog::buildControls()
{
    auto* selectAll = pushButton("pushButtonSelectAll", tr("(un)select all"));
    auto* freeze =
        pushButton("pushButtonToggleFreeze", tr("Freeze the ticked coins until the program ends"));
    radioTreeMode = named<QRadioButton>("radioTreeMode", tr("Tree mode"));
    auto* radioListMode = named<QRadioButton>("radioListMode", tr("List mode"));
    radioListMode->setChecked(true);
    labelFrozen = withRole("caption", named<QLabel>("labelFrozen"));

    connect(selectAll, &QPushButton::clicked, treeWidget, &Tree::toggleAll);
    connect(freeze, &QPushButton::clicked, this, &CoinControlDialog::freezeTicked);
    connect(radioTreeMode, &QRadioButton::toggled, this, &CoinControlDialog::updateView);

    auto* controls = new QHBoxLayout;
    controls->setSpacing(8);
    controls->addWidget(selectAll);
    controls->addWidget(freeze);
    for (QWidget* widget :
         std::initializer_list<QWidget*>{radioTreeMode, radioListMode, labelFrozen}) {
        controls->addSpacing(10);
        controls->addWidget(widget);
    }
    controls->addStretch();
    return controls;
}

void CoinControlDialog::restoreSettings()
{
    const QSettings settings;
    if (!settings.value(LIST_MODE_KEY, true).toBool()) radioTreeMode->setChecked(true);
    if (settings.contains(SORT_COLUMN_KEY) && settings.contains(SORT_ORDER_KEY)) {
        treeWidget->sortView(fromStoredColumn(settings.value(SORT_COLUMN_KEY).toInt()),
                             settings.value(SORT_ORDER_KEY).toInt() == Qt::AscendingOrder
                                 ? Qt::AscendingOrder
                                 : Qt::DescendingOrder);
    }
}

void CoinControlDialog::setModel(WalletModel* newModel)
{
    model = newModel;
    updateView();
}

void CoinControlDialog::updateView()
{
    if (!model) return;
    treeWidget->fill(listCoinGroups(*model), radioTreeMode->isChecked(),
                     model->getOptionsModel()->getDisplayUnit());
    updateLabelFrozen();
    updateLabels();
}

void CoinControlDialog::updateLabels()
{
    if (!model) return;
    figures->showSummary(summarizePayment(countSelectedInputs(*model, *coinControl), *coinControl,
                                          payAmounts, fSubtractFeeFromAmount),
                         model->getOptionsModel()->getDisplayUnit());
}

void CoinControlDialog::updateLabelFrozen()
{
    std::vector<COutPoint> frozen;
    model->listFrozenCoins(frozen);
    labelFrozen->setText(tr("(%1 frozen)").arg(frozen.size()));
    labelFrozen->setVisible(!frozen.empty());
}

void CoinControlDialog::ticksChanged(int fewestRounds)
{
    if (coinControl->fUseMixwell && fewestRounds < mixwellClient.nMixwellRounds) {
        Q_EMIT unmixedCoinChosen();
        showMessage(this, QMessageBox::Warning, windowTitle(),
                    tr("Non-anonymized input selected. <b>Mixwell will be disabled.</b><br><br>If "
                       "you still want to use Mixwell, please deselect all non-nonymized inputs "
                       "first and then check Mixwell checkbox again."),
                    tr("Ok"), Qt::RichText);
    }
    updateLabels();
}

void CoinControlDialog::showMenu(const QPoint& point)
{
    auto* row = static_cast<CoinRow*>(treeWidget->itemAt(point));
    if (!row) return;

    QMenu menu(this);
    menu.setObjectName("contextMenu");
    const auto addCopy = [&](const QString& title, const QString& text) {
        return menu.addAction(title, [text] { setClipboard(text); });
    };
    addCopy(tr("Copy address"), textOrParents(*row, Tree::COLUMN_ADDRESS));
    addCopy(tr("Copy label"), textOrParents(*row, Tree::COLUMN_LABEL));
    addCopy(tr("Copy amount"), row->text(Tree::COLUMN_AMOUNT).remove(QuenaryUnits::THIN_SPACE));
    addCopy(tr("Copy transaction ID"), QString::fromStdString(row->coin.outpoint.hash.GetHex()))
        ->setEnabled(row->isCoin());
    menu.addSeparator();

    const bool freezable = row->isCoin() && !row->coin.timeLocked;
    const bool frozen = model->isFrozenCoin(row->coin.outpoint.hash, row->coin.outpoint.n);
    for (const bool freeze : {true, false}) {
        QAction* action =
            menu.addAction(freeze ? tr("Freeze unspent") : tr("Unfreeze unspent"), [=, this] {
                if (!freeze && !mayUnfreeze(row->coin.outpoint)) return;
                if (freeze) treeWidget->tick({row}, false);
                setFrozen(*row, freeze);
                updateLabelFrozen();
            });
        action->setEnabled(freezable && frozen != freeze);
    }
    menu.exec(QCursor::pos());
}

void CoinControlDialog::setFrozen(CoinRow& row, bool frozen)
{
    if (frozen) {
        model->freezeCoin(row.coin.outpoint);
    } else {
        model->unfreezeCoin(row.coin.outpoint);
    }
    row.setFrozen(frozen);
}

bool CoinControlDialog::mayUnfreeze(const COutPoint& coin)
{
    const auto& masternodes = masternodeConfig.entryList();
    const auto served = std::ranges::find(
        masternodes, coin, &CMasternodeConfig::CMasternodeEntry::GetOutPoint);
    return served == masternodes.end() ||
           askQuestion(this, QMessageBox::Warning, windowTitle(),
                       tr("This coin is the collateral of your masternode %1, which ends for good "
                          "when a payment spends it. Unfreeze it?")
                           .arg(QString::fromStdString(served->strAlias)),
                       tr("Yes"), tr("Cancel"));
}

void CoinControlDialog::freezeTicked()
{
    if (!model) return;
    for (int i = 0; i < treeWidget->topLevelItemCount(); ++i) {
        for (const CoinRow* row : treeWidget->row(i)->coinRows()) {
            if (coinControl->IsSelected(row->coin.outpoint)) model->freezeCoin(row->coin.outpoint);
        }
    }
    updateView();
}
