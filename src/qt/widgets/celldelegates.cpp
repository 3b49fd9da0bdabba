#include "qt/widgets/celldelegates.h"

#include <QStyle>

namespace
{
int RoomForText(const QStyleOptionViewItem& option)
{
    const QStyle* const style = option.widget->style();
    // The style leaves that free on each side.
    const int margin = style->pixelMetric(QStyle::PM_FocusFrameHMargin, &option, option.widget) + 1;
    return style->subElementRect(QStyle::SE_ItemViewItemText, &option, option.widget).width() -
           2 * margin;
}
}  // namespace

int AmountDelegate::widthFor(const QString& amount, const QWidget* view)
{
    QStyleOptionViewItem cell;
    cell.initFrom(view);
    cell.widget = view;
    cell.font = view->font();
    cell.features = QStyleOptionViewItem::HasDisplay;
    cell.text = amount;
    return view->style()->sizeFromContents(QStyle::CT_ItemViewItem, &cell, {}, view).width();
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
