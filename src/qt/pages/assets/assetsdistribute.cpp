#include "qt/pages/assets/assetsdistribute.h"

#include "assets/queries.h"
#include "payload/limits.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/units.h"
#include "qt/widgets/assetnamebox.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/customdoublevalidator.h"
#include "qt/widgets/customslider.h"
#include "qt/widgets/payloadfields.h"
#include "qt/widgets/typednumber.h"
#include "util/strencodings.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>

using GUIUtil::named;

namespace
{
// A total that is still being typed may have more decimals than the asset.
CAmount ParseUnfinishedTotal(const QString& typed, int decimals)
{
    QString text = TypedNumber::amount(typed).value_or(QString());
    if (const int point = text.indexOf('.'); point >= 0) text.truncate(point + 1 + decimals);
    CAmount total = 0;
    return ParseFixedPoint(text.toStdString(), decimals, &total) ? total : 0;
}

// Shows what a point means: "100.000" becomes "100.0000". A whole number stays open for more
// digits.
void WriteOut(QLineEdit* edit)
{
    const QString number = TypedNumber::amount(edit->text()).value_or(QString());
    CAmount amount = 0;
    if (!number.contains('.') ||
        !ParseFixedPoint(number.toStdString(), MIN_ASSET_DECIMALS, &amount)) {
        return;
    }
    edit->setText(
        QuenaryUnits::format(MIN_ASSET_DECIMALS, amount, false, QuenaryUnits::GroupAlways, true));
}
}  // namespace

AssetsDistribute::AssetsDistribute(QWidget* page)
    : QWidget(page), form(page, tr("Assets distribute"))
{
    setObjectName("AssetsDistribute");
    createFields();
    layOut();
    connectFields();
    enableCandy(false);
    showMode();
}

void AssetsDistribute::createFields()
{
    using Fields = PayloadFields;
    distributeComboBox = named<QComboBox>("distributeComboBox");
    distributeComboBox->addItems({tr("First Distribute"), tr("Additional distribution")});

    constexpr size_t NAME = MAX_ASSET_NAME_BYTES;
    assetsNameEdit = Fields::textEdit("assetsNameEdit", NAME, Fields::namePattern(NAME, true));
    assetsNameEdit->setPlaceholderText(tr("For example: Gold,Maximum %1 characters").arg(NAME));
    detectExistButton = GUIUtil::pushButton("detectExistButton", tr("Detect Exist"));
    assetsNameComboBox = named<AssetNameBox>("assetsNameComboBox");
    assetsShortNameEdit =
        Fields::textEdit("assetsShortNameEdit", NAME, Fields::namePattern(NAME, false));
    assetsShortNameEdit->setPlaceholderText(tr("Maximum %1 characters ").arg(NAME));
    assetsUnitEdit =
        Fields::textEdit("assetsUnitEdit", MAX_ASSET_UNIT_BYTES, "[a-zA-Z\u4e00-\u9fa5]+");
    assetsUnitEdit->setPlaceholderText(
        tr("For example: gram, the maximum %1 characters").arg(MAX_ASSET_UNIT_BYTES));

    totalAssetsEdit = named<QLineEdit>("totalAssetsEdit");
    firstAssetsEdit = named<QLineEdit>("firstAssetsEdit");
    new CustomDoubleValidator(0, MOST_UNITS, MAX_ASSET_DECIMALS, totalAssetsEdit);
    new CustomDoubleValidator(1, MOST_UNITS, MAX_ASSET_DECIMALS, firstAssetsEdit);
    firstAssetsEdit->setPlaceholderText(tr("Can not exceed the total assets"));
    decimalEdit = named<QLineEdit>("decimalEdit");
    TypedNumber::expectCount(decimalEdit, MIN_ASSET_DECIMALS, MAX_ASSET_DECIMALS);
    decimalEdit->setPlaceholderText(
        tr("Decimals %1 to %2,for example:8 represent negative 8 times 10")
            .arg(MIN_ASSET_DECIMALS)
            .arg(MAX_ASSET_DECIMALS));
    assetsDescEdit = Fields::textEdit("assetsDescEdit", MAX_ASSET_DESC_BYTES);
    commentsEdit = Fields::textEdit("commentsEdit", MAX_REMARKS_BYTES);

    destroyedCheckBox = GUIUtil::withToolTip(
        tr("Whoever holds units of the asset can later destroy them for good."),
        named<QCheckBox>("destroyedCheckBox", tr("Destroyed")));
    distributeCheckBox = named<QCheckBox>("distributeCheckBox", tr("Distribute Candy"));
    expireLineEdit = Fields::monthsEdit();
    assetsCandyRatioSlider = named<CustomSlider>("assetsCandyRatioSlider");
    candyTotalValueLabel = GUIUtil::plainLabel("candyTotalValueLabel");
    distributeButton = GUIUtil::pushButton("distributeButton", tr("Distribute"));
}

