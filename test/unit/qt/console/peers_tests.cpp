#include "qt/console/peerstab.h"
#include "qt/models/bantablemodel.h"
#include "qt/models/peertablemodel.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include <QAbstractItemModelTester>
#include <QLabel>
#include <QTableView>

#include <limits>

namespace
{
template <typename Model, typename Row>
struct Scripted : Model {
    std::vector<Row> takeSnapshot() const override { return now; }
    void become(std::vector<Row> rows)
    {
        now = std::move(rows);
        this->refresh();
    }

    std::vector<Row> now;
    QAbstractItemModelTester tester{this, QAbstractItemModelTester::FailureReportingMode::Fatal};
};

CNodeCombinedStats Peer(NodeId id, double ping = 1, std::optional<int> banScore = 0)
{
    CNodeCombinedStats peer{};
    peer.stats.nPeerId = id;
    peer.stats.strAddrName = std::to_string(id) + ".0.0.1";
    peer.stats.dMinPingSeconds = ping;
    peer.stateStats.nMisbehavior = banScore.value_or(0);
    peer.fStateStatsAvailable = banScore.has_value();
    return peer;
}

CCombinedBan Ban(uint8_t firstByte, int64_t until = 0)
{
    const CSubNet subnet{CNetAddr(in_addr{htonl(uint32_t{firstByte} << 24)})};
    CBanEntry entry;
    entry.nBanUntil = until;
    return {subnet, entry, subnet.ToString()};
}

std::string FirstCells(const QModelIndexList& rows)
{
    QStringList texts;
    for (const QModelIndex& row : rows) texts << row.data().toString();
    return texts.join(' ').toStdString();
}

std::string Order(const QAbstractItemModel& model)
{
    QModelIndexList rows;
    for (int row = 0; row < model.rowCount(); ++row) rows << model.index(row, 0);
    return FirstCells(rows);
}

std::string Selected(const QTableView* table)
{
    QModelIndexList rows = table->selectionModel()->selectedRows();
    std::sort(rows.begin(), rows.end());
    return FirstCells(rows);
}

class Peers : public testing::Test
{
protected:
    Peers()
    {
        tab.setModels(&peers, &bans);
        tab.show();
    }

