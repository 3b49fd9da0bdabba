/*
 * Describes the table of claimed candy to the shared base class: which records it takes, its
 * columns, and the roles it answers itself. Claimed() supplies the figure for the amount cell,
 * both amount roles and the copied text; a role not handled here goes on to the base.
 */
#include "qt/models/history/candytablemodel.h"

#include "qt/models/history/recordformat.h"

namespace
{
using Record = TransactionRecord;

// The amount stated in the claim's payload, not candyAmount, which the decomposition takes from
// the output's value.
CAmount Claimed(const Record& record)
{
    return record.getCandyData.amount;
}

std::vector<RecordColumn> Columns()
{
    using Model = CandyTableModel;
    // The watch-only column is written out by hand, with a blank title and no tooltip, text or
    // number, just the decoration.
    return {
        RecordColumn::status(),
        {"", {}, {}, {}, &RecordFormat::txWatchonlyDecoration},
        RecordColumn::date(Model::tr("Date"),
                           Model::tr("Date and time that the candy was received.")),
        RecordColumn::plain(Model::tr("Assets name"), Model::tr("The Assets name of the candy."),
                            &RecordFormat::formatCurrency),
        RecordColumn::address(Model::tr("Address / Label"),
                              Model::tr("User-defined intent/purpose of the candy receive."),
                              &RecordFormat::formatAssetsAddress,
                              &RecordFormat::txAddressDecoration),
        RecordColumn::amount(
            Model::tr("Assets amount"), Model::tr("Amount removed from or added to balance."),
            [](const RecordFormat& format, const Record& r) {
                return format.formatAssetsAmount(r, Claimed(r), RecordFormat::Shown);
            },
            Claimed),
    };
}
}  // namespace

CandyTableModel::CandyTableModel(CWallet* wallet, OptionsModel* options,
                                 AddressTableModel* addresses, QObject* parent)
    : TransactionTableModel(ModelKind::Candy, Columns(), wallet, options, addresses, parent)
{
}

QVariant CandyTableModel::roleData(const Record& record, int role) const
{
    switch (role) {
        // Both roles give the claimed units, so AmountRole is no coin amount here.
        case AmountRole:
        case AssetAmountRole:
            return qint64{Claimed(record)};
        case AmountTextRole:
            return format().formatAssetsAmount(record, Claimed(record), RecordFormat::Copied);
        default:
            return TransactionTableModel::roleData(record, role);
    }
}

QVariant CandyTableModel::foreground(const Record& record, int column) const
{
    return column == AddressColumn ? format().addressColor(record) : QVariant();
}