// Short fields stand in pairs, so that the whole form fits the usual window.
void AssetsDistribute::layOut()
{
    QGridLayout* grid = PayloadFields::grid(this);
    grid->setColumnStretch(3, 1);
    enum Place { Left, Right, Wide };
    const auto add = [&](int row, Place place, const char* name, const QString& text,
                         QWidget* field, QWidgetList* mode) {
        const int column = place == Right ? 2 : 0;
        QLabel* caption = GUIUtil::captionFor(field, name, text);
        grid->addWidget(caption, row, column);
        grid->addWidget(field, row, column + 1, 1, place == Wide ? 3 : 1);
        if (mode) *mode << caption << field;
        return caption;
    };
    QWidgetList* const first = &firstIssueWidgets;
    add(0, Left, "distributeTypeLabel", tr("Distribute Type:"), distributeComboBox, nullptr);
    add(1, Left, "assetsNameLabel", tr("Asset Name:"), assetsNameEdit, first);
    grid->addWidget(detectExistButton, 1, 2, Qt::AlignLeft);
    add(2, Left, "addAssetsNameLabel", tr("Asset Name:"), assetsNameComboBox, &additionWidgets);
    add(3, Left, "assetsShortNameLabel", tr("Assets For Short:"), assetsShortNameEdit, first);
    add(3, Right, "assetsUnitLabel", tr("Assets Unit:"), assetsUnitEdit, first);
    totalAssetsLabel = add(4, Left, "totalAssetsLabel", {}, totalAssetsEdit, nullptr);
    add(4, Right, "firstAssetsLabel", tr("First Distribute Count:"), firstAssetsEdit, first);
    add(5, Wide, "decimalLabel", tr("Decimal:"), decimalEdit, first);
    add(6, Wide, "assetsDescLabel", tr("Assets Description:"), assetsDescEdit, first);
    add(7, Wide, "commentsLabel", tr("Comments:"), commentsEdit, nullptr);

    auto* choices = new QHBoxLayout;
    grid->addLayout(choices, 8, 1);
    choices->setSpacing(24);
    choices->addWidget(destroyedCheckBox);
    choices->addWidget(distributeCheckBox, 1);
    add(8, Right, "expireLabel", tr("Candy Expire Time:"), expireLineEdit, first);
    QLabel* ratio =
        add(9, Wide, "assetsCandyRatioLabel", tr("Asset Candy Ratio:"),
            PayloadFields::ratioRow(assetsCandyRatioSlider, candyTotalValueLabel), first);
    grid->setAlignment(ratio, Qt::AlignTop);
    *first << detectExistButton << destroyedCheckBox << distributeCheckBox;
    PayloadFields::addButton(this, distributeButton);
}

void AssetsDistribute::connectFields()
{
    using Self = AssetsDistribute;
    connect(distributeComboBox, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        totalAssetsEdit->clear();
        commentsEdit->clear();
        showMode();
    });
    for (QLineEdit* edit : {totalAssetsEdit, firstAssetsEdit}) {
        connect(edit, &QLineEdit::editingFinished, this, [edit] { WriteOut(edit); });
    }
    connect(assetsNameComboBox, &QComboBox::currentTextChanged, this, &Self::updateTotalAssetsEdit);
    connect(totalAssetsEdit, &QLineEdit::textChanged, this, &Self::updateCandyValue);
    connect(decimalEdit, &QLineEdit::textChanged, this, &Self::updateCandyValue);
    // A total with too many decimals has marked them.
    connect(totalAssetsEdit, &QLineEdit::textChanged, decimalEdit,
            [this] { GUIUtil::setValidInput(decimalEdit, decimalEdit->toolTip().isEmpty()); });
    connect(assetsUnitEdit, &QLineEdit::textChanged, this, &Self::updateCandyValue);
    connect(assetsCandyRatioSlider, &QSlider::valueChanged, this, &Self::updateCandyValue);
    connect(distributeCheckBox, &QCheckBox::toggled, this, &Self::enableCandy);
    connect(detectExistButton, &QPushButton::clicked, this, &Self::detectExist);
    connect(distributeButton, &QPushButton::clicked, this, &Self::distribute);
}

