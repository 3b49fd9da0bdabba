/*
 * Runs the mixing controls: a timer calls mixwellStatus() once a second, which refreshes the
 * labels, starts a backup that is due and recounts the progress when a block has come. Whether
 * mixing is on is held by mixwellClient.fEnableMixwell, not by the panel, and is read anew
 * wherever it matters. For the progress, updateMixwellProgress() copies settings and balances into
 * a MixingProgress, a background job adds the wallet's figures, and showProgress() puts the result
 * on the widgets. Until both models are set the steps do nothing.
 */
#include "qt/pages/overview/mixingpanel.h"

#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "mixwell/client.h"
#include "qt/models/clientmodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/overview/mixingprogress.h"
#include "qt/pages/overview/umbrixconfig.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/units.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "wallet/mixing/denominations.h"
#include "wallet/storage/backup.h"
#include "wallet/wallet.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QSettings>
#include <QTimer>

#include <utility>

namespace
{
constexpr int STATUS_MILLIS = 1000;
// mayStart() refuses a balance below the last listed denomination plus the highest collateral.
constexpr CAmount MINIMUM_BALANCE =
    CMixwell::vecStandardDenominations.back() + MIXING_MAX_COLLATERAL;

// Values of nWalletBackups after a failure.
constexpr int BACKUP_FAILED = -1;
constexpr int KEYPOOL_NOT_REFILLED = -2;

// Gates the wallet search and the backups, which have to wait for a synced chain and must not
// begin during shutdown.
bool IsNodeReady()
{
    return IsBlockchainSynced() && !ShutdownRequested();
}
}  // namespace

MixingPanel::MixingPanel(QWidget* parent) : QFrame(parent)
{
    createForm();
    // In lite mode no timer runs and the details stay hidden, since updateAdvancedMWUI() returns
    // early as well.
    if (fLiteMode) return;

    // No timer is started here either, so the panel stays disabled for as long as it exists.
    if (fMasterNode || nWalletBackups <= 0) {
        DisableMixwellCompletely();
        return;
    }
    showSwitch();
    mixwellClient.fAutoBackups = false;  // the panel makes them, and tells the user
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &MixingPanel::mixwellStatus);
    timer->start(STATUS_MILLIS);
}

QString MixingPanel::noBackups()
{
    if (nWalletBackups == BACKUP_FAILED) return MixingBackup::failureText();
    return tr("Automatic backups are disabled, no mixing available!");
}

void MixingPanel::setClientModel(ClientModel* model)
{
    clientModel = model;
    connect(model, &ClientModel::numBlocksChanged, this, &MixingPanel::showSyncState);
    connect(model, &ClientModel::additionalDataSyncProgressChanged, this,
            &MixingPanel::showSyncState);
    // The signals report changes only, so the present state has to be read once by hand.
    showSyncState();
}

void MixingPanel::setWalletModel(WalletModel* model)
{
    // Set first, because the calls below and setBalance() reach the display unit and the wallet
    // through it.
    walletModel = model;
    const OptionsModel* options = model->getOptionsModel();
    connect(options, &OptionsModel::mixwellRoundsChanged, this,
            &MixingPanel::updateMixwellProgress);
    connect(options, &OptionsModel::mixwellAmountChanged, this,
            &MixingPanel::updateMixwellProgress);
    connect(options, &OptionsModel::advancedMWUIChanged, this, &MixingPanel::updateAdvancedMWUI);
    updateAdvancedMWUI(options->getShowAdvancedMWUI());

    // Connected here and not in the form, since the switch needs the wallet model. A second call
    // of this method would connect the buttons twice, and one click would then act twice.
    connect(toggleButton, &QPushButton::clicked, this, &MixingPanel::toggleMixwell);
    connect(tryButton, &QPushButton::clicked, this, &MixingPanel::mixwellAuto);
    connect(resetButton, &QPushButton::clicked, this, &MixingPanel::mixwellReset);
}

void MixingPanel::setBalance(const WalletBalances& newBalances)
{
    balances = newBalances;
    anonymized->setText(QuenaryUnits::floorWithUnit(displayUnit(), balances->anonymized, false,
                                                    QuenaryUnits::GroupAlways));
    updateMixwellProgress();
}

void MixingPanel::showSyncState()
{
    const bool behind = !IsBlockchainSynced();
    // Hidden and behind being unequal means that the label is right already: hidden while synced,
    // or shown while behind. isHidden() is asked because isVisible() is also false when the whole
    // panel is out of sight.
    if (syncStatus->isHidden() != behind) return;
    syncStatus->setVisible(behind);
    updateMixwellProgress();
}

