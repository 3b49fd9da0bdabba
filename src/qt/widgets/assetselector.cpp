#include "qt/widgets/assetselector.h"

#include "qt/util/assettext.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/composing.h"

#include <QCompleter>
#include <QLineEdit>
#include <QStandardItemModel>

static constexpr int COIN_ROW = 0;

namespace
{
// Finds an item by its data, and fills in its text.
class DataCompleter : public QCompleter
{
public:
    using QCompleter::QCompleter;
    QString pathFromIndex(const QModelIndex& index) const override
    {
        return index.data().toString();
    }
};
}  // namespace

AssetSelector::AssetSelector(Completion completion, QWidget* parent)
    : QComboBox(parent), chosen(coin())
{
    setObjectName("assetsComboBox");
    setEditable(true);
    setInsertPolicy(NoInsert);
    // Strangers choose the names, so these must not choose the width.
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(30);

    auto* completer = new DataCompleter(model(), this);
    completer->setCompletionRole(Qt::UserRole);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    keepComposing(completer->popup());
    setCompleter(completer);

    // The data of an item is the name by which it is proposed.
    addItem(gStrKova, completion == Completion::WithCoin ? gStrKova : QVariant());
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
    QList<QStandardItem*> added;
    for (auto asset = assets.begin(); asset != assets.end(); ++asset) {
        const QString text = AssetText::name(asset.key(), *asset);
        const int row = assetRows.value(asset.key(), -1);
        if (row < 0) {
            assetRows.insert(asset.key(), count() + added.size());
            added.append(new QStandardItem(text));
            added.last()->setData(QByteArray::fromStdString(asset.key()), Qt::UserRole);
        } else if (itemText(row) != text) {
            setItemText(row, text);
        }
    }
    // In one step: the completer goes through all items after each.
    static_cast<QStandardItemModel*>(model())->invisibleRootItem()->appendRows(added);
    const QString text = showsChoice ? nameOf(chosen) : typed;
    if (currentText() != text) setEditText(text);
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
