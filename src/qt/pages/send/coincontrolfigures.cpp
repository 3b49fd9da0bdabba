#include "qt/pages/send/coincontrolfigures.h"

#include "qt/pages/send/coincontrolsummary.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/units.h"

#include <QAction>
#include <QGridLayout>

using namespace GUIUtil;

static constexpr QChar ABOUT{0x2248};
// A caption, a value, and the gap to the next caption.
static constexpr int GRID_COLUMNS_PER_FIGURE = 3;

void CoinControlFigures::Figure::setEnabled(bool enabled) const
{
    caption->setEnabled(enabled);
    value->setEnabled(enabled);
}

void CoinControlFigures::Figure::setToolTip(const QString& text) const
{
    caption->setToolTip(text);
    value->setToolTip(text);
}

CoinControlFigures::CoinControlFigures(QWidget* parent) : QWidget(parent)
{
    setObjectName("widgetCoinControl");
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(8);

    quantity = addFigure(0, 0, "Quantity", tr("Quantity:"), tr("Copy quantity"));
    bytes = addFigure(1, 0, "Bytes", tr("Bytes:"), tr("Copy bytes"));
    amount = addFigure(0, 1, "Amount", tr("Amount:"), tr("Copy amount"));
    dust = addFigure(1, 1, "LowOutput", tr("Dust:"), tr("Copy dust"));
    fee = addFigure(0, 2, "Fee", tr("Fee:"), tr("Copy fee"));
    afterFee = addFigure(0, 3, "AfterFee", tr("After Fee:"), tr("Copy after fee"));
    change = addFigure(1, 3, "Change", tr("Change:"), tr("Copy change"));

    dust.setToolTip(
        tr("This label turns red if any recipient receives an amount smaller than the current dust "
           "threshold."));
    showSummary({}, QuenaryUnits::Coin);
}

CoinControlFigures::Figure CoinControlFigures::addFigure(int row, int column, const QString& name,
                                                         const QString& caption,
                                                         const QString& copyText)
{
    const QString objectName = "labelCoinControl" + name;
    const Figure figure{withRole("caption", named<QLabel>(objectName + "Text", caption)),
                        withRole("amount", plainLabel(objectName))};
    QLabel* value = figure.value;
    value->setCursor(Qt::IBeamCursor);
    value->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    value->setContextMenuPolicy(Qt::ActionsContextMenu);

    auto* copy = new QAction(copyText, value);
    value->addAction(copy);
    // The bare figure: digits are grouped by thin spaces, so the first blank precedes the unit.
    connect(copy, &QAction::triggered, value,
            [value] { setClipboard(value->text().section(' ', 0, 0).remove(ABOUT)); });

    auto* grid = static_cast<QGridLayout*>(layout());
    const int left = column * GRID_COLUMNS_PER_FIGURE;
    grid->addWidget(figure.caption, row, left);
    grid->addWidget(value, row, left + 1);
    grid->setColumnStretch(left + 2, 1);
    return figure;
}

void CoinControlFigures::showSummary(const CoinControlSummary& summary, int displayUnit)
{
    const auto marked = [](bool estimate, const QString& text) {
        return estimate ? ABOUT + text : text;
    };
    const auto coins = [&](CAmount value) {
        return QuenaryUnits::formatWithUnit(displayUnit, value);
    };
    quantity.value->setText(QString::number(summary.quantity));
    bytes.value->setText(marked(summary.bytes > 0, QString::number(summary.bytes)));
    amount.value->setText(coins(summary.amount));
    fee.value->setText(marked(summary.feeIsEstimate, coins(summary.fee)));
    afterFee.value->setText(marked(summary.feeIsEstimate, coins(summary.afterFee)));
    change.value->setText(marked(summary.changeIsEstimate, coins(summary.change)));
    dust.value->setText(summary.dust ? tr("yes") : tr("no"));
    dust.value->setStyleSheet(summary.dust ? "color:red;" : "");

    dust.setEnabled(summary.paysSomething);
    change.setEnabled(summary.paysSomething);
    const QString variation = tr("Can vary +/- %1 vund(s) per input.").arg(summary.feeVariation);
    for (const Figure& figure : {fee, afterFee, change}) figure.setToolTip(variation);
}
