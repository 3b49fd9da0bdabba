#pragma once

#include <QCoreApplication>
#include <QFrame>

#include <optional>
#include <vector>

class QLabel;
struct CNodeCombinedStats;

// The panel with all that is known of one peer. What the peer itself has said is never markup.
class PeerDetails : public QFrame
{
    Q_DECLARE_TR_FUNCTIONS(RPCConsole)

public:
    PeerDetails();

    void showPeer(const CNodeCombinedStats& peer);
    void showNobody();
    // Its node id.
    std::optional<int> shownPeer() const { return shownId; }

private:
    struct Field;
    static std::vector<Field> fields(const CNodeCombinedStats& peer);

    QLabel* const peerHeading;
    QWidget* const detailWidget;
    std::vector<QLabel*> values;  // in the order of the fields
    std::optional<int> shownId;
};
