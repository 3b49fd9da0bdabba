#pragma once

#include <QAbstractTableModel>
#include <QString>

#include <vector>

class CWallet;
class WalletModel;

// The wallet's address book, ordered by address. Owned by the wallet model; window thread only.
//
// Edits go to the wallet, and the rows follow when its notice has come through the event loop.
// Reading takes no lock. An edit that the wallet could not store fails with EditNotStored, and the
// wallet model's message has told the user.
class AddressTableModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    enum ColumnIndex { LabelColumn, AddressColumn };
    // Send or Receive; nothing for entries with another purpose, which no page shows.
    enum RoleIndex { EntryTypeRole = Qt::UserRole };
    enum AddressEditStatus {
        EditOk,
        EditUnchanged,
        EditBadAddress,
        EditAddressTaken,
        EditUnlockRefused,
        EditNoNewKey,
        EditNotStored,
        EditSeedLost,  // so there is no new key
    };

    static inline const QString Send = QStringLiteral("S");
    static inline const QString Receive = QStringLiteral("R");

    AddressTableModel(CWallet* wallet, WalletModel* parent);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation,
                        int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

    // False, with the reason in lastEditStatus, when nothing was stored.
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    // Label and address of a row in one step; only a sending row can change its address.
    bool editRow(int row, const QString& label, const QString& address);
    // One row, and no receiving one.
    bool removeRows(int row, int count, const QModelIndex& parent = {}) override;
    // Enters the given address for Send, or a new one of the wallet for Receive, which may ask the
    // user to unlock. Gives the address; empty, with the reason in lastEditStatus, on failure.
    QString addRow(const QString& type, const QString& label, const QString& address);
    AddressEditStatus lastEditStatus() const { return lastEdit; }

    // Empty for an address that is not in the table.
    QString labelForAddress(const QString& address) const;
    // Another address whose label reads the same; empty when there is none.
    QString namesakeOf(const QString& address, const QString& label) const;
    // Its row, or -1.
    int lookupAddress(const QString& address) const;
    // Whether the wallet lacks the key, so that it cannot spend what is paid there. Waits for the
    // wallet; the rows know it without.
    bool isWatched(const QString& address) const;
    // What that means, for the user.
    static QString watchedNote();

Q_SIGNALS:
    // An entry got another address; its new row comes and its old one goes later.
    void addressChanged(const QString& from, const QString& to);

public Q_SLOTS:
    // The wallet's notice; status is a ChangeType.
    void updateEntry(const QString& address, const QString& label, bool isMine,
                     const QString& purpose, int status);

private:
    struct Entry {
        enum Type { SendingEntry, ReceivingEntry, HiddenEntry } type;
        QString label;
        QString address;
        bool watched = false;  // it receives what this wallet cannot spend
    };

    static Entry entryOf(const QString& address, const QString& label, bool isMine,
                         const QString& purpose);
    // The row that the address has, or would get.
    int placeOf(const QString& address) const;
    AddressEditStatus change(const Entry& entry, const QString& label, const QString& address);
    AddressEditStatus checkNewAddress(const QString& address) const;
    AddressEditStatus takeReceivingAddress(QString& address);
    // Records the status, and tells the user of a failed write. True for EditOk.
    bool finishEdit(AddressEditStatus status);

    WalletModel* const walletModel;
    CWallet* const wallet;
    std::vector<Entry> entries;
    AddressEditStatus lastEdit = EditOk;
};
