/*
 * Shows the wallet's address book as a table and carries the user's edits into the wallet. Edits
 * write through BookEntry, which holds cs_wallet and undoes a failed write, and finishEdit then
 * records the outcome in lastEdit. None of them touches entries: the constructor fills it, and
 * later changes arrive through updateEntry. Lookups are binary searches, so entries has to stay
 * sorted by the address text.
 */
#include "qt/models/addresstablemodel.h"

#include "keys/address.h"
#include "qt/models/walletmodel.h"
#include "qt/util/guiutil.h"
#include "qt/util/lookalikes.h"
#include "qt/util/outsidetext.h"
#include "script/ismine.h"
#include "util/log.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <optional>

namespace
{
CTxDestination DestinationOf(const QString& address)
{
    return CQuenaryAddress(address.toStdString()).Get();
}

QString TextOf(const CTxDestination& destination)
{
    return QString::fromStdString(CQuenaryAddress(destination).ToString());
}

// One entry of the address book. The wallet changes its memory even when it cannot write its file;
// here such a change is taken back, so that nothing is shown that the next start will not know.
class BookEntry
{
public:
    // Two of these live at once in change, on one thread, so cs_wallet has to be a lock that its
    // holder can take again.
    BookEntry(CWallet& wallet, const QString& address)
        : lock(wallet.cs_wallet), wallet(wallet), destination(DestinationOf(address))
    {
        // A copy, because the writes below change the entry in the book. Without an entry before
        // stays empty, which restore takes as an order to delete.
        if (const CAddressBookData* entry = wallet.addressBook.Find(destination)) before = *entry;
    }

    bool exists() const { return before.has_value(); }
    bool store(const QString& label, const std::string& purpose)
    {
        return keepIf(wallet.SetAddressBook(destination, label.toStdString(), purpose));
    }
    bool erase() { return keepIf(wallet.DelAddressBook(destination)); }

    void restore()
    {
        if (!before) {
            wallet.DelAddressBook(destination);
            return;
        }
        wallet.SetAddressBook(destination, before->name, before->purpose);
        // SetAddressBook is given the name and the purpose alone; the assignment brings back the
        // rest of the entry as well, which an erase would otherwise lose.
        wallet.addressBook[destination] = *before;
    }

private:
    bool keepIf(bool written)
    {
        if (written) return true;
        restore();
        return false;
    }

    // Declared first: members are initialised in this order and destroyed in reverse, so the lock
    // is held before the book is searched and until the others are gone.
    const std::lock_guard<CCriticalSection> lock;
    CWallet& wallet;
    const CTxDestination destination;
    std::optional<CAddressBookData> before;
};

std::optional<CPubKey> KeyFromPool(CWallet& wallet)
{
    try {
        if (CPubKey key; wallet.GetKeyFromPool(key, false)) return key;
    } catch (const std::runtime_error& e) {
        LogPrintError("AddressTableModel: no new key: %s", e.what());
    }
    return std::nullopt;
}
}  // namespace

AddressTableModel::AddressTableModel(CWallet* wallet, WalletModel* parent)
    : QAbstractTableModel(parent), walletModel(parent), wallet(wallet)
{
    {
        LOCK(wallet->cs_wallet);
        for (const auto& [destination, data] : wallet->addressBook) {
            entries.push_back(entryOf(TextOf(destination), QString::fromStdString(data.name),
                                      IsMine(*wallet, destination) == MINE_SPENDABLE,
                                      QString::fromStdString(data.purpose)));
        }
    }
    // placeOf searches by the address text, and the order in which the book gives its entries need
    // not be that one.
    std::ranges::sort(entries, std::less<>(), &Entry::address);
}

// A stated purpose decides the type; ownership counts where it is "unknown" or empty. With an
// empty purpose a spendable address becomes ReceivingEntry and another one SendingEntry. "receive"
// for an address that is not spendable gives ReceivingEntry with watched true, and a purpose such
// as "refund" gives HiddenEntry.
AddressTableModel::Entry AddressTableModel::entryOf(const QString& address, const QString& label,
                                                    bool isMine, const QString& purpose)
{
    const bool untold = purpose == "unknown" || purpose.isEmpty();
    if (purpose == "receive" || (untold && isMine)) {
        return {Entry::ReceivingEntry, label, address, !isMine};
    }
    return {purpose == "send" || untold ? Entry::SendingEntry : Entry::HiddenEntry, label, address};
}

int AddressTableModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : static_cast<int>(entries.size());
}

int AddressTableModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : AddressColumn + 1;
}

