#pragma once

#include <QLabel>

class OptionsModel;
class QMenu;

// Names the unit in which amounts are shown; a click offers the others.
class UnitDisplayStatusBarControl : public QLabel
{
    Q_OBJECT

public:
    explicit UnitDisplayStatusBarControl(QWidget* parent = nullptr);

    // Not owned. Null is ignored.
    void setOptionsModel(OptionsModel* model);

protected:
    void mousePressEvent(QMouseEvent* event) override;

private:
    void updateDisplayUnit(int unit);
    void onMenuSelection(QAction* action);

    QMenu* const menu;
    OptionsModel* optionsModel = nullptr;
};