void MixingPanel::showEvent(QShowEvent* event)
{
    QFrame::showEvent(event);
    // Counts are skipped while the details cannot be seen, so one is made up for here.
    updateMixwellProgress();
}

// Runs once from the constructor, or at each step after a failed backup, which also turns mixing
// off again if something else has turned it on. The switch lies outside the details and can still
// be clicked; mayStart() then gives the reason where backups are off or have failed.
void MixingPanel::DisableMixwellCompletely()
{
    const QString disabled = "(" + tr("Disabled") + ")";
    for (QPushButton* button : {toggleButton, tryButton, resetButton}) button->setText(disabled);
    toggleButton->setIcon({});
    details->setEnabled(false);
    status->setText(nWalletBackups <= 0 ? InRed(disabled) : disabled);
    if (nWalletBackups <= 0) status->setToolTip(noBackups());
    mixwellClient.fEnableMixwell = false;
}

int MixingPanel::displayUnit() const
{
    return walletModel->getOptionsModel()->getDisplayUnit();
}

void MixingPanel::tell(QMessageBox::Icon icon, const QString& text)
{
    GUIUtil::showMessage(this, icon, tr("Mixwell"), text, tr("Ok"));
}

// --- Watching ---

void MixingPanel::mixwellStatus()
{
    if (!clientModel || !walletModel) return;
    // Comes before showSwitch(), which would put the start text back on the button.
    if (nWalletBackups == BACKUP_FAILED) return DisableMixwellCompletely();
    // A command, or the client itself, may have turned the switch.
    showSwitch();
    showStatus();
    if (!IsNodeReady()) return;

    if (mixwellClient.fEnableMixwell) {
        backup.makeIfDue(*walletModel->getWallet());
        // Has to follow showStatus(), which writes the tip anew at each step and would wipe this
        // warning out.
        if (nWalletBackups == KEYPOOL_NOT_REFILLED) {
            status->setToolTip(
                tr("WARNING! Failed to replenish keypool, please unlock your wallet to do so."));
        }
        showSession();
    } else {
        lastMessage->clear();
    }
    const int height = clientModel->getNumBlocks();
    // Stores the new height and hands back the old one. From 100 to 101 the progress is recounted
    // only while mixing is on; with no old height, as after a press of the switch, it is recounted
    // either way.
    const std::optional<int> last = std::exchange(progressHeight, height);
    // While it is off, the figures change only together with the balances.
    if (!last || (last != height && mixwellClient.fEnableMixwell)) updateMixwellProgress();
}

void MixingPanel::showSwitch()
{
    const bool on = mixwellClient.fEnableMixwell;
    const QString text = on ? tr("Stop Mixing") : tr("Start Mixing");
    // Spares loading the icon again each second. Text and icon change together, so the text alone
    // tells whether both are right.
    if (toggleButton->text() == text) return;
    toggleButton->setText(text);
    toggleButton->setIcon(GUIUtil::themeIcon(on ? "stop" : "start"));
}

void MixingPanel::showStatus()
{
    const int64_t keysLeft = walletModel->getWallet()->keyPool.nKeysLeftSinceAutoBackup;
    QString keys = tr("keys left: %1").arg(keysLeft);
    if (keysLeft < MIXING_KEYS_WARNING) keys = InRed(keys);
    const QString lastBackup = backup.describeLast();
    // The tip has the key count in both modes, while the text below has it only in the advanced
    // one.
    status->setToolTip(lastBackup.isEmpty() ? keys : keys + "<br>" + lastBackup);

    const QString state = mixwellClient.fEnableMixwell ? tr("Enabled") : tr("Disabled");
    status->setText(advanced ? state + ", " + keys : state);
}

void MixingPanel::showSession()
{
    const std::string state = mixwellClient.GetStatus();
    const QString message = tr("Last Mixwell message:") + " " + QString::fromStdString(state);
    // The label still holds the message of the last step, so a message is logged when it changes
    // and not once a second.
    if (message != lastMessage->text()) {
        LogPrintMessage("OverviewPage::mixwellStatus -- Last Mixwell message: %s\n", state);
    }
    lastMessage->setText(message);

    const int denominations = mixwellClient.GetSessionDenom();
    submitted->setText(denominations == 0 ? tr("N/A")
                                          : QString::fromStdString(
                                                CMixwell::GetDenominationsToString(denominations)));
}

