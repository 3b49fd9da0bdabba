#include "qt/widgets/columnfitter.h"

#include <QEvent>
#include <QHeaderView>
#include <QTableView>

#include <algorithm>
#include <numeric>
#include <utility>

namespace
{
// What is left of a column for which there is no room at all.
constexpr int NARROWEST = 30;

int SumOf(const std::vector<int>& widths)
{
    return std::accumulate(widths.begin(), widths.end(), 0);
}

// Cuts the widest down to one level, but none below its floor.
std::vector<int> Lowered(std::vector<int> widths, const std::vector<int>& floors, int room)
{
    for (int level = *std::ranges::max_element(widths); level > 0 && SumOf(widths) > room;
         --level) {
        for (size_t i = 0; i < widths.size(); ++i) {
            widths[i] = std::max(std::min(widths[i], level), floors[i]);
        }
    }
    return widths;
}
}  // namespace

ColumnFitter::ColumnFitter(QTableView* table, std::vector<Width> widths, int stretchedColumn)
    : QObject(table),
      table(table),
      widths(std::move(widths)),
      stretchedColumn(stretchedColumn),
      fitted(this->widths.size())
{
    QHeaderView* const header = table->horizontalHeader();
    header->setMinimumSectionSize(NARROWEST);
    header->setSectionResizeMode(QHeaderView::Interactive);
    header->setSectionResizeMode(stretchedColumn, QHeaderView::Stretch);
    table->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    table->viewport()->installEventFilter(this);
    connect(header, &QHeaderView::sectionResized, this, &ColumnFitter::limitToRoom);
    fit();
}

void ColumnFitter::widen(int column, const Width& width)
{
    auto& [usual, least, spare] = widths[column];
    if (usual >= width.usual && least >= width.least) return;
    usual = std::max(usual, width.usual);
    least = std::max(least, width.least);
    fit();
}

void ColumnFitter::fit()
{
    fitting = true;
    hideSpareColumns();
    const std::vector<int> before = std::exchange(fitted, fittingWidths());
    const auto apply = [&](auto isDue) {
        for (int i = 0; i < std::ssize(fitted); ++i) {
            if (i != stretchedColumn && fitted[i] > 0 && isDue(i)) {
                table->setColumnWidth(i, fitted[i]);
            }
        }
    };
    apply([&](int i) { return fitted[i] != before[i]; });
    // The widths that the user chose for the other columns hold as long as there is room for them.
    if (lack() > 0) apply([](int) { return true; });
    fitting = false;
}

void ColumnFitter::hideSpareColumns()
{
    int least = 0;
    for (int i = 0; i < std::ssize(widths); ++i) {
        if (widths[i].spare || !table->isColumnHidden(i)) least += widths[i].least;
    }
    for (int i = 0; i < std::ssize(widths); ++i) {
        if (widths[i].spare) table->setColumnHidden(i, least > table->viewport()->width());
    }
}

std::vector<int> ColumnFitter::fittingWidths() const
{
    std::vector<int> result, least, firm, narrowest;
    for (int i = 0; i < std::ssize(widths); ++i) {
        const auto [usualWidth, leastWidth, spare] = widths[i];
        const bool shown = !table->isColumnHidden(i);
        result.push_back(shown ? usualWidth : 0);
        least.push_back(shown ? leastWidth : 0);
        narrowest.push_back(shown ? NARROWEST : 0);
        firm.push_back(usualWidth == leastWidth ? least[i] : narrowest[i]);
    }
    for (const auto& floors : {least, firm, narrowest}) {
        result = Lowered(result, floors, table->viewport()->width());
    }
    return result;
}

int ColumnFitter::lack() const
{
    int taken = widths[stretchedColumn].least;
    for (int i = 0; i < std::ssize(widths); ++i) {
        if (i != stretchedColumn) taken += table->columnWidth(i);
    }
    return taken - table->viewport()->width();
}

void ColumnFitter::limitToRoom(int column)
{
    if (fitting || column == stretchedColumn || table->isColumnHidden(column) || lack() <= 0)
        return;
    table->setColumnWidth(column, std::max(NARROWEST, table->columnWidth(column) - lack()));
}

bool ColumnFitter::eventFilter(QObject* viewport, QEvent* event)
{
    if (event->type() == QEvent::Resize) fit();
    return QObject::eventFilter(viewport, event);
}
