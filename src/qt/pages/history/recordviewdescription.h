#pragma once

#include "qt/models/history/transactiontablemodel.h"

#include <QCoreApplication>
#include <QString>

#include <vector>

// In what one view of records differs from the others. Texts are translated already.
struct RecordViewDescription {
    Q_DECLARE_TR_FUNCTIONS(RecordView)

public:
    using Role = TransactionTableModel::Role;

    // The width of the one filter, and of the one column, that takes what the others leave.
    static constexpr int STRETCH = 0;

    struct Filter {
        enum Kind { Type, Address, AssetName, AppName, AppId, ManagerAddress, MinAmount } kind;
        int width;
    };
    struct TypeChoice {
        QString text;
        quint32 mask;
    };
    struct CopyAction {
        QString text;
        Role role;
    };
    struct ExportColumn {
        QString title;
        int role;
        int column = 0;
    };

    ModelKind kind = ModelKind::History;

    // After those for watch-only rows and for the date. Without a type filter every type is shown.
    std::vector<Filter> filters;
    std::vector<TypeChoice> types;
    QString typeSetting;  // where the chosen entry is stored
    int rangeIndent = 23;

    // Of the columns after the date.
    std::vector<int> columnWidths;
    int firstSortColumn = TransactionTableModel::StatusColumn;

    // In the menu, between those of the address and those of the transaction.
    std::vector<CopyAction> copies = {{tr("Copy amount"), Role::AmountTextRole},
                                      {tr("Copy asset name"), Role::AssetNameRole}};

    QString exportCaption;
    QString exportSuccess;  // %1 is the file
    QString exportFailure;
    int exportWatchOnlyRole = Qt::EditRole;
    // Between the date and the transaction's id.
    std::vector<ExportColumn> exportColumns;

    // What a row of an asset adds to the sum of the selection.
    Role assetSumRole = Role::AssetAmountRole;
    // The rows have no currency: their sum is of coins, and zero without a selection.
    bool sumsOnlyCoins = false;
};
