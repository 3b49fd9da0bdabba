#pragma once

#include <QFontMetrics>

// As a person sees it. Qt goes by what the font says of itself, and "Noto Sans Mono" says nothing.
inline bool HasEquallyWideLetters(const QFont& font)
{
    const QFontMetrics metrics(font);
    return metrics.horizontalAdvance('i') == metrics.horizontalAdvance('M');
}
