// What the five tables of records show, filter and export: the model takes its columns from here,
// and the view all the rest. Each table is described in a file of its own in tables/.
#pragma once

#include "qt/models/history/recordformat.h"
#include "qt/models/history/transactiontablemodel.h"

#include <QCoreApplication>

#include <functional>
#include <string>
#include <vector>

// How much a row of a table is worth, in coins or in units of its asset, and how that is written.
struct RecordAmount {
    CAmount (*value)(const TransactionRecord&) = [](const auto& record) {
        return record.netAmount();
    };
    QString (RecordFormat::*text)(const TransactionRecord&, CAmount,
                                  RecordFormat::AmountStyle) const = &RecordFormat::formatAmount;

    QString format(const RecordFormat& format, const TransactionRecord& record,
                   RecordFormat::AmountStyle style) const
    {
        return (format.*text)(record, value(record), style);
    }
};

// One column. Each says all that the constructors ask for.
struct RecordColumn {
    // An empty one gives no value.
    using Cell = std::function<QVariant(const RecordFormat&, const TransactionRecord&)>;
    // A field of the exported table, where none but an amount can begin a formula.
    struct Field {
        Field(const QString& title, int role = Qt::DisplayRole) : title(title), role(role) {}
        QString title;
        int role;
    };

    static constexpr int ICON_WIDTH = 30;
    // For the one column that takes the room that the others leave.
    static constexpr int STRETCH = 0;

    // Shows a text of the program.
    RecordColumn(const QString& title, const QString& tooltip, int width,
                 QString (RecordFormat::*text)(const TransactionRecord&) const,
                 const std::vector<Field>& exported);
    // Shows what may be a stranger's, made fit to stand in a line.
    RecordColumn(const QString& title, const QString& tooltip, int width,
                 std::string (*text)(const TransactionRecord&), const std::vector<Field>& exported);

    static RecordColumn status(const QString& tooltip = {});
    static RecordColumn watchOnly(const QString& tooltip = {});
    static RecordColumn date(const QString& tooltip);
    // The address of the other party behind the icon of the direction.
    static RecordColumn address(const QString& tooltip);
    // The same with the label in place of the address, where there is one.
    static RecordColumn labelOrAddress(const QString& tooltip);
    static RecordColumn asset(const QString& tooltip, int width);
    // Becomes as wide as its longest amount.
    static RecordColumn amount(const QString& tooltip, const RecordAmount& amount);

    RecordColumn& sortedBy(const Cell& key);
    RecordColumn& colored(const Cell& textColor);

    QString title;
    QString tooltip;
    int width;
    int least;  // where there is little room
    Cell text;
    std::vector<Field> exported;

    Cell sortKey;  // the text, unless something else is set
    Cell decoration;
    Cell color;             // of the text; invalid for the usual one
    bool isAmount = false;  // stands on the right, and its title follows the display unit
    bool mayShowAddress = false;
    bool namesAsset = false;
    bool mayShowLock = false;
    bool isSpare = false;  // hidden where the others would have too little room

private:
    RecordColumn(const QString& title, const QString& tooltip, int width, const Cell& text,
                 const std::vector<Field>& exported);
};

// Texts are translated already.
struct RecordTable {
    Q_DECLARE_TR_FUNCTIONS(RecordTable)

public:
    using Role = TransactionTableModel::Role;

    // Below their fields for watch-only rows and for the date.
    struct Filter {
        enum Kind { Type, Address, AssetName, AppName, AppId, ManagerAddress, MinAmount } kind;
        int width;  // or STRETCH, as for columns
    };
    struct TypeChoice {
        QString text;
        quint32 mask;
    };
    struct CopyAction {
        QString text;
        Role role;
    };

    static RecordTable of(ModelKind kind);

    // The first three are those of TransactionTableModel::Column.
    std::vector<RecordColumn> columns;
    RecordColumn::Cell rowColor;  // goes before the colours of the columns
    RecordAmount amount;
    int firstSortColumn = TransactionTableModel::StatusColumn;

    // After those for watch-only rows and for the date. Without a type filter every type is shown.
    std::vector<Filter> filters;
    std::vector<TypeChoice> types;
    QString typeSetting;  // where the chosen entry is stored
    int rangeIndent = 23;

    // In the menu, between those of the address and those of the transaction.
    std::vector<CopyAction> copies = {{tr("Copy amount"), Role::AmountTextRole},
                                      {tr("Copy asset name"), Role::AssetNameRole}};

    QString exportCaption;
    QString exportSuccess;  // %1 is the file
    QString exportFailure;

private:
    static RecordTable history();
    static RecordTable locked();
    static RecordTable candy();
    static RecordTable issues();
    static RecordTable applications();
};
