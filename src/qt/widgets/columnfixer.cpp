#include "qt/widgets/columnfixer.h"

#include <QHeaderView>
#include <QTableView>

#include <algorithm>

namespace GUIUtil
{
TableViewLastColumnResizingFixer::TableViewLastColumnResizingFixer(QTableView* table,
                                                                   int lastColumnMinimumWidth,
                                                                   int allColumnsMinimumWidth,
                                                                   QObject* parent)
    : QObject(parent),
      table(table),
      lastColumnMinimumWidth(lastColumnMinimumWidth),
      columnCount(table->horizontalHeader()->count()),
      stretchColumn(columnCount - 2)
{
    QHeaderView* const header = table->horizontalHeader();
    header->setMinimumSectionSize(allColumnsMinimumWidth);
    for (int column = std::max(stretchColumn, 0); column < columnCount; ++column) {
        header->setSectionResizeMode(column, QHeaderView::Interactive);
    }
    connect(header, &QHeaderView::sectionResized, this,
            &TableViewLastColumnResizingFixer::on_sectionResized);
    connect(header, &QHeaderView::geometriesChanged, this,
            &TableViewLastColumnResizingFixer::on_geometriesChanged);
}

void TableViewLastColumnResizingFixer::stretchColumnWidth(int column)
{
    stretchColumn = column;
    fitColumn(column);
}

int TableViewLastColumnResizingFixer::getAvailableWidthForColumn(int column) const
{
    const QHeaderView* const header = table->horizontalHeader();
    if (header->width() <= 0) return lastColumnMinimumWidth;
    return std::max(lastColumnMinimumWidth,
                    header->width() - columnsWidth() + header->sectionSize(column));
}

int TableViewLastColumnResizingFixer::columnsWidth() const
{
    int width = 0;
    for (int column = 0; column < columnCount; ++column) width += table->columnWidth(column);
    return width;
}

void TableViewLastColumnResizingFixer::fitColumn(int column)
{
    following = false;
    table->setColumnWidth(column, getAvailableWidthForColumn(column));
    following = true;
}

void TableViewLastColumnResizingFixer::adjustTableColumnsWidth()
{
    fitColumn(columnCount - 1);
    if (table->horizontalHeader()->width() < columnsWidth()) fitColumn(stretchColumn);
}

void TableViewLastColumnResizingFixer::on_sectionResized(int logicalIndex, int, int newSize)
{
    if (!following) return;
    adjustTableColumnsWidth();
    if (newSize > getAvailableWidthForColumn(logicalIndex)) fitColumn(logicalIndex);
}

void TableViewLastColumnResizingFixer::on_geometriesChanged()
{
    if (following && columnsWidth() != table->horizontalHeader()->width()) fitColumn(stretchColumn);
}
}  // namespace GUIUtil
