/*
 * Gives the windows one object to ask and to listen to about the node. Signals from the node come
 * in through the bridge, while traffic, mempool size and masternode counts are polled by two
 * timers. noteTip, on the node's threads, stores the newest tip in atomics, from which several
 * getters answer, and posts the Qt signal. The constructor reads the starting values and
 * subscribes under one hold of cs_main.
 */
#include "qt/models/clientmodel.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/local.h"
#include "consensus/chainparams.h"
#include "consensus/checkpoints.h"
#include "consensus/heights.h"
#include "masternode/list.h"
#include "mempool/txmempool.h"
#include "messages/alert.h"
#include "mixwell/records.h"
#include "primitives/block.h"
#include "qt/models/bantablemodel.h"
#include "qt/models/peertablemodel.h"
#include "qt/util/guiutil.h"
#include "util/paths.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "util/version.h"
#include "validation/globals.h"
#include "validation/tip.h"
#include "validation/warnings.h"

#include <QTimer>

namespace
{
constexpr int FAST_POLL_MS = 1000;
constexpr int MASTERNODE_POLL_MS = 4000;
constexpr int64_t TIP_UPDATE_THROTTLE_MS = 1000;

// Taken when the program's globals are initialised, so it is earlier than the first ClientModel.
const int64_t clientStartupTime = GetTime();
}  // namespace

ClientModel::ClientModel(OptionsModel* optionsModel, QObject* parent)
    : QObject(parent),
      optionsModel(optionsModel),
      peerTableModel(new PeerTableModel(this)),
      banTableModel(new BanTableModel(this))
{
    const auto poll = [this](int interval, void (ClientModel::*update)()) {
        auto* const timer = new QTimer(this);
        connect(timer, &QTimer::timeout, this, update);
        timer->start(interval);
    };
    poll(FAST_POLL_MS, &ClientModel::updateTimer);
    poll(MASTERNODE_POLL_MS, &ClientModel::updateMnTimer);

    // Under the lock, so that no tip falls between what is read here and the first notice.
    LOCK(cs_main);
    blockTip = chainActive.Tip();
    initialDownload = IsInitialBlockDownload();
    // Without a header both values keep their -1.
    if (pindexBestHeader) {
        headerTipHeight = pindexBestHeader->nHeight;
        headerTipTime = pindexBestHeader->GetBlockTime();
    }
    subscribeToCoreSignals();
}

// Members go in reverse order of declaration, so the bridge, declared last, is gone before the
// atomics that noteTip writes.
ClientModel::~ClientModel() = default;

void ClientModel::subscribeToCoreSignals()
{
    bridge.forward(uiInterface.ShowProgress, [this](const std::string& title, int progress) {
        Q_EMIT showProgress(QString::fromStdString(title), progress);
    });
    bridge.forward(uiInterface.NotifyNumConnectionsChanged,
                   [this](int count) { Q_EMIT numConnectionsChanged(count); });
    bridge.forward(uiInterface.NotifyNetworkActiveChanged,
                   [this](bool active) { Q_EMIT networkActiveChanged(active); });
    bridge.forward(uiInterface.NotifyAdditionalDataSyncProgressChanged,
                   [this](double progress) { Q_EMIT additionalDataSyncProgressChanged(progress); });
    bridge.forward(uiInterface.NotifyAlertChanged, [this](const uint256& hash, ChangeType status) {
        qDebug("NotifyAlertChanged: %s status=%d", hash.GetHex().c_str(), status);
        updateAlert(hash, status == CHANGE_NEW);
    });
    bridge.forward(uiInterface.BannedListChanged, [this] {
        qDebug("BannedListChanged: Requesting update for peer banlist");
        banTableModel->refresh();
    });
    // Listens instead of forwarding, because noteTip has to update the atomics on the announcing
    // thread at once; it posts for itself what the windows are to hear.
    bridge.listen(uiInterface.NotifyBlockTip, [this](bool initialSync, const CBlockIndex* index) {
        noteTip(initialSync, index, false);
    });
    bridge.listen(uiInterface.NotifyHeaderTip, [this](bool initialSync, const CBlockIndex* index) {
        noteTip(initialSync, index, true);
    });
}

void ClientModel::noteTip(bool initialSync, const CBlockIndex* index, bool header)
{
    if (!index) return;
    initialDownload = initialSync;
    if (header) {
        headerTipHeight = index->nHeight;
        headerTipTime = index->GetBlockTime();
    } else {
        blockTip = index;
    }

    std::atomic<int64_t>& lastTime = header ? lastHeaderTipNotifyTime : lastBlockTipNotifyTime;
    // During the initial download more than 1000 ms must have passed since the last notice of the
    // same kind: after one at 5000, a tip at 5900 is held back and one at 6001 goes out. Outside
    // it every tip goes out and the time is set back to 0. Blocks and headers have a time each, so
    // neither silences the other.
    const int64_t now = initialSync ? GetSteadyMillis() : 0;
    if (!initialSync || now - lastTime > TIP_UPDATE_THROTTLE_MS) {
        lastTime = now;
        // Everything is read from the index here and copied, so the posted function touches no
        // chain data when it runs later.
        bridge.post([this, header, height = index->nHeight, time = index->GetBlockTime(),
                     progress = getVerificationProgress(index)] {
            Q_EMIT numBlocksChanged(height, QDateTime::fromSecsSinceEpoch(time), progress, header);
        });
    }
    // Outside the throttle, so that holding back numBlocksChanged does not hold this back too. A
    // header and a block at that height both post it.
    if (index->nHeight == g_nProtocolV2Height) {
        bridge.post([this] { Q_EMIT updateForbitChanged(false); });
    }
}