    void select(int row)
    {
        peerTable->selectionModel()->select(
            peers.index(row, 0), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
    std::string text(const char* name)
    {
        return tab.findChild<QLabel*>(name)->text().toStdString();
    }

    Scripted<PeerTableModel, CNodeCombinedStats> peers;
    Scripted<BanTableModel, CCombinedBan> bans;
    PeersTab tab;
    QTableView* const peerTable = tab.findChild<QTableView*>("peerWidget");
    QTableView* const banTable = tab.findChild<QTableView*>("banlistWidget");
};

TEST_F(Peers, SortByValueAndKeepTheOrderOfEquals)
{
    peers.become({Peer(9, 10), Peer(10, 9), Peer(2, 10)});
    EXPECT_EQ(Order(peers), "9 10 2");
    const std::tuple<int, Qt::SortOrder, const char*> cases[] = {
        {PeerTableModel::NetNodeId, Qt::AscendingOrder, "2 9 10"},
        {PeerTableModel::Address, Qt::AscendingOrder, "10 2 9"},
        {PeerTableModel::Ping, Qt::AscendingOrder, "10 9 2"},
        {PeerTableModel::Ping, Qt::DescendingOrder, "9 2 10"},
        {-1, Qt::DescendingOrder, "9 10 2"}};
    for (const auto& [column, order, expected] : cases) {
        peers.sort(column, order);
        EXPECT_EQ(Order(peers), expected) << column;
    }

    bans.become({Ban(9, std::numeric_limits<int64_t>::max()), Ban(10, 5)});
    EXPECT_TRUE(bans.index(0, BanTableModel::Bantime).data().toString().contains("9999"));
    for (const int column : {BanTableModel::Address, BanTableModel::Bantime}) {
        bans.sort(column, Qt::AscendingOrder);
        EXPECT_EQ(Order(bans), "10.0.0.0/32 9.0.0.0/32");
    }
}

TEST_F(Peers, SelectionStaysOnThePeersWhileOthersComeAndGo)
{
    peers.sort(PeerTableModel::Ping, Qt::AscendingOrder);
    peers.become({Peer(1, 1), Peer(2, 2), Peer(3, 3), Peer(4, 4)});
    peerTable->setColumnWidth(PeerTableModel::Address, 123);
    select(1);
    select(2);
    peers.become({Peer(2, 9), Peer(3, 2), Peer(4, 4), Peer(5, 1), Peer(6, 3)});
    EXPECT_EQ(Order(peers), "5 3 6 4 2");
    EXPECT_EQ(Selected(peerTable), "3 2");
    EXPECT_EQ(text("peerHeading"), "3.0.0.1 (node id: 3)");

    peers.become({Peer(2, 9), Peer(4, 4), Peer(5, 1), Peer(7, 2)});
    EXPECT_EQ(Selected(peerTable), "2");
    EXPECT_EQ(text("peerHeading"), "2.0.0.1 (node id: 2)");
    EXPECT_EQ(peerTable->columnWidth(PeerTableModel::Address), 123);

    peers.become({});
    EXPECT_EQ(text("peerHeading"), "Select a peer to view detailed information.");
    EXPECT_FALSE(tab.findChild<QWidget*>("detailWidget")->isVisible());
}

TEST_F(Peers, ANewcomerIsNotSelectedWithAllOfManyOthers)
{
    std::vector<CNodeCombinedStats> many;
    for (int id = 0; id < 300; ++id) many.push_back(Peer(id));
    peers.become(many);
    peerTable->selectAll();
    many.front() = Peer(300);
    peers.become(many);
    EXPECT_EQ(peerTable->selectionModel()->selectedRows().size(), 299);
    EXPECT_FALSE(peerTable->selectionModel()->isSelected(peers.index(0, 0)));
}

TEST_F(Peers, DetailsKeepOnlyTheSamePeersFiguresWhileTheChainIsBusy)
{
    peers.become({Peer(1, 1, 20), Peer(2, 1, 0)});
    peerTable->selectRow(0);
    EXPECT_EQ(text("peerSyncHeight"), "Unknown");
    EXPECT_EQ(text("peerLastSend"), "never");

    auto busy = Peer(1, 1, std::nullopt);
    busy.stats.nBytesSent = 2048;
    busy.stats.strAddrLocal = "<b>me";
    peers.become({busy, Peer(2, 1, std::nullopt)});
    EXPECT_EQ(text("peerBanScore"), "20");
    EXPECT_EQ(text("peerBytesSent"), "2 KB");
    EXPECT_EQ(text("peerHeading"), "1.0.0.1 (node id: 1)\nvia <b>me");
    for (const char* name : {"peerHeading", "peerSubversion"}) {
        EXPECT_EQ(tab.findChild<QLabel*>(name)->textFormat(), Qt::PlainText);
    }

    peerTable->selectRow(1);
    EXPECT_EQ(text("peerBanScore"), "N/A");
    EXPECT_EQ(text("peerSyncHeight"), "N/A");
}

TEST_F(Peers, NoOtherBanIsSelectedWhenTheSelectedOneEnds)
{
    EXPECT_FALSE(banTable->isVisible());
    bans.become({Ban(2), Ban(3), Ban(4)});
    EXPECT_TRUE(banTable->isVisible());
    banTable->selectRow(1);
    bans.become({Ban(1), Ban(2), Ban(3), Ban(4)});
    EXPECT_EQ(Selected(banTable), "3.0.0.0/32");
    bans.become({Ban(1), Ban(2), Ban(4)});
    EXPECT_EQ(Selected(banTable), "");
    bans.become({});
    EXPECT_FALSE(banTable->isVisible());
}
}  // namespace
