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

bool Fits(const QStyleOptionViewItem& option)
{
    return option.fontMetrics.horizontalAdvance(option.text) <= RoomForText(option);
}

// Shortens the text before the tail.
void ShortenTo(QStyleOptionViewItem* option, qsizetype tailStart)
{
    const QString tail = option->text.mid(tailStart);
    option->text = option->fontMetrics.elidedText(
                       option->text.left(tailStart), Qt::ElideRight,
                       RoomForText(*option) - option->fontMetrics.horizontalAdvance(tail)) +
                   tail;
}
}  // namespace

int WidthFor(const QString& text, const QWidget* view)
{
    view->ensurePolished();  // gives it its font
    QStyleOptionViewItem cell;
    cell.initFrom(view);
    cell.widget = view;
    cell.font = view->font();
    cell.features = QStyleOptionViewItem::HasDisplay;
    cell.text = text;
    constexpr int GRID_LINE = 1;
    return view->style()->sizeFromContents(QStyle::CT_ItemViewItem, &cell, {}, view).width() +
           GRID_LINE;
}

void AmountDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                           const QModelIndex& index) const
{
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    if (!Fits(cell)) cell.text = QChar(0x2026);
    cell.widget->style()->drawControl(QStyle::CE_ItemViewItem, &cell, painter, cell.widget);
}

void DateDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    if (!Fits(*option)) option->text = option->text.section(' ', 0, 0);
}

void AddressDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    option->textElideMode = Qt::ElideMiddle;
}

void AssetDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    if (Fits(*option)) return;
    const qsizetype name = option->text.indexOf(' ') + 1;
    const qsizetype number = option->text.lastIndexOf(' ') + 1;
    if (name >= number) return;
    option->text.remove(0, name);
    // The quotation mark closes the name, and so may a sign that ends its direction.
    qsizetype end = number - name - 2;
    if (end > 0 && option->text.at(end - 1) == QChar(0x2069)) --end;
    ShortenTo(option, end);
}

void TypeDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    const qsizetype lock = option->text.indexOf(" [");
    if (lock > 0 && !Fits(*option)) ShortenTo(option, lock);
}
