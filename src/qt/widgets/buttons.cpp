#include "qt/widgets/buttons.h"

#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/platformstyle.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QToolButton>

namespace GUIUtil
{
QPushButton* pushButton(const QString& objectName, const QString& text, const QString& toolTip,
                        const QString& icon)
{
    auto* button = withToolTip(toolTip, named<QPushButton>(objectName, text));
    button->setAutoDefault(false);
    if (!icon.isEmpty() && PlatformStyle::chosen().getImagesOnButtons()) {
        button->setIcon(themeIcon(icon));
    }
    return button;
}

QToolButton* iconButton(const QString& objectName, const QString& icon, const QString& toolTip)
{
    auto* button = withRole("icon", withToolTip(toolTip, named<QToolButton>(objectName)));
    button->setIcon(themeIcon(icon));
    return button;
}

QToolButton* addressBookButton(const QString& objectName)
{
    auto* button =
        iconButton(objectName, "address-book", QObject::tr("Choose previously used address"));
    button->setShortcut(QObject::tr("Alt+A"));
    return button;
}

QToolButton* pasteButton(const QString& objectName)
{
    auto* button = iconButton(objectName, "editpaste", QObject::tr("Paste address from clipboard"));
    button->setShortcut(QObject::tr("Alt+P"));
    return button;
}

QDialogButtonBox* okCancelButtons(QDialog* dialog)
{
    auto* box =
        named<QDialogButtonBox>("buttonBox", QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    withRole("primary", box->button(QDialogButtonBox::Ok))->setText(QObject::tr("Ok"));
    box->button(QDialogButtonBox::Cancel)->setText(QObject::tr("Cancel"));
    QObject::connect(box, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(box, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return box;
}
}  // namespace GUIUtil