QVariant AddressTableModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid()) return {};
    const Entry& entry = entries.at(index.row());
    switch (role) {
        case Qt::DisplayRole:
        case Qt::EditRole:
            if (index.column() == AddressColumn) return entry.address;
            // An editor gets the bare label; with the display text, "(no label)" or the watch-only
            // suffix could be saved as part of it.
            if (role == Qt::EditRole) return entry.label;
            return (entry.label.isEmpty() ? tr("(no label)") : OutsideText::line(entry.label)) +
                   (entry.watched ? " (" + tr("watch-only") + ")" : "");
        case Qt::ToolTipRole:
            return entry.watched ? watchedNote() : QVariant();
        case Qt::FontRole:
            return index.column() == AddressColumn ? GUIUtil::fixedPitchFont() : QVariant();
        case EntryTypeRole:
            if (entry.type == Entry::HiddenEntry) return {};
            return entry.type == Entry::SendingEntry ? Send : Receive;
        default:
            return {};
    }
}

QVariant AddressTableModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole) return {};
    if (section == LabelColumn) return tr("Label");
    if (section == AddressColumn) return tr("Address");
    return {};
}

Qt::ItemFlags AddressTableModel::flags(const QModelIndex& index) const
{
    if (!index.isValid()) return Qt::NoItemFlags;
    const Entry::Type type = entries.at(index.row()).type;
    Qt::ItemFlags flags = Qt::ItemIsSelectable | Qt::ItemIsEnabled;
    return flags.setFlag(Qt::ItemIsEditable,
                         type == Entry::SendingEntry ||
                             (type == Entry::ReceivingEntry && index.column() == LabelColumn));
}

bool AddressTableModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (!index.isValid()) return false;
    lastEdit = EditOk;
    if (role != Qt::EditRole) return false;
    const Entry& entry = entries.at(index.row());
    return index.column() == LabelColumn ? editRow(index.row(), value.toString(), entry.address)
                                         : editRow(index.row(), entry.label, value.toString());
}

bool AddressTableModel::editRow(int row, const QString& label, const QString& address)
{
    if (row < 0 || row >= rowCount()) return false;
    const Entry before = entries[row];
    if (!finishEdit(change(before, label, address))) return false;
    // Compared in the rows' spelling, so that text which merely writes the same address
    // differently is not announced as a change.
    const QString changed = TextOf(DestinationOf(address));
    if (changed != before.address) Q_EMIT addressChanged(before.address, changed);
    return true;
}

AddressTableModel::AddressEditStatus AddressTableModel::change(const Entry& entry,
                                                               const QString& label,
                                                               const QString& address)
{
    const bool sending = entry.type == Entry::SendingEntry;
    // Keeps cs_wallet locked until the return, so what checkNewAddress finds still holds when the
    // replacement is stored.
    BookEntry current(*wallet, entry.address);
    if (DestinationOf(address) == DestinationOf(entry.address)) {
        // Ends before any write; finishEdit makes it false for the caller but shows no message.
        if (label == entry.label) return EditUnchanged;
        return current.store(label, sending ? "send" : "receive") ? EditOk : EditNotStored;
    }

    if (const AddressEditStatus status = checkNewAddress(address); status != EditOk) return status;
    if (!sending) return EditOk;
    // The new one first: whatever fails, the book keeps one of the two.
    BookEntry replacement(*wallet, address);
    if (!replacement.store(label, "send")) return EditNotStored;
    if (current.erase()) return EditOk;
    // The failed erase has put the old entry back. The new address had none before, as
    // checkNewAddress found, so restore deletes it again.
    replacement.restore();
    return EditNotStored;
}

AddressTableModel::AddressEditStatus AddressTableModel::checkNewAddress(
    const QString& address) const
{
    if (!CQuenaryAddress(address.toStdString()).IsValid()) return EditBadAddress;
    return BookEntry(*wallet, address).exists() ? EditAddressTaken : EditOk;
}

bool AddressTableModel::removeRows(int row, int count, const QModelIndex&)
{
    if (row < 0 || row >= rowCount() || count != 1) return false;
    if (entries[row].type == Entry::ReceivingEntry) return false;
    // The row stays in entries and no beginRemoveRows is called here; both are left to updateEntry
    // once the wallet reports the deletion.
    const bool erased = BookEntry(*wallet, entries[row].address).erase();
    return finishEdit(erased ? EditOk : EditNotStored);
}

