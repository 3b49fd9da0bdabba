#include "qt/pages/masternodes/masternodelist.h"

#include "qt/models/clientmodel.h"
#include "qt/pages/masternodes/masternodetable.h"
#include "qt/util/forms.h"
#include "qt/widgets/buttons.h"
#include "util/time.h"

#include <QBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTabWidget>
#include <QTimer>

using namespace GUIUtil;

namespace
{
constexpr int TICK_MILLIS = 1000;
constexpr int MY_LIST_SECONDS = 60;
constexpr int NETWORK_LIST_SECONDS = 15;
constexpr int FILTER_SECONDS = 3;

std::vector<MasternodeTable::Column> Columns()
{
    return {{MasternodeList::tr("Address"), 138},   {MasternodeList::tr("Protocol"), 64},
            {MasternodeList::tr("Status"), 150},    {MasternodeList::tr("Active"), 118},
            {MasternodeList::tr("Last Seen"), 112}, {MasternodeList::tr("Payee")}};
}

QVBoxLayout* TabRows(QWidget* tab)
{
    auto* rows = new QVBoxLayout(tab);
    rows->setContentsMargins(0, 14, 0, 0);
    rows->setSpacing(14);
    return rows;
}

QLabel* Caption(const QString& name, const QString& text)
{
    return withRole("caption", named<QLabel>(name, text));
}
}  // namespace

MasternodeList::MasternodeList(QWidget* parent) : QWidget(parent), timeNetworkListUpdated(GetTime())
{
    setObjectName("MasternodeList");

    auto* tabs = named<QTabWidget>("tabWidget");
    tabs->addTab(createMyTab(), tr("My Masternodes"));
    tabs->addTab(createNetworkTab(), tr("All Masternodes"));
    connect(tabs, &QTabWidget::currentChanged, this, &MasternodeList::refreshWhatIsDue);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 4, 24, 14);
    layout->addWidget(tabs);

    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &MasternodeList::refreshWhatIsDue);
    timer->start(TICK_MILLIS);
}

QWidget* MasternodeList::createMyTab()
{
    std::vector<MasternodeTable::Column> columns = Columns();
    columns.insert(columns.begin(), {tr("Alias"), 84});
    myTable = named<MasternodeTable>("tableWidgetMyMasternodes", columns);
    myTable->setSelectionMode(QAbstractItemView::SingleSelection);
    myTable->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(myTable, &QWidget::customContextMenuRequested, this, &MasternodeList::showContextMenu);
    connect(myTable, &QTableWidget::itemSelectionChanged, this, [this] {
        if (!myTable->selectedItems().isEmpty()) startButton->setEnabled(true);
    });

    startAliasMenu = named<QMenu>("startAliasMenu", this);
    startAliasMenu->addAction(tr("Start alias"), this, &MasternodeList::startSelected);

    auto* tab = named<QWidget>("tabMyMasternodes");
    QVBoxLayout* rows = TabRows(tab);
    rows->addWidget(Caption(
        "updateNote",
        tr("Note: Status of your masternodes in local wallet can potentially be slightly "
           "incorrect.<br />Always wait for wallet to sync additional data and then double check "
           "from another node<br />if your masternode should be running but you still do not see "
           "\"ENABLED\" in \"Status\" field.")));
    rows->addWidget(myTable, 1);
    rows->addLayout(createButtons());
    return tab;
}

QLayout* MasternodeList::createButtons()
{
    auto* row = new QHBoxLayout;
    row->setSpacing(8);
    const auto add = [&](const QString& name, const QString& text, auto action) {
        QPushButton* button = pushButton(name, text);
        connect(button, &QPushButton::clicked, this, action);
        row->addWidget(button);
        return button;
    };
    startButton =
        withRole("primary", add("startButton", tr("S&tart alias"), &MasternodeList::startSelected));
    startButton->setEnabled(false);
    add("startAllButton", tr("Start &all"), &MasternodeList::startAll);
    add("startMissingButton", tr("Start &MISSING"), &MasternodeList::startMissing);
    add("UpdateButton", tr("&Update status"), [this] { updateMyNodeList(true); });

    secondsLabel = withRole("amount", named<QLabel>("secondsLabel", "0"));
    row->addSpacing(8);
    row->addWidget(
        Caption("autoupdate_label", tr("Status will be updated automatically in (sec):")));
    row->addWidget(secondsLabel);
    row->addStretch();
    return row;
}

QWidget* MasternodeList::createNetworkTab()
{
    auto* filterEdit =
        withToolTip(tr("Filter masternode list"), named<QLineEdit>("filterLineEdit"));
    connect(filterEdit, &QLineEdit::textChanged, this, &MasternodeList::editFilter);
    countLabel = withRole("amount", named<QLabel>("countLabel", "0"));

    auto* bar = new QHBoxLayout;
    bar->setSpacing(8);
    bar->addWidget(captionFor(filterEdit, "label_filter", tr("Filter List:")));
    bar->addWidget(filterEdit, 1);
    bar->addSpacing(10);
    bar->addWidget(Caption("label_count", tr("Node Count:")));
    bar->addWidget(countLabel);

    std::vector<MasternodeTable::Column> columns = Columns();
    columns[0].width = 200;  // no alias takes room here
    networkTable = named<MasternodeTable>("tableWidgetMasternodes", columns);

    auto* tab = named<QWidget>("tabAllMasternodes");
    QVBoxLayout* rows = TabRows(tab);
    rows->addLayout(bar);
    rows->addWidget(networkTable, 1);
    return tab;
}

void MasternodeList::setClientModel(ClientModel* model)
{
    if (!model) return;
    connect(model, &ClientModel::strMasternodesChanged, this, &MasternodeList::refreshWhatIsDue);
}

void MasternodeList::showContextMenu(const QPoint& point)
{
    if (myTable->itemAt(point)) startAliasMenu->popup(myTable->viewport()->mapToGlobal(point));
}

void MasternodeList::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    refreshWhatIsDue();
}

void MasternodeList::refreshWhatIsDue()
{
    if (myTable->isVisible()) updateMyNodeList();
    if (networkTable->isVisible()) updateNodeList();
}

void MasternodeList::updateMyNodeList(bool fForce)
{
    const int64_t now = GetTime();
    if (const int64_t wait = timeMyTableUpdated + MY_LIST_SECONDS - now; wait > 0 && !fForce) {
        secondsLabel->setText(QString::number(wait));
        return;
    }
    timeMyTableUpdated = now;

    std::vector<MasternodeRow> rows;
    for (const auto& entry : UsableMasternodeEntries()) rows.push_back(OwnMasternodeRow(entry));
    myTable->updateRows(rows);
    secondsLabel->setText("0");
}

void MasternodeList::updateNodeList()
{
    const int64_t now = GetTime();
    const int64_t due = timeFilterEdited ? *timeFilterEdited + FILTER_SECONDS
                                         : timeNetworkListUpdated + NETWORK_LIST_SECONDS;
    if (now < due) {
        if (timeFilterEdited) countLabel->setText(QString("Please wait... %1").arg(due - now));
        return;
    }
    timeNetworkListUpdated = now;
    timeFilterEdited.reset();

    countLabel->setText("Updating...");
    listing.start([filter = filter] { return ListedMasternodeRows(filter); },
                  [this](const std::vector<MasternodeRow>& rows) {
                      networkTable->setRows(rows);
                      if (!timeFilterEdited) countLabel->setNum(networkTable->rowCount());
                  });
}

void MasternodeList::editFilter(const QString& text)
{
    filter = text;
    timeFilterEdited = GetTime();
    updateNodeList();
}
