// What strangers wrote (names, units, labels, memos, links, answers), made fit to stand beside the
// program's own words: it stays in its place, turns nothing round and can be told apart.
//
// Any thread. All but box() and toolTip() give plain text, which markup still has to escape.
#pragma once

#include <QString>

namespace OutsideText
{
// Longer texts end in an ellipsis. It has room for every label that the windows let a user enter.
constexpr int LONGEST_LINE = 80;

// One line. Any white space in it shows as a single blank, and characters that would direct the
// text around them as U+FFFD. Text that runs from right to left takes nothing beside it along.
QString line(const QString& text, int longest = LONGEST_LINE);
// The same in quotation marks, which the text cannot close itself: for the middle of a sentence.
QString quoted(const QString& text, int longest = LONGEST_LINE);

// Markup: a box with all lines of the text, each marked, however they wrap.
QString box(const QString& text);
// Markup: the text letter for letter, which the toolkit might otherwise take for markup itself.
QString toolTip(const QString& text);
}  // namespace OutsideText