void MixingPanel::updateMixwellProgress()
{
    // The wallet is not searched for figures that are hidden.
    if (!details->isVisible() || !balances) return;

    MixingProgress known;
    // The setting is in whole coins, the balances in the smallest unit.
    known.wanted = mixwellClient.nMixwellAmount * COIN;
    known.rounds = mixwellClient.nMixwellRounds;
    known.spendable = balances->balance;
    known.anonymized = balances->anonymized;
    // Without a synced chain only the wanted amount is shown. The bar keeps its last value.
    if (!IsNodeReady()) {
        amountAndRounds->setText(known.withRounds(displayUnit(), known.wanted));
        return;
    }
    // The job works on copies and does not touch the panel from its thread. Both functions capture
    // the same withPercentages, so a result is shown the way it was counted even if the user
    // changes the mode meanwhile.
    counting.start(
        [known, wallet = walletModel->getWallet(), withPercentages = advanced] {
            MixingProgress progress = known;
            progress.count(*wallet, withPercentages);
            return progress;
        },
        [this, withPercentages = advanced](const MixingProgress& progress) {
            showProgress(progress, withPercentages);
        });
}

void MixingPanel::showProgress(const MixingProgress& progress, bool withPercentages)
{
    // Checked first, because the percentages divide by the maximum.
    if (progress.maximum() == 0) {
        progressBar->setValue(0);
        progressBar->setToolTip(MixingProgress::noInputs());
    } else if (withPercentages) {
        // The cast cuts the fraction off: 99.99 shows as 99, so the bar is full only at 100.
        progressBar->setValue(static_cast<int>(progress.percentages().overall));
        progressBar->setToolTip(progress.details());
    }
    const MixingProgress::Label label = progress.amountAndRounds(displayUnit());
    amountAndRounds->setText(label.text);
    amountAndRounds->setToolTip(label.toolTip);
}

// --- The buttons ---

void MixingPanel::toggleMixwell()
{
    // The user meant the state that he saw. It may change while a message box is open.
    const bool start = !mixwellClient.fEnableMixwell;
    if (start && !mayStart()) return;

    mixwellClient.fEnableMixwell = start;
    // Makes the next step recount without waiting for a block.
    progressHeight.reset();
    showSwitch();
    if (!start) return mixwellClient.UnfreezeCoins();

    // Zero means that no amount has been chosen yet. The dialog runs its own event loop, so status
    // steps go on behind it.
    if (mixwellClient.nMixwellAmount == 0) {
        UmbrixConfig dialog(this);
        dialog.setModel(walletModel);
        dialog.exec();
        updateMixwellProgress();  // a status step may have read the old level meanwhile
    }
    // Shown once: the setting is written before the message, and any text in it counts.
    if (QSettings().value("hasMixed").toString().isEmpty()) {
        QSettings().setValue("hasMixed", "hasMixed");
        tell(QMessageBox::Information,
             tr("If you don't want to see internal Mixwell fees/transactions select \"Most "
                "Common\" as Type on the \"Transactions\" tab."));
    }
}

// The checks that need no answer come first and the unlock request last, so nobody enters a
// passphrase only to be refused for another reason. A key pool that was not refilled does not stop
// the start, since unlocking is what lets it refill.
bool MixingPanel::mayStart()
{
    if (fMasterNode) return false;  // it would unlock the wallet for nothing
    if (nWalletBackups == 0 || nWalletBackups == BACKUP_FAILED) {
        tell(QMessageBox::Warning, noBackups());
        return false;
    }
    // Before the first setBalance() there are no balances, which counts as too little.
    if (!balances || balances->balance < MINIMUM_BALANCE) {
        tell(QMessageBox::Warning,
             tr("Mixwell requires at least %1 to use.")
                 .arg(QuenaryUnits::formatWithUnit(displayUnit(), MINIMUM_BALANCE)));
        return false;
    }
    // The request is made only for a locked wallet, as the first half settles the other cases. An
    // invalid answer means that the user declined.
    if (walletModel->getEncryptionStatus() != WalletModel::Locked ||
        walletModel->requestUnlock(true).isValid()) {
        return true;
    }
    progressHeight.reset();
    tell(QMessageBox::Warning,
         tr("Wallet is locked and user declined to unlock. Disabling Mixwell."));
    LogPrintCategory("mixwell",
                     "OverviewPage::toggleMixwell -- Wallet is locked and user declined to unlock. "
                     "Disabling Mixwell.\n");
    return false;
}

void MixingPanel::mixwellAuto()
{
    // Runs on a thread of its own, so the window does not wait for the attempt. g_connman has to
    // exist by then.
    trying.start([] { mixwellClient.DoAutomaticDenominating(*g_connman); });
}

void MixingPanel::mixwellReset()
{
    mixwellClient.ResetPool();
    tell(QMessageBox::Warning, tr("Mixwell was successfully reset."));
}
