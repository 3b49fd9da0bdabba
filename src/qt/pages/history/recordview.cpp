#include "qt/pages/history/recordview.h"

#include "qt/dialogs/editaddressdialog.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/history/recordtable.h"
#include "qt/models/history/transactionfilterproxy.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/history/recordfilterbar.h"
#include "qt/pages/history/selectedsum.h"
#include "qt/pages/history/transactiondescdialog.h"
#include "qt/util/csvmodelwriter.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/platformstyle.h"
#include "qt/widgets/celldelegates.h"
#include "qt/widgets/columnfitter.h"
#include "util/ui_interface.h"

#include <QDesktopServices>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMenu>
#include <QScrollBar>
#include <QTableView>
#include <QUrl>
#include <QVBoxLayout>

#include <algorithm>

namespace
{
using Model = TransactionTableModel;

constexpr int MAX_SUMMARIES = 10;
constexpr int EMPTY_WIDTH = 100;  // of a column that grows with its texts

// A few texts decide the column's width. The room that it does not need goes to the addresses.
bool GrowsWithTexts(const RecordColumn& column)
{
    return column.namesAsset || column.mayShowLock;
}

uint256 HashOf(const QModelIndex& row)
{
    return uint256S(row.data(Model::TxHashRole).toString().toStdString());
}

// The columns stay where they are when the rows outgrow the page. Until then no handle is drawn.
void KeepRoomForScrollBar(QTableView* table)
{
    table->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    QScrollBar* const bar = table->verticalScrollBar();
    bar->setEnabled(false);
    QObject::connect(bar, &QScrollBar::rangeChanged, bar,
                     [bar](int least, int most) { bar->setEnabled(most > least); });
}

void ShowModal(QDialog* dialog)
{
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setModal(true);
    dialog->show();
}
}  // namespace

RecordView::RecordView(ModelKind kind, QWidget* parent)
    : QWidget(parent),
      kind(kind),
      description(std::make_unique<RecordTable>(RecordTable::of(kind))),
      proxy(new TransactionFilterProxy(this)),
      filterBar(new RecordFilterBar(*description, *proxy,
                                    PlatformStyle::chosen().getUseExtraSpacing() ? 8 : 6, this)),
      table(new QTableView(this)),
      menu(new QMenu(this))
{
    table->setObjectName("recordTable");
    KeepRoomForScrollBar(table);
    table->setTabKeyNavigation(false);
    table->setAlternatingRowColors(true);
    table->setWordWrap(false);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setSelectionMode(QAbstractItemView::ExtendedSelection);
    table->setContextMenuPolicy(Qt::CustomContextMenu);
    table->verticalHeader()->hide();
    table->horizontalHeader()->setHighlightSections(false);
    table->installEventFilter(this);
    connect(table, &QTableView::doubleClicked, this, &RecordView::showDetails);
    connect(table, &QTableView::clicked, this, &RecordView::computeSum);
    connect(table, &QTableView::customContextMenuRequested, this, &RecordView::contextualMenu);
    createMenu();

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(12);
    layout->addWidget(filterBar);
    layout->addWidget(table);
}

RecordView::~RecordView()
{
    delete filterBar;  // while its description is there
}

void RecordView::createMenu()
{
    const auto addCopy = [this](const QString& text, int role) {
        menu->addAction(text, this, [this, role] { copy(menuRow, role); });
    };
    menu->setObjectName("recordMenu");
    addCopy(tr("Copy address"), Model::AddressRole);
    addCopy(tr("Copy label"), Model::LabelRole);
    for (const auto& [text, role] : description->copies) addCopy(text, role);
    addCopy(tr("Copy transaction ID"), Model::TxHashRole);
    addCopy(tr("Copy raw transaction"), Model::TxHexRole);
    addCopy(tr("Copy full transaction details"), Model::PlainTextRole);
    menu->addAction(tr("Show transaction details"), this, [this] { showDetails(menuRow); });
    menu->addSeparator();
    abandonAction =
        menu->addAction(tr("Abandon transaction"), this, [this] { abandonTx(menuRow); });
    menu->addAction(tr("Edit label"), this, [this] { editLabel(menuRow); });
}

