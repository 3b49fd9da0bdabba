#pragma once

#include <QSlider>

class QLabel;

// Sets a ratio in per mille, which a small label shows below the handle.
class CustomSlider : public QSlider
{
    Q_OBJECT

public:
    static constexpr int USUAL_RATIO = 20;

    // From 1 to 100, at the usual ratio.
    explicit CustomSlider(QWidget* parent = nullptr);

    // Puts the label that many pixels below the middle.
    void initLabel(int offset);
    int getLabelX() const;

protected:
    void sliderChange(SliderChange change) override;

private:
    void setValueLabel();

    QLabel* const valueLabel;
    int labelTop = 0;
};
