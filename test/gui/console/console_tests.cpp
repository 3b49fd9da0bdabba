#include "gui/busychain.h"
#include "gui/fixture.h"
#include "gui/othernode.h"
#include "qt/console/rpcconsole.h"
#include "qt/console/trafficgraphwidget.h"
#include "qt/models/peertablemodel.h"
#include "qt/models/walletmodel.h"
#include "qt/window/quenarygui.h"
#include "support/ports.h"
#include "wallet/wallet.h"

#include <QApplication>
#include <QCompleter>
#include <QDeadlineTimer>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QSignalSpy>
#include <QSlider>
#include <QTableView>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

namespace
{
class Tools : public GuiTest
{
protected:
    // By the name of the menu's entry.
    void open(const QString& tab)
    {
        trigger(tab);
        for (QWidget* candidate : QApplication::allWidgets()) {
            if (auto* console = qobject_cast<RPCConsole*>(candidate)) tools = console;
        }
        ASSERT_TRUE(tools && tools->isVisible());
    }
    void shoot(const QString& name) { screenshot("tools-" + name, tools); }
    QString label(const QString& name) { return find<QLabel>(name, tools)->text(); }
    bool shows(const QString& name, const QString& text)
    {
        return waitUntil([&] { return label(name) == text; });
    }

    QLineEdit* line() { return find<QLineEdit>("lineEdit", tools); }
    QString transcript() { return find<QPlainTextEdit>("messagesWidget", tools)->toPlainText(); }
    void enter(const QString& text)
    {
        line()->setText(text);
        QTest::keyClick(line(), Qt::Key_Return);
    }
    // What follows the command's own row.
    QString answerTo(const QString& text)
    {
        const int before = transcript().size() + 1;
        enter(text);
        const int shown = transcript().size();
        EXPECT_GT(shown, before);
        EXPECT_TRUE(waitUntil([&] { return transcript().size() > shown; }));
        return transcript().mid(shown + 1);
    }

    // A peer that says nothing, at an address of its own. It leaves when it is deleted.
    std::unique_ptr<QTcpServer> quietPeer(const QString& address)
    {
        auto peer = std::make_unique<QTcpServer>();
        EXPECT_TRUE(peer->listen(QHostAddress(address)));
        rpc("addnode",
            {address.toStdString() + ":" + std::to_string(peer->serverPort()), "onetry"});
        EXPECT_TRUE(waitUntil([&] { return peer->hasPendingConnections(); }));
        return peer;
    }
    static void clickRow(QTableView* table, int row, Qt::KeyboardModifiers held = {})
    {
        QTest::mouseClick(table->viewport(), Qt::LeftButton, held,
                          table->visualRect(table->model()->index(row, 0)).center());
    }
    static QMenu* openMenu(QTableView* table, const QPoint& at = {10, 10})
    {
        Q_EMIT table->customContextMenuRequested(at);
        return qobject_cast<QMenu*>(QApplication::activePopupWidget());
    }
    static void choose(QMenu* menu, const QString& text)
    {
        ASSERT_TRUE(menu);
        for (QAction* action : menu->actions()) {
            if (action->text() != text) continue;
            return QTest::mouseClick(menu, Qt::LeftButton, {},
                                     menu->actionGeometry(action).center());
        }
        FAIL() << "no entry " << text.toStdString();
    }
    static bool hasRows(QTableView* table, int rows)
    {
        return waitUntil([&] { return table->model()->rowCount() == rows; });
    }