void RecordView::setModel(WalletModel* walletModel)
{
    model = walletModel;
    if (!model) return;

    filterBar->start(model->getOptionsModel());
    proxy->setSourceModel(model->getHistoryModel(kind));
    table->setModel(proxy);
    table->horizontalHeader()->setSortIndicator(description->firstSortColumn, Qt::DescendingOrder);
    table->setSortingEnabled(true);
    layOutColumns();
    addThirdPartyLinks(model->getOptionsModel()->getThirdPartyTxUrls());

    connect(table->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &RecordView::computeSum);
    // A filter takes rows out of the selection without a word.
    connect(proxy, &TransactionFilterProxy::layoutChanged, this, &RecordView::computeSum);
    connect(proxy, &TransactionFilterProxy::dataChanged, this, &RecordView::computeSum);
    connect(model->getOptionsModel(), &OptionsModel::displayUnitChanged, this,
            &RecordView::computeSum);
    connect(model, &WalletModel::notifyWatchonlyChanged, this, &RecordView::updateWatchOnlyColumn);
    updateWatchOnlyColumn(model->haveWatchOnly());

    const QAbstractItemModel* const records = proxy->sourceModel();
    connect(records, &QAbstractItemModel::modelReset, this,
            [this, records] { makeRoomForTexts(0, records->rowCount() - 1); });
    connect(records, &QAbstractItemModel::rowsInserted, this,
            [this](const QModelIndex&, int first, int last) { makeRoomForTexts(first, last); });
    connect(records, &QAbstractItemModel::dataChanged, this,
            [this](const QModelIndex& first, const QModelIndex& last) {
                makeRoomForTexts(first.row(), last.row());
            });
    makeRoomForTexts(0, records->rowCount() - 1);
}

void RecordView::layOutColumns()
{
    std::vector<ColumnFitter::Width> widths;
    int stretched = 0;
    for (int i = 0; i < std::ssize(description->columns); ++i) {
        const RecordColumn& column = description->columns[i];
        if (column.width == RecordColumn::STRETCH) stretched = i;
        const int usual = std::max(column.width, column.least);
        const int first = GrowsWithTexts(column) ? std::min(usual, EMPTY_WIDTH) : usual;
        widths.push_back({first, std::min(first, column.least), column.isSpare});
        if (column.isAmount) table->setItemDelegateForColumn(i, new AmountDelegate(table));
        if (column.namesAsset) table->setItemDelegateForColumn(i, new AssetDelegate(table));
        if (column.mayShowLock) table->setItemDelegateForColumn(i, new TypeDelegate(table));
        if (column.mayShowAddress) table->setItemDelegateForColumn(i, new AddressDelegate(table));
    }
    table->setItemDelegateForColumn(Model::DateColumn, new DateDelegate(table));
    columnFitter = new ColumnFitter(table, std::move(widths), stretched);
}

void RecordView::updateWatchOnlyColumn(bool haveWatchOnly)
{
    table->setColumnHidden(Model::WatchOnlyColumn, !haveWatchOnly);
    columnFitter->fit();
}

void RecordView::makeRoomForTexts(int firstRow, int lastRow)
{
    const TransactionTableModel& records = *model->getHistoryModel(kind);
    for (int i = 0; i < std::ssize(description->columns); ++i) {
        const RecordColumn& column = description->columns[i];
        if (column.isAmount) {
            for (const QString& amount : records.longestAmounts(firstRow, lastRow)) {
                const int width = WidthFor(amount, table);
                columnFitter->widen(i, {width, width});
            }
        } else if (GrowsWithTexts(column)) {
            for (const QString& text : records.distinctTexts(i, firstRow, lastRow)) {
                const int width = WidthFor(text, table);
                columnFitter->widen(i,
                                    {std::min(width, column.width), std::min(width, column.least)});
            }
        }
    }
}

void RecordView::addThirdPartyLinks(const QString& urls)
{
    const QStringList entries = urls.split('|', Qt::SkipEmptyParts);
    for (int i = 0; i < entries.size(); ++i) {
        const QString url = entries[i].trimmed();
        // The place for the hash is no valid escape.
        const QString host = QUrl(QString(url).replace("%s", "0"), QUrl::StrictMode).host();
        if (host.isEmpty()) continue;
        if (i == 0) menu->addSeparator();
        menu->addAction(host, this, [this, url] { openThirdPartyTxUrl(menuRow, url); });
    }
}

bool RecordView::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::KeyPress) {
        const auto* key = static_cast<QKeyEvent*>(event);
        if (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter) {
            showDetails(selectedRow());
            return true;
        }
        if (key->key() == Qt::Key_C && key->modifiers().testFlag(Qt::ControlModifier)) {
            const QModelIndex row = selectedRow();
            if (row.isValid()) copy(row, Model::PlainTextRole);
            return true;
        }
    }
    return QWidget::eventFilter(object, event);
}

void RecordView::computeSum()
{
    const QModelIndexList rows = GUIUtil::getEntryData(table, 0);
    Q_EMIT trxAmount(FormatSelectedSum(rows, model->getOptionsModel()->getDisplayUnit()));
}

