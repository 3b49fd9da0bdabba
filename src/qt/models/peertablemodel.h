#pragma once

#include "connections/node.h"
#include "messages/peerstate.h"
#include "qt/models/snapshottable.h"

#include <QTimer>

struct CNodeCombinedStats {
    CNodeStats stats;
    CNodeStateStats stateStats;
    // False when cs_main was busy, or the peer was just leaving.
    bool fStateStatsAvailable = false;

    NodeId key() const { return stats.nPeerId; }
};

// The connected peers. Owned by the client model; a refresh never waits for cs_main.
class PeerTableModel : public SnapshotTable<CNodeCombinedStats>
{
    Q_OBJECT

public:
    enum ColumnIndex { NetNodeId, Address, Subversion, Ping };

    explicit PeerTableModel(QObject* parent = nullptr);

    // Now, and then once a second.
    void startAutoRefresh();
    void stopAutoRefresh() { timer.stop(); }

protected:
    std::vector<CNodeCombinedStats> takeSnapshot() const override;

private:
    static std::vector<Column> describeColumns();

    QTimer timer;
};
