#include "qt/pages/overview/balancecard.h"

#include <QStyleOptionToolButton>
#include <QStylePainter>

#include <algorithm>

namespace
{
constexpr int MINIMUM_WIDTH = 130;
constexpr int MARGIN = 13;
constexpr int LINE_HEIGHT = 21;
constexpr int LARGEST_AMOUNT_FONT = 14;
constexpr int SMALLEST_AMOUNT_FONT = 11;
}  // namespace

BalanceCard::BalanceCard(const QString& caption, QWidget* parent)
    : QToolButton(parent), caption(caption)
{
    setText(caption);
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    setIconSize({20, 25});
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);  // all are equally wide
    setMinimumWidth(MINIMUM_WIDTH);
}

void BalanceCard::showAmount(const QString& text, bool withCaption)
{
    amount = text;
    setText(withCaption ? caption + "\n" + amount : amount);
    const int needed = QFontMetrics(amountFont(SMALLEST_AMOUNT_FONT)).horizontalAdvance(amount);
    setMinimumWidth(std::max(MINIMUM_WIDTH, textLeft() + needed + MARGIN));
}

int BalanceCard::textLeft() const
{
    return icon().isNull() ? MARGIN : MARGIN + iconSize().width() + MARGIN;
}

QFont BalanceCard::amountFont(int pixels) const
{
    QFont result = font();
    result.setPixelSize(pixels);
    result.setWeight(QFont::DemiBold);
    return result;
}

void BalanceCard::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionToolButton frame;
    initStyleOption(&frame);
    frame.text.clear();
    frame.icon = {};
    painter.drawComplexControl(QStyle::CC_ToolButton, frame);
    icon().paint(&painter, MARGIN, 0, iconSize().width(), height());

    const bool hasCaption = text() != amount;
    const int lines = hasCaption + !amount.isEmpty();
    QRect line(textLeft(), (height() - lines * LINE_HEIGHT) / 2, width() - textLeft() - MARGIN,
               LINE_HEIGHT);
    if (hasCaption) {
        painter.setPen(captionColor);
        painter.drawText(line, Qt::AlignVCenter, caption);
        line.translate(0, LINE_HEIGHT);
    }

    int pixels = hasCaption ? LARGEST_AMOUNT_FONT : font().pixelSize();
    while (pixels > SMALLEST_AMOUNT_FONT &&
           QFontMetrics(amountFont(pixels)).horizontalAdvance(amount) > line.width()) {
        --pixels;
    }
    painter.setFont(amountFont(pixels));
    painter.setPen(palette().color(QPalette::ButtonText));
    painter.drawText(line, Qt::AlignVCenter | Qt::TextDontClip, amount);
}
