#include "qt/models/peertablemodel.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "qt/util/guiutil.h"
#include "util/sync.h"

namespace
{
constexpr int REFRESH_MILLIS = 1000;

using Peer = CNodeCombinedStats;

template <auto field>
bool LessBy(const Peer& left, const Peer& right)
{
    return left.stats.*field < right.stats.*field;
}

template <auto field>
QVariant Text(const Peer& peer)
{
    return QString::fromStdString(peer.stats.*field);
}
}  // namespace

PeerTableModel::PeerTableModel(QObject* parent) : SnapshotTable(describeColumns(), parent)
{
    connect(&timer, &QTimer::timeout, this, &PeerTableModel::refresh);
    refresh();
}

std::vector<PeerTableModel::Column> PeerTableModel::describeColumns()
{
    return {
        {tr("NodeId"), [](const Peer& peer) { return QVariant(qlonglong{peer.stats.nPeerId}); },
         LessBy<&CNodeStats::nPeerId>},
        {tr("Node/Service"), Text<&CNodeStats::strAddrName>, LessBy<&CNodeStats::strAddrName>},
        {tr("User Agent"), Text<&CNodeStats::strCleanSubVer>, LessBy<&CNodeStats::strCleanSubVer>},
        {tr("Ping"),
         [](const Peer& peer) {
             return QVariant(GUIUtil::formatPingTime(peer.stats.dMinPingSeconds));
         },
         LessBy<&CNodeStats::dMinPingSeconds>, static_cast<int>(Qt::AlignRight | Qt::AlignVCenter)},
    };
}

void PeerTableModel::startAutoRefresh()
{
    timer.start(REFRESH_MILLIS);
    refresh();
}

std::vector<CNodeCombinedStats> PeerTableModel::takeSnapshot() const
{
    std::vector<CNodeStats> connected;
    if (g_connman) g_connman->GetNodeStats(connected);
    std::vector<Peer> peers;
    peers.reserve(connected.size());
    for (CNodeStats& stats : connected) peers.push_back({std::move(stats), {}, false});

    TRY_LOCK(cs_main, lock);
    if (!lock) return peers;
    for (Peer& peer : peers) {
        peer.fStateStatsAvailable = GetNodeStateStats(peer.key(), peer.stateStats);
    }
    return peers;
}
