/*
 * Keeps one table's records sorted and serves them to views cell by cell. setRecords() fills the
 * table and updateTransactions() edits it, both through `rows`, the sorted records, and `places`,
 * which lets rowsOf() find a transaction by binary search. The two must change together, or a
 * transaction's rows are not found again. data() formats a cell on request, after trying to renew
 * a stale status if the role depends on it. When a lock is busy, the old status stays and a timer
 * starts, whose redraw makes the views ask again.
 */
#include "qt/models/history/transactiontablemodel.h"

#include "chain/chain.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/history/recordtable.h"
#include "qt/models/history/transactiondesc.h"
#include "qt/models/optionsmodel.h"
#include "qt/util/guiutil.h"
#include "qt/util/units.h"
#include "script/hex_text.h"
#include "util/log.h"
#include "util/options.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <tuple>

namespace
{
using Record = TransactionRecord;

constexpr int REDRAW_DELAY_MS = 250;

// The tuple refers into the record and must not outlive it; storing it as a Place copies the
// values.
auto PlaceOf(const Record& record)
{
    return std::tie(record.time, record.orderPos, record.hash);
}

// The order of the rows, for pointers to records.
constexpr auto StandsAbove = [](const auto& a, const auto& b) {
    // The hash is part of the place, so only rows of one transaction tie there. Time 200 stands
    // above time 100, and within a transaction output 0 stands above output 1.
    return PlaceOf(*a) != PlaceOf(*b) ? PlaceOf(*b) < PlaceOf(*a) : a->idx < b->idx;
};

// Whatever tells the texts of two records apart, but for their parties and amounts.
auto WordingOf(const Record& record)
{
    return std::tuple(record.coinRecord ? uint256() : record.payloadId, record.type,
                      record.appHeader.nAppCmd, record.isStillLocked() ? record.lockedMonth : 0,
                      record.sealed, record.status.status == TransactionRecordStatus::Unsent);
}

// Statuses are stale after each block, and computing one takes the locks: filters must not pay
// that.
bool DependsOnStatus(int role, bool firstColumn)
{
    using Model = TransactionTableModel;
    // A filter that reads DateRole or AmountRole falls to the default and leaves a stale status
    // alone. With EditRole, only the status column needs a fresh one.
    switch (role) {
        case Qt::EditRole:
            return firstColumn;
        case Qt::DisplayRole:
        case Qt::DecorationRole:
        case Qt::ToolTipRole:
        case Qt::ForegroundRole:
        case Model::PlainTextRole:
        case Model::CountsForBalanceRole:
        case Model::AmountTextRole:
        case Model::StatusCodeRole:
            return true;
        default:
            return false;
    }
}

int AlignmentOf(const RecordColumn& column)
{
    return (column.isAmount ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter;
}

// Waits for the locks. Empty when the transaction has left the wallet or cannot be read.
template <typename Read>
QString ReadFromWallet(const CWallet& wallet, const uint256& hash, Read read)
{
    try {
        // The locks stay held while `read` runs, as it works on the wallet's own transaction. A
        // std::exception from it is logged and ends in the empty text, instead of escaping into
        // Qt.
        LOCK2(cs_main, wallet.cs_wallet);
        if (const CWalletTx* wtx = wallet.GetWalletTx(hash)) return read(*wtx);
    } catch (const std::exception& e) {
        LogPrintError("TransactionTableModel: cannot read %s: %s", hash.ToString(), e.what());
    }
    return "";
}
}  // namespace

TransactionTableModel::TransactionTableModel(ModelKind kind, CWallet* wallet, OptionsModel* options,
                                             AddressTableModel* addresses, QObject* parent)
    : QAbstractTableModel(parent),
      kind(kind),
      wallet(wallet),
      table(std::make_unique<RecordTable>(RecordTable::of(kind))),
      format(std::make_unique<RecordFormat>(*options, *addresses))
{
    redrawTimer.setSingleShot(true);
    redrawTimer.setInterval(REDRAW_DELAY_MS);
    connect(&redrawTimer, &QTimer::timeout, this, &TransactionTableModel::updateConfirmations);

    connect(options, &OptionsModel::displayUnitChanged, this,
            &TransactionTableModel::updateDisplayUnit);
    connect(addresses, &AddressTableModel::dataChanged, this, &TransactionTableModel::redrawSoon);
    connect(addresses, &AddressTableModel::rowsInserted, this, &TransactionTableModel::redrawSoon);
    connect(addresses, &AddressTableModel::rowsRemoved, this, &TransactionTableModel::redrawSoon);
}

// Defined here because the header only declares RecordTable and RecordFormat, and unique_ptr needs
// the full types to delete them.
TransactionTableModel::~TransactionTableModel() = default;

int TransactionTableModel::displayLimit()
{
    return static_cast<int>(GetNumberOption("-maxdisplaytxcount"));
}

void TransactionTableModel::setRecords(const QList<Record>& records, int limit)
{
    // Pointers are sorted and cut first, so only the records that stay are copied. With a limit of
    // 2, times 10, 30 and 20 leave 30 and 20; a limit of 0 leaves all three.
    std::vector<const Record*> chosen;
    for (const Record& record : records) {
        if (record.belongsTo(kind)) chosen.push_back(&record);
    }
    std::sort(chosen.begin(), chosen.end(), StandsAbove);
    if (limit > 0 && std::ssize(chosen) > limit) chosen.resize(limit);

    beginResetModel();
    rows.clear();
    places.clear();
    for (const Record* record : chosen) {
        rows.push_back(std::make_unique<Record>(*record));
        places[record->hash] = PlaceOf(*record);
    }
    endResetModel();
}

// A transaction whose row count and place are unchanged is overwritten in place. Otherwise its old
// rows go at once, and its new ones wait in `added` for a single insertion after the loop. One
// whose time has changed therefore leaves and comes back.
void TransactionTableModel::updateTransactions(const HistoryChanges& changes)
{
    Rows added;
    std::vector<uint256> replaced;
    std::vector<uint256> arrived;
    for (auto change = changes.begin(); change != changes.end(); ++change) {
        const uint256& hash = change.key();
        Rows fresh;
        for (const Record& record : change->records) {
            if (record.belongsTo(kind)) fresh.push_back(std::make_unique<Record>(record));
        }

        const auto [first, end] = rowsOf(hash);
        // After this test, equal counts mean that both sides have rows, so front() and at() below
        // are valid.
        if (first == end && fresh.empty()) continue;
        // In place, the rows stay selected.
        if (std::ssize(fresh) == end - first && PlaceOf(*fresh.front()) == places.at(hash)) {
            // The fresh records keep the order in which they came, so they must come sorted by
            // output.
            std::move(fresh.begin(), fresh.end(), rows.begin() + first);
            replaced.push_back(hash);
            continue;
        }
        if (first != end) {
            beginRemoveRows({}, first, end - 1);
            rows.erase(rows.begin() + first, rows.begin() + end);
            places.erase(hash);
            endRemoveRows();
        } else if (change->announce) {
            // Only a transaction that had no rows here counts as an arrival.
            arrived.push_back(hash);
        }
        std::move(fresh.begin(), fresh.end(), std::back_inserter(added));
    }
    // Insertion shifts rows, so those of the replaced transactions are looked up only afterwards.
    insertRecords(std::move(added));

    // One span covers all replaced transactions: rows 3 to 4 and row 10 give 3 to 10. With none
    // replaced, top stays above bottom and redraw() does nothing.
    int top = rowCount();
    int bottom = -1;
    for (const uint256& hash : replaced) {
        const auto [first, end] = rowsOf(hash);
        top = std::min(top, first);
        bottom = std::max(bottom, end - 1);
    }
    redraw(top, bottom);

    for (const uint256& hash : arrived) {
        // A receiver may have run the event loop, and with it the next changes.
        const auto [first, end] = rowsOf(hash);
        if (first != end) Q_EMIT rowsInserted(first, end - 1);
    }
}

// Rows above the transaction have a greater place, so the search stops at the first that has not.
// With times 9, 7, 7, 5 and both 7s from this hash, the result is {1, 3}. This needs sorted rows,
// and in `places` the place that they have now.
std::pair<int, int> TransactionTableModel::rowsOf(const uint256& hash) const
{
    const auto place = places.find(hash);
    if (place == places.end()) return {0, 0};
    const auto first = std::partition_point(
        rows.begin(), rows.end(), [&](const auto& row) { return place->second < PlaceOf(*row); });
    const auto end =
        std::find_if(first, rows.end(), [&](const auto& row) { return row->hash != hash; });
    return {first - rows.begin(), end - rows.begin()};
}

// Each insertion costs a view as much as all its rows, so the records go in as one block. Those of
// a rescan belong all over the table, and one change of layout then takes them there.
void TransactionTableModel::insertRecords(Rows added)
{
    if (added.empty()) return;
    std::sort(added.begin(), added.end(), StandsAbove);
    const auto at = std::lower_bound(rows.begin(), rows.end(), added.front(), StandsAbove);
    // The block fits in one piece if its last record still stands above the row that it is put
    // before. Between times 90 and 50, a block of 70 and 60 fits; 70 and 30 does not, as 30
    // belongs below 50.
    const bool inOrder = at == rows.end() || StandsAbove(added.back(), *at);

    const int first = static_cast<int>(at - rows.begin());
    beginInsertRows({}, first, first + static_cast<int>(added.size()) - 1);
    // This comes before the move, which leaves null pointers in `added`.
    for (const auto& record : added) places[record->hash] = PlaceOf(*record);
    rows.insert(at, std::move_iterator(added.begin()), std::move_iterator(added.end()));
    endInsertRows();
    if (!inOrder) restoreOrder();
}

void TransactionTableModel::restoreOrder()
{
    // The signal comes first because proxies and views may create persistent indexes in answer to
    // it, and the list below must contain them.
    Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
    const QModelIndexList before = persistentIndexList();
    std::vector<const Record*> followed;
    // Sorting moves the unique_ptrs but not the records, so these pointers stay good.
    for (const QModelIndex& old : before) followed.push_back(rows[old.row()].get());

    std::stable_sort(rows.begin(), rows.end(), StandsAbove);

    QModelIndexList after;
    for (int i = 0; i < before.size(); ++i) {
        // Found by its place and output index, a record that went from row 3 to row 1 gets an
        // index in row 1, in its old column.
        const auto row = std::lower_bound(rows.begin(), rows.end(), followed[i], StandsAbove);
        after.append(index(static_cast<int>(row - rows.begin()), before[i].column()));
    }
    changePersistentIndexList(before, after);
    Q_EMIT layoutChanged({}, VerticalSortHint);
}

// Computes nothing itself: views ask again for the cells they show, and data() renews stale
// statuses.
void TransactionTableModel::updateConfirmations()
{
    redraw(0, rowCount() - 1);
}

void TransactionTableModel::refreshAllStatuses()
{
    // Holding both locks lets the attempts in refreshStatus() succeed, which needs locks that
    // their holder may take again.
    LOCK2(cs_main, wallet->cs_wallet);
    for (const auto& record : rows) refreshStatus(*record);
}

QStringList TransactionTableModel::longestAmounts(int firstRow, int lastRow) const
{
    // Formatting them all would take too long.
    std::map<uint256, std::pair<CAmount, const Record*>> largest;
    for (int row = firstRow; row <= lastRow; ++row) {
        const Record& record = *rows[row];
        auto& [amount, owner] = largest[record.coinRecord ? uint256() : record.payloadId];
        // Amounts are taken as negative so that the minus sign counts in the length: of 5, -12 and
        // 7 units of an asset, -12 stays. A null owner marks a new entry, so a lone amount of 0 is
        // kept too.
        const CAmount negative = -std::abs(table->amount.value(record));
        if (owner && amount <= negative) continue;
        amount = negative;
        owner = &record;
    }
    QStringList texts;
    for (const auto& [currency, entry] : largest) {
        const auto& [amount, owner] = entry;
        texts << "[" + ((*format).*table->amount.text)(*owner, amount, RecordFormat::Shown) + "]";
    }
    return texts;
}

QStringList TransactionTableModel::distinctTexts(int column, int firstRow, int lastRow) const
{
    QStringList texts;
    std::set<decltype(WordingOf({}))> known;
    for (int row = firstRow; row <= lastRow; ++row) {
        const Record& record = *rows[row];
        // Only the first row of each wording is formatted. A column whose text comes to depend on
        // something more needs it added to WordingOf(), or texts will be missing.
        if (!known.insert(WordingOf(record)).second) continue;
        texts << table->columns[column].text(*format, record).toString();
    }
    return texts;
}

void TransactionTableModel::refreshStatus(Record& record) const
{
    if (!record.statusUpdateNeeded()) return;
    // Views reach this through data(), so it must not wait. A busy lock leaves the old status and
    // books a redraw, which tries again. The locks are taken in the same order as in
    // refreshAllStatuses(). A transaction that has left the wallet keeps its last status.
    TRY_LOCK(cs_main, mainLock);
    if (!mainLock) return redrawSoon();
    TRY_LOCK(wallet->cs_wallet, walletLock);
    if (!walletLock) return redrawSoon();
    if (const CWalletTx* wtx = wallet->GetWalletTx(record.hash)) record.updateStatus(*wtx);
}

void TransactionTableModel::updateDisplayUnit()
{
    for (int i = 0; i < columnCount(); ++i) {
        RecordColumn& column = table->columns[i];
        if (!column.isAmount) continue;
        column.title = QuenaryUnits::getAmountColumnTitle(format->displayUnit());
        Q_EMIT headerDataChanged(Qt::Horizontal, i, i);
    }
    redraw(0, rowCount() - 1);
}

void TransactionTableModel::redraw(int firstRow, int lastRow)
{
    // An empty table asks for 0 to -1, which has no cells to name.
    if (firstRow > lastRow) return;
    Q_EMIT dataChanged(index(firstRow, 0), index(lastRow, columnCount() - 1));
}

void TransactionTableModel::redrawSoon() const
{
    // A running timer is not restarted, or a steady stream of calls could put off the redraw for
    // ever. It comes about 250 ms after the first call.
    if (!redrawTimer.isActive()) redrawTimer.start();
}

int TransactionTableModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : static_cast<int>(rows.size());
}

int TransactionTableModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : static_cast<int>(table->columns.size());
}

QVariant TransactionTableModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid() || index.row() >= rowCount()) return {};
    Record& record = *rows[index.row()];
    // Must precede the formatting, which may read record.status.
    if (DependsOnStatus(role, index.column() == StatusColumn)) refreshStatus(record);

    const RecordColumn& column = table->columns[index.column()];
    const auto cell = [&](const RecordColumn::Cell& value) {
        // A column may lack a function; the invalid QVariant then leaves the matter to the view's
        // default.
        return value ? value(*format, record) : QVariant();
    };
    switch (role) {
        case Qt::DisplayRole:
            return cell(column.text);
        case Qt::EditRole:
            return cell(column.sortKey);
        case Qt::DecorationRole:
            return cell(column.decoration);
        case Qt::ToolTipRole: {
            // The column may be too narrow for its text.
            const QString text = cell(column.text).toString().trimmed();
            const QString toolTip = format->formatTooltip(record);
            return toolTip.contains(text) ? toolTip : toolTip + "\n" + text;
        }
        case Qt::FontRole: {
            const QString address = format->formatAssetsAddress(record);
            const bool isShown = column.mayShowAddress && !address.isEmpty() &&
                                 cell(column.text).toString().contains(address);
            return isShown ? GUIUtil::fixedPitchFont() : QVariant();
        }
        case Qt::TextAlignmentRole:
            return AlignmentOf(column);
        case Qt::ForegroundRole: {
            // A colour for the whole row goes before the column's own.
            const QVariant color = cell(table->rowColor);
            return color.isValid() ? color : cell(column.color);
        }
        default:
            return role >= Qt::UserRole ? roleData(record, role) : QVariant();
    }
}