QString AddressTableModel::addRow(const QString& type, const QString& label, const QString& address)
{
    lastEdit = EditOk;
    if (type != Send && type != Receive) return {};

    // For Send this stays the address as given; for Receive it is overwritten, so the address
    // argument has no effect there.
    QString added = address;
    AddressEditStatus status = type == Send ? checkNewAddress(added) : takeReceivingAddress(added);
    if (status == EditOk &&
        !BookEntry(*wallet, added).store(label, type == Send ? "send" : "receive")) {
        status = EditNotStored;
    }
    return finishEdit(status) ? TextOf(DestinationOf(added)) : QString();
}

AddressTableModel::AddressEditStatus AddressTableModel::takeReceivingAddress(QString& address)
{
    std::optional<CPubKey> key = KeyFromPool(*wallet);
    if (!key) {
        // Kept in a variable so that it lives through the second try; a temporary would be gone
        // before it.
        const WalletModel::UnlockContext unlocked = walletModel->requestUnlock();
        if (!unlocked.isValid()) return EditUnlockRefused;
        key = KeyFromPool(*wallet);
    }
    if (!key) return wallet->IsSeedLost() ? EditSeedLost : EditNoNewKey;
    address = TextOf(key->GetID());
    return EditOk;
}

bool AddressTableModel::finishEdit(AddressEditStatus status)
{
    if (status == EditNotStored && walletModel) {
        Q_EMIT walletModel->message(tr("Address book"),
                                    tr("The change could not be written to the wallet file."),
                                    CClientUIInterface::STYLE_ERROR);
    }
    lastEdit = status;
    return status == EditOk;
}

bool AddressTableModel::isWatched(const QString& address) const
{
    // True as well for an address that has nothing to do with this wallet, since anything but
    // MINE_SPENDABLE counts.
    return IsMine(*wallet, DestinationOf(address)) != MINE_SPENDABLE;
}

QString AddressTableModel::watchedNote()
{
    return tr("This wallet only watches the address. Whoever has its key gets what is paid there.");
}

QString AddressTableModel::labelForAddress(const QString& address) const
{
    const int row = lookupAddress(address);
    return row < 0 ? QString() : entries[row].label;
}

QString AddressTableModel::namesakeOf(const QString& address, const QString& label) const
{
    // Nothing may be left of a label to compare.
    const std::u32string read = AsRead(label.toStdString());
    // The first match in address order wins. Labels that both read as nothing match only when they
    // are identical; otherwise two unlike labels with nothing readable would count as namesakes.
    const auto namesake = std::ranges::find_if(entries, [&](const Entry& entry) {
        return entry.address != address &&
               (entry.label == label ||
                (!read.empty() && AsRead(entry.label.toStdString()) == read));
    });
    return namesake == entries.end() ? QString() : namesake->address;
}

// placeOf also answers for an absent address, so its row has to be checked. With rows A and C, B
// gives 1, where C stands, and D gives 2, past the end; both become -1. The bound is tested first,
// because entries[2] may not be read.
int AddressTableModel::lookupAddress(const QString& address) const
{
    const int row = placeOf(address);
    return row < rowCount() && entries[row].address == address ? row : -1;
}

int AddressTableModel::placeOf(const QString& address) const
{
    return static_cast<int>(
        std::ranges::lower_bound(entries, address, std::less<>(), &Entry::address) -
        entries.begin());
}

// Works from the values in the notice and asks the wallet nothing. A notice that does not fit the
// table, such as a second CHANGE_NEW or a change to an absent row, is logged and dropped.
void AddressTableModel::updateEntry(const QString& address, const QString& label, bool isMine,
                                    const QString& purpose, int status)
{
    const Entry entry = entryOf(address, label, isMine, purpose);
    const int row = placeOf(address);
    const bool listed = lookupAddress(address) >= 0;

    if (status == CHANGE_NEW && listed) {
        qWarning(
            "AddressTablePriv::updateEntry: Warning: Got CT_NEW, but entry is already in model");
    } else if (status == CHANGE_NEW) {
        // The row is the place that placeOf found, so the insertion keeps the order without
        // sorting again. Views need the change to stand between the begin and end calls.
        beginInsertRows({}, row, row);
        entries.insert(entries.begin() + row, entry);
        endInsertRows();
    } else if ((status == CHANGE_UPDATED || status == CHANGE_DELETED) && !listed) {
        qWarning("AddressTablePriv::updateEntry: Warning: Got %s, but entry is not in model",
                 status == CHANGE_UPDATED ? "CT_UPDATED" : "CT_DELETED");
    } else if (status == CHANGE_UPDATED) {
        entries[row] = entry;
        Q_EMIT dataChanged(index(row, LabelColumn), index(row, AddressColumn));
    } else if (status == CHANGE_DELETED) {
        beginRemoveRows({}, row, row);
        entries.erase(entries.begin() + row);
        endRemoveRows();
    }
}
