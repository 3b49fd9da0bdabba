#pragma once

#include <QCoreApplication>
#include <QWidget>

#include <vector>

class BanTableModel;
class PeerDetails;
class PeerTableModel;
class QItemSelection;
class QLabel;
class QTableView;
struct CNodeCombinedStats;

// The connected peers and the banned subnets, and the menus that disconnect, ban and unban. The
// peers are read from the node only while the tab is on the screen.
class PeersTab : public QWidget
{
    Q_DECLARE_TR_FUNCTIONS(RPCConsole)

public:
    PeersTab();

    // Both once, and both null before they are deleted.
    void setModels(PeerTableModel* peerModel, BanTableModel* banModel);
    void clearSelectedNode();

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void buildMenus();
    void attachPeers();
    void attachBans();

    // Copies, since an action may change the table.
    std::vector<CNodeCombinedStats> selectedPeers() const;
    void peerSelected(const QItemSelection& selected);
    void updateDetails();
    void disconnectSelectedNode();
    void banSelectedNode(int bantime);
    void unbanSelectedNode();
    void showOrHideBanTableIfRequired();

    PeerTableModel* peers = nullptr;
    BanTableModel* bans = nullptr;
    QTableView* const peerWidget;
    QLabel* const banHeading;
    QTableView* const banlistWidget;
    PeerDetails* const details;
};
