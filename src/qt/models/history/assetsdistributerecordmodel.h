/*
 * Declares a table model with asset name, type, address and amount after the date, and its own
 * role and colour answers.
 */
#pragma once

#include "qt/models/history/transactiontablemodel.h"

// The wallet's issues of assets, and its additions to them.
class AssetsDistributeRecordModel : public TransactionTableModel
{
    Q_OBJECT

public:
    // Counts on from the base columns, in the order of Columns().
    enum Column { AssetNameColumn = DateColumn + 1, TypeColumn, AddressColumn, AmountColumn };

    AssetsDistributeRecordModel(CWallet* wallet, OptionsModel* options,
                                AddressTableModel* addresses, QObject* parent = nullptr);

protected:
    QVariant roleData(const TransactionRecord& record, int role) const override;
    QVariant foreground(const TransactionRecord& record, int column) const override;
};
