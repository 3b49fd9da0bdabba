#include "qt/models/recentrequeststablemodel.h"

#include "keys/address.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/util/assettext.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/util/units.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/time.h"
#include "util/version.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <numeric>

namespace
{
bool LessThan(const RecentRequestEntry& a, const RecentRequestEntry& b, int column)
{
    switch (column) {
        case RecentRequestsTableModel::Date:
            // Requests of one second stand in the order in which they were made.
            return a.date != b.date ? a.date < b.date : a.id < b.id;
        case RecentRequestsTableModel::Label:
            return a.recipient.label < b.recipient.label;
        case RecentRequestsTableModel::Message:
            return a.recipient.message < b.recipient.message;
        case RecentRequestsTableModel::Amount:
            return a.recipient.amount < b.recipient.amount;
        default:
            return a.id < b.id;
    }
}
}  // namespace

void RecentRequestEntry::write(CDataStream& stream) const
{
    stream << nVersion << id << static_cast<uint32_t>(date.toSecsSinceEpoch());
    recipient.write(stream);
}

void RecentRequestEntry::read(CDataStream& stream)
{
    uint32_t seconds = 0;
    stream >> nVersion >> id >> seconds;
    recipient.read(stream);
    date = QDateTime::fromSecsSinceEpoch(seconds);
}

RecentRequestsTableModel::RecentRequestsTableModel(WalletModel* parent)
    : QAbstractTableModel(parent), walletModel(parent)
{
    std::vector<std::string> records;
    walletModel->loadReceiveRequests(records);
    for (const std::string& record : records) load(record);
    connect(walletModel->getOptionsModel(), &OptionsModel::displayUnitChanged, this,
            &RecentRequestsTableModel::updateDisplayUnit);
}

void RecentRequestsTableModel::load(const std::string& record)
{
    CDataStream stream(record.data(), record.data() + record.size(), SER_DISK, CLIENT_VERSION);
    RecentRequestEntry entry;
    try {
        entry.read(stream);
        if (entry.id != 0) entries.prepend(entry);
    } catch (const std::exception& e) {
        LogPrintError("A stored payment request cannot be read: %s", e.what());
    }
    // The id of an unreadable one stays taken, as its key does.
    highestId = std::max(highestId, entry.id);
}

int RecentRequestsTableModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : entries.size();
}

int RecentRequestsTableModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : NUMBER_OF_COLUMNS;
}

QVariant RecentRequestsTableModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid() || index.row() >= entries.size()) return {};
    if (role == Qt::FontRole) return GUIUtil::interfaceFont(12);
    if (role == Qt::TextAlignmentRole && index.column() == Amount) {
        return static_cast<int>(Qt::AlignRight | Qt::AlignVCenter);
    }
    // The column may be too narrow for its text.
    if (role == Qt::ToolTipRole) return OutsideText::toolTip(data(index).toString());
    if (role != Qt::DisplayRole && role != Qt::EditRole) return {};

    const bool forDisplay = role == Qt::DisplayRole;
    const SendCoinsRecipient& recipient = entries[index.row()].recipient;
    switch (index.column()) {
        case Date:
            return GUIUtil::dateTimeStr(entries[index.row()].date);
        case Label:
            if (!forDisplay) return recipient.label;
            return recipient.label.isEmpty() ? tr("(no label)")
                                             : OutsideText::line(recipient.label);
        case Message:
            if (!forDisplay) return recipient.message;
            return recipient.message.isEmpty() ? tr("(no message)")
                                               : OutsideText::line(recipient.message);
        case Amount:
            return amountText(recipient, forDisplay);
        default:
            return {};
    }
}

QString RecentRequestsTableModel::amountText(const SendCoinsRecipient& recipient,
                                             bool forDisplay) const
{
    if (forDisplay && recipient.amount == 0) return tr("(no amount)");
    if (recipient.fIsAsset) {
        return AssetText::amount(recipient.amount, recipient.nAssetDecimals, recipient.assetUnit,
                                 false, QuenaryUnits::GroupNever) +
               " " + AssetText::name(recipient.assetName, assetIds.value(recipient.assetName));
    }
    return QuenaryUnits::formatWithUnit(
        walletModel->getOptionsModel()->getDisplayUnit(), recipient.amount, false,
        forDisplay ? QuenaryUnits::GroupAboveFourDigits : QuenaryUnits::GroupNever);
}

