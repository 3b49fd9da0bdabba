#include "qt/pages/masternodes/masternodetable.h"

#include "qt/util/outsidetext.h"

#include <QHash>
#include <QHeaderView>

#include <tuple>

namespace
{
class Item : public QTableWidgetItem
{
public:
    explicit Item(const MasternodeCell& cell) : cell(cell) {}

    QVariant data(int role) const override
    {
        if (role == Qt::ToolTipRole) return OutsideText::toolTip(cell.text);
        if (role == MasternodeTable::KeyRole) return cell.key;
        return role == Qt::DisplayRole ? cell.text : QVariant();
    }

    bool operator<(const QTableWidgetItem& item) const override
    {
        const MasternodeCell& other = static_cast<const Item&>(item).cell;
        return std::tie(cell.number, cell.text) < std::tie(other.number, other.text);
    }

private:
    const MasternodeCell cell;
};
}  // namespace

MasternodeTable::MasternodeTable(const std::vector<Column>& columns, QWidget* parent)
    : QTableWidget(0, static_cast<int>(columns.size()), parent)
{
    for (int i = 0; i < columnCount(); ++i) {
        setHorizontalHeaderItem(i, new QTableWidgetItem(columns[i].title));
        if (columns[i].width) setColumnWidth(i, columns[i].width);
    }
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setStretchLastSection(true);
    verticalHeader()->hide();
    setEditTriggers(NoEditTriggers);
    setAlternatingRowColors(true);
    setSelectionBehavior(SelectRows);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setTextElideMode(Qt::ElideMiddle);  // an address is known by both its ends
    sortByColumn(0, Qt::AscendingOrder);
    setSortingEnabled(true);
}

void MasternodeTable::setRows(const std::vector<MasternodeRow>& rows)
{
    setSortingEnabled(false);
    selectionModel()->clear();  // with the current cell, which Ctrl+C would copy
    setRowCount(static_cast<int>(rows.size()));
    {
        // The sorting tells the view of all cells at once.
        const QSignalBlocker quiet(model());
        for (int i = 0; i < rowCount(); ++i) fill(i, rows[i]);
    }
    setSortingEnabled(true);
}

void MasternodeTable::updateRows(const std::vector<MasternodeRow>& rows)
{
    QHash<QByteArray, int> indexes;
    for (int i = 0; i < rowCount(); ++i) {
        indexes.insert(item(i, 0)->data(KeyRole).toByteArray(), i);
    }

    setSortingEnabled(false);
    for (const MasternodeRow& row : rows) {
        const QByteArray& key = row.front().key;
        if (!indexes.contains(key)) {
            indexes.insert(key, rowCount());
            insertRow(rowCount());
        }
        fill(indexes[key], row);
    }
    setSortingEnabled(true);
}

void MasternodeTable::fill(int index, const MasternodeRow& row)
{
    for (int column = 0; column < columnCount(); ++column) {
        setItem(index, column, new Item(row[column]));
    }
}
