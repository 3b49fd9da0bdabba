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
struct RecordTable;

// The records of one kind, newest first, in the columns that its RecordTable describes.
//
// Owned by the wallet model, which feeds it from CUpdateTransaction; window thread only. It tells
// its views of every change, labels and the display unit included. Only DetailsHtmlRole, TxHexRole
// and refreshAllStatuses wait for cs_main and the wallet.
class TransactionTableModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    // Those that every kind has. The others are known by their descriptions alone.
    enum Column { StatusColumn, WatchOnlyColumn, DateColumn };

    // The same in every column. Qt::EditRole is what a column is sorted by.
    enum Role {
        TypeRole = Qt::UserRole,
        DateRole,  // as text
        WatchOnlyRole,
        DetailsHtmlRole,
        AddressRole,
        LabelRole,
        AmountRole,  // in coins or in units of the asset
        TxIdRole,    // with the index of the output, so it names the row
        TxHashRole,
        TxHexRole,
        PlainTextRole,
        CountsForBalanceRole,
        AmountTextRole,
        StatusCodeRole,
        LockedMonthRole,
        AssetNameRole,
        AppIdRole,
        AppNameRole,
        AssetIdRole,
        AssetDecimalsRole,
        AssetUnitRole,
        PlainCoinRole,
        CurrencyRole,  // for the user: an asset says that it is one
        TypeTextRole,
    };

    TransactionTableModel(ModelKind kind, CWallet* wallet, OptionsModel* options,
                          AddressTableModel* addresses, QObject* parent = nullptr);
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
    // The longest amount of each currency in these rows, with every sign that may be shown with it.
    QStringList longestAmounts(int firstRow, int lastRow) const;
    // What a column reads in these rows, if neither the other party nor an amount decides it.
    QStringList distinctTexts(int column, int firstRow, int lastRow) const;

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation,
                        int role = Qt::DisplayRole) const override;

Q_SIGNALS:
    // The rows of one transaction that has just arrived, after the toolkit's signal of this name.
    // Of what a rescan or an import finds, only the last ten are announced.
    void rowsInserted(int first, int last);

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
    // The answer to a Role.
    QVariant roleData(const TransactionRecord& record, int role) const;

    const ModelKind kind;
    CWallet* const wallet;
    const std::unique_ptr<RecordTable> table;
    const std::unique_ptr<const RecordFormat> format;
    Rows rows;
    std::map<uint256, Place> places;
    mutable QTimer redrawTimer;
};
