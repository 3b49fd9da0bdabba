// The candy that the wallet claimed.

#include "qt/models/history/recordtable.h"

// Takes the shared columns and adjusts two of them, the watch-only flag and the amount.
RecordTable RecordTable::candy()
{
    RecordTable table;
    // The flag is exported as "true" or "false", and does not sort the table.
    RecordColumn watchOnly = RecordColumn::watchOnly().sortedBy({});
    // Relies on the factory giving the column exactly one exported field.
    watchOnly.exported.front().role = Role::WatchOnlyRole;
    table.columns = {
        RecordColumn::status(),
        watchOnly,
        RecordColumn::date(tr("Date and time that the candy was received.")),
        RecordColumn::asset(tr("The Assets name of the candy."), 290),
        RecordColumn::address(tr("User-defined intent/purpose of the candy receive.")),
        RecordColumn::amount(tr("Amount removed from or added to balance."), table.amount),
    };
    // The amount must stay the last column for this to rename the right one. Just the heading
    // changes: the exported field keeps the title that the factory gave it.
    table.columns.back().title = tr("Assets amount");

    table.filters = {{Filter::AssetName, 190},
                     {Filter::Address, RecordColumn::STRETCH},
                     {Filter::MinAmount, 130}};

    table.exportCaption = tr("Export Get Candy History");
    table.exportSuccess = tr("The get candy history was successfully saved to %1.");
    table.exportFailure = tr("There was an error trying to save the get candy history to %1.");
    return table;
}