    RPCConsole* tools = nullptr;
};

TEST_F(Tools, RunsCommandsWithoutAServer)
{
    start();
    open("console");
    shoot("console-empty");
    const std::pair<QString, QString> cases[] = {
        {"getblockcount", "0"},
        {"getblockhash '0'", QString::fromStdString(rpc("getbestblockhash").get_str())},
        {"ping", ""},
        {"<b>x</b>", "Method not found (code -32601)"},
        {"getblockhash zero", "Error: Error parsing JSON:zero"},
        {"walletpassphrase two secret words", "Error: Error parsing JSON:"},
        {"encryptwallet 'secret", "Parse error: unbalanced ' or \""},
        {"getaddressesbyaccount none", "[\n]"}};
    for (const auto& [command, answer] : cases) EXPECT_EQ(answerTo(command), answer);
    EXPECT_FALSE(transcript().contains("secret"));
    enter("  ");
    EXPECT_TRUE(answerTo("getmempoolinfo").startsWith("{\n  \"size\": 0,\n"));
    shoot("console");

    type(line(), "getconn");
    QAbstractItemView* const completions = line()->completer()->popup();
    ASSERT_TRUE(completions->isVisible());
    screenshot("tools-completions", completions);
    QTest::keyClick(completions, Qt::Key_Down);
    QTest::keyClick(completions, Qt::Key_Return);
    EXPECT_TRUE(waitUntil([&] { return transcript().endsWith("\ngetconnectioncount\n0"); }));
    EXPECT_EQ(line()->text(), "");
    EXPECT_FALSE(completions->isVisible());

    QTest::keyClick(line(), Qt::Key_Escape);
    EXPECT_FALSE(tools->isVisible());
}

TEST_F(Tools, SafeModeLeavesTheConsoleAloneWithoutAServer)
{
    start({"-testsafemode"});
    open("console");
    EXPECT_EQ(answerTo("getbalance"), "0.00000000");
}

TEST_F(Tools, RelocksDuringALongCommandWhichDoesNotHoldUpTheExit)
{
    start();
    CWallet* const wallet = walletModel()->getWallet();
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    open("console");
    EXPECT_EQ(answerTo("walletpassphrase secret 1000"), "");
    EXPECT_FALSE(wallet->IsLocked());
    EXPECT_EQ(answerTo("walletlock"), "");

    enter("walletpassphrase secret 2");
    enter("verifychain");
    enter("generate 1000000");
    enter("backupwallet " + path("late.dat"));
    ASSERT_TRUE(waitUntil([&] { return label("numberOfBlocks") != "0"; }));
    EXPECT_TRUE(waitUntil([&] { return wallet->IsLocked(); }));
    EXPECT_TRUE(transcript().endsWith("true"))
        << "it no longer runs: " << transcript().toStdString();
    EXPECT_FALSE(transcript().contains("secret"));

    stop();
    EXPECT_FALSE(QFile::exists(path("late.dat")));
}

TEST_F(Tools, ALongPollDoesNotHoldUpTheExit)
{
    const std::string port = std::to_string(FreePort());
    start({"-server", "-rpcport=" + port});
    const OtherNode other;
    rpc("addnode", {other.endpoint(), "onetry"});
    mine();
    finishSync();
    const std::string id = rpc("getblocktemplate")["longpollid"].get_str();
    open("console");
    enter("getblockcount");
    enter(QString(R"(getblocktemplate '{"longpollid": "%1"}')").arg(id.c_str()));
    ASSERT_TRUE(waitUntil([&] { return transcript().endsWith("\n1"); }));
    QTest::qWait(200);
    ASSERT_TRUE(transcript().endsWith("\n1")) << transcript().toStdString();

    // By itself it would look again after a minute.
    const QDeadlineTimer limit(45000);
    stop();
    EXPECT_FALSE(limit.hasExpired());
}

TEST_F(Tools, OpenWithTheirSizeAfterTheyWereClosedMaximised)
{
    start();
    open("information");
    tools->setGeometry(20, 30, 780, 500);
    const QRect before = tools->geometry();
    tools->showMaximized();
    ASSERT_TRUE(waitUntil([&] { return tools->geometry() != before; }));
    const QRect filled = tools->geometry();
    tools->close();
    // As desktops leave a hidden window.
    tools->setWindowState(Qt::WindowNoState);
    tools->setGeometry(filled);
    open("information");
    EXPECT_EQ(tools->geometry(), before);
}

TEST_F(Tools, InformationAndTrafficFollowTheNode)
{
    start({"-wallet=other.dat"});
    open("information");
    EXPECT_EQ(label("clientName"), "Kova Core");
    EXPECT_EQ(label("networkName"), "regtest");
    EXPECT_EQ(label("numberOfConnections"), "0 (In: 0 / Out: 0)");
    EXPECT_EQ(label("wallet_path"), path("data/regtest/other.dat"));
    shoot("information-empty");
    open("graph");
    EXPECT_EQ(label("lblGraphRange"), "30 m");
    EXPECT_EQ(label("lblBytesOut"), "0 B");
    shoot("traffic-empty");

    const OtherNode other;
    rpc("addnode", {other.endpoint(), "onetry"});
    mine(110);
    finishSync();
    rpc("sendtoaddress", {newAddress(), "1"});
    EXPECT_TRUE(shows("numberOfBlocks", "110"));
    EXPECT_TRUE(shows("numberOfConnections", "1 (In: 0 / Out: 1)"));
    EXPECT_TRUE(shows("mempoolNumberTxs", "1"));
    EXPECT_TRUE(QRegExp("\\d\\.\\d\\d KB").exactMatch(label("mempoolSize")));
    EXPECT_TRUE(waitUntil([&] { return label("lblBytesOut").endsWith(" KB"); }));

    find<QSlider>("sldGraphRange", tools)->setValue(0);
    EXPECT_EQ(label("lblGraphRange"), "5 m");
    auto* const graph = find<TrafficGraphWidget>("trafficGraph", tools);
    const auto hasCurve = [&] {
        const QImage picture = graph->grab().toImage();
        return picture.pixelColor(graph->rect().bottomRight() - QPoint(9, 9)) == Qt::red;
    };
    EXPECT_TRUE(waitUntil(hasCurve));
    // A picture needs more traffic than a test has time for.
    graph->setClientModel(nullptr);
    graph->clear();
    for (quint64 sample = 0, in = 0, out = 0; sample < 600; ++sample) {
        graph->addSample(in += 3000 + sample % 170 * 30, out += 500 + sample % 45 * 40);
    }
    shoot("traffic");
    open("information");
    shoot("information");

    rpc("setnetworkactive", {"false"});
    EXPECT_TRUE(shows("numberOfConnections", "0 (In: 0 / Out: 0) (Network activity disabled)"));
}

TEST_F(Tools, BansAndUnbansWhileOthersComeAndGo)
{
    start();
    open("peers");
    shoot("peers-empty");
    auto* const peers = find<QTableView>("peerWidget", tools);
    auto* const bans = find<QTableView>("banlistWidget", tools);
    const OtherNode other;
    rpc("addnode", {other.endpoint(), "onetry"});
    auto first = quietPeer("127.0.0.2"), second = quietPeer("127.0.0.3"),
         third = quietPeer("127.0.0.4"), fourth = quietPeer("127.0.0.5");
    ASSERT_TRUE(hasRows(peers, 5));
    EXPECT_FALSE(openMenu(peers, {10, peers->viewport()->height() - 5}));

    clickRow(peers, 2);
    clickRow(peers, 3, Qt::ControlModifier);
    const auto over = [&](int row) {
        return peers->visualRect(peers->model()->index(row, 0)).center();
    };
    QMenu* menu = openMenu(peers, over(3));
    first.reset();
    third.reset();
    ASSERT_TRUE(hasRows(peers, 3));
    const auto fifth = quietPeer("127.0.0.6");
    ASSERT_TRUE(hasRows(peers, 4));
    choose(menu, "Ban for 1 &day");
    const UniValue banned = rpc("listbanned");
    ASSERT_EQ(banned.size(), 1u);
    EXPECT_EQ(banned[0]["address"].get_str(), "127.0.0.3/32");
    EXPECT_EQ(banned[0]["banned_until"].get_int64() - banned[0]["ban_created"].get_int64(), 86400);
    EXPECT_FALSE(find("detailWidget", tools)->isVisible());
    ASSERT_TRUE(hasRows(peers, 3));

    // Over a row that is not selected, it is about that row alone.
    clickRow(peers, 2);
    openMenu(peers, over(0))->hide();
    EXPECT_EQ(label("peerDirection"), "Outbound");
    // On this network a node asks for the votes twice, and is charged if the other is ready by
    // then.
    EXPECT_TRUE(waitUntil([&] {
        const std::string score = rpc("getpeerinfo")[0]["banscore"].getValStr();
        return label("peerBanScore").toStdString() == score;
    }));
    EXPECT_TRUE(waitUntil([&] { return label("peerSubversion").contains("Kova"); }));
    shoot("peers");
    open("console");
    open("peers");
    EXPECT_TRUE(find("detailWidget", tools)->isVisible());

    clickRow(bans, 0);
    EXPECT_FALSE(find("detailWidget", tools)->isVisible());
    menu = openMenu(bans);
    rpc("setban", {"10.0.0.0/8", "add"});
    ASSERT_TRUE(hasRows(bans, 2));
    choose(menu, "&Unban");
    ASSERT_EQ(rpc("listbanned").size(), 1u);
    EXPECT_EQ(rpc("listbanned")[0]["address"].get_str(), "10.0.0.0/8");

    clickRow(peers, 1);
    clickRow(peers, 2, Qt::ShiftModifier);
    choose(openMenu(peers, over(1)), "&Disconnect");
    ASSERT_TRUE(hasRows(peers, 1));
    EXPECT_EQ(rpc("getpeerinfo")[0]["addr"].get_str(), other.endpoint());
    clickRow(peers, 0);
    open("repair");
    EXPECT_FALSE(peers->selectionModel()->hasSelection());
}

TEST_F(Tools, NoTabWaitsForTheChain)
{
    start();
    const auto peer = quietPeer("127.0.0.2");
    open("peers");
    const auto* const peers =
        qobject_cast<PeerTableModel*>(find<QTableView>("peerWidget", tools)->model());
    BusyChain busy;
    EXPECT_TRUE(waitUntil([&] { return !peers->recordAt(0)->fStateStatsAvailable; }));
    for (const char* tab : {"information", "graph", "repair", "console"}) {
        open(tab);
        tools->grab();
    }
    enter("getblockcount");
    open("peers");
    EXPECT_TRUE(busy.releaseInTime());
    EXPECT_TRUE(waitUntil([&] { return peers->recordAt(0)->fStateStatsAvailable; }));
}

TEST_F(Tools, EachRepairButtonAsksForItsOption)
{
    start({"-rescan"});
    open("repair");
    shoot("repair");
    tools->disconnect(window());
    const QSignalSpy restarts(tools, &RPCConsole::handleRestart);
    EXPECT_FALSE(find("btn_salvagewallet", tools)->isEnabled());
    const std::pair<const char*, const char*> buttons[] = {
        {"btn_rescan", "-rescan"},
        {"btn_zapwallettxes1", "-zapwallettxes=1"},
        {"btn_zapwallettxes2", "-zapwallettxes=2"},
        {"btn_upgradewallet", "-upgradewallet"},
        {"btn_reindex", "-reindex"}};
    for (const auto& [button, option] : buttons) {
        const int before = restarts.size();
        for (const char* answer : {"Cancel", "Yes"}) {
            EXPECT_EQ(restarts.size(), before);
            expectBox("The program restarts for this repair.", answer);
            click(find(button, tools));
            ASSERT_TRUE(waitForDialogs());
        }
        QStringList expected = QApplication::arguments().mid(1);
        expected.last() = option;
        ASSERT_FALSE(restarts.isEmpty());
        EXPECT_EQ(restarts.last().first().toStringList(), expected);
    }
}

TEST_F(Tools, AreTheMainWindowWithoutAWallet)
{
    start({"-disablewallet"});
    open("console");
    EXPECT_EQ(answerTo("getblockcount"), "0");
    EXPECT_EQ(answerTo("getbalance"), "Method not found (disabled) (code -32601)");
    QTest::keyClick(line(), Qt::Key_Escape);
    EXPECT_TRUE(tools->isVisible());
    screenshot("tools-nowallet-console");

    open("peers");
    const auto peer = quietPeer("127.0.0.2");
    auto* const peers = find<QTableView>("peerWidget", tools);
    ASSERT_TRUE(hasRows(peers, 1));
    clickRow(peers, 0);
    screenshot("tools-nowallet-peers");
}
}  // namespace
