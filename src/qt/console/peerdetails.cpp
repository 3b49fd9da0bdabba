/*
 * Shows the figures of one peer in a panel that scrolls. A single list, made by fields(), serves
 * both the layout and the values: the constructor runs it on an empty record for names and
 * captions, and showPeer runs it on a real one and writes the values into the labels by position.
 * The id in shownId tells whose figures the labels hold, which decides whether old ones may stay.
 * showNobody forgets that id and hides the figures.
 */
#include "qt/console/peerdetails.h"

#include "qt/console/fieldgrid.h"
#include "qt/console/traffictab.h"
#include "qt/models/peertablemodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "util/time.h"

#include <QBoxLayout>
#include <QScrollArea>

using namespace GUIUtil;

// One row of the panel. The name becomes the object name of the value's label, and with "Label"
// added that of its caption. needsState marks values taken from stateStats, which count only while
// fStateStatsAvailable is set.
struct PeerDetails::Field {
    const char* name;
    QString caption;
    QString value;
    bool needsState = false;
};

// The number and order of the entries must not depend on the peer, because showPeer pairs them
// with the labels by position alone. A new entry here gets its row without any other change.
std::vector<PeerDetails::Field> PeerDetails::fields(const CNodeCombinedStats& peer)
{
    // The clock is read once, so all durations of one list are measured from the same moment. With
    // a clock of 1000, a time of 940 gives 60 seconds.
    const auto since = [now = GetSystemTimeInSeconds()](int64_t time) {
        return formatDurationStr(static_cast<int>(now - time));
    };
    // A time of 0 stands for an event that has not happened; without the test it would show as a
    // duration of decades.
    const auto last = [&](int64_t time) { return time ? since(time) : tr("never"); };
    // Only negative heights count as unknown; 0 is shown as a number.
    const auto height = [](int value) {
        return value < 0 ? tr("Unknown") : QString::number(value);
    };
    const CNodeStats& stats = peer.stats;
    const CNodeStateStats& state = peer.stateStats;
    return {
        {"peerWhitelisted", tr("Whitelisted"), stats.fPeerWhitelisted ? tr("Yes") : tr("No")},
        {"peerDirection", tr("Direction"), stats.fInbound ? tr("Inbound") : tr("Outbound")},
        {"peerVersion", tr("Version"), QString::number(stats.nPeerVersion)},
        {"peerSubversion", tr("User Agent"), QString::fromStdString(stats.strCleanSubVer)},
        {"peerServices", tr("Services"), formatServicesStr(stats.nPeerServices)},
        {"peerHeight", tr("Starting Block"), QString::number(stats.nPeerStartHeight)},
        {"peerSyncHeight", tr("Synced Headers"), height(state.nSyncHeight), true},
        {"peerCommonHeight", tr("Synced Blocks"), height(state.nCommonHeight), true},
        {"peerBanScore", tr("Ban Score"), QString::number(state.nMisbehavior), true},
        {"peerConnTime", tr("Connection Time"), since(stats.nConnTime)},
        {"peerLastSend", tr("Last Send"), last(stats.nLastSendTime)},
        {"peerLastRecv", tr("Last Receive"), last(stats.nLastRecvTime)},
        {"peerBytesSent", tr("Sent"), TrafficTab::FormatBytes(stats.nBytesSent)},
        {"peerBytesRecv", tr("Received"), TrafficTab::FormatBytes(stats.nBytesRecv)},
        {"peerPingTime", tr("Ping Time"), formatPingTime(stats.dPingSeconds)},
        {"peerPingWait", tr("Ping Wait"), formatPingTime(stats.dPingWaitSeconds)},
        {"peerMinPing", tr("Min Ping"), formatPingTime(stats.dMinPingSeconds)},
        {"timeoffset", tr("Time Offset"), formatTimeOffset(stats.nPeerTimeOffset)},
    };
}

PeerDetails::PeerDetails()
    : peerHeading(plainLabel("peerHeading")), detailWidget(named<QWidget>("detailWidget"))
{
    withRole("card", this);
    peerHeading->setTextInteractionFlags(Qt::TextSelectableByMouse);
    // The width of the text is ignored in the layout, so a long address wraps instead of widening
    // the panel.
    peerHeading->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    peerHeading->setWordWrap(true);

    auto* const grid = new FieldGrid;
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setHorizontalSpacing(10);
    grid->setVerticalSpacing(2);
    grid->setAlignment(Qt::AlignTop);
    detailWidget->setLayout(grid);
    for (const Field& field : fields({})) {
        values.push_back(grid->addField(field.name + QString("Label"), field.caption, field.name));
        values.back()->setWordWrap(true);
    }
    // This name follows from the peerPingWait entry in fields(). If that is renamed, this must
    // change too, since findChild returns null when nothing matches.
    detailWidget->findChild<QLabel*>("peerPingWaitLabel")
        ->setToolTip(tr("The duration of a currently outstanding ping."));

    // A peer's texts may be of any length.
    auto* const area = new QScrollArea;
    // The content takes the width of the area, so with the horizontal bar off long values wrap and
    // only the height scrolls.
    area->setWidgetResizable(true);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidget(detailWidget);

    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(12, 8, 4, 6);
    column->addWidget(peerHeading);
    column->addWidget(area, 1);
    showNobody();
}

void PeerDetails::showPeer(const CNodeCombinedStats& peer)
{
    QString heading =
        QString::fromStdString(peer.stats.strAddrName) + " " + tr("(node id: %1)").arg(peer.key());
    if (!peer.stats.strAddrLocal.empty()) {
        heading += "\n" + tr("via %1").arg(QString::fromStdString(peer.stats.strAddrLocal));
    }
    peerHeading->setText(heading);

    auto label = values.begin();
    for (const Field& field : fields(peer)) {
        QLabel* const value = *label++;
        // If peer 5 is shown and its next record lacks the state, its old heights and ban score
        // stay. If peer 7 comes instead without state, those rows are overwritten.
        if (!field.needsState || peer.fStateStatsAvailable) {
            value->setText(field.value);
        } else if (shownId != peer.key()) {
            // The peer's last figures may stay, but not those of another peer.
            value->setText(FieldGrid::notAvailable());
        }
    }
    // Set only after the loop, which compares with the peer shown before.
    shownId = peer.key();
    detailWidget->show();
}

void PeerDetails::showNobody()
{
    // With no id left, the next peer differs from the one shown, even if it is the same again, so
    // no old state figures survive.
    shownId.reset();
    peerHeading->setText(tr("Select a peer to view detailed information."));
    detailWidget->hide();
}
