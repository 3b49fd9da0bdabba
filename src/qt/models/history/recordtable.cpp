/*
 * Builds the column descriptions that the tables of records are put together from. RecordTable::of
 * picks the builder for a kind of model, and that builder calls the factories here, such as date
 * or amount, and may then adjust the columns it gets. The constructors fill in the width, the text
 * and a sort key equal to the text; the factories then replace whatever does not suit their
 * column. The cells are stored functions, run later with a RecordFormat and a record.
 */
#include "qt/models/history/recordtable.h"

#include "qt/util/outsidetext.h"
#include "qt/util/units.h"

#include <algorithm>

namespace
{
constexpr int LEAST_TEXT_WIDTH = 62;      // with a whole height
constexpr int LEAST_STRETCH_WIDTH = 120;  // with both ends of an address
constexpr int LEAST_ASSET_WIDTH = 160;    // with its whole number
constexpr int LEAST_AMOUNT_WIDTH = 110;
constexpr int LEAST_DATE_WIDTH = 78;  // with the day

using Record = TransactionRecord;
using Role = RecordTable::Role;
}  // namespace

RecordTable RecordTable::of(ModelKind kind)
{
    switch (kind) {
        case ModelKind::History:
            return history();
        case ModelKind::Locked:
            return locked();
        case ModelKind::Candy:
            return candy();
        case ModelKind::AssetDistribution:
            return issues();
        case ModelKind::ApplicationRegistration:
            return applications();
    }
    // Reaching this is undefined behaviour, so a new ModelKind needs its case above.
    Q_UNREACHABLE();
}

RecordColumn::RecordColumn(const QString& title, const QString& tooltip, int width,
                           const Cell& text, const std::vector<Field>& exported)
    : title(title),
      tooltip(tooltip),
      width(width),
      least(width == STRETCH ? LEAST_STRETCH_WIDTH : std::min(width, LEAST_TEXT_WIDTH)),
      text(text),
      exported(exported),
      sortKey(text)
{
}

RecordColumn::RecordColumn(const QString& title, const QString& tooltip, int width,
                           QString (RecordFormat::*text)(const Record&) const,
                           const std::vector<Field>& exported)
    : RecordColumn(title, tooltip, width, Cell(text), exported)
{
}

RecordColumn::RecordColumn(const QString& title, const QString& tooltip, int width,
                           std::string (*text)(const Record&), const std::vector<Field>& exported)
    : RecordColumn(title, tooltip, width, Cell([text](auto&, const Record& r) {
                       return OutsideText::line(QString::fromStdString(text(r)));
                   }),
                   exported)
{
}

// An empty key is allowed and takes the sort value away. The result refers to this column, so when
// called on a temporary it must be copied within the same statement.
RecordColumn& RecordColumn::sortedBy(const Cell& key)
{
    sortKey = key;
    return *this;
}

RecordColumn& RecordColumn::colored(const Cell& textColor)
{
    color = textColor;
    return *this;
}

RecordColumn RecordColumn::status(const QString& tooltip)
{
    // The column has no text, just an icon, so the sort key must be set explicitly and the export
    // reads a role of its own.
    RecordColumn column("", tooltip, ICON_WIDTH, Cell(),
                        {{RecordTable::tr("Confirmed"), Role::CountsForBalanceRole}});
    column.decoration = &RecordFormat::txStatusDecoration;
    return column.sortedBy(
        [](auto&, const Record& r) { return QString::fromStdString(r.status.sortKey); });
}

RecordColumn RecordColumn::watchOnly(const QString& tooltip)
{
    RecordColumn column("", tooltip, ICON_WIDTH, Cell(),
                        {{RecordTable::tr("Watch-only"), Qt::EditRole}});
    column.decoration = &RecordFormat::txWatchonlyDecoration;
    return column.sortedBy([](auto&, const Record& r) { return r.involvesWatchAddress ? 1 : 0; });
}

RecordColumn RecordColumn::date(const QString& tooltip)
{
    const QString title = RecordTable::tr("Date");
    RecordColumn column(title, tooltip, 128, &RecordFormat::formatTxDate, {title});
    column.least = LEAST_DATE_WIDTH;
    // Sorts by the time itself, as formatted dates need not sort in order of time.
    return column.sortedBy([](auto&, const Record& r) { return r.time; });
}

RecordColumn RecordColumn::address(const QString& tooltip)
{
    // One column on screen becomes two fields in the export, so label and address stay apart.
    RecordColumn column(RecordTable::tr("Address / Label"), tooltip, STRETCH,
                        &RecordFormat::formatAssetsAddress,
                        {{RecordTable::tr("Label"), Role::LabelRole},
                         {RecordTable::tr("Address"), Role::AddressRole}});
    column.decoration = &RecordFormat::txAddressDecoration;
    column.mayShowAddress = true;
    return column;
}

RecordColumn RecordColumn::labelOrAddress(const QString& tooltip)
{
    RecordColumn column = address(tooltip);
    column.text = &RecordFormat::formatTxToAddress;
    // The sort key taken over from address() is still the bare address. The full form puts rows in
    // order of label first, then of address.
    return column.sortedBy(&RecordFormat::formatFullAddress).colored(&RecordFormat::addressColor);
}

RecordColumn RecordColumn::asset(const QString& tooltip, int width)
{
    RecordColumn column(RecordTable::tr("Assets name"), tooltip, width,
                        &RecordFormat::formatCurrency, {RecordTable::tr("Asset Name")});
    column.namesAsset = true;
    // Set without regard to the width, so callers should pass at least this much.
    column.least = LEAST_ASSET_WIDTH;
    return column;
}

RecordColumn RecordColumn::amount(const QString& tooltip, const RecordAmount& amount)
{
    const QString title = QuenaryUnits::getAmountColumnTitle(QuenaryUnits::Coin);
    // The functions keep their own copy of amount. A table that changes its RecordAmount must do
    // so before it creates this column.
    const Cell text = [amount](const RecordFormat& format, const Record& r) {
        return amount.format(format, r, RecordFormat::Shown);
    };
    RecordColumn column(title, tooltip, LEAST_AMOUNT_WIDTH, text, {{title, Role::AmountTextRole}});
    column.isAmount = true;
    column.least = LEAST_AMOUNT_WIDTH;
    // Compares the plain number, because as text "10" would come before "9".
    return column.sortedBy([amount](auto&, const Record& r) { return qint64{amount.value(r)}; });
}
