#pragma once

#include <QObject>

class QTableView;

namespace GUIUtil
{
// Keeps a table's columns filling its width while the user resizes them. Make it once the table
// has its model; it starts to follow the header with the first stretchColumnWidth.
class TableViewLastColumnResizingFixer : public QObject
{
    Q_OBJECT

public:
    TableViewLastColumnResizingFixer(QTableView* table, int lastColumnMinimumWidth,
                                     int allColumnsMinimumWidth, QObject* parent);

    // Gives that column the width that the others leave, now and when the table is resized.
    void stretchColumnWidth(int column);
    int getAvailableWidthForColumn(int column) const;

private:
    int columnsWidth() const;
    void fitColumn(int column);
    void adjustTableColumnsWidth();
    void on_sectionResized(int logicalIndex, int oldSize, int newSize);
    void on_geometriesChanged();

    QTableView* const table;
    const int lastColumnMinimumWidth;
    const int columnCount;
    int stretchColumn;
    bool following = false;  // off while it resizes a column itself
};
}  // namespace GUIUtil
