/*
 * Declares a table model that adds three columns after the date and has its own role and colour
 * answers.
 */
#pragma once

#include "qt/models/history/transactiontablemodel.h"

// The applications that the wallet registered.
class ApplicationsRegistRecordModel : public TransactionTableModel
{
    Q_OBJECT

public:
    // Continues the base class's numbering; the order must match the list that Columns() builds.
    enum Column {
        ApplicationNameColumn = DateColumn + 1,
        ApplicationIdColumn,
        ManagerAddressColumn,
    };

    ApplicationsRegistRecordModel(CWallet* wallet, OptionsModel* options,
                                  AddressTableModel* addresses, QObject* parent = nullptr);

protected:
    QVariant roleData(const TransactionRecord& record, int role) const override;
    QVariant foreground(const TransactionRecord& record, int column) const override;
};