QVariant TransactionTableModel::roleData(const Record& record, int role) const
{
    switch (role) {
        // The range relies on FirstDistribute, AddDistribute and PutCandy being neighbours in
        // Type. In the history a FirstDistribute row, type 13, reports 2, so the filter's bit for
        // SentToAddress, 1 << 2 = 4, lets it pass. Other tables report 13.
        case TypeRole: {
            // The history's filter for payments finds these as well.
            const bool paysAssets =
                record.type >= Record::FirstDistribute && record.type <= Record::PutCandy;
            return int{kind == ModelKind::History && paysAssets ? Record::SentToAddress
                                                                : record.type};
        }
        case DateRole:
            return format->formatTxDate(record);
        case WatchOnlyRole:
            return record.involvesWatchAddress;
        case DetailsHtmlRole:
            return ReadFromWallet(*wallet, record.hash, [&](const CWalletTx& wtx) {
                return TransactionDesc::toHTML(*wallet, wtx, record, format->displayUnit(), kind);
            });
        case AddressRole:
            return format->formatAssetsAddress(record);
        case LabelRole:
            return format->label(record);
        case AmountRole:
            return qint64{table->amount.value(record)};
        case TxIdRole:
            return record.getTxID();
        case TxHashRole:
            return QString::fromStdString(record.hash.ToString());
        case TxHexRole:
            return ReadFromWallet(*wallet, record.hash, [](const CWalletTx& wtx) {
                return QString::fromStdString(EncodeHexTx(wtx));
            });
        case PlainTextRole:
            return format->formatSummary(
                record,
                format->formatAmount(record, table->amount.value(record), RecordFormat::Copied));
        case CountsForBalanceRole:
            return record.status.countsForBalance;
        case AmountTextRole:
            return table->amount.format(*format, record, RecordFormat::Copied);
        case StatusCodeRole:
            return int{record.status.status};
        case LockedMonthRole:
            return format->formatLockedMonth(record);
        case AssetNameRole:
            return format->formatAssetsName(record);
        case AppNameRole:
            return QString::fromStdString(record.appData.appName);
        // One field answers both roles, so the caller must know from the row whether it got an
        // application's id or an asset's.
        case AppIdRole:
        case AssetIdRole:
            return QString::fromStdString(record.payloadId.ToString());
        case AssetDecimalsRole:
            return int{record.assetData.decimals};
        case AssetUnitRole:
            return record.coinRecord ? gStrKova
                                     : QString::fromStdString(record.assetData.assetUnit);
        case PlainCoinRole:
            return record.coinRecord;
        case CurrencyRole:
            return format->formatCurrency(record);
        case TypeTextRole:
            return format->formatTxTypeAndLock(record);
        default:
            return {};
    }
}

QVariant TransactionTableModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    // A section outside the table must not reach columns[section], which checks nothing.
    if (orientation != Qt::Horizontal || section < 0 || section >= columnCount()) return {};
    const RecordColumn& column = table->columns[section];
    switch (role) {
        case Qt::DisplayRole:
            return column.title;
        case Qt::TextAlignmentRole:
            return AlignmentOf(column) | Qt::TextWordWrap;
        case Qt::ToolTipRole:
            return column.tooltip.isEmpty() ? QVariant() : column.tooltip;
        default:
            return {};
    }
}
