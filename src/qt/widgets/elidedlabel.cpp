#include "qt/widgets/elidedlabel.h"

#include "qt/util/outsidetext.h"

#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>

ElidedLabel::ElidedLabel(QWidget* parent) : QLabel(parent)
{
    setTextFormat(Qt::PlainText);
}

QSize ElidedLabel::minimumSizeHint() const
{
    return QLabel::minimumSizeHint().boundedTo({leastWidth(), QWIDGETSIZE_MAX});
}

bool ElidedLabel::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip && !fits()) {
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(),
                           OutsideText::toolTip(text()), this);
        return true;
    }
    return QLabel::event(event);
}

void ElidedLabel::paintEvent(QPaintEvent* event)
{
    if (fits()) return QLabel::paintEvent(event);
    QPainter painter(this);
    painter.drawText(contentsRect(), static_cast<int>(alignment()), shortened());
}

QString ElidedLabel::shortened() const
{
    return fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width());
}

QString AmountLabel::shortened() const
{
    return QChar(0x2026);
}

int AmountLabel::leastWidth() const
{
    return fontMetrics().horizontalAdvance("9 999 999 999 999.9999 “kilogramme”");
}
