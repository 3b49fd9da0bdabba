// What the asset form checks before an issue or an addition, in the order in which it refuses.
#include "qt/pages/assets/assetsdistribute.h"

#include "assets/queries.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "qt/util/guiutil.h"
#include "qt/util/units.h"
#include "qt/widgets/assetnamebox.h"
#include "qt/widgets/customslider.h"
#include "qt/widgets/typednumber.h"
#include "util/strencodings.h"
#include "wallet/balances.h"

#include <QCheckBox>
#include <QLineEdit>

namespace
{
constexpr CAmount FEE_RESERVE = PayloadForm::FEE_RESERVE;

bool Fits(const std::string& text, size_t maxBytes)
{
    return !text.empty() && text.size() <= maxBytes;
}

CAmount LeastIssue(int decimals)
{
    return AssetsDistribute::amountFromString(std::to_string(MIN_FIRST_UNITS), decimals);
}
}  // namespace

CAmount AssetsDistribute::amountFromString(const std::string& text, int decimals, QWidget* field,
                                           QWidget* decimalsField)
{
    CAmount amount = 0;
    bool outOfRange = false;
    if (ParseFixedPoint(text, decimals, &amount, &outOfRange)) return amount;
    if (outOfRange) throw Refusal{tr("Amount out of range"), field};
    const QStringList parts = QString::fromStdString(text).split('.');
    if (parts.size() >= 2 && parts[1].size() != decimals) {
        throw Refusal{tr("The input amount is not matched decimal"),
                      decimalsField ? decimalsField : field};
    }
    throw Refusal{tr("Total amount of decimal no more than 19"), field};
}

CAmount AssetsDistribute::readAmount(QLineEdit* field, int decimals, QWidget* decimalsField)
{
    const std::optional<QString> number = TypedNumber::amount(field->text());
    const qint64 most = MAX_ASSETS / QuenaryUnits::factor(decimals, true);
    Refusal::unless(number.has_value(), TypedNumber::amountFault(0, most, decimals), field);
    return amountFromString(number->toStdString(), decimals, field, decimalsField);
}

void AssetsDistribute::checkName(const std::string& name, QWidget* field)
{
    Refusal::unless(!IsKeyWord(name),
                    tr("Asset name is internal reserved words, not allowed to use"), field);
    Refusal::unless(Fits(name, MAX_ASSET_NAME_BYTES), tr("Asset name input too long"), field);
}

void AssetsDistribute::readTexts(CAssetData& asset) const
{
    asset.assetName = TrimmedText(assetsNameEdit);
    checkName(asset.assetName);
    Refusal::unless(!ExistAssetName(asset.assetName, true), tr("Existent asset name"));

    asset.shortName = TrimmedText(assetsShortNameEdit);
    Refusal::unless(!IsKeyWord(asset.shortName),
                    tr("Asset short name is internal reserved words, not allowed to use"));
    Refusal::unless(Fits(asset.shortName, MAX_ASSET_NAME_BYTES),
                    tr("Asset abbreviation input too long"));
    Refusal::unless(!ExistShortName(asset.shortName, true), tr("Existent asset short name"));

    asset.assetDesc = TrimmedText(assetsDescEdit);
    Refusal::unless(Fits(asset.assetDesc, MAX_ASSET_DESC_BYTES),
                    tr("Asset description input too long"));

    asset.assetUnit = TrimmedText(assetsUnitEdit);
    Refusal::unless(!IsKeyWord(asset.assetUnit),
                    tr("Asset unit is internal reserved words, not allowed to use"));
    Refusal::unless(Fits(asset.assetUnit, MAX_ASSET_UNIT_BYTES), tr("Asset units input too long"));
}

void AssetsDistribute::readAmounts(CAssetData& asset) const
{
    const int decimals = decimalEdit->text().toInt();
    Refusal::unless(decimals >= MIN_ASSET_DECIMALS && decimals <= MAX_ASSET_DECIMALS,
                    tr("Invalid asset decimals"), decimalEdit);
    asset.decimals = static_cast<uint8_t>(decimals);
    asset.totalAmount = readAmount(totalAssetsEdit, decimals, decimalEdit);
    Refusal::unless(asset.totalAmount >= LeastIssue(decimals) && asset.totalAmount <= MAX_ASSETS,
                    tr("Invalid asset total amount"), totalAssetsEdit);

    asset.firstIssueAmount = readAmount(firstAssetsEdit, decimals);
    Refusal::unless(asset.firstIssueAmount > 0, tr("Invalid first issue amount"));
    Refusal::unless(asset.firstIssueAmount <= asset.totalAmount,
                    tr("First issue amount exceed total amount"));
}

void AssetsDistribute::readCandy(CAssetData& asset) const
{
    asset.candyAmount = GetCandyAmount(asset.totalAmount, assetsCandyRatioSlider->value());
    Refusal::unless(asset.candyAmount <= asset.firstIssueAmount,
                    tr("Candy amount exceed first issue amount"));
    asset.candyExpired = PayloadForm::requireCandyMonths(expireLineEdit);
}

