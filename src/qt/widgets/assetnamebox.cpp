#include "qt/widgets/assetnamebox.h"

#include "qt/widgets/composing.h"

#include <QCompleter>
#include <QSet>

AssetNameBox::AssetNameBox(QWidget* parent) : QComboBox(parent)
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    completer()->setCompletionMode(QCompleter::PopupCompletion);
    keepComposing(completer()->popup());
}

void AssetNameBox::addNames(const QByteArrayList& names)
{
    const QString typed = currentText();
    QSet<QByteArray> listed;
    for (int row = 0; row < count(); ++row) listed.insert(itemData(row).toByteArray());
    for (const QByteArray& name : names) {
        if (listed.contains(name)) continue;
        listed.insert(name);
        addItem(QString::fromUtf8(name), name);
    }
    // The first item chooses itself.
    if (!typed.isEmpty() && currentText() != typed) setEditText(typed);
}

void AssetNameBox::removeName(const std::string& name)
{
    removeItem(findData(QByteArray::fromStdString(name)));
}

std::string AssetNameBox::name() const
{
    const QString text = currentText().trimmed();
    // Two of the names may read alike.
    const int row = itemText(currentIndex()) == currentText() ? currentIndex() : findText(text);
    return row < 0 ? text.toStdString() : itemData(row).toByteArray().toStdString();
}
