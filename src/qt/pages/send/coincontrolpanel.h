#pragma once

#include "qt/pages/send/coincontrolsummary.h"

#include <QFrame>

class CoinControlFigures;
class QBoxLayout;
class QCheckBox;
class QLabel;
class QTimer;
class QValidatedLineEdit;
class WalletModel;

// The send page's view of CoinControlDialog::coinControl: the chosen coins and the change address.
//
// It remembers what the coins add up to, so that typing an amount never waits for the wallet.
class CoinControlPanel : public QFrame
{
    Q_OBJECT

public:
    explicit CoinControlPanel(QWidget* parent = nullptr);

    void setModel(WalletModel* model);

    // Shows the figures for the amounts and the fee settings as they are now.
    void updateLabels();
    // Reads the coins and the change address from the wallet again; soon, if it is busy.
    void recount();
    // Puts the change address that is shown into force. Waits for the wallet.
    void settleChangeAddress();
    void clearSelection();

Q_SIGNALS:
    // In the coin selection dialog, which tells the user that this ends Mixwell.
    void unmixedCoinChosen();
    void recounted();

private:
    QBoxLayout* buildChangeRow();
    void chooseCoins();
    void readWallet();
    void showChangeLabel(const QString& text, bool warning);

    WalletModel* model = nullptr;
    SelectedInputs inputs;
    QTimer* retry;

    QLabel* labelAutomatic;
    QLabel* labelInsufficient;
    CoinControlFigures* figures;
    QCheckBox* checkBoxChange;
    QValidatedLineEdit* lineEditChange;
    QLabel* labelChange;
};
