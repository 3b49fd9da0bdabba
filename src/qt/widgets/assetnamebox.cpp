#include "qt/widgets/assetnamebox.h"

#include <QCompleter>

AssetNameBox::AssetNameBox(QWidget* parent) : QComboBox(parent)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    completer()->setCompletionMode(QCompleter::PopupCompletion);
}

void AssetNameBox::addNames(const QStringList& names)
{
    const QString typed = currentText();
    for (const QString& name : names) {
        if (findText(name) < 0) addItem(name);
    }
    // The first item chooses itself.
    if (!typed.isEmpty() && currentText() != typed) setEditText(typed);
}

void AssetNameBox::removeName(const QString& name)
{
    removeItem(findText(name));
}
