#pragma once

#include <QColor>
#include <QToolButton>

// One figure of the overview, beside its icon. The text is a caption, a line break and an amount,
// or one of the two alone. A long amount gets smaller letters before the card gets wider.
class BalanceCard : public QToolButton
{
    Q_OBJECT
    Q_PROPERTY(QColor captionColor MEMBER captionColor)

public:
    explicit BalanceCard(const QString& caption, QWidget* parent = nullptr);

    // Under the caption, or in its place.
    void showAmount(const QString& text, bool withCaption = true);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int textLeft() const;
    QFont amountFont(int pixels) const;

    const QString caption;
    QString amount;
    QColor captionColor;
};
