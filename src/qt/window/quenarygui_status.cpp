#include "chain/synchooks.h"
#include "masternode/sync.h"
#include "qt/console/rpcconsole.h"
#include "qt/models/clientmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/window/mainstatusbar.h"
#include "qt/window/modaloverlay.h"
#include "qt/window/quenarygui.h"
#include "util/time.h"

namespace
{
// With a tip younger than this, in seconds, the overlay has no more to say.
constexpr qint64 RECENT_TIP = 25 * 60;
}  // namespace

void QuenaryGUI::updateNetworkState()
{
    if (!clientModel) return;
    indicators->showNetwork(clientModel->getNumConnections(), clientModel->getNetworkActive());
}

void QuenaryGUI::setNumBlocks(int count, const QDateTime& blockDate, double nVerificationProgress,
                              bool headers)
{
    if (headers) {
        modalOverlay->setKnownBestHeight(count, blockDate);
    } else {
        modalOverlay->tipUpdate(count, blockDate, nVerificationProgress);
    }
    if (!clientModel) return;

    // Below 0 when this computer's clock is slow.
    const qint64 age = GetTime() - blockDate.toSecsSinceEpoch();
    const MainStatusBar::Tip tip{.height = count,
                                 .age = std::max(age, qint64{0}),
                                 .progress = nVerificationProgress,
                                 .header = headers,
                                 .source = clientModel->getBlockSource(),
                                 .chainSynced = IsBlockchainSynced(),
                                 .bestHeaderHeight = clientModel->getHeaderTipHeight(),
                                 .bestHeaderAge = GetTime() - clientModel->getHeaderTipTime()};
    const bool shown = indicators->showTip(tip);
    updateSilence();
    if (!shown || !enableWallet) return;

    const bool recent = tip.age < RECENT_TIP;
    modalOverlay->showHide(recent);
    if (recent) modalOverlay->hideForever();
}

void QuenaryGUI::setAdditionalDataSyncProgress(double nSyncProgress)
{
    if (!clientModel || !IsBlockchainSynced()) return;
    indicators->showAdditionalData(QString::fromStdString(masternodeSync.GetSyncStatus()),
                                   nSyncProgress, IsFullySynced());
}

void QuenaryGUI::showLastBlock()
{
    setNumBlocks(clientModel->getNumBlocks(), clientModel->getLastBlockDate(),
                 clientModel->getVerificationProgress(), false);
}

void QuenaryGUI::updateAge()
{
    IsBlockchainSynced() ? updateSilence() : showLastBlock();
}

void QuenaryGUI::updateSilence()
{
    // The network of a chain that has only its first block has not begun.
    const qint64 age = GetTime() - clientModel->getLastBlockDate().toSecsSinceEpoch();
    indicators->showSilence(clientModel->getNumBlocks() > 0 && age >= RECENT_TIP ? age : 0);
}

void QuenaryGUI::setHDStatus(int hdEnabled)
{
    indicators->showHDStatus(hdEnabled != 0);
}

void QuenaryGUI::setEncryptionStatus(int status)
{
    indicators->showEncryptionStatus(status);
    actions.followEncryptionStatus(status);
    const bool open = status == WalletModel::Unencrypted || status == WalletModel::Unlocked;
    if (!open) rpcConsole->concealSecrets();
}
