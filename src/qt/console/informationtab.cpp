/*
 * Builds a grid of labelled figures with a log button below it, and fills the figures from the
 * client model. The constructor creates the labels, so they exist before setClientModel writes to
 * them. That method first reads the current values once, then connects the model's signals so that
 * connections, masternodes and blocks keep up. The memory pool figures arrive only through their
 * signal and get no first value here. The name, version, data directory, startup time and network
 * name are written once for each model given.
 */
#include "qt/console/informationtab.h"

#include "consensus/chainparams.h"
#include "qt/console/fieldgrid.h"
#include "qt/models/clientmodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/widgets/buttons.h"

#include <db_cxx.h>

#include <QBoxLayout>
#include <QPushButton>

using namespace GUIUtil;

InformationTab::InformationTab()
{
    auto* const column = new QVBoxLayout(this);
    column->addLayout(buildFields());
    column->addStretch();
    column->addLayout(buildLogButton());
}

QLayout* InformationTab::buildFields()
{
    auto* const grid = new FieldGrid;
    grid->setHorizontalSpacing(32);
    grid->addHeading("label_9", tr("General"));
    clientName = grid->addField("label_5", tr("Client name"), "clientName");
    clientVersion = grid->addField("label_6", tr("Client version"), "clientVersion");
    clientUserAgent = grid->addField("labelClientUserAgent", tr("User Agent"), "clientUserAgent");
    // The null pointers tell Berkeley DB that the separate major, minor and patch numbers are not
    // wanted, only the text. The text cannot change while the program runs, so the label is not
    // kept in a member.
    grid->addField("label_berkeleyDBVersion", tr("Using BerkeleyDB version"), "berkeleyDBVersion")
        ->setText(DbEnv::version(nullptr, nullptr, nullptr));
    dataDir = grid->addField("label_12", tr("Datadir"), "dataDir");
    dataDir->setWordWrap(true);
    startupTime = grid->addField("label_13", tr("Startup time"), "startupTime");

    grid->addHeading("labelNetwork", tr("Network"));
    networkName = grid->addField("label_8", tr("Name"), "networkName");
    numberOfConnections =
        grid->addField("label_7", tr("Number of connections"), "numberOfConnections");
    masternodeCount =
        grid->addField("masternodeCountLabel", tr("Number of Masternodes"), "masternodeCount");

    grid->addHeading("label_10", tr("Block chain"));
    numberOfBlocks = grid->addField("label_3", tr("Current number of blocks"), "numberOfBlocks");
    lastBlockTime = grid->addField("labelLastBlockTime", tr("Last block time"), "lastBlockTime");

    grid->addHeading("labelMempoolTitle", tr("Memory Pool"));
    mempoolNumberTxs = grid->addField("labelNumberOfTransactions",
                                      tr("Current number of transactions"), "mempoolNumberTxs");
    mempoolSize = grid->addField("labelMemoryUsage", tr("Memory usage"), "mempoolSize");
    return grid;
}

QLayout* InformationTab::buildLogButton()
{
    auto* const open = pushButton("openDebugLogfileButton", tr("&Open"),
                                  tr("Open the Kova Core debug log file from the current data "
                                     "directory. This can take a few seconds for large log files."),
                                  "export");
    // Passing this tab as the context ends the connection when the tab is deleted.
    connect(open, &QPushButton::clicked, this, openDebugLogfile);
    auto* const row = new QHBoxLayout;
    row->setSpacing(12);
    row->addStretch();
    row->addWidget(withRole("caption", named<QLabel>("labelDebugLogfile", tr("Debug log file"))));
    row->addWidget(open);
    return row;
}

void InformationTab::setClientModel(ClientModel* model)
{
    // Stored before the test, so that after null updateNetworkState finds no model and returns.
    clientModel = model;
    if (!model) return;

    clientName->setText(model->clientName());
    clientVersion->setText(model->formatFullVersion());
    clientUserAgent->setText(model->formatSubVersion());
    dataDir->setText(model->dataDir());
    startupTime->setText(model->formatClientStartupTime());
    networkName->setText(QString::fromStdString(Params().NetworkName()));
    masternodeCount->setText(model->getMasternodeCountString());
    updateNetworkState();
    // The last argument must be false: setNumBlocks ignores calls about headers, and the first
    // figures would stay empty. The 0 for the progress has no effect, since that parameter is not
    // used.
    setNumBlocks(model->getNumBlocks(), model->getLastBlockDate(), 0, false);

    // Both signals lead to the same method, which reads the counts and the active flag afresh. So
    // it does not matter which of the two comes first.
    connect(model, &ClientModel::numConnectionsChanged, this, &InformationTab::updateNetworkState);
    connect(model, &ClientModel::networkActiveChanged, this, &InformationTab::updateNetworkState);
    connect(model, &ClientModel::strMasternodesChanged, masternodeCount, &QLabel::setText);
    connect(model, &ClientModel::numBlocksChanged, this, &InformationTab::setNumBlocks);
    connect(model, &ClientModel::mempoolSizeChanged, this, &InformationTab::setMempoolSize);
}

void InformationTab::updateNetworkState()
{
    if (!clientModel) return;
    const auto count = [this](ClientModel::NumConnections direction) {
        return QString::number(clientModel->getNumConnections(direction));
    };
    // With 10 connections, 2 of them inbound, this gives "10 (In: 2 / Out: 8)". Passing all texts
    // to one arg call replaces the places in a single pass, so a percent sign in a translation is
    // not taken for another place.
    QString text =
        QString("%1 (%2 %3 / %4 %5)")
            .arg(count(ClientModel::CONNECTIONS_ALL), tr("In:"), count(ClientModel::CONNECTIONS_IN),
                 tr("Out:"), count(ClientModel::CONNECTIONS_OUT));
    if (!clientModel->getNetworkActive()) text += " (" + tr("Network activity disabled") + ")";
    numberOfConnections->setText(text);
}

void InformationTab::setNumBlocks(int count, const QDateTime& blockDate, double, bool headers)
{
    // Headers can run ahead of the blocks, so their count would overstate the number of blocks
    // held.
    if (headers) return;
    numberOfBlocks->setNum(count);
    lastBlockTime->setText(dateTimeStr(blockDate));
}

void InformationTab::setMempoolSize(long numberOfTxs, size_t dynUsage)
{
    mempoolNumberTxs->setText(QString::number(numberOfTxs));
    // Units are decimal, with 1000 and not 1024 as the step: 250000 bytes become "250.00 KB",
    // while 2500000 bytes are 2500 kilobytes and become "2.50 MB". There is no unit above MB.
    const double kilobytes = static_cast<double>(dynUsage) / 1000;
    mempoolSize->setText(kilobytes < 1000 ? QString::number(kilobytes, 'f', 2) + " KB"
                                          : QString::number(kilobytes / 1000, 'f', 2) + " MB");
}
