// For message boxes that need more than messagebox.h offers. The same rules hold.
#pragma once

#include <QMessageBox>

namespace GUIUtil
{
// For a box that has its texts: it is no narrower than its title. When the screen is too low for
// it, the text scrolls, while the informative text and the buttons stay in sight.
void keepOnScreen(QMessageBox& box);

// Gives the box a button in the yes role and one in the no role, which Return and Escape choose,
// waits, and deletes it. True for the first.
bool isAgreedTo(QMessageBox* box, const QString& yesText, const QString& noText);
}  // namespace GUIUtil
