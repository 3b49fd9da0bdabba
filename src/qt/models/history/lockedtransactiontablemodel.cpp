/*
 * Lays out the history of locked outputs: a column list with month, unlock height and lock status,
 * and role answers that speak of the locked amount in place of the record's usual one. The
 * constructor reads the display unit for the amount title, then hands list and kind to the shared
 * table base. Requests by role come to roleData(), which passes on what it does not handle; text
 * colours come from foreground(), by column.
 */
#include "qt/models/history/lockedtransactiontablemodel.h"

#include "qt/models/history/recordformat.h"
#include "qt/models/optionsmodel.h"
#include "qt/util/units.h"

namespace
{
using Record = TransactionRecord;

std::vector<RecordColumn> Columns(int unit)
{
    using Model = LockedTransactionTableModel;
    // The order must match the model's column enum, since foreground() picks cells by
    // AddressColumn and LockedStatusColumn. Month and height are spelled out field by field to
    // give a plain number beside their text.
    return {
        RecordColumn::status(Model::tr("Locked transaction status. Hover over this field to show "
                                       "number of confirmations.")),
        RecordColumn::watchOnly(Model::tr(
            "Whether or not a watch-only address is involved in this locked transaction.")),
        RecordColumn::date(Model::tr("Date"),
                           Model::tr("Date and time that the locked transaction was received.")),
        RecordColumn::plain(Model::tr("Type"), Model::tr("Type of locked transaction."),
                            &RecordFormat::formatTxType),
        RecordColumn::plain(Model::tr("Assets name"), {}, &RecordFormat::formatCurrency),
        RecordColumn::labelOrAddress(
            Model::tr("Address / Label"),
            Model::tr("User-defined intent/purpose of the locked transaction.")),
        {Model::tr("Locked Month"),
         Model::tr("Locked month of transaction."),
         &RecordFormat::formatLockedMonth,
         [](auto&, const Record& r) { return r.lockedMonth; },
         {}},
        {Model::tr("Unlocked Height"),
         Model::tr("Unlocked height of transaction."),
         &RecordFormat::formatUnlockedHeight,
         [](auto&, const Record& r) { return r.getRealUnlockHeight(); },
         {}},
        RecordColumn::plain(Model::tr("Locked Status"),
                            Model::tr("Current locked status: locking or unlocked."),
                            &RecordFormat::formatLockedStatus),
        RecordColumn::amount(
            QuenaryUnits::getAmountColumnTitle(unit),
            Model::tr("Amount removed from or added to locked balance."),
            [](const RecordFormat& format, const Record& r) {
                return format.formatLockedTxAmount(r, RecordFormat::Shown);
            },
            [](const Record& r) { return r.lockedAmount; }),
    };
}
}  // namespace

// options is read here before the base class is built, so it must not be null.
LockedTransactionTableModel::LockedTransactionTableModel(CWallet* wallet, OptionsModel* options,
                                                         AddressTableModel* addresses,
                                                         QObject* parent)
    : TransactionTableModel(ModelKind::Locked, Columns(options->getDisplayUnit()), wallet, options,
                            addresses, parent)
{
}

QVariant LockedTransactionTableModel::roleData(const Record& record, int role) const
{
    switch (role) {
        case AmountRole:
            return qint64{record.lockedAmount};
        case AmountTextRole:
            return format().formatLockedTxAmount(record, RecordFormat::Copied);
        case PlainTextRole:
            // Asks roleData() again for the amount text, so the summary quotes the locked amount
            // in its copied form.
            return format().formatSummary(record, roleData(record, AmountTextRole).toString());
        // The output's value: the amount in its payload is whatever the sender wrote there.
        case AssetAmountRole:
            // Coin rows have no units. For assets the sign is dropped: -50 for units locked for
            // others becomes 50.
            return qint64{record.coinRecord ? 0 : std::abs(record.lockedAmount)};
        default:
            return TransactionTableModel::roleData(record, role);
    }
}

QVariant LockedTransactionTableModel::foreground(const Record& record, int column) const
{
    if (column == AddressColumn) return format().addressColor(record);
    // Beyond the address, just the status column is coloured, and a conflicted record is marked as
    // such before its lock counts.
    if (column != LockedStatusColumn) return {};
    if (record.status.status == TransactionRecordStatus::Conflicted) return COLOR_UNCONFIRMED;
    return record.isStillLocked() ? COLOR_NEGATIVE : COLOR_UNLOCKED;
}