void AssetsDistribute::updateAssetsInfo(const QByteArrayList& names)
{
    assetsNameComboBox->addNames(names);
}

bool AssetsDistribute::isFirstIssue() const
{
    return distributeComboBox->currentIndex() == 0;
}

void AssetsDistribute::showMode()
{
    for (QWidget* widget : firstIssueWidgets) widget->setVisible(isFirstIssue());
    for (QWidget* widget : additionWidgets) widget->setVisible(!isFirstIssue());
    totalAssetsLabel->setText(isFirstIssue() ? tr("Total Assets:") : tr("Add Total Assets:"));
    updateTotalAssetsEdit();
}

void AssetsDistribute::enableCandy(bool enabled)
{
    expireLineEdit->setEnabled(enabled);
    assetsCandyRatioSlider->setEnabled(enabled);
    candyTotalValueLabel->setVisible(enabled);
    if (!enabled) GUIUtil::setValidInput(expireLineEdit, true);
    updateCandyValue();
}

void AssetsDistribute::updateCandyValue()
{
    CAssetData asset;
    asset.decimals = static_cast<uint8_t>(
        TypedNumber::count(decimalEdit->text(), MIN_ASSET_DECIMALS, MAX_ASSET_DECIMALS)
            .value_or(0));
    asset.assetUnit = TrimmedText(assetsUnitEdit);
    const CAmount total = ParseUnfinishedTotal(totalAssetsEdit->text(), asset.decimals);
    const bool known = distributeCheckBox->isChecked() && asset.decimals > 0 && total > 0;
    candyTotalValueLabel->setText(
        known ? FormatAssetAmount(GetCandyAmount(total, assetsCandyRatioSlider->value()), asset)
              : QString());
}

void AssetsDistribute::updateTotalAssetsEdit()
{
    QString hint;
    if (isFirstIssue()) {
        hint = tr("Between %1 ~ %2").arg(MIN_FIRST_UNITS).arg(MOST_UNITS);
    } else if (const auto asset = FindAssetByName(assetsNameComboBox->name(), false)) {
        if (const CAmount addable = GetAddableAmount(asset->id, asset->data)) {
            hint = tr("Current can add:%1").arg(FormatAssetAmount(addable, asset->data));
        }
    }
    totalAssetsEdit->setPlaceholderText(hint);
}

void AssetsDistribute::clearDisplay()
{
    for (QLineEdit* edit :
         {assetsNameEdit, assetsUnitEdit, assetsShortNameEdit, totalAssetsEdit, firstAssetsEdit,
          decimalEdit, assetsDescEdit, commentsEdit, expireLineEdit}) {
        edit->clear();
    }
    destroyedCheckBox->setChecked(false);
    distributeCheckBox->setChecked(false);
    assetsCandyRatioSlider->setValue(CustomSlider::USUAL_RATIO);
    updateTotalAssetsEdit();
}

bool AssetsDistribute::invalidInput()
{
    if (!isFirstIssue()) return GUIUtil::invalidInput(totalAssetsEdit);
    QList<QLineEdit*> required{assetsNameEdit,  assetsShortNameEdit, assetsUnitEdit,
                               totalAssetsEdit, firstAssetsEdit,     decimalEdit,
                               assetsDescEdit};
    if (distributeCheckBox->isChecked()) required << expireLineEdit;
    return std::any_of(required.begin(), required.end(), GUIUtil::invalidInput);
}

void AssetsDistribute::detectExist()
{
    if (GUIUtil::invalidInput(assetsNameEdit)) return;
    const bool available = form.passes([&] {
        const std::string name = TrimmedText(assetsNameEdit);
        checkName(name, assetsNameEdit);
        Refusal::unless(!ExistAssetName(name, true), tr("Assets name existed!"), assetsNameEdit);
    });
    if (available) form.inform(tr("Assets name is available."));
}

void AssetsDistribute::distribute()
{
    if (isFirstIssue() && decimalEdit->text().isEmpty()) {
        decimalEdit->setText(QString::number(MIN_ASSET_DECIMALS));
    }
    if (invalidInput()) return;
    const bool sent =
        isFirstIssue()
            ? form.send([this](const CWallet& wallet) { return proposeIssue(wallet); },
                        tr("Issue asset failed, please check your wallet and try again later!"))
            : form.send(
                  [this](const CWallet& wallet) { return proposeAddition(wallet); },
                  tr("Add-issue asset failed, please check your wallet and try again later!"));
    if (!sent) return;
    form.informOfSending();
    clearDisplay();
}
