#pragma once

#include <QDialog>

class AddressTableModel;
class QPushButton;
class QSortFilterProxyModel;
class QTableView;

// One half of the address book, to maintain it or to pick an address from it.
//
// Window thread only. It gets its model once, before it is shown, and does not own it.
class AddressBookPage : public QDialog
{
    Q_OBJECT

public:
    enum Mode { PickAddress, EditList };
    enum Tabs { SendTab, ReceiveTab };

    AddressBookPage(Mode mode, Tabs tab, QWidget* parent = nullptr);

    // Lets the user pick an address of one half; empty when none was picked or there is no model.
    static QString pick(AddressTableModel* model, Tabs tab, QWidget* parent);

    void setModel(AddressTableModel* model);
    // After an accepted run.
    const QString& getPickedAddress() const { return pickedAddress; }

    // The rows of this half in the order shown. False when the file could not be written.
    bool exportTo(const QString& fileName) const;

public Q_SLOTS:
    // Without an address to hand back, the result is "rejected".
    void done(int result) override;

private:
    void buildTable();
    void buildForm(Mode mode);
    void buildRowMenu();
    // In the proxy; invalid without a selection.
    QModelIndex selectedAddress() const;

    void addEntry();
    void editEntry();
    void deleteEntry();
    void exportList();
    void selectionChanged();
    void selectNewAddress(const QModelIndex& parent, int begin);

    const Tabs tab;
    AddressTableModel* model = nullptr;
    QSortFilterProxyModel* proxy = nullptr;
    QString pickedAddress;
    // The row of a new or changed address arrives later than the edit ends.
    QString addressToSelect;

    QTableView* tableView;
    QPushButton* copyAddress;
    QPushButton* deleteAddress;
};
