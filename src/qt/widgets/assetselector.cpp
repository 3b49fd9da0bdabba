#include "qt/widgets/assetselector.h"

#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"

#include <QCompleter>
#include <QStringListModel>

static constexpr int COIN_ROW = 0;

AssetSelector::AssetSelector(Completion completion, QWidget* parent)
    : QComboBox(parent), chosen(coin()), proposals(new QStringListModel(this))
{
    setObjectName("assetsComboBox");
    setEditable(true);
    setInsertPolicy(NoInsert);
    // Strangers choose the names, so these must not choose the width.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(22);

    auto* completer = new QCompleter(proposals, this);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    completer->setCompletionMode(QCompleter::PopupCompletion);
    setCompleter(completer);

    addItem(gStrKova);
    if (completion == Completion::WithCoin) proposals->setStringList({gStrKova});
    connect(this, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int row) {
        if (row >= 0) adopt(currencyAt(row));
    });
}

AssetSelector::Currency AssetSelector::coin()
{
    return {gStrKova, false};
}

void AssetSelector::addAssets(const QStringList& names)
{
    QStringList added;
    for (const QString& name : names) {
        if (assetRows.contains(name)) continue;
        assetRows.insert(name, count() + added.size());
        added.append(name);
    }
    if (added.isEmpty()) return;
    addItems(added);
    proposals->setStringList(proposals->stringList() + added);
}

void AssetSelector::choose(const Currency& currency)
{
    setCurrentIndex(currency.isAsset ? assetRows.value(currency.name, -1) : COIN_ROW);
    setEditText(currency.name);
    adopt(currency);
}

bool AssetSelector::confirmChoice(const QString& warningTitle)
{
    const int row = rowForText(currentText());
    if (row < 0) {
        GUIUtil::showMessage(this, QMessageBox::Warning, warningTitle,
                             currentText().trimmed().isEmpty() ? tr("Please select asset")
                                                               : tr("Invalid asset name"),
                             tr("Ok"));
        return false;
    }
    const Currency named = currencyAt(row);
    if (named == chosen) return true;
    choose(named);
    return false;
}

AssetSelector::Currency AssetSelector::currencyAt(int row) const
{
    return {itemText(row), row != COIN_ROW};
}

int AssetSelector::rowForText(const QString& text) const
{
    for (const QString& name : {text, text.trimmed()}) {
        if (name == gStrKova) return COIN_ROW;
        if (const int row = assetRows.value(name, -1); row >= 0) return row;
    }
    return -1;
}

void AssetSelector::adopt(const Currency& currency)
{
    if (currency == chosen) return;
    chosen = currency;
    Q_EMIT currencyChanged();
}
