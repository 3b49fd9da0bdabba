/*
 * Names the columns of a table of time-locked outputs and overrides how a record gives its role
 * data and text colour.
 */
#pragma once

#include "qt/models/history/transactiontablemodel.h"

// The time-locked outputs that the wallet received or paid.
class LockedTransactionTableModel : public TransactionTableModel
{
    Q_OBJECT

public:
    enum Column {
        // Numbering goes on from the base class's DateColumn, so the columns up to the date keep
        // their places.
        TypeColumn = DateColumn + 1,
        AssetNameColumn,
        AddressColumn,
        LockedMonthColumn,
        UnlockedHeightColumn,
        LockedStatusColumn,
        AmountColumn,
    };

    LockedTransactionTableModel(CWallet* wallet, OptionsModel* options,
                                AddressTableModel* addresses, QObject* parent = nullptr);

protected:
    QVariant roleData(const TransactionRecord& record, int role) const override;
    QVariant foreground(const TransactionRecord& record, int column) const override;
};
