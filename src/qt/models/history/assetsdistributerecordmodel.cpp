/*
 * Lists issues of assets and additions to them, with amounts in units of the asset rather than in
 * coins. Columns() describes the table for the base class, and roleData() and foreground() answer
 * for a record, leaving other roles to the base. The cell, the copied text and the asset amount
 * role share Issued(), so that they agree on the figure.
 */
#include "qt/models/history/assetsdistributerecordmodel.h"

#include "qt/models/history/recordformat.h"
#include "qt/models/optionsmodel.h"
#include "qt/util/units.h"

namespace
{
using Record = TransactionRecord;

// Of a first issue also the part that went into candy.
CAmount Issued(const Record& record)
{
    // An addition has its amount in commonData. Both figures are those of the payload, not the
    // assetAmount that the decomposition reckons from the output's value.
    return record.type == Record::FirstDistribute ? record.assetData.firstIssueAmount
                                                  : record.commonData.amount;
}

std::vector<RecordColumn> Columns(int unit)
{
    using Model = AssetsDistributeRecordModel;
    return {
        RecordColumn::status(),
        RecordColumn::watchOnly(),
        RecordColumn::date(Model::tr("Date"),
                           Model::tr("Date and time that the assets was distributed.")),
        RecordColumn::plain(Model::tr("Assets name"), Model::tr("Assets name of distribute."),
                            &RecordFormat::formatCurrency),
        RecordColumn::plain(Model::tr("Type"), Model::tr("Type of assets distribute."),
                            &RecordFormat::formatAssetsDistributeType),
        RecordColumn::address(Model::tr("Address / Label"),
                              Model::tr("User-defined intent/purpose of the assets distribute."),
                              &RecordFormat::formatAssetsAddress,
                              &RecordFormat::txAddressDecoration),
        RecordColumn::amount(
            QuenaryUnits::getAmountColumnTitle(unit),
            Model::tr("Amount removed from or added to balance."),
            [](const RecordFormat& format, const Record& r) {
                return format.formatAssetsAmount(r, Issued(r), RecordFormat::Shown);
            },
            Issued),
    };
}
}  // namespace

// Needs a valid options pointer: the unit for the amount title is read before the base class is
// built.
AssetsDistributeRecordModel::AssetsDistributeRecordModel(CWallet* wallet, OptionsModel* options,
                                                         AddressTableModel* addresses,
                                                         QObject* parent)
    : TransactionTableModel(ModelKind::AssetDistribution, Columns(options->getDisplayUnit()),
                            wallet, options, addresses, parent)
{
}

QVariant AssetsDistributeRecordModel::roleData(const Record& record, int role) const
{
    switch (role) {
        case AmountRole:
            // The row reports zero coins; its units are given under AssetAmountRole.
            return 0;
        case AmountTextRole:
            return format().formatAssetsAmount(record, Issued(record),
                                               RecordFormat::CopiedInBrackets);
        case AssetIdRole:
            return QString::fromStdString(record.payloadId.ToString());
        case AssetAmountRole:
            return qint64{Issued(record)};
        // Left empty even if the record has a lock, which the base class is then not asked about.
        case LockedMonthRole:
        case UnlockHeightRole:
        case LockedStatusRole:
        case PlainCoinRole:
            return {};
        default:
            return TransactionTableModel::roleData(record, role);
    }
}

QVariant AssetsDistributeRecordModel::foreground(const Record& record, int column) const
{
    // Tested first, so the address keeps its own colour even in a conflicted record.
    if (column == AddressColumn) return format().addressColor(record);
    return record.status.status == TransactionRecordStatus::Conflicted ? COLOR_UNCONFIRMED
                                                                       : QVariant();
}
