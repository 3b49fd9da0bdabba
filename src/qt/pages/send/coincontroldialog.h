#pragma once

#include "primitives/amount.h"

#include <QDialog>
#include <QList>

class CCoinControl;
class COutPoint;
class CoinControlFigures;
class CoinControlTreeWidget;
class CoinRow;
class QBoxLayout;
class QLabel;
class QRadioButton;
class WalletModel;

// Lets the user tick the coins that the next payment spends, and freeze others.
//
// Window thread only; it lists the coins when it gets its model. Opening it and every click in it
// wait for the wallet.
class CoinControlDialog : public QDialog
{
    Q_OBJECT

public:
    // Shared with the send page, for as long as the program runs: what the user chose, ...
    static CCoinControl* const coinControl;
    // ... and the payment that it is to cover, one amount for each recipient.
    static inline QList<CAmount> payAmounts;
    static inline bool fSubtractFeeFromAmount = false;

    explicit CoinControlDialog(QWidget* parent = nullptr);
    ~CoinControlDialog() override;

    void setModel(WalletModel* model);

Q_SIGNALS:
    // Mixwell was wanted, and the user has ticked a coin that is not mixed.
    void unmixedCoinChosen();

private:
    QBoxLayout* buildControls();
    void restoreSettings();

    void updateView();
    void updateLabels();
    void updateLabelFrozen();
    void ticksChanged(int fewestRounds);

    void showMenu(const QPoint& point);
    void setFrozen(CoinRow& row, bool frozen);
    // Asks before the collateral of a masternode loses its protection.
    bool mayUnfreeze(const COutPoint& coin);
    void freezeTicked();

    WalletModel* model = nullptr;

    CoinControlFigures* figures;
    CoinControlTreeWidget* treeWidget;
    QRadioButton* radioTreeMode;
    QLabel* labelFrozen;
};
