/*
 * Declares a table model with asset name, address and amount after the date.
 */
#pragma once

#include "qt/models/history/transactiontablemodel.h"

// The candy that the wallet claimed.
class CandyTableModel : public TransactionTableModel
{
    Q_OBJECT

public:
    // Must keep the order of the list that Columns() builds.
    enum Column { AssetNameColumn = DateColumn + 1, AddressColumn, AmountColumn };

    CandyTableModel(CWallet* wallet, OptionsModel* options, AddressTableModel* addresses,
                    QObject* parent = nullptr);

protected:
    QVariant roleData(const TransactionRecord& record, int role) const override;
    QVariant foreground(const TransactionRecord& record, int column) const override;
};
