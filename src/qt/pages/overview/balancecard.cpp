/*
 * Paints each card by hand: the style draws the bare button frame, then icon, caption and amount
 * go on top at positions that follow from one Fit. bestFit() measures the cards found under the
 * same parent and runs in each paint, so no fit is stored and a new amount has to repaint the
 * parent. The button's own text() serves as state, because hasCaption() compares it with the
 * amount. A card needs a parent widget, which showAmount() and bestFit() use without a check.
 */
#include "qt/pages/overview/balancecard.h"

#include <QStyleOptionToolButton>
#include <QStylePainter>

#include <algorithm>

namespace
{
constexpr int MINIMUM_WIDTH = 130;
constexpr int MARGIN = 13;
constexpr int RIGHT_MARGIN = 6;
constexpr int LINE_HEIGHT = 21;
constexpr int ICON = 20;
constexpr int SMALL_ICON = 14;
constexpr int SMALL_GAP = 6;
constexpr int LARGEST_FONT = 14;
constexpr int SMALLEST_FONT = 11;
}  // namespace

BalanceCard::BalanceCard(const QString& caption, QWidget* parent)
    : QToolButton(parent), caption(caption)
{
    setText(caption);
    setFocusPolicy(Qt::NoFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void BalanceCard::showAmount(const QString& text, bool withCaption)
{
    amount = text;
    setText(withCaption ? caption + "\n" + amount : amount);
    setToolTip(caption + " " + amount);
    parentWidget()->update();  // the other cards follow its fit
}

QSize BalanceCard::sizeHint() const
{
    // Wide enough for the amount in the smallest fit, and at least 130. The height is whatever
    // minimum has been set on the widget, as the size policy does not let it grow.
    return {std::max(MINIMUM_WIDTH, widthFor({SMALLEST_FONT, true})), minimumHeight()};
}

QSize BalanceCard::minimumSizeHint() const
{
    return {MINIMUM_WIDTH, minimumHeight()};
}

BalanceCard::Fit BalanceCard::bestFit() const
{
    const QList<BalanceCard*> cards = parentWidget()->findChildren<BalanceCard*>();
    // Tried from best to worst. 13 pixels with a small icon comes after 12 with a large one: under
    // a caption the amount then starts at 13 instead of 46, which gains more room than the letter
    // size costs.
    for (const Fit fit :
         {Fit{LARGEST_FONT, false}, {13, false}, {12, false}, {13, true}, {12, true}}) {
        const auto fits = [fit](const BalanceCard* card) {
            return card->isHidden() || card->widthFor(fit) <= card->width();
        };
        if (std::all_of(cards.begin(), cards.end(), fits)) return fit;
    }
    return {SMALLEST_FONT, true};
}

int BalanceCard::widthFor(Fit fit) const
{
    return amountLeft(fit) + QFontMetrics(amountFont(fit)).horizontalAdvance(amount) + RIGHT_MARGIN;
}

int BalanceCard::captionLeft(Fit fit) const
{
    if (icon().isNull()) return MARGIN;
    return MARGIN + (fit.smallIcon ? SMALL_ICON + SMALL_GAP : ICON + MARGIN);
}

int BalanceCard::amountLeft(Fit fit) const
{
    return fit.smallIcon && hasCaption() ? MARGIN : captionLeft(fit);
}

QFont BalanceCard::amountFont(Fit fit) const
{
    QFont result = font();
    // An amount without a caption is 2 pixels smaller, but not below 11: 14 gives 12, and 12 gives
    // 11.
    result.setPixelSize(hasCaption() ? fit.fontPixels
                                     : std::max(fit.fontPixels - 2, SMALLEST_FONT));
    result.setWeight(QFont::DemiBold);
    return result;
}

void BalanceCard::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionToolButton frame;
    initStyleOption(&frame);
    // The style would otherwise draw text and icon a second time, at its own places.
    frame.text.clear();
    frame.icon = {};
    painter.drawComplexControl(QStyle::CC_ToolButton, frame);

    const Fit fit = bestFit();
    const int lines = hasCaption() + !amount.isEmpty();
    int top = (height() - lines * LINE_HEIGHT) / 2;
    icon().paint(&painter, fit.smallIcon ? QRect(MARGIN, top, SMALL_ICON, LINE_HEIGHT)
                                         : QRect(MARGIN, 0, ICON, height()));
    if (hasCaption()) {
        painter.setPen(captionColor);
        painter.drawText(captionLeft(fit), top, width(), LINE_HEIGHT, Qt::AlignVCenter, caption);
        top += LINE_HEIGHT;
    }
    painter.setFont(amountFont(fit));
    painter.setPen(palette().color(QPalette::ButtonText));
    painter.drawText(amountLeft(fit), top, width(), LINE_HEIGHT, Qt::AlignVCenter,
                     widthFor(fit) <= width() ? amount : QString(QChar(0x2026)));
}