std::string AssetsDistribute::readRemarks() const
{
    const std::string remarks = TrimmedText(commentsEdit);
    Refusal::unless(remarks.size() <= MAX_REMARKS_BYTES, tr("Remark input too long"), commentsEdit);
    GUIUtil::setValidInput(commentsEdit, true);
    return remarks;
}

Proposal AssetsDistribute::proposeIssue(const CWallet& wallet) const
{
    CAssetData asset;
    readTexts(asset);
    readAmounts(asset);
    asset.destory = destroyedCheckBox->isChecked();
    asset.payCandy = distributeCheckBox->isChecked();
    if (asset.payCandy) readCandy(asset);
    asset.firstActualAmount = asset.firstIssueAmount - asset.candyAmount;
    Refusal::unless(asset.firstActualAmount >= LeastIssue(asset.decimals),
                    tr("Invalid first actual amount (min: 100)"));
    asset.remarks = readRemarks();
    Refusal::unless(!ExistAssetId(asset.GetId(), true), tr("Existent asset"));

    Refusal::unless(!LacksNetwork(wallet), tr("Peer-to-peer functionality missing or disabled"));
    const CAmount burn = PayloadForm::requireBurn();
    Refusal::unless(GetBalance(wallet) > burn + FEE_RESERVE,
                    tr("Insufficient kova funds,distribute the assets need to consume %1")
                        .arg(form.formatCoins(burn + FEE_RESERVE)));

    QString question;
    if (asset.payCandy) {
        question = tr("Put candy max %1 times,current can put %2 times.")
                       .arg(MAX_CANDY_PUTS)
                       .arg(MAX_CANDY_PUTS);
    }
    question += tr("Distribute assets need to consume %1, are you sure to distribute?")
                    .arg(form.formatCoins(burn));
    if (asset.payCandy) {
        question +=
            " " +
            tr("%1 are given away as candy.").arg(FormatAssetAmount(asset.candyAmount, asset));
    }
    question +=
        "\n\n" + tr("Asset: %1\nTotal: %2\nIssued now: %3\n\nThe coins are gone for good, and "
                    "the asset's name, total and decimals can never be changed.")
                     .arg(QString::fromStdString(asset.assetName),
                          FormatAssetAmount(asset.totalAmount, asset),
                          FormatAssetAmount(asset.firstIssueAmount, asset));
    if (asset.payCandy) {
        question +=
            "\n\n" + tr("The candy can be claimed for %n month(s). It cannot be taken back, "
                        "not even what nobody claims.",
                        "", asset.candyExpired);
    }
    return {MakeIssue(asset, burn), question};
}

CAmount AssetsDistribute::readAddedAmount(const uint256& id, const CAssetData& asset) const
{
    const CAmount amount = readAmount(totalAssetsEdit, asset.decimals);
    Refusal::unless(amount != 0, tr("The total amount of add assets cannot be 0"));
    const CAmount addable = GetAddableAmount(id, asset);
    Refusal::unless(addable != 0,
                    tr("All the assets have been distributed, and they should not be added"));
    Refusal::unless(
        amount <= addable,
        tr("Current Available:%1,asset can not be added").arg(FormatAssetAmount(addable, asset)));
    return amount;
}

Proposal AssetsDistribute::proposeAddition(const CWallet& wallet) const
{
    const std::string name = assetsNameComboBox->name();
    Refusal::unless(!name.empty(), tr("Please select asset name"));
    checkName(name);
    CCommonData addition;
    addition.assetId = PayloadForm::requireAssetId(name);
    const auto [admin, asset, height] = PayloadForm::requireOwnAsset(wallet, addition.assetId);
    addition.amount = readAddedAmount(addition.assetId, asset);
    addition.remarks = readRemarks();

    Refusal::unless(!LacksNetwork(wallet), tr("Peer-to-peer functionality missing or disabled"));
    Refusal::unless(GetBalance(wallet) > 0,
                    tr("Insufficient kova funds,add distribute the assets need to consume %1")
                        .arg(form.formatCoins(FEE_RESERVE)));
    // The chain takes an addition only when all its inputs are the administrator's.
    const CQuenaryAddress payer(admin);
    Refusal::unless(GetBalance(wallet, {}, &payer) >= FEE_RESERVE,
                    tr("Please transfer at least 0.01 KOVA to address(%1).")
                        .arg(QString::fromStdString(admin)));
    return {MakeAddition(addition, admin),
            tr("you are going to add:%1,are you sure you wish to add distribute?")
                    .arg(FormatAssetAmount(addition.amount, asset)) +
                "\n\n" +
                tr("Asset: %1\n\nAn addition cannot be taken back.")
                    .arg(QString::fromStdString(asset.assetName))};
}
