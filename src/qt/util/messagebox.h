// Modal message boxes whose text is shown as it is, whoever wrote it: the toolkit's own functions
// guess whether a text is markup. Pass Qt::RichText only for markup whose outside parts are
// escaped.
//
// Window thread only, and never while a lock of the node is held.
#pragma once

#include <QMessageBox>

namespace GUIUtil
{
// A box with one button: the standard OK, or one with the given text.
void showMessage(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text,
                 const QString& buttonText = {}, Qt::TextFormat format = Qt::PlainText);

// For the end of the program, which waits for a reader a minute at most, and not after a signal.
void showLastMessage(const QString& title, const QString& text);
void awaitReader(QMessageBox& box);

// A box with a button in the yes role and one in the no role, which Return and Escape choose. True
// for the first.
bool askQuestion(QWidget* parent, QMessageBox::Icon icon, const QString& title, const QString& text,
                 const QString& yesText, const QString& noText,
                 Qt::TextFormat format = Qt::PlainText);
}  // namespace GUIUtil
