#include "qt/widgets/assetnamebox.h"

#include <QCompleter>
#include <QSet>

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
    QSet<QString> listed;
    for (int row = 0; row < count(); ++row) listed.insert(itemText(row));
    QStringList added;
    for (const QString& name : names) {
        if (listed.contains(name)) continue;
        listed.insert(name);
        added.append(name);
    }
    addItems(added);
    // The first item chooses itself.
    if (!typed.isEmpty() && currentText() != typed) setEditText(typed);
}

void AssetNameBox::removeName(const QString& name)
{
    removeItem(findText(name));
}
