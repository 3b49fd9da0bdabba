#include "qt/window/unitdisplaystatusbarcontrol.h"

#include "qt/models/optionsmodel.h"
#include "qt/util/units.h"

#include <QMenu>
#include <QMouseEvent>

UnitDisplayStatusBarControl::UnitDisplayStatusBarControl(QWidget* parent)
    : QLabel(parent), menu(new QMenu(this))
{
    setToolTip(tr("Unit to show amounts in. Click to select another unit."));
    setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    setCursor(Qt::PointingHandCursor);

    ensurePolished();
    int widest = 0;
    for (const int unit : QuenaryUnits::availableUnits()) {
        const QString name = QuenaryUnits::name(unit);
        menu->addAction(name)->setData(unit);
        widest = std::max(widest, fontMetrics().horizontalAdvance(name));
    }
    setMinimumWidth(widest);
    connect(menu, &QMenu::triggered, this, &UnitDisplayStatusBarControl::onMenuSelection);
}

void UnitDisplayStatusBarControl::setOptionsModel(OptionsModel* model)
{
    if (!model) return;
    optionsModel = model;
    connect(model, &OptionsModel::displayUnitChanged, this,
            &UnitDisplayStatusBarControl::updateDisplayUnit);
    updateDisplayUnit(model->getDisplayUnit());
}

void UnitDisplayStatusBarControl::mousePressEvent(QMouseEvent* event)
{
    menu->popup(event->globalPos());
}

void UnitDisplayStatusBarControl::updateDisplayUnit(int unit)
{
    setText(QuenaryUnits::name(unit));
}

void UnitDisplayStatusBarControl::onMenuSelection(QAction* action)
{
    if (optionsModel) optionsModel->setDisplayUnit(action->data());
}
