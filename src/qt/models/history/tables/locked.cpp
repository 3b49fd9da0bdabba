// The time-locked outputs that the wallet received or paid.

#include "qt/models/history/recordtable.h"
#include "qt/models/history/transactionfilterproxy.h"

namespace
{
using Record = TransactionRecord;

QVariant LockColor(const RecordFormat&, const Record& record)
{
    if (record.status.status == TransactionRecordStatus::Conflicted) return COLOR_UNCONFIRMED;
    return record.isStillLocked() ? COLOR_NEGATIVE : COLOR_UNLOCKED;
}
}  // namespace

RecordTable RecordTable::locked()
{
    constexpr auto bit = TransactionFilterProxy::typeBit;

    RecordTable table;
    // The output's value: the amount in its payload is whatever the sender wrote there.
    table.amount.value = [](const Record& r) { return r.lockedAmount; };

    // The icon beside the address tells it, too.
    RecordColumn type(tr("Type"), tr("Type of locked transaction."), 126,
                      &RecordFormat::formatTxType, {tr("Type")});
    type.isSpare = true;
    table.columns = {
        RecordColumn::status(tr("Locked transaction status. Hover over this field to show number "
                                "of confirmations.")),
        RecordColumn::watchOnly(
            tr("Whether or not a watch-only address is involved in this locked transaction.")),
        RecordColumn::date(tr("Date and time that the locked transaction was received.")),
        type,
        RecordColumn::asset({}, 186),
        RecordColumn::labelOrAddress(tr("User-defined intent/purpose of the locked transaction.")),
        RecordColumn(tr("Locked Month"), tr("Locked month of transaction."), 58,
                     &RecordFormat::formatLockedMonth, {tr("Locked Month", "exported")})
            .sortedBy([](auto&, const Record& r) { return r.lockedMonth; }),
        RecordColumn(tr("Unlocked Height"), tr("Unlocked height of transaction."), 62,
                     &RecordFormat::formatUnlockedHeight, {tr("Unlocked Height", "exported")})
            .sortedBy([](auto&, const Record& r) { return r.getRealUnlockHeight(); }),
        RecordColumn(tr("Locked Status"), tr("Current locked status: locking or unlocked."), 68,
                     &RecordFormat::formatLockedStatus, {tr("Locked Status", "exported")})
            .colored(LockColor),
        RecordColumn::amount(tr("Amount removed from or added to locked balance."), table.amount),
    };

    table.filters = {{Filter::Type, 130},
                     {Filter::AssetName, 190},
                     {Filter::Address, RecordColumn::STRETCH},
                     {Filter::MinAmount, 130}};
    table.types = {
        {tr("All"), TransactionFilterProxy::ALL_TYPES},
        {tr("Received with"), bit(Record::ReceivedWithAddress) | bit(Record::ReceivedFromOther)},
        {tr("Sent to"), bit(Record::SentToAddress) | bit(Record::SentToOther)},
        {tr("To yourself"), bit(Record::PaymentToSelf)},
        {tr("Other"), bit(Record::Other)},
    };
    table.typeSetting = "lockedTransactionType";

    table.exportCaption = tr("Export Locked Transaction History");
    table.exportSuccess = tr("The locked transaction history was successfully saved to %1.");
    table.exportFailure =
        tr("There was an error trying to save the locked transaction history to %1.");
    return table;
}
