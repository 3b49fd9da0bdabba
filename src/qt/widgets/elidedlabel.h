#pragma once

#include <QLabel>

// One line of plain text that takes the room it gets. Where that ends, so does the text, with an
// ellipsis; the tip then has all of it.
class ElidedLabel : public QLabel
{
public:
    explicit ElidedLabel(QWidget* parent = nullptr);

    void setFullText(const QString& text);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void showWhatFits();

    QString fullText;
};

// An amount, shown whole or not at all: what is left of a shortened one would read as a smaller
// amount. It asks for the room that it needs, unless that is more than any sound amount takes; the
// tip then has it.
class AmountLabel : public QLabel
{
public:
    using QLabel::QLabel;

    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    bool fits() const { return width() >= sizeHint().width(); }
};
