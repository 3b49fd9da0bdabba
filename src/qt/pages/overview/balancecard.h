#pragma once

#include <QColor>
#include <QToolButton>

// One figure of the overview, beside its icon. The text is a caption, a line break and an amount,
// or one of the two alone.
//
// For a long amount all cards of the same parent first take smaller letters, then smaller icons.
// Where that is not enough an ellipsis stands in its place, and the tip has it.
class BalanceCard : public QToolButton
{
    Q_OBJECT
    Q_PROPERTY(QColor captionColor MEMBER captionColor)

public:
    explicit BalanceCard(const QString& caption, QWidget* parent = nullptr);

    // Under the caption, or in its place.
    void showAmount(const QString& text, bool withCaption = true);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    struct Fit {
        int fontPixels;
        bool smallIcon;  // it stands before the first line only
    };

    bool hasCaption() const { return text() != amount; }
    Fit bestFit() const;
    int widthFor(Fit fit) const;
    int captionLeft(Fit fit) const;
    int amountLeft(Fit fit) const;
    QFont amountFont(Fit fit) const;

    const QString caption;
    QString amount;
    QColor captionColor;
};
