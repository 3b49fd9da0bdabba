#pragma once

#include <QLabel>

// One line of plain text that takes the room it gets. A longer text is cut with an ellipsis, and
// the tool tip shows it in full.
class ElidedLabel : public QLabel
{
public:
    explicit ElidedLabel(QWidget* parent = nullptr);

    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

    // What is painted where the text does not fit.
    virtual QString shortened() const;
    // More room than this is not insisted on.
    virtual int leastWidth() const { return 0; }

private:
    bool fits() const { return width() >= sizeHint().width(); }
};

// An amount, shown whole or not at all: what is left of a shortened one would read as a smaller
// amount. It insists on the room for some trillions of anything.
class AmountLabel : public ElidedLabel
{
public:
    using ElidedLabel::ElidedLabel;

protected:
    QString shortened() const override;
    int leastWidth() const override;
};
