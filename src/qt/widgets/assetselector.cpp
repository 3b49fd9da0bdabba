#include "qt/widgets/assetselector.h"

#include "qt/util/assettext.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/composing.h"

#include <QCompleter>
#include <QLineEdit>
#include <QStringListModel>

static constexpr int COIN_ROW = 0;

AssetSelector::AssetSelector(Completion completion, QWidget* parent)
    : QComboBox(parent),
      firstProposal(completion == Completion::WithCoin ? COIN_ROW : COIN_ROW + 1),
      chosen(coin()),
      proposals(new QStringListModel(this))
{
    setObjectName("assetsComboBox");
    setEditable(true);
    setInsertPolicy(NoInsert);
    // Strangers choose the names, so these must not choose the width.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(30);

    auto* completer = new QCompleter(proposals, this);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    completer->setCompletionMode(QCompleter::PopupCompletion);
    completer->setFilterMode(Qt::MatchContains);
    keepComposing(completer->popup());
    setCompleter(completer);

    addItem(gStrKova);
    updateProposals();
    connect(this, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int row) {
        if (row < 0) return;
        lineEdit()->home(false);  // the beginning tells more than the end
        adopt(currencyAt(row));
    });
    connect(lineEdit(), &QLineEdit::editingFinished, this, [this] {
        if (const int row = rowForText(currentText()); row >= 0) setCurrentIndex(row);
    });
}

AssetSelector::Currency AssetSelector::coin()
{
    return {gStrKova.toStdString(), false};
}

QString AssetSelector::nameOf(const Currency& currency) const
{
    if (!currency.isAsset) return gStrKova;
    const int row = assetRows.value(currency.name, -1);
    return row < 0 ? AssetText::name(currency.name, {}) : itemText(row);
}

void AssetSelector::addAssets(const QMap<std::string, uint256>& assets)
{
    const QString typed = currentText();
    const bool showsChoice = typed == nameOf(chosen);
    for (auto asset = assets.begin(); asset != assets.end(); ++asset) {
        const QString text = AssetText::name(asset.key(), *asset);
        const int row = assetRows.value(asset.key(), -1);
        if (row < 0) {
            assetRows.insert(asset.key(), count());
            addItem(text, QByteArray::fromStdString(asset.key()));
        } else if (itemText(row) != text) {
            setItemText(row, text);
        }
    }
    updateProposals();
    const QString text = showsChoice ? nameOf(chosen) : typed;
    if (currentText() != text) setEditText(text);
}

void AssetSelector::updateProposals()
{
    QStringList texts;
    for (int row = firstProposal; row < count(); ++row) texts.append(itemText(row));
    if (texts != proposals->stringList()) proposals->setStringList(texts);
}

void AssetSelector::choose(const Currency& currency)
{
    setCurrentIndex(currency.isAsset ? assetRows.value(currency.name, -1) : COIN_ROW);
    setEditText(nameOf(currency));
    lineEdit()->home(false);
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
    return row == COIN_ROW ? coin() : Currency{itemData(row).toByteArray().toStdString(), true};
}

int AssetSelector::rowForText(const QString& text) const
{
    if (const int row = findText(text); row >= 0) return row;
    for (const QString& name : {text, text.trimmed()}) {
        if (name == gStrKova) return COIN_ROW;
        if (const int row = assetRows.value(name.toStdString(), -1); row >= 0) return row;
    }
    return -1;
}

void AssetSelector::adopt(const Currency& currency)
{
    if (currency == chosen) return;
    chosen = currency;
    Q_EMIT currencyChanged();
}
