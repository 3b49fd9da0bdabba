// The wallet's issues of assets, and its additions to them.

#include "qt/models/history/recordtable.h"
#include "qt/models/history/transactionfilterproxy.h"

namespace
{
using Record = TransactionRecord;

// Of a first issue also the part that went into candy.
CAmount Issued(const Record& record)
{
    return record.type == Record::FirstDistribute ? record.assetData.firstIssueAmount
                                                  : record.commonData.amount;
}

QVariant ConflictColor(const RecordFormat&, const Record& record)
{
    return record.status.status == TransactionRecordStatus::Conflicted ? COLOR_UNCONFIRMED
                                                                       : QVariant();
}
}  // namespace

RecordTable RecordTable::issues()
{
    constexpr auto bit = TransactionFilterProxy::typeBit;

    RecordTable table;
    table.amount = {Issued, &RecordFormat::formatAssetsAmount};
    table.columns = {
        RecordColumn::status(),
        RecordColumn::watchOnly(),
        RecordColumn::date(tr("Date and time that the assets was distributed.")),
        RecordColumn::asset(tr("Assets name of distribute."), 212),
        {tr("Type"),
         tr("Type of assets distribute."),
         104,
         &RecordFormat::formatTxType,
         {tr("Type")}},
        RecordColumn::address(tr("User-defined intent/purpose of the assets distribute.")),
        RecordColumn::amount(tr("Amount removed from or added to balance."), table.amount),
    };
    for (RecordColumn& column : table.columns) {
        if (!column.mayShowAddress) column.color = ConflictColor;
    }
    table.firstSortColumn = TransactionTableModel::DateColumn;

    table.filters = {{Filter::AssetName, 190},
                     {Filter::Type, 160},
                     {Filter::Address, RecordColumn::STRETCH},
                     {Filter::MinAmount, 130}};
    table.types = {
        {tr("All"), TransactionFilterProxy::ALL_TYPES},
        {tr("First Distribute"), bit(Record::FirstDistribute)},
        {tr("Add Distribute"), bit(Record::AddDistribute)},
    };
    table.typeSetting = "distributeRecordType";
    table.copies.push_back({tr("Copy asset ID"), Role::AssetIdRole});

    table.exportCaption = tr("Export Assets Distribute History");
    table.exportSuccess = tr("The assets distribute history was successfully saved to %1.");
    table.exportFailure =
        tr("There was an error trying to save the assets distribute history to %1.");
    return table;
}
