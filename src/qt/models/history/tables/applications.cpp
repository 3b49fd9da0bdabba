// The applications that the wallet registered.

#include "qt/models/history/recordtable.h"

// Describes a table without an amount or an asset column, so the default RecordAmount stays unused
// by its columns.
RecordTable RecordTable::applications()
{
    RecordTable table;
    // Built by hand instead of with labelOrAddress: it has no direction icon and no grey for bare
    // addresses, sorts by the text it shows, and is exported under its own title.
    RecordColumn manager(
        tr("Manager Address"), tr("Manager address of assets regist."), RecordColumn::STRETCH,
        &RecordFormat::formatTxToAddress,
        {{tr("Label"), Role::LabelRole}, {tr("Admin Address"), Role::AddressRole}});
    // Must be set before the list below copies the column into the table.
    manager.mayShowAddress = true;
    table.columns = {
        RecordColumn::status(),
        RecordColumn::watchOnly(),
        RecordColumn::date(tr("Date and time that the application was registed.")),
        {tr("Application Name"),
         tr("Application Name of assets regist."),
         220,
         [](const TransactionRecord& r) { return r.appData.appName; },
         {{tr("Application Name"), Role::AppNameRole}}},
        {tr("Application ID"),
         tr("Application ID of assets regist."),
         220,
         [](const TransactionRecord& r) { return r.payloadId.ToString(); },
         {tr("Application ID")}},
        manager,
    };

    table.filters = {{Filter::AppName, 220},
                     {Filter::AppId, 220},
                     {Filter::ManagerAddress, RecordColumn::STRETCH}};
    // Replaces the default entries for amount and asset name, which have no column here.
    table.copies = {{tr("Copy application name"), Role::AppNameRole},
                    {tr("Copy application ID"), Role::AppIdRole}};

    table.exportCaption = tr("Export Application Registry History");
    table.exportSuccess = tr("The Application registry history was successfully saved to %1.");
    table.exportFailure =
        tr("There was an error trying to save the Application registry history to %1.");
    return table;
}
