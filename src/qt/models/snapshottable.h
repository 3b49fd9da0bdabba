#pragma once

#include "qt/util/outsidetext.h"

#include <QAbstractTableModel>

#include <algorithm>
#include <map>
#include <set>
#include <type_traits>
#include <vector>

// A sortable table of copies of what the node has, renewed as a whole. A row is known by its
// key(): a selection stays on it wherever it moves, and ends when it goes.
//
// Window thread only.
template <typename Row>
class SnapshotTable : public QAbstractTableModel
{
public:
    using Key = std::decay_t<decltype(std::declval<Row>().key())>;

    int rowCount(const QModelIndex& parent = {}) const override
    {
        return parent.isValid() ? 0 : static_cast<int>(rows.size());
    }

    int columnCount(const QModelIndex& parent = {}) const override
    {
        return parent.isValid() ? 0 : static_cast<int>(columns.size());
    }

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override
    {
        if (!index.isValid()) return {};
        const Column& column = columns[index.column()];
        const auto value = [&] { return column.value(rows[index.row()]); };
        if (role == Qt::DisplayRole) return value();
        if (role == Qt::ToolTipRole) return OutsideText::toolTip(value().toString());
        return role == Qt::TextAlignmentRole ? column.alignment : QVariant();
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation != Qt::Horizontal || !isColumn(section)) return {};
        if (role == Qt::DisplayRole) return columns[section].title;
        return role == Qt::TextAlignmentRole ? columns[section].alignment : QVariant();
    }

    // Equal rows keep the node's order, as all do for a column that does not exist.
    void sort(int column, Qt::SortOrder order) override
    {
        sortColumn = column;
        sortOrder = order;
        refresh();
    }

    void refresh()
    {
        std::vector<Row> fresh = takeSnapshot();
        sortRows(fresh);
        Places places;
        for (int row = 0; const Row& entry : fresh) places.emplace(entry.key(), row++);

        removeGone(places);
        appendNew(fresh);
        rearrange(std::move(fresh), places);
        if (!rows.empty())
            Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
    }

    // Null for a row that does not exist; valid until the next refresh.
    const Row* recordAt(int row) const
    {
        return row >= 0 && row < rowCount() ? &rows[row] : nullptr;
    }

protected:
    struct Column {
        QString title;
        QVariant (*value)(const Row&);
        bool (*less)(const Row&, const Row&);
        QVariant alignment = {};
    };

    SnapshotTable(std::vector<Column> columns, QObject* parent)
        : QAbstractTableModel(parent), columns(std::move(columns))
    {
    }

    // In the node's order; no two have the same key.
    virtual std::vector<Row> takeSnapshot() const = 0;

private:
    using Places = std::map<Key, int>;

    bool isColumn(int column) const { return column >= 0 && column < columnCount(); }

    void sortRows(std::vector<Row>& fresh) const
    {
        if (!isColumn(sortColumn)) return;
        const auto less = columns[sortColumn].less;
        std::stable_sort(fresh.begin(), fresh.end(), [&](const Row& left, const Row& right) {
            return sortOrder == Qt::AscendingOrder ? less(left, right) : less(right, left);
        });
    }

    void removeGone(const Places& places)
    {
        const auto gone = [&](int row) { return !places.contains(rows[row].key()); };
        for (int last = rowCount() - 1; last >= 0; --last) {
            if (!gone(last)) continue;
            int first = last;
            while (first > 0 && gone(first - 1)) --first;
            beginRemoveRows({}, first, last);
            rows.erase(rows.begin() + first, rows.begin() + last + 1);
            endRemoveRows();
            last = first;
        }
    }

    void appendNew(const std::vector<Row>& fresh)
    {
        if (fresh.size() == rows.size()) return;
        std::set<Key> known;
        for (const Row& entry : rows) known.insert(entry.key());
        beginInsertRows({}, rowCount(), static_cast<int>(fresh.size()) - 1);
        for (const Row& entry : fresh) {
            if (!known.contains(entry.key())) rows.push_back(entry);
        }
        endInsertRows();
    }

    // Both lists have the same keys by now.
    void rearrange(std::vector<Row> fresh, const Places& places)
    {
        if (std::ranges::equal(rows, fresh, {}, &Row::key, &Row::key)) {
            rows = std::move(fresh);
            return;
        }
        Q_EMIT layoutAboutToBeChanged();
        const QModelIndexList before = persistentIndexList();
        QModelIndexList after;
        for (const QModelIndex& cell : before) {
            after << index(places.at(rows[cell.row()].key()), cell.column());
        }
        rows = std::move(fresh);
        changePersistentIndexList(before, after);
        Q_EMIT layoutChanged();
    }

    const std::vector<Column> columns;
    std::vector<Row> rows;
    int sortColumn = -1;
    Qt::SortOrder sortOrder = Qt::AscendingOrder;
};
