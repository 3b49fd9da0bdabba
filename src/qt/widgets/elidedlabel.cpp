#include "qt/widgets/elidedlabel.h"

#include "qt/util/outsidetext.h"

#include <QHelpEvent>
#include <QPainter>
#include <QToolTip>

ElidedLabel::ElidedLabel(QWidget* parent) : QLabel(parent)
{
    setTextFormat(Qt::PlainText);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
}

void ElidedLabel::setFullText(const QString& text)
{
    fullText = text;
    showWhatFits();
}

void ElidedLabel::resizeEvent(QResizeEvent* event)
{
    QLabel::resizeEvent(event);
    showWhatFits();
}

void ElidedLabel::showWhatFits()
{
    const QString fitting =
        fontMetrics().elidedText(fullText, Qt::ElideRight, contentsRect().width());
    setText(fitting);
    setToolTip(fitting == fullText ? QString() : OutsideText::toolTip(fullText));
}

QSize AmountLabel::minimumSizeHint() const
{
    constexpr int WIDEST = 230;
    return QLabel::minimumSizeHint().boundedTo({WIDEST, QWIDGETSIZE_MAX});
}

bool AmountLabel::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip && !fits()) {
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(),
                           OutsideText::toolTip(text()), this);
        return true;
    }
    return QLabel::event(event);
}

void AmountLabel::paintEvent(QPaintEvent* event)
{
    if (fits()) return QLabel::paintEvent(event);
    QPainter painter(this);
    painter.drawText(contentsRect(), static_cast<int>(alignment()), QChar(0x2026));
}
