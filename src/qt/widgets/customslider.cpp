#include "qt/widgets/customslider.h"

#include "qt/util/forms.h"

#include <QLabel>

CustomSlider::CustomSlider(QWidget* parent)
    : QSlider(Qt::Horizontal, parent), valueLabel(GUIUtil::named<QLabel>("valueLabel", this))
{
    setFixedSize(455, 40);
    valueLabel->setFixedSize(40, 10);
    setRange(1, 100);
    setValue(USUAL_RATIO);
    setValueLabel();
}

int CustomSlider::getLabelX() const
{
    const int ratio = value();
    const int x = static_cast<int>(double(ratio) / (maximum() - minimum() + 1) * width());
    // Near the right end the label stays behind the handle, or it would be cut off.
    if (ratio >= 100) return x - 35;
    if (ratio == 99) return x - 23;
    if (ratio >= 97) return x - 18;
    return x - (ratio >= 10 ? 10 : 5);
}

void CustomSlider::sliderChange(SliderChange change)
{
    QSlider::sliderChange(change);
    setValueLabel();
}

void CustomSlider::setValueLabel()
{
    valueLabel->move(getLabelX(), height() / 2 + 2);
    valueLabel->setText(QString::number(value()) + QChar(0x2030));
}
