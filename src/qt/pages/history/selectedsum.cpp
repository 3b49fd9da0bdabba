#include "qt/pages/history/selectedsum.h"

#include "qt/models/history/transactiontablemodel.h"
#include "qt/util/assettext.h"

#include <algorithm>
#include <limits>

namespace
{
using Role = TransactionTableModel::Role;
// Five rows of an asset can hold more than 64 bits do.
__extension__ typedef __int128 Sum;

// What never arrived or was taken back stays in the list, but nobody has it.
bool IsVoid(const QModelIndex& row)
{
    const int status = row.data(Role::StatusCodeRole).toInt();
    return status == TransactionRecordStatus::Conflicted ||
           status == TransactionRecordStatus::Abandoned ||
           status == TransactionRecordStatus::NotAccepted;
}

QString FormatNumber(Sum sum, int unit, bool isAsset)
{
    const qint64 factor = QuenaryUnits::factor(unit, isAsset);
    const Sum size = sum < 0 ? -sum : sum;
    const auto whole =
        static_cast<qint64>(std::min<Sum>(size / factor, std::numeric_limits<qint64>::max()));
    const auto fraction = static_cast<qint64>(size % factor);

    const QString sign = sum > 0 ? "+" : sum < 0 ? "-" : "";
    // The smallest unit has no decimals, and a fraction begins with one "0".
    return sign +
           QuenaryUnits::format(QuenaryUnits::Vund, whole, false, QuenaryUnits::GroupAlways) +
           QuenaryUnits::format(unit, fraction, false, QuenaryUnits::GroupNever, isAsset).mid(1);
}
}  // namespace

QString FormatSelectedSum(const QModelIndexList& rows, int displayUnit)
{
    if (rows.isEmpty()) return {};
    const QModelIndex& first = rows.first();
    const bool isAsset = !first.data(Role::PlainCoinRole).toBool();
    const QVariant currency = first.data(Role::CurrencyRole);

    Sum sum = 0;
    for (const QModelIndex& row : rows) {
        if (row.data(Role::CurrencyRole) == currency && !IsVoid(row)) {
            sum += row.data(Role::AmountRole).toLongLong();
        }
    }

    const int unit = isAsset ? first.data(Role::AssetDecimalsRole).toInt() : displayUnit;
    QString text = FormatNumber(sum, unit, isAsset) + " " +
                   QuenaryUnits::name(unit, isAsset,
                                      AssetText::unit(first.data(Role::AssetUnitRole).toString()));
    if (isAsset) text += " " + currency.toString();
    return (sum < 0 ? "<span style='color:red;'>" : "<span>") + text.toHtmlEscaped() + "</span>";
}
