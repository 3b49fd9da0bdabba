#include "qt/models/history/transactionfilterproxy.h"

#include "qt/models/history/transactiontablemodel.h"
#include "util/strencodings.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{
using Model = TransactionTableModel;

constexpr std::pair<qint64, qint64> ALL_TIME = {0, 0xFFFFFFFF};

bool Contains(const QModelIndex& row, int role, const QString& text)
{
    return text.isEmpty() || row.data(role).toString().contains(text, Qt::CaseInsensitive);
}

bool ContainsOrLabelDoes(const QModelIndex& row, int role, const QString& text)
{
    return Contains(row, role, text) || Contains(row, Model::LabelRole, text);
}
}  // namespace

const QDateTime TransactionFilterProxy::MIN_DATE = QDateTime::fromSecsSinceEpoch(ALL_TIME.first);
const QDateTime TransactionFilterProxy::MAX_DATE = QDateTime::fromSecsSinceEpoch(ALL_TIME.second);

TransactionFilterProxy::TransactionFilterProxy(QObject* parent)
    : QSortFilterProxyModel(parent), range(ALL_TIME)
{
}

template <typename Value>
void TransactionFilterProxy::setFilter(Value& filter, const Value& value)
{
    if (filter == value) return;
    filter = value;
    if (!sourceModel()) return;
    sortKeys.resize(sourceModel()->rowCount());
    // One change of layout: invalidateFilter would tell the view of each run of rows on its own.
    invalidate();
    sortKeys = {};
}

void TransactionFilterProxy::setDateRange(const QDateTime& from, const QDateTime& to)
{
    setFilter(range, {from.toSecsSinceEpoch(), to.toSecsSinceEpoch()});
}

void TransactionFilterProxy::setAssetsNamePrefix(const QString& text)
{
    setFilter(assetsNamePrefix, text);
}

void TransactionFilterProxy::setAddressPrefix(const QString& text)
{
    setFilter(addressPrefix, text);
}

void TransactionFilterProxy::setApplicationsNamePrefix(const QString& text)
{
    setFilter(applicationsNamePrefix, text);
}

void TransactionFilterProxy::setApplicationsIdPrefix(const QString& text)
{
    setFilter(applicationsIdPrefix, text);
}

void TransactionFilterProxy::setTypeFilter(quint32 modes)
{
    setFilter(typeFilter, modes);
}

void TransactionFilterProxy::setMinAmount(CAmount coins, const QString& assetsAmountText)
{
    setFilter(minimum, {coins, assetsAmountText});
}

void TransactionFilterProxy::setWatchOnlyFilter(WatchOnlyFilter filter)
{
    setFilter(watchOnlyFilter, filter);
}

void TransactionFilterProxy::setShowInactive(bool show)
{
    setFilter(showInactive, show);
}

int TransactionFilterProxy::rowCount(const QModelIndex& parent) const
{
    const int count = QSortFilterProxyModel::rowCount(parent);
    return limit == -1 ? count : std::min(count, limit);
}

// A role is read only when its filter is in force.
bool TransactionFilterProxy::filterAcceptsRow(int sourceRow, const QModelIndex& sourceParent) const
{
    const QModelIndex row = sourceModel()->index(sourceRow, 0, sourceParent);
    if (!showInactive &&
        row.data(Model::StatusCodeRole).toInt() == TransactionRecordStatus::Conflicted) {
        return false;
    }
    if (filterType && typeFilter != ALL_TYPES &&
        (typeFilter & typeBit(row.data(Model::TypeRole).toInt())) == 0) {
        return false;
    }
    if (watchOnlyFilter != WatchOnlyFilter_All &&
        row.data(Model::WatchOnlyRole).toBool() != (watchOnlyFilter == WatchOnlyFilter_Yes)) {
        return false;
    }
    if (range != ALL_TIME) {
        const qint64 time = row.siblingAtColumn(Model::DateColumn).data(Qt::EditRole).toLongLong();
        if (time < range.first || time > range.second) return false;
    }
    return ContainsOrLabelDoes(row, Model::AddressRole, addressPrefix) &&
           ContainsOrLabelDoes(row, Model::AppIdRole, applicationsIdPrefix) &&
           ContainsOrLabelDoes(row, Model::AppNameRole, applicationsNamePrefix) &&
           Contains(row, Model::AssetNameRole, assetsNamePrefix) && reachesMinimum(row);
}

bool TransactionFilterProxy::reachesMinimum(const QModelIndex& row) const
{
    if (minimum == Minimum()) return true;
    const qint64 amount = std::abs(row.data(Model::AmountRole).toLongLong());
    if (row.data(Model::PlainCoinRole).toBool()) return amount >= minimum.coins;
    const int decimals = row.data(Model::AssetDecimalsRole).toInt();
    int64_t least = 0;
    if (!ParseFixedPoint(minimum.assetText.toStdString(), decimals, &least)) {
        // Too fine for the asset is no minimum; more than there can be of it is one.
        return minimum.assetText.toDouble() * std::pow(10.0, decimals) <
               static_cast<double>(MAX_ASSETS);
    }
    return amount >= least;
}

bool TransactionFilterProxy::lessThan(const QModelIndex& left, const QModelIndex& right) const
{
    if (left.column() != Model::StatusColumn) {
        const QVariant a = sortKey(left);
        const QVariant b = sortKey(right);
        if (a != b) {
            return a.userType() == QMetaType::QString ? a.toString() < b.toString()
                                                      : a.toLongLong() < b.toLongLong();
        }
    }
    return left.row() > right.row();  // the source has the newest first
}

QVariant TransactionFilterProxy::sortKey(const QModelIndex& cell) const
{
    if (cell.row() >= std::ssize(sortKeys)) return cell.data(Qt::EditRole);
    QVariant& key = sortKeys[cell.row()];
    if (!key.isValid()) key = cell.data(Qt::EditRole);
    return key;
}
