/*
 * Judges a number while it is typed, refusing text that is out of range or has too many decimals.
 * Empty text is Intermediate, so that the field can be cleared.
 */
#include "qt/pages/history/customdoublevalidator.h"

#include <cmath>

QValidator::State CustomDoubleValidator::validate(QString& text, int&) const
{
    if (text.isEmpty()) return Intermediate;
    bool isNumber = false;
    const double value = text.toDouble(&isNumber);
    if (!isNumber) return Invalid;

    const int point = text.indexOf('.');
    if (point == 0 || (point > 0 && text.size() - point - 1 > decimals())) return Invalid;
    // With the point at index 2 the value must reach 10: 05.5 is refused, while 0.5, with the
    // point at 1, is not tested.
    const bool leadingZero = point >= 2 && value < std::pow(10.0, point - 1);
    return !leadingZero && value >= bottom() && value <= top() ? Acceptable : Invalid;
}
