#include "qt/widgets/celldelegates.h"

#include <QStyle>

namespace
{
// On each side of the text, besides what the style sheet leaves free.
int MarginOf(const QWidget* view)
{
    return view->style()->pixelMetric(QStyle::PM_FocusFrameHMargin, nullptr, view) + 1;
}

int RoomForText(const QStyleOptionViewItem& option)
{
    const QStyle* const style = option.widget->style();
    return style->subElementRect(QStyle::SE_ItemViewItemText, &option, option.widget).width() -
           2 * MarginOf(option.widget);
}
}  // namespace

int AmountDelegate::widthFor(const QString& amount, const QWidget* view)
{
    constexpr int STYLED_PADDING = 6;  // on each side, as much as any table has
    return view->fontMetrics().horizontalAdvance(amount) + 2 * (MarginOf(view) + STYLED_PADDING);
}

void AmountDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                           const QModelIndex& index) const
{
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    if (cell.fontMetrics.horizontalAdvance(cell.text) > RoomForText(cell)) {
        cell.text = QChar(0x2026);
    }
    cell.widget->style()->drawControl(QStyle::CE_ItemViewItem, &cell, painter, cell.widget);
}

void AddressDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    option->textElideMode = Qt::ElideMiddle;
}

void AssetDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    // The quotation mark closes the name, and so may a sign that ends its direction.
    qsizetype end = option->text.lastIndexOf(' ') - 1;
    if (end < 1) return;
    if (option->text.at(end - 1) == QChar(0x2069)) --end;
    const QString tail = option->text.mid(end);
    option->text = option->fontMetrics.elidedText(
                       option->text.left(end), Qt::ElideRight,
                       RoomForText(*option) - option->fontMetrics.horizontalAdvance(tail)) +
                   tail;
}