void RecordView::exportClicked()
{
    if (!model) return;
    const QString fileName = GUIUtil::getSaveFileName(this, description->exportCaption, {},
                                                      tr("Comma separated file (*.csv)"));
    if (fileName.isEmpty()) return;

    if (writeCsv(fileName)) {
        Q_EMIT message(tr("Exporting Successful"), description->exportSuccess.arg(fileName),
                       CClientUIInterface::STYLE_INFORMATION | CClientUIInterface::STYLE_MODAL);
    } else {
        Q_EMIT message(tr("Exporting Failed"), description->exportFailure.arg(fileName),
                       CClientUIInterface::STYLE_ERROR);
    }
}

bool RecordView::writeCsv(const QString& fileName)
{
    static_cast<Model*>(proxy->sourceModel())->refreshAllStatuses();

    CSVModelWriter writer(fileName);
    writer.setModel(proxy);
    for (int i = 0; i < std::ssize(description->columns); ++i) {
        const RecordColumn& column = description->columns[i];
        if (i == Model::WatchOnlyColumn && !model->haveWatchOnly()) continue;
        for (const auto& [title, role] : column.exported) {
            column.isAmount ? writer.addAmounts(title, i, role) : writer.addColumn(title, i, role);
        }
    }
    // With the index of the output, which tells the rows of one transaction apart.
    writer.addColumn(tr("Transaction ID"), 0, Model::TxIdRole);
    return writer.write();
}

QModelIndex RecordView::selectedRow() const
{
    const QModelIndexList rows = GUIUtil::getEntryData(table, 0);
    const QModelIndex current = table->currentIndex().siblingAtColumn(0);
    return rows.contains(current) ? current : rows.value(0);
}

void RecordView::contextualMenu(const QPoint& point)
{
    menuRow = table->indexAt(point);
    if (!menuRow.isValid()) return;
    abandonAction->setEnabled(model->transactionCanBeAbandoned(HashOf(menuRow)));
    menu->popup(table->viewport()->mapToGlobal(point));
}

void RecordView::copy(const QModelIndex& row, int role)
{
    GUIUtil::setClipboard(row.data(role).toString());
}

void RecordView::showDetails(const QModelIndex& row)
{
    if (row.isValid()) ShowModal(new TransactionDescDialog(row, this));
}

// The wallet announces the change, and the row then shows it.
void RecordView::abandonTx(const QModelIndex& row)
{
    if (!row.isValid()) return;
    const uint256 hash = HashOf(row);
    const QString question =
        tr("Do you want to abandon this transaction?") + "\n\n" + summarizeTransaction(row) +
        "\n\n" +
        tr("Its coins can then be spent again. But others may still hold it and confirm it later: "
           "whoever has been paid anew by then is paid twice.");
    if (GUIUtil::askQuestion(this, QMessageBox::Question, tr("Abandon transaction"), question,
                             tr("Yes"), tr("Cancel")) &&
        !model->abandonTransaction(hash)) {
        GUIUtil::showMessage(
            this, QMessageBox::Warning, tr("Abandon transaction"),
            tr("The transaction was not abandoned: it has been sent or confirmed meanwhile, or "
               "there is no room on the disk to note it."));
    }
}

QString RecordView::summarizeTransaction(const QModelIndex& row) const
{
    const QAbstractItemModel& records = *proxy->sourceModel();
    QStringList lines;
    for (const QModelIndex& record :
         records.match(records.index(0, 0), Model::TxHashRole, row.data(Model::TxHashRole),
                       MAX_SUMMARIES + 1, Qt::MatchExactly)) {
        lines.append(record.data(Model::PlainTextRole).toString());
    }
    if (lines.size() > MAX_SUMMARIES) lines.last() = "...";
    return lines.join('\n');
}

void RecordView::editLabel(const QModelIndex& row)
{
    const QString address = row.data(Model::AddressRole).toString();
    if (address.isEmpty()) return;

    AddressTableModel* book = model->getAddressTableModel();
    const QModelIndex entry = book->index(book->lookupAddress(address), 0);
    auto mode = EditAddressDialog::NewSending;
    if (entry.isValid()) {
        const bool own = entry.data(AddressTableModel::EntryTypeRole) == AddressTableModel::Receive;
        mode = own ? EditAddressDialog::EditReceiving : EditAddressDialog::EditSending;
    }
    auto* dialog = new EditAddressDialog(mode, this);
    dialog->setModel(book);
    if (entry.isValid()) {
        dialog->loadRow(entry.row());
    } else {
        dialog->setAddress(address);
    }
    ShowModal(dialog);
}

void RecordView::openThirdPartyTxUrl(const QModelIndex& row, QString url)
{
    if (!row.isValid()) return;
    url.replace("%s", row.data(Model::TxHashRole).toString());
    QDesktopServices::openUrl(QUrl::fromUserInput(url));
}
