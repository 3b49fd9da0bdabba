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

protected:
    void sliderChange(SliderChange change) override;

private:
    int getLabelX() const;
    void setValueLabel();

    QLabel* const valueLabel;
};
