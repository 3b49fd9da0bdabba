#include "qt/window/mainstatusbar.h"

#include "qt/models/walletmodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/platformstyle.h"
#include "qt/widgets/clickable.h"
#include "qt/widgets/elidedlabel.h"
#include "qt/window/syncestimate.h"
#include "qt/window/unitdisplaystatusbarcontrol.h"

#include <QBoxLayout>
#include <QStyle>

#include <algorithm>

namespace
{
constexpr int ICON_SIZE = 16;
constexpr int SPINNER_FRAMES = 36;
constexpr int FULL_BAR = 1'000'000'000;
// With more headers missing than this, their progress is shown.
constexpr int MISSING_HEADERS = 24;
}  // namespace

MainStatusBar::MainStatusBar(bool withWallet, QWidget* parent) : QStatusBar(parent)
{
    using GUIUtil::ClickableLabel, GUIUtil::ClickableProgressBar, GUIUtil::named;
    auto* bar = named<ClickableProgressBar>("syncProgressBar");
    auto* connections = named<ClickableLabel>("connectionsIndicator");
    auto* sync = named<ClickableLabel>("syncIndicator");
    connect(connections, &ClickableLabel::clicked, this, &MainStatusBar::connectionsClicked);
    connect(sync, &ClickableLabel::clicked, this, &MainStatusBar::progressClicked);
    connect(bar, &ClickableProgressBar::clicked, this, &MainStatusBar::progressClicked);
    progressBar = bar;
    connectionsIndicator = connections;
    syncIndicator = sync;
    progressLabel = named<QLabel>("syncProgressLabel");
    units = named<UnitDisplayStatusBarControl>("unitControl");
    encryptionIndicator = named<QLabel>("encryptionIndicator");
    hdIndicator = named<QLabel>("hdIndicator");
    notice = named<ElidedLabel>("noticeLabel");
    if (withWallet) usualNotice = tr("Back up your wallet regularly");
    progressBar->setMaximum(FULL_BAR);

    auto* indicators = new QWidget;
    auto* row = new QHBoxLayout(indicators);
    row->setContentsMargins(3, 0, 12, 0);
    row->setSpacing(10);
    row->addWidget(units);
    for (QLabel* indicator :
         {encryptionIndicator, hdIndicator, connectionsIndicator, syncIndicator}) {
        indicator->setFixedWidth(ICON_SIZE);
        row->addWidget(indicator);
    }

    setSizeGripEnabled(false);
    addWidget(progressLabel);
    addWidget(progressBar);
    addWidget(notice, 1);
    addPermanentWidget(indicators);
    showWarning({});
    if (!withWallet) {
        units->hide();
        encryptionIndicator->hide();
        hdIndicator->hide();
    }
}

void MainStatusBar::showWarning(const QString& warning)
{
    const bool warned = !warning.isEmpty();
    notice->setText(warned ? warning : usualNotice);
    notice->setProperty("role", warned ? "warning" : "");
    // The style reads the property only now.
    notice->style()->unpolish(notice);
    notice->style()->polish(notice);
    if (!showsProgress()) showTick();
}

bool MainStatusBar::showsProgress() const
{
    return !progressBar->isHidden();
}

void MainStatusBar::showIcon(QLabel* indicator, const QIcon& icon)
{
    indicator->setPixmap(PlatformStyle::chosen().SingleColorIcon(icon).pixmap(ICON_SIZE));
}

void MainStatusBar::showNetwork(int connections, bool active)
{
    const int bars = std::min((connections + 2) / 3, 4);
    showIcon(connectionsIndicator,
             GUIUtil::themeIcon(active ? QString("connect_%1").arg(bars) : "network_disabled"));
    connectionsIndicator->setToolTip(
        active ? tr("%n active connection(s) to Kova network", "", connections)
               : tr("Network activity disabled"));
    connected = active && connections > 0;
    showSynced();
}

bool MainStatusBar::showTip(const Tip& tip)
{
    clearMessage();
    showPhase(tip);
    const bool fromDisk = tip.source == ClientModel::BLOCK_SOURCE_REINDEX ||
                          tip.source == ClientModel::BLOCK_SOURCE_DISK;
    if (tip.header && !fromDisk) return false;

    QString toolTip = tr("Processed %n block(s) of transaction history.", "", tip.height);
    if (tip.chainSynced) {
        processed = toolTip;
    } else {
        stage.clear();
        const QString behind = GUIUtil::formatNiceTimeOffset(tip.age);
        showProgress(tr("%1 behind").arg(behind), tip.progress);
        progressLabel->show();
        progressBar->show();
        if (std::exchange(lastHeight, tip.height) != tip.height) turnSpinner();
        toolTip = QStringList{tr("Catching up..."), toolTip,
                              tr("Last received block was generated %1 ago.").arg(behind),
                              tr("Transactions after this will not yet be visible.")}
                      .join("<br>");
    }
    setSyncToolTip(toolTip);
    return true;
}

