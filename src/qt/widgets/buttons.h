// The buttons that pages and dialogs share.
#pragma once

#include <QString>

class QDialog;
class QDialogButtonBox;
class QPushButton;
class QToolButton;

namespace GUIUtil
{
// The focus does not make it the default button. It shows the theme's icon only where the platform
// puts images on buttons.
QPushButton* pushButton(const QString& objectName, const QString& text, const QString& toolTip = {},
                        const QString& icon = {});
// A small square beside a field.
QToolButton* iconButton(const QString& objectName, const QString& icon, const QString& toolTip);
// The two beside an address field, with their shortcuts.
QToolButton* addressBookButton(const QString& objectName);
QToolButton* pasteButton(const QString& objectName);
// They accept and reject the dialog; Return presses "Ok".
QDialogButtonBox* okCancelButtons(QDialog* dialog);
}  // namespace GUIUtil
