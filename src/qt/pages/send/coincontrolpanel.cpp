/*
 * Lets the user choose the coins and the change address of a payment and keeps both in the shared
 * CoinControlDialog::coinControl. Totals read from the wallet stay in inputs, so that pricing a
 * payment needs only those totals and the settings. Each reading of the coins, and each cleared
 * selection, ends in the signal recounted. The panel does not call updateLabels itself, so its
 * owner has to do that for the figures to change.
 */
#include "qt/pages/send/coincontrolpanel.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/send/coincontroldialog.h"
#include "qt/pages/send/coincontrolfigures.h"
#include "qt/util/forms.h"
#include "qt/util/outsidetext.h"
#include "qt/widgets/addressvalidators.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/qvalidatedlineedit.h"
#include "wallet/wallet.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QPushButton>
#include <QTimer>

using namespace GUIUtil;

static constexpr int RETRY_MILLISECONDS = 100;

CoinControlPanel::CoinControlPanel(QWidget* parent) : QFrame(parent), retry(new QTimer(this))
{
    setObjectName("frameCoinControl");
    withRole("card", this);
    // A failed attempt arms the timer again, and starting a running timer only restarts its wait.
    // However many edits arrive while the wallet is busy, one recount is pending.
    retry->setSingleShot(true);
    retry->setInterval(RETRY_MILLISECONDS);
    connect(retry, &QTimer::timeout, this, &CoinControlPanel::recount);

    auto* inputsButton = pushButton("pushButtonCoinControl", tr("Inputs..."));
    connect(inputsButton, &QPushButton::clicked, this, &CoinControlPanel::chooseCoins);
    labelAutomatic = withRole("caption", named<QLabel>("labelCoinControlAutomaticallySelected",
                                                       tr("automatically selected")));
    labelInsufficient = withRole(
        "warning", named<QLabel>("labelCoinControlInsuffFunds", tr("Insufficient funds!")));
    figures = new CoinControlFigures;

    auto* top = new QHBoxLayout;
    top->setSpacing(14);
    top->addWidget(withRole(
        "heading", named<QLabel>("labelCoinControlFeatures", tr("Coin Control Features"))));
    top->addWidget(inputsButton);
    top->addWidget(labelAutomatic);
    top->addWidget(labelInsufficient);
    top->addStretch();

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(16, 10, 16, 10);
    layout->setSpacing(8);
    layout->addLayout(top);
    layout->addWidget(figures);
    layout->addLayout(buildChangeRow());
    // Has to follow buildChangeRow, which creates the line edit.
    setupAddressWidget(lineEditChange, this);
}

QBoxLayout* CoinControlPanel::buildChangeRow()
{
    checkBoxChange =
        withToolTip(tr("If this is activated, but the change address is empty or invalid, change "
                       "will be sent to a newly generated address."),
                    named<QCheckBox>("checkBoxCoinControlChange", tr("Custom change address")));
    lineEditChange = named<QValidatedLineEdit>("lineEditCoinControlChange");
    lineEditChange->setEnabled(false);
    labelChange = plainLabel("labelCoinControlChangeLabel");
    // The width of the text is ignored, so a long label cannot widen the panel.
    labelChange->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    // Until the wallet has vouched for the new text, no address is in force.
    const auto edited = [this] {
        CoinControlDialog::coinControl->destChange = CNoDestination();
        labelChange->clear();
        // If a lock is taken, this only arms the timer, and the change address stays empty until a
        // later attempt settles it.
        recount();
    };
    connect(checkBoxChange, &QCheckBox::toggled, lineEditChange, &QValidatedLineEdit::setEnabled);
    connect(checkBoxChange, &QCheckBox::toggled, this, edited);
    connect(lineEditChange, &QLineEdit::textChanged, this, edited);

    auto* row = new QHBoxLayout;
    row->setSpacing(14);
    row->addWidget(checkBoxChange);
    row->addWidget(lineEditChange, 2);
    row->addWidget(labelChange, 1);
    return row;
}

