#pragma once

#include <QPersistentModelIndex>
#include <QWidget>

#include <memory>

class ColumnFitter;
class QAction;
class QMenu;
class QTableView;
class RecordFilterBar;
class TransactionFilterProxy;
class WalletModel;
enum class ModelKind;
struct RecordTable;

// A table of records with its filters, its menu, its export and the sum of the selected rows, all
// as its RecordTable describes them.
//
// Owned by the wallet view; window thread only. Shows nothing until it has a model, and follows
// the model by itself from then on. It has no margins. Return or a double click opens
// the details.
class RecordView : public QWidget
{
    Q_OBJECT

public:
    explicit RecordView(ModelKind kind, QWidget* parent = nullptr);
    ~RecordView() override;

    // Called once.
    void setModel(WalletModel* model);
    // Asks for a file and writes the rows that are shown, in their order.
    void exportClicked();

Q_SIGNALS:
    void message(const QString& title, const QString& message, unsigned int style);
    // The sum of the selected rows as rich text; empty without a selection.
    void trxAmount(const QString& amount);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void createMenu();
    void addThirdPartyLinks(const QString& urls);
    void layOutColumns();
    void updateWatchOnlyColumn(bool haveWatchOnly);
    void makeRoomForTexts(int firstRow, int lastRow);
    void computeSum();
    bool writeCsv(const QString& fileName);

    void contextualMenu(const QPoint& point);
    // These act on any cell's row, and do nothing when it has left the table. Copying then empties
    // the clipboard, since what it held would be taken for the copy.
    void copy(const QModelIndex& row, int role);
    void showDetails(const QModelIndex& row);
    void abandonTx(const QModelIndex& row);
    void editLabel(const QModelIndex& row);
    void openThirdPartyTxUrl(const QModelIndex& row, QString url);
    // The selected row on which a key acts: the one that was chosen last.
    QModelIndex selectedRow() const;
    // A line for each record of the row's transaction, up to a limit.
    QString summarizeTransaction(const QModelIndex& row) const;

    const ModelKind kind;
    const std::unique_ptr<const RecordTable> description;
    WalletModel* model = nullptr;
    TransactionFilterProxy* const proxy;
    RecordFilterBar* const filterBar;
    QTableView* const table;
    QMenu* const menu;
    QPersistentModelIndex menuRow;  // on which the menu was opened
    QAction* abandonAction = nullptr;
    ColumnFitter* columnFitter = nullptr;
};