void MainStatusBar::showPhase(const Tip& tip)
{
    switch (tip.source) {
        case ClientModel::BLOCK_SOURCE_NONE:
            if (!tip.header) progressLabel->setText(tr("Connecting to peers..."));
            break;
        case ClientModel::BLOCK_SOURCE_REINDEX:
            progressLabel->setText(tr("Reindexing blocks on disk..."));
            break;
        case ClientModel::BLOCK_SOURCE_DISK:
            progressLabel->setText(tip.header ? tr("Indexing blocks on disk...")
                                              : tr("Processing blocks on disk..."));
            break;
        case ClientModel::BLOCK_SOURCE_NETWORK:
            if (!tip.header) progressLabel->setText(tr("Synchronizing with network..."));
            showHeaderProgress(tip);
            break;
    }
}

void MainStatusBar::showHeaderProgress(const Tip& tip)
{
    const int64_t missing = BlocksExpectedIn(tip.bestHeaderAge, tip.bestHeaderHeight);
    if (missing <= MISSING_HEADERS) return;
    const double percent = 100.0 * tip.bestHeaderHeight / (missing + tip.bestHeaderHeight);
    progressLabel->setText(tr("Syncing Headers (%1%)...").arg(QString::number(percent, 'f', 1)));
}

void MainStatusBar::showAdditionalData(const QString& status, double progress, bool finished)
{
    clearMessage();
    if (finished) {
        progressLabel->hide();
        progressBar->hide();
        showTick();
    } else {
        turnSpinner();
        showProgress(tr("Synchronizing additional data: %p%"), progress);
    }
    progressLabel->setText(status);
    stage = status;
    processed.clear();
    showSyncedToolTip();
}

void MainStatusBar::showSilence(qint64 seconds)
{
    silence = seconds;
    showSynced();
}

void MainStatusBar::showSynced()
{
    if (stage.isEmpty()) return;
    if (!showsProgress()) showTick();
    showSyncedToolTip();
}

void MainStatusBar::showTick()
{
    const bool warned = !connected || silence > 0 || notice->property("role") == "warning";
    const QIcon icon = warned ? QIcon(":/icons/warning") : GUIUtil::themeIcon("synced");
    syncIndicator->setPixmap(icon.pixmap(ICON_SIZE));
}

void MainStatusBar::showSyncedToolTip()
{
    QString state = connected ? tr("Up to date") + "." : tr("There is no connection.");
    if (silence > 0) {
        state = tr("Last received block was generated %1 ago.")
                    .arg(GUIUtil::formatNiceTimeOffset(silence)) +
                "<br>" + tr("Transactions after this will not yet be visible.");
    }
    setSyncToolTip(stage + "<br>" + state + "<br>" + processed);
}

void MainStatusBar::showProgress(const QString& format, double progress)
{
    progressBar->setFormat(format);
    progressBar->setValue(static_cast<int>(std::clamp(progress, 0.0, 1.0) * FULL_BAR + 0.5));
}

void MainStatusBar::turnSpinner()
{
    showIcon(syncIndicator,
             QIcon(QString(":/movies/spinner-%1").arg(spinnerFrame, 3, 10, QChar('0'))));
    spinnerFrame = (spinnerFrame + 1) % SPINNER_FRAMES;
}

void MainStatusBar::setSyncToolTip(const QString& text)
{
    for (QWidget* widget :
         std::initializer_list<QWidget*>{syncIndicator, progressLabel, progressBar}) {
        widget->setToolTip("<nobr>" + text + "</nobr>");
    }
}

void MainStatusBar::showHDStatus(bool enabled)
{
    showIcon(hdIndicator, GUIUtil::themeIcon(enabled ? "hd_enabled" : "hd_disabled"));
    hdIndicator->setToolTip(enabled ? tr("HD key generation is <b>enabled</b>")
                                    : tr("HD key generation is <b>disabled</b>"));
    hdIndicator->setEnabled(enabled);
}

void MainStatusBar::showEncryptionStatus(int status)
{
    const auto showLock = [this](const char* icon, const QString& toolTip) {
        encryptionIndicator->setPixmap(GUIUtil::themeIcon(icon).pixmap(ICON_SIZE));
        encryptionIndicator->setToolTip(toolTip);
        encryptionIndicator->show();
    };
    switch (status) {
        case WalletModel::Unencrypted:
            encryptionIndicator->hide();
            break;
        case WalletModel::Locked:
            showLock("lock_closed", tr("Wallet is <b>encrypted</b> and currently <b>locked</b>"));
            break;
        case WalletModel::UnlockedForMixingOnly:
            showLock(
                "lock_open",
                tr("Wallet is <b>encrypted</b> and currently <b>unlocked</b> for mixing only"));
            break;
        case WalletModel::Unlocked:
            showLock("lock_open", tr("Wallet is <b>encrypted</b> and currently <b>unlocked</b>"));
            break;
    }
}
