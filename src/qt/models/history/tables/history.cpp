// The wallet's whole history.

#include "qt/models/history/recordtable.h"
#include "qt/models/history/transactionfilterproxy.h"

namespace
{
using Record = TransactionRecord;
using Status = TransactionRecordStatus;

// Gives the colour of a whole row. Abandoned is tested first, or such a record would turn grey
// like others that do not count. Immature records keep the usual colour although they may not
// count yet.
QVariant StatusColor(const RecordFormat&, const Record& record)
{
    const Status& status = record.status;
    if (status.status == Status::Abandoned) return COLOR_ABANDONED;
    return status.countsForBalance || status.status == Status::Immature ? QVariant()
                                                                        : COLOR_UNCONFIRMED;
}

QVariant AmountColor(const RecordFormat&, const Record& record)
{
    // Zero counts as not negative and keeps the usual colour.
    return record.netAmount() < 0 ? COLOR_NEGATIVE : QVariant();
}
}  // namespace

// Describes the one table here that offers a choice of types and colours its rows by status.
RecordTable RecordTable::history()
{
    constexpr auto bit = TransactionFilterProxy::typeBit;

    RecordTable table;
    RecordColumn type(tr("Type"), tr("Type of transaction."), 244,
                      &RecordFormat::formatTxTypeAndLock, {tr("Type")});
    // Replaces the 62 that the constructor would allow, as type names with a lock suffix are long.
    type.least = 130;
    type.mayShowLock = true;
    table.columns = {
        RecordColumn::status(tr("Transaction status. Hover over this field to show number of "
                                "confirmations.")),
        RecordColumn::watchOnly(
            tr("Whether or not a watch-only address is involved in this transaction.")),
        RecordColumn::date(tr("Date and time that the transaction was received.")),
        type,
        RecordColumn::labelOrAddress(tr("User-defined intent/purpose of the transaction.")),
        RecordColumn::asset({}, 212),
        RecordColumn::amount(tr("Amount removed from or added to balance."), table.amount)
            .colored(AmountColor),
    };
    // An invalid row colour lets the column colours through: a payment of -5 is grey while it does
    // not count, and its amount turns red once it does.
    table.rowColor = StatusColor;

    table.filters = {{Filter::Type, 215},
                     {Filter::Address, RecordColumn::STRETCH},
                     {Filter::AssetName, 190},
                     {Filter::MinAmount, 130}};
    // Each mask is a set of type bits, so one entry can cover several types: "Received with" also
    // takes in claimed candy. A new record type can be picked by name only when its bit is added
    // to an entry here.
    table.types = {
        {tr("All"), TransactionFilterProxy::ALL_TYPES},
        {tr("Most Common"), TransactionFilterProxy::COMMON_TYPES},
        {tr("Received with"),
         bit(Record::ReceivedWithAddress) | bit(Record::ReceivedFromOther) | bit(Record::GetCandy)},
        {tr("Sent to"), bit(Record::SentToAddress) | bit(Record::SentToOther)},
        {tr("Mixwell"), bit(Record::Mixwell)},
        {tr("Mixwell Make Collateral Inputs"), bit(Record::MixwellMakeCollateralInputs)},
        {tr("Mixwell Create Denominations"), bit(Record::MixwellCreateDenominations)},
        {tr("Mixwell Denominate"), bit(Record::MixwellDenominate)},
        {tr("Mixwell Collateral Payment"), bit(Record::MixwellCollateralPayment)},
        {tr("To yourself"), bit(Record::PaymentToSelf)},
        {tr("Mined"), bit(Record::Mined)},
        {tr("Other"), bit(Record::Other)},
    };
    // The user's choice is kept under this key, so renaming it would lose the stored choice.
    table.typeSetting = "transactionType";
    table.rangeIndent = 30;

    table.exportCaption = tr("Export Transaction History");
    table.exportSuccess = tr("The transaction history was successfully saved to %1.");
    table.exportFailure = tr("There was an error trying to save the transaction history to %1.");
    return table;
}