void ClientModel::updateTimer()
{
    // The end of an import can end the initial download without a new tip.
    if (initialDownload) {
        TRY_LOCK(cs_main, lock);
        // If the lock is busy, the old value stays until the next second.
        if (lock) initialDownload = IsInitialBlockDownload();
    }
    Q_EMIT mempoolSizeChanged(static_cast<long>(mempool.size()), mempool.DynamicMemoryUsage());
    Q_EMIT bytesChanged(getTotalBytesRecv(), getTotalBytesSent());
}

void ClientModel::updateMnTimer()
{
    const QString text = getMasternodeCountString();
    if (text == masternodeCountText) return;
    masternodeCountText = text;
    Q_EMIT strMasternodesChanged(text);
}

void ClientModel::updateAlert(const uint256& hash, bool isNew)
{
    if (const CAlert alert = CAlert::getAlertByHash(hash); isNew && !alert.IsNull()) {
        Q_EMIT message(tr("Network Alert"), QString::fromStdString(alert.strStatusBar),
                       CClientUIInterface::ICON_ERROR);
    }
    // Sent for every alert change, since an alert that ends can alter the warnings as well; the
    // message above is for a new one that can be found.
    Q_EMIT alertsChanged(getStatusBarWarnings());
}

int ClientModel::getNumBlocks() const
{
    return g_nChainHeight;
}

QDateTime ClientModel::getLastBlockDate() const
{
    // Read once, since a node thread may replace the tip between the test and the use.
    const CBlockIndex* const tip = blockTip;
    return QDateTime::fromSecsSinceEpoch(tip ? tip->GetBlockTime() : Params().GenesisBlock().nTime);
}

double ClientModel::getVerificationProgress(const CBlockIndex* tip) const
{
    return Checkpoints::GuessVerificationProgress(Params().Checkpoints(),
                                                  tip ? tip : blockTip.load());
}

ClientModel::BlockSource ClientModel::getBlockSource() const
{
    // The order matters: a reindex that also imports is reported as a reindex, and connections
    // count when neither runs.
    if (fReindex) return BLOCK_SOURCE_REINDEX;
    if (fImporting) return BLOCK_SOURCE_DISK;
    return getNumConnections() > 0 ? BLOCK_SOURCE_NETWORK : BLOCK_SOURCE_NONE;
}

int ClientModel::getNumConnections(unsigned int flags) const
{
    if (!g_connman) return 0;
    // The cast relies on both enums having the same numbers. Flags above 3 are no direction: 4
    // asks for CONNECTIONS_NONE, not for all.
    const auto direction = flags <= CONNECTIONS_ALL ? static_cast<CConnman::NumConnections>(flags)
                                                    : CConnman::CONNECTIONS_NONE;
    return static_cast<int>(g_connman->GetNodeCount(direction));
}

quint64 ClientModel::getTotalBytesRecv() const
{
    return g_connman ? g_connman->GetTotalBytesRecv() : 0;
}

quint64 ClientModel::getTotalBytesSent() const
{
    return g_connman ? g_connman->GetTotalBytesSent() : 0;
}

bool ClientModel::getNetworkActive() const
{
    return g_connman && g_connman->GetNetworkActive();
}

QString ClientModel::getMasternodeCountString() const
{
    // Three separate calls, so the numbers may come from slightly different moments.
    return tr("Total: %1 (MW compatible: %2 / Enabled: %3)")
        .arg(mnodeman.size())
        .arg(mnodeman.CountEnabled(MIXING_MIN_PEER_VERSION))
        .arg(mnodeman.CountEnabled());
}

QString ClientModel::getStatusBarWarnings() const
{
    return QString::fromStdString(GetWarnings("gui"));
}

QString ClientModel::formatFullVersion() const
{
    return QString::fromStdString(FormatFullVersion());
}

QString ClientModel::formatSubVersion() const
{
    return QString::fromStdString(strSubVersion);
}

QString ClientModel::clientName() const
{
    return QString::fromStdString(CLIENT_NAME);
}

QString ClientModel::formatClientStartupTime() const
{
    return GUIUtil::dateTimeStr(clientStartupTime);
}

QString ClientModel::dataDir() const
{
    return GUIUtil::boostPathToQString(GetDataDir());
}
