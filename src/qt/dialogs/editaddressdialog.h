#pragma once

#include <QDialog>
#include <QPersistentModelIndex>

class AddressTableModel;
class QLineEdit;
class QValidatedLineEdit;

// Makes or changes one entry of the address book. It stays open when the book refuses.
//
// For one run on the window thread: setModel, then loadRow (to edit) or setAddress, then exec.
class EditAddressDialog : public QDialog
{
    Q_OBJECT

public:
    enum Mode { NewReceiving, NewSending, EditReceiving, EditSending };

    explicit EditAddressDialog(Mode mode, QWidget* parent = nullptr);

    void setModel(AddressTableModel* model);
    void loadRow(int row);

    // After an accepted run, the address that was saved.
    QString getAddress() const { return address; }
    void setAddress(const QString& address);

    // Why the book refused its last edit, in a box with this title; nothing when it did not.
    static void reportRefusal(const AddressTableModel& model, const QString& enteredAddress,
                              const QString& title, QWidget* parent);

public Q_SLOTS:
    void accept() override;

private:
    bool saveCurrentRow();

    const Mode mode;
    AddressTableModel* model = nullptr;
    QPersistentModelIndex entry;
    QString address;

    QLineEdit* labelEdit;
    QValidatedLineEdit* addressEdit;
};
