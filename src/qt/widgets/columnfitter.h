#pragma once

#include <QObject>

#include <vector>

class QTableView;

// Keeps all columns of a table in sight, whatever its size: an amount that the edge cuts off would
// read as a smaller one.
//
// One column takes the room that the others leave. Where there is too little, the widest columns
// give way first, each down to its least width, and spare ones are hidden before the others get
// less than that. Those that have but one width are cut last. The user may resize columns within
// that room.
class ColumnFitter : public QObject
{
public:
    struct Width {
        int usual;
        int least;
        bool spare = false;
    };

    // One for each column of the table's model. The table owns this.
    ColumnFitter(QTableView* table, std::vector<Width> widths, int stretchedColumn);

    // From now on the column's two widths are no smaller than these.
    void widen(int column, const Width& width);
    // To be called when a column was shown or hidden.
    void fit();

protected:
    bool eventFilter(QObject* viewport, QEvent* event) override;

private:
    void hideSpareColumns();
    std::vector<int> fittingWidths() const;
    // What is missing for the stretched column to have its least width.
    int lack() const;
    void limitToRoom(int column);

    QTableView* const table;
    std::vector<Width> widths;
    const int stretchedColumn;
    std::vector<int> fitted;
    bool fitting = false;
};
