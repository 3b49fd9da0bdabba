/*
 * Describes a history table of application registrations to a shared base class. The constructor
 * passes on the record kind and the column list; cell text then comes from the small functions
 * named in that list, while requests by role arrive at roleData(). The application name goes two
 * ways: through OutsideText::line for the cell, unchanged for the role.
 */
#include "qt/models/history/applicationsregistrecordmodel.h"

#include "qt/models/history/recordformat.h"
#include "qt/util/outsidetext.h"

namespace
{
using Record = TransactionRecord;

QString NameOf(const RecordFormat&, const Record& record)
{
    return QString::fromStdString(record.appData.appName);
}

// The name is free text from the payload, so the cell gets it through OutsideText::line, while
// AppNameRole hands out NameOf() as it is.
QString ShownNameOf(const RecordFormat& format, const Record& record)
{
    return OutsideText::line(NameOf(format, record));
}

QString IdOf(const RecordFormat&, const Record& record)
{
    return QString::fromStdString(record.payloadId.ToString());
}

// The order is that of the Column enum, which counts on from DateColumn: a column moved here must
// move there too.
std::vector<RecordColumn> Columns()
{
    using Model = ApplicationsRegistRecordModel;
    return {
        RecordColumn::status(),
        RecordColumn::watchOnly(),
        RecordColumn::date(Model::tr("Date"),
                           Model::tr("Date and time that the application was registed.")),
        RecordColumn::plain(Model::tr("Application Name"),
                            Model::tr("Application Name of assets regist."), ShownNameOf),
        RecordColumn::plain(Model::tr("Application ID"),
                            Model::tr("Application ID of assets regist."), IdOf),
        RecordColumn::address(Model::tr("Manager Address"),
                              Model::tr("Manager address of assets regist."),
                              &RecordFormat::formatTxToAddress),
    };
}
}  // namespace

ApplicationsRegistRecordModel::ApplicationsRegistRecordModel(CWallet* wallet, OptionsModel* options,
                                                             AddressTableModel* addresses,
                                                             QObject* parent)
    : TransactionTableModel(ModelKind::ApplicationRegistration, Columns(), wallet, options,
                            addresses, parent)
{
}

QVariant ApplicationsRegistRecordModel::roleData(const Record& record, int role) const
{
    switch (role) {
        case AmountRole:
            return qint64{record.lockedAmount};
        case AmountTextRole:
            return format().formatLockedTxAmount(record, RecordFormat::Copied);
        case AppIdRole:
            return IdOf(format(), record);
        case AppNameRole:
            return NameOf(format(), record);
        // From that role on, all are about assets.
        default:
            // This compares role numbers, so the order of the role enum matters: AssetNameRole and
            // higher ones come back empty unless a case above took them.
            return role < AssetNameRole ? TransactionTableModel::roleData(record, role)
                                        : QVariant();
    }
}

QVariant ApplicationsRegistRecordModel::foreground(const Record&, int) const
{
    // An invalid QVariant leaves the colour to the view.
    return {};
}