QVariant RecentRequestsTableModel::headerData(int section, Qt::Orientation orientation,
                                              int role) const
{
    if (role == Qt::TextAlignmentRole && section == Amount) {
        return static_cast<int>(Qt::AlignRight | Qt::AlignVCenter);
    }
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole) return {};
    return QVariantList{tr("Date"), tr("Label"), tr("Message"), tr("Amount")}.value(section);
}

Qt::ItemFlags RecentRequestsTableModel::flags(const QModelIndex& index) const
{
    return index.isValid() ? Qt::ItemIsSelectable | Qt::ItemIsEnabled : Qt::ItemFlags();
}

bool RecentRequestsTableModel::mayBePaid(int row) const
{
    const CWallet& wallet = *walletModel->getWallet();
    const CQuenaryAddress address(entry(row).recipient.address.toStdString());
    LOCK(wallet.cs_wallet);
    return !wallet.IsCrypted() || IsMine(wallet, address.Get()) != MINE_NO;
}

bool RecentRequestsTableModel::addNewRequest(const SendCoinsRecipient& recipient)
{
    const RecentRequestEntry entry{.id = ++highestId,
                                   .date = QDateTime::fromSecsSinceEpoch(GetTime()),
                                   .recipient = recipient};
    CDataStream stream(SER_DISK, CLIENT_VERSION);
    entry.write(stream);
    const std::string record(stream.begin(), stream.end());
    if (!walletModel->saveReceiveRequest(recipient.address.toStdString(), entry.id, record)) {
        return false;
    }
    beginInsertRows({}, 0, 0);
    entries.prepend(entry);
    endInsertRows();
    return true;
}

bool RecentRequestsTableModel::removeRows(int row, int count, const QModelIndex&)
{
    if (row < 0 || count <= 0 || count > entries.size() - row) return false;
    int erased = 0;
    for (; erased < count; ++erased) {
        const RecentRequestEntry& entry = entries[row + erased];
        if (!walletModel->saveReceiveRequest(entry.recipient.address.toStdString(), entry.id, "")) {
            break;
        }
    }
    if (erased > 0) {
        beginRemoveRows({}, row, row + erased - 1);
        entries.erase(entries.begin() + row, entries.begin() + row + erased);
        endRemoveRows();
    }
    return erased == count;
}

void RecentRequestsTableModel::sort(int column, Qt::SortOrder order)
{
    Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
    const QList<RecentRequestEntry> unsorted = entries;
    std::vector<int> oldRows(entries.size());
    std::iota(oldRows.begin(), oldRows.end(), 0);
    std::ranges::stable_sort(oldRows, [&](int a, int b) {
        if (order == Qt::DescendingOrder) std::swap(a, b);
        return LessThan(unsorted[a], unsorted[b], column);
    });

    std::vector<int> newRows(entries.size());
    for (int row = 0; row < entries.size(); ++row) {
        entries[row] = unsorted[oldRows[row]];
        newRows[oldRows[row]] = row;
    }
    for (const QModelIndex& old : persistentIndexList()) {
        changePersistentIndex(old, index(newRows[old.row()], old.column()));
    }
    Q_EMIT layoutChanged({}, VerticalSortHint);
}

void RecentRequestsTableModel::setAssetIds(const QMap<std::string, uint256>& ids)
{
    for (auto asset = ids.begin(); asset != ids.end(); ++asset) assetIds[asset.key()] = *asset;
    redrawAmounts();
}

void RecentRequestsTableModel::updateDisplayUnit()
{
    Q_EMIT headerDataChanged(Qt::Horizontal, Amount, Amount);
    redrawAmounts();
}

void RecentRequestsTableModel::redrawAmounts()
{
    if (!entries.isEmpty()) Q_EMIT dataChanged(index(0, Amount), index(entries.size() - 1, Amount));
}
