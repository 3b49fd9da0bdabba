#pragma once

#include <QWidget>

#include <memory>

class PlatformStyle;
class QAction;
class QComboBox;
class QDateTimeEdit;
class QMenu;
class QTableView;
class TransactionFilterProxy;
class TransactionTableModel;
class WalletModel;
struct RecordViewDescription;

// A table of records with its filters, its menu, its export and the sum of the selected rows. The
// five views of the history are this class with a description each.
//
// Owned by the wallet view; window thread only. Shows nothing until it has a model, and follows
// the model by itself from then on. It has no margins. A double click opens the details.
class RecordView : public QWidget
{
    Q_OBJECT

public:
    ~RecordView() override;

    // Called once.
    void setModel(WalletModel* model);
    // Asks for a file and writes the rows that are shown, in their order.
    void exportClicked();
    // Selects the row of an index of the table model.
    void focusTransaction(const QModelIndex& index);

Q_SIGNALS:
    void message(const QString& title, const QString& message, unsigned int style);
    // The sum of the selected rows, always as rich text.
    void trxAmount(const QString& amount);

protected:
    RecordView(RecordViewDescription description, const PlatformStyle* style, QWidget* parent);

private:
    const std::unique_ptr<const RecordViewDescription> description;
};