void CoinControlPanel::setModel(WalletModel* newModel)
{
    model = newModel;
    recount();
}

void CoinControlPanel::updateLabels()
{
    if (!model) return;
    const CCoinControl& coinControl = *CoinControlDialog::coinControl;
    // Works on the remembered inputs, which are as old as the last reading, together with the
    // amounts of this moment.
    const CoinControlSummary summary =
        summarizePayment(inputs, coinControl, CoinControlDialog::payAmounts,
                         CoinControlDialog::fSubtractFeeFromAmount);
    figures->showSummary(summary, model->getOptionsModel()->getDisplayUnit());
    figures->setVisible(coinControl.HasSelected());
    labelAutomatic->setVisible(!coinControl.HasSelected());
    // The change stays zero until there is an amount to pay, so no warning shows before that.
    // Coins of 5 for a payment of 6 with a fee of 1 give -2 and show it.
    labelInsufficient->setVisible(coinControl.HasSelected() && summary.change < 0);
}

// Tries the locks instead of waiting for them, so that typing does not freeze the window while the
// wallet works. countSelectedInputs locks both again on this thread, so they have to be recursive.
void CoinControlPanel::recount()
{
    if (!model) return;
    {
        TRY_LOCK(cs_main, chainLock);
        if (!chainLock) return retry->start();
        TRY_LOCK(model->getWallet()->cs_wallet, walletLock);
        if (!walletLock) return retry->start();
        readWallet();
    }
    // Sent after the block has released both locks, so that no slot runs while they are held.
    Q_EMIT recounted();
}

void CoinControlPanel::readWallet()
{
    // This reading makes a pending one needless.
    retry->stop();
    inputs = countSelectedInputs(*model, *CoinControlDialog::coinControl);
    settleChangeAddress();
}

void CoinControlPanel::clearSelection()
{
    CoinControlDialog::coinControl->UnSelectAll();
    // An empty selection adds up to nothing, so the totals can be reset without asking the wallet.
    inputs = {};
    Q_EMIT recounted();
}

void CoinControlPanel::chooseCoins()
{
    if (!model) return;
    CoinControlDialog dialog(this);
    dialog.setModel(model);
    connect(&dialog, &CoinControlDialog::unmixedCoinChosen, this,
            &CoinControlPanel::unmixedCoinChosen);
    // The dialog edits the shared selection directly, so its result code does not matter and the
    // coins are read again however it was closed. This uses readWallet, which waits for the locks,
    // and not recount, which might put the reading off.
    dialog.exec();
    readWallet();
    Q_EMIT recounted();
}

// Clears the address first and sets it only after the last check, so every early return leaves
// none in force. Once a valid address is typed and the box is ticked, a model must be set.
void CoinControlPanel::settleChangeAddress()
{
    CTxDestination& destChange = CoinControlDialog::coinControl->destChange;
    destChange = CNoDestination();
    const QString text = lineEditChange->text();
    if (!checkBoxChange->isChecked() || text.isEmpty()) return labelChange->clear();

    const CQuenaryAddress address(text.toStdString());
    if (!address.IsValid()) return showChangeLabel(tr("Warning: Invalid Kova address"), true);
    // GetKeyID fails for an address that does not stand for a single key, such as that of a
    // script. Change may go only to a key that this wallet can spend from.
    if (CKeyID keyID; !address.GetKeyID(keyID) || !model->havePrivKey(keyID)) {
        return showChangeLabel(tr("Warning: Unknown change address"), true);
    }
    const QString label = model->getAddressTableModel()->labelForAddress(text);
    showChangeLabel(label.isEmpty() ? tr("(no label)") : OutsideText::line(label), false);
    destChange = address.Get();
}

void CoinControlPanel::showChangeLabel(const QString& text, bool warning)
{
    // Set on every call, so that a label shown after a warning loses the red.
    labelChange->setStyleSheet(warning ? "QLabel{color:red;}" : "");
    labelChange->setText(text);
}
