#include "qt/util/assettext.h"

#include "qt/util/outsidetext.h"

#include <QCoreApplication>

namespace
{
// 64 bits: with fewer, an issuer could try names and descriptions until the digits agree.
constexpr int ID_DIGITS = 16;
}  // namespace

namespace AssetText
{
QString name(const QString& name, const uint256& id)
{
    QString text = QCoreApplication::translate("AssetText", "asset");
    if (!name.isEmpty()) text += ' ' + OutsideText::quoted(name);
    if (!id.IsNull()) text += ' ' + QString::fromStdString(id.ToString()).left(ID_DIGITS);
    return text;
}

QString name(const std::string& name, const uint256& id)
{
    return AssetText::name(QString::fromStdString(name), id);
}

QString unit(const QString& unit)
{
    return OutsideText::quoted(unit);
}

QString unit(const std::string& unit)
{
    return AssetText::unit(QString::fromStdString(unit));
}

QString amount(CAmount amount, int decimals, const QString& unit, bool plusSign,
               QuenaryUnits::SeparatorStyle separators)
{
    return QuenaryUnits::formatWithUnit(decimals, amount, plusSign, separators, true,
                                        AssetText::unit(unit));
}
}  // namespace AssetText
