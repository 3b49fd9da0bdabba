#include "qt/widgets/elidedlabel.h"

#include "qt/util/outsidetext.h"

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
