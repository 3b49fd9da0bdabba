/*
 * Shows peers and bans in two tables beside a panel for one peer, and carries out the commands of
 * their context menus. Nothing is listed until setModels hands over both models; from then on,
 * show and hide events start and stop the refreshing of the peers. A new selection moves the panel
 * to the newly selected peer, while refreshed data leaves it with the peer it shows. The commands
 * work on the selected rows through g_connman, and a ban or its removal then refreshes the ban
 * model, whose row signals show or hide the lower table.
 */
#include "qt/console/peerstab.h"

#include "connections/connman.h"
#include "qt/console/peerdetails.h"
#include "qt/models/bantablemodel.h"
#include "qt/models/peertablemodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QMenu>
#include <QTableView>

#include <utility>

using namespace GUIUtil;

namespace
{
constexpr int HOUR = 60 * 60;
constexpr int DAY = 24 * HOUR;

QTableView* NewTable(const QString& name, QAbstractItemView::SelectionMode selection)
{
    auto* const table = named<QTableView>(name);
    table->setSelectionMode(selection);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    // Makes the view send customContextMenuRequested, which NewMenu connects to.
    table->setContextMenuPolicy(Qt::CustomContextMenu);
    // Tab then moves on to the next widget instead of going from cell to cell.
    table->setTabKeyNavigation(false);
    table->setAlternatingRowColors(true);
    table->setWordWrap(false);
    table->setTextElideMode(Qt::ElideMiddle);  // an address is known by both its ends
    table->verticalHeader()->hide();
    QHeaderView* const header = table->horizontalHeader();
    header->setHighlightSections(false);
    header->setStretchLastSection(true);
    header->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    // Column -1 stands for no sort column. It is set before sorting is enabled, because enabling
    // sorts at once by the current indicator.
    header->setSortIndicator(-1, Qt::AscendingOrder);
    table->setSortingEnabled(true);
    return table;
}

// It opens on the table's rows, and not on its empty space.
QMenu* NewMenu(const QString& name, QTableView* table)
{
    // The table is the parent, so the menu is deleted with it.
    auto* const menu = named<QMenu>(name, table);
    QObject::connect(table, &QWidget::customContextMenuRequested, menu, [=](const QPoint& point) {
        const QModelIndex cell = table->indexAt(point);
        if (!cell.isValid()) return;
        // With Ctrl or Shift held, the toolkit leaves the selection as it was.
        QItemSelectionModel* const selection = table->selectionModel();
        // A click on a selected row keeps a selection of several, so that a command reaches them
        // all. A click on another row selects that row alone.
        if (!selection->isSelected(cell)) {
            selection->setCurrentIndex(
                cell, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        }
        // The point is relative to the viewport, not to the table with its header.
        menu->popup(table->viewport()->mapToGlobal(point));
    });
    return menu;
}

// The widths go to the columns from the left. Call it after setModel, since before that the header
// has no columns to resize.
void SetWidths(QTableView* table, std::initializer_list<int> widths)
{
    for (int column = 0; const int width : widths) table->setColumnWidth(column++, width);
}
}  // namespace

PeersTab::PeersTab()
    : peerWidget(NewTable("peerWidget", QAbstractItemView::ExtendedSelection)),
      banHeading(withRole("heading", named<QLabel>("banHeading", tr("Banned peers")))),
      banlistWidget(NewTable("banlistWidget", QAbstractItemView::SingleSelection)),
      details(new PeerDetails)
{
    auto* const tables = new QVBoxLayout;
    tables->setSpacing(8);
    tables->addWidget(peerWidget, 3);
    tables->addWidget(banHeading);
    tables->addWidget(banlistWidget, 2);

    auto* const row = new QHBoxLayout(this);
    row->setSpacing(12);
    // With stretches of 13 and 7, 1000 pixels are shared as 650 for the tables and 350 for the
    // panel, as far as their minimum sizes allow.
    row->addLayout(tables, 13);
    row->addWidget(details, 7);

    buildMenus();
    // There is no ban model yet, so this hides the lower table and its heading.
    showOrHideBanTableIfRequired();
}

void PeersTab::buildMenus()
{
    QMenu* const peersTableMenu = NewMenu("peersTableMenu", peerWidget);
    peersTableMenu->addAction(tr("&Disconnect"), this, [this] { disconnectSelectedNode(); });
    const std::pair<QString, int> spans[] = {{tr("1 &hour"), HOUR},
                                             {tr("1 &day"), DAY},
                                             {tr("1 &week"), 7 * DAY},
                                             {tr("1 &year"), 365 * DAY}};
    for (const auto& span : spans) {
        // The length is copied into the action, because the array is gone when the user clicks.
        // The longest, 365 * 86400 = 31536000 seconds, fits an int.
        peersTableMenu->addAction(tr("Ban for") + " " + span.first, this,
                                  [this, seconds = span.second] { banSelectedNode(seconds); });
    }
    NewMenu("banTableMenu", banlistWidget)->addAction(tr("&Unban"), this, [this] {
        unbanSelectedNode();
    });
}

void PeersTab::setModels(PeerTableModel* peerModel, BanTableModel* banModel)
{
    // The old model must stop before its pointer is replaced. With null, nothing more happens than
    // clearing both pointers, which the methods that read a model test first.
    if (peers) peers->stopAutoRefresh();
    peers = peerModel;
    bans = banModel;
    // Testing one model is enough, as both are given or withdrawn together.
    if (!peers) return;
    attachPeers();
    attachBans();
    // Without a wallet, the tab can be on the screen before the node runs.
    if (isVisible()) peers->startAutoRefresh();
}

void PeersTab::attachPeers()
{
    peerWidget->setModel(peers);
    SetWidths(peerWidget, {66, 170, 150, 70});
    // The selection model comes into being with setModel, so this connection must follow it.
    connect(peerWidget->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &PeersTab::peerSelected);
    connect(peers, &PeerTableModel::dataChanged, this, &PeersTab::updateDetails);
}

void PeersTab::attachBans()
{
    // Before the view hears of it: it would select the neighbour, perhaps under an open menu.
    connect(bans, &BanTableModel::rowsAboutToBeRemoved, this,
            [this](const QModelIndex&, int first, int last) {
                // Without a current row this is -1, which lies in no removed range. If rows 2 to 4
                // go and the current one is 3, the selection is dropped.
                const int row = banlistWidget->currentIndex().row();
                if (row >= first && row <= last) banlistWidget->selectionModel()->clear();
            });
    banlistWidget->setModel(bans);
    SetWidths(banlistWidget, {170, 250});
    connect(banlistWidget, &QTableView::clicked, this, &PeersTab::clearSelectedNode);
    connect(bans, &BanTableModel::rowsInserted, this, &PeersTab::showOrHideBanTableIfRequired);
    connect(bans, &BanTableModel::rowsRemoved, this, &PeersTab::showOrHideBanTableIfRequired);
    showOrHideBanTableIfRequired();
}

void PeersTab::showEvent(QShowEvent*)
{
    if (peers) peers->startAutoRefresh();
}

void PeersTab::hideEvent(QHideEvent*)
{
    if (peers) peers->stopAutoRefresh();
}

std::vector<CNodeCombinedStats> PeersTab::selectedPeers() const
{
    std::vector<CNodeCombinedStats> selected;
    if (!peers) return selected;
    for (const QModelIndex& cell : getEntryData(peerWidget, PeerTableModel::NetNodeId)) {
        selected.push_back(*peers->recordAt(cell.row()));
    }
    return selected;
}

void PeersTab::peerSelected(const QItemSelection& selected)
{
    // An empty selection means that rows were only deselected, so the panel chooses among those
    // still selected. Otherwise, if row 1 is selected and row 4 is added, the argument holds only
    // row 4, and the panel moves there.
    if (!peers || selected.isEmpty()) return updateDetails();
    if (const auto* peer = peers->recordAt(selected.first().top())) details->showPeer(*peer);
}

// The panel stays with its peer as long as that is selected, and then takes another that is.
void PeersTab::updateDetails()
{
    const std::vector<CNodeCombinedStats> selected = selectedPeers();
    if (selected.empty()) return details->showNobody();
    // While the panel shows nobody, its empty id equals no key, and the first selected peer is
    // taken.
    const auto shown = std::ranges::find_if(
        selected, [this](const auto& peer) { return details->shownPeer() == peer.key(); });
    details->showPeer(shown == selected.end() ? selected.front() : *shown);
}

void PeersTab::clearSelectedNode()
{
    peerWidget->clearSelection();
    // If nothing was selected, clearing sends no signal, so the panel is emptied here as well.
    details->showNobody();
}

void PeersTab::disconnectSelectedNode()
{
    if (!g_connman) return;
    // The loop runs over a list made beforehand. With three peers selected, the first success
    // clears the selection, and the other two are still disconnected.
    for (const CNodeCombinedStats& peer : selectedPeers()) {
        if (g_connman->DisconnectNode(peer.key())) clearSelectedNode();
    }
}

void PeersTab::banSelectedNode(int bantime)
{
    if (!bans || !g_connman) return;
    for (const CNodeCombinedStats& peer : selectedPeers()) {
        g_connman->Ban(peer.stats.peerAddr, BanReasonManuallyAdded, bantime);
    }
    clearSelectedNode();
    bans->refresh();
}

void PeersTab::unbanSelectedNode()
{
    if (!bans || !g_connman) return;
    for (const QModelIndex& cell : getEntryData(banlistWidget, BanTableModel::Address)) {
        g_connman->Unban(bans->recordAt(cell.row())->subnet);
    }
    // Only after the loop, because a refresh can move the rows that the cells refer to.
    bans->refresh();
}

// Called once from the constructor, again when a model is attached, and then whenever its rows are
// inserted or removed.
void PeersTab::showOrHideBanTableIfRequired()
{
    const bool shown = bans && bans->shouldShow();
    banHeading->setVisible(shown);
    banlistWidget->setVisible(shown);
}
