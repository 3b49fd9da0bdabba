#pragma once

#include "qt/models/history/transactionrecord.h"

#include <QAbstractTableModel>
#include <QTimer>

#include <map>
#include <memory>
#include <tuple>
#include <vector>

class AddressTableModel;
class OptionsModel;
class RecordFormat;
struct RecordColumn;

// The records of one kind, newest first. This class is the table of the whole history; the other
// four derive from it, with columns of their own and a few roles that differ.
//
// Owned by the wallet model, which feeds it from CUpdateTransaction; window thread only. It tells
// its views of every change, labels and the display unit included. Only DetailsHtmlRole, TxHexRole
// and refreshAllStatuses wait for cs_main and the wallet.
class TransactionTableModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    // The first three are the same in every kind.
    enum Column {
        StatusColumn,
        WatchOnlyColumn,
        DateColumn,
        TypeColumn,
        AddressColumn,
        AssetNameColumn,
        AmountColumn,
    };

    // The same in every column, but for RawIconRole. Qt::EditRole is what a column is sorted by.
    enum Role {
        TypeRole = Qt::UserRole,
        DateRole,  // as text
        WatchOnlyRole,
        WatchOnlyIconRole,
        DetailsHtmlRole,
        AddressRole,
        LabelRole,
        AmountRole,
        TxIdRole,  // with the index of the output, so it names the row
        TxHashRole,
        TxHexRole,
        PlainTextRole,
        CountsForBalanceRole,
        AmountTextRole,
        StatusCodeRole,
        RawIconRole,  // an icon or a colour
        LockedMonthRole,
        UnlockHeightRole,
        LockedStatusRole,
        AssetNameRole,
        AppIdRole,
        AppNameRole,
        AssetIdRole,
        AssetDecimalsRole,
        AssetAmountRole,
        AssetUnitRole,
        PlainCoinRole,
        CurrencyRole,  // for the user: an asset says that it is one
    };

    TransactionTableModel(CWallet* wallet, OptionsModel* options, AddressTableModel* addresses,
                          QObject* parent = nullptr);
    ~TransactionTableModel() override;

    // The limit that the user has set for every table: -maxdisplaytxcount.
    static int displayLimit();
    // Replaces the rows by the newest `limit` of those records that are of this model's kind; by
    // all of them when the limit is not positive.
    void setRecords(const QList<TransactionRecord>& records, int limit);
    // Replaces the rows of each transaction by those of its records that are of this model's kind.
    void updateTransactions(const HistoryChanges& changes);
    // For each new tip and each completed lock. Cheap: a status is computed when it is asked for.
    void updateConfirmations();
    // Computes every status now, for an export.
    void refreshAllStatuses();

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation,
                        int role = Qt::DisplayRole) const override;

Q_SIGNALS:
    // The rows of one transaction that has just arrived, after the toolkit's signal of this name.
    // Of what a rescan or an import finds, only the last ten are announced.
    void rowsInserted(int first, int last);

protected:
    TransactionTableModel(ModelKind kind, std::vector<RecordColumn> columns, CWallet* wallet,
                          OptionsModel* options, AddressTableModel* addresses, QObject* parent);

    // The answer to a Role.
    virtual QVariant roleData(const TransactionRecord& record, int role) const;
    // The colour of a cell's text; invalid for the usual one.
    virtual QVariant foreground(const TransactionRecord& record, int column) const;
    const RecordFormat& format() const { return *formatter; }

private:
    using Rows = std::vector<std::unique_ptr<TransactionRecord>>;
    // Time, order position and hash: the rows stand in descending order of it.
    using Place = std::tuple<qint64, qint64, uint256>;

    // The first row of a transaction and the one after its last; equal when it has none.
    std::pair<int, int> rowsOf(const uint256& hash) const;
    void insertRecords(Rows added);
    void restoreOrder();
    void refreshStatus(TransactionRecord& record) const;
    void updateDisplayUnit();
    void redraw(int firstRow, int lastRow);
    void redrawSoon() const;

    const ModelKind kind;
    CWallet* const wallet;
    std::vector<RecordColumn> columns;
    const std::unique_ptr<RecordFormat> formatter;
    Rows rows;
    std::map<uint256, Place> places;
    mutable QTimer redrawTimer;
};
