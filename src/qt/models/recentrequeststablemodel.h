#pragma once

#include "qt/payments/sendcoinsrecipient.h"
#include "util/uint256.h"

#include <QAbstractTableModel>
#include <QDateTime>
#include <QList>
#include <QMap>

#include <string>

class CDataStream;
class WalletModel;

// A request for payment that the user made, as the wallet file keeps it.
struct RecentRequestEntry {
    static constexpr int32_t CURRENT_VERSION = 1;

    int32_t nVersion = CURRENT_VERSION;
    int64_t id = 0;  // from 1, unique in the wallet
    QDateTime date;
    SendCoinsRecipient recipient;

    void write(CDataStream& stream) const;
    void read(CDataStream& stream);
};

// The user's earlier requests for payment. Owned by the wallet model; window thread only.
class RecentRequestsTableModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    enum ColumnIndex { Date, Label, Message, Amount, NUMBER_OF_COLUMNS };

    // Loads what the wallet has; a record that cannot be read is logged and left out.
    explicit RecentRequestsTableModel(WalletModel* parent);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation,
                        int role = Qt::DisplayRole) const override;
    // Changes nothing.
    bool setData(const QModelIndex&, const QVariant&, int = Qt::EditRole) override { return true; }
    Qt::ItemFlags flags(const QModelIndex& index) const override;

    // By which the rows tell assets apart whose names read alike. Adds to those that are known.
    void setAssetIds(const QMap<std::string, uint256>& ids);

    const RecentRequestEntry& entry(int row) const { return entries.at(row); }
    // Whether the request may be shown to a payer: an attacker can have written to the file of an
    // encrypted wallet, which must own or watch the address. Waits for the wallet.
    bool mayBePaid(int row) const;
    // Stores the request and lists it first. False, listing nothing, when the wallet refuses.
    bool addNewRequest(const SendCoinsRecipient& recipient);
    // Erases them from the wallet. False when it refuses one: that and the later ones stay.
    bool removeRows(int row, int count, const QModelIndex& parent = {}) override;

public Q_SLOTS:
    // Selections stay on their requests.
    void sort(int column, Qt::SortOrder order = Qt::AscendingOrder) override;
    void updateDisplayUnit();

private:
    void load(const std::string& record);
    QString amountText(const SendCoinsRecipient& recipient, bool forDisplay) const;
    void redrawAmounts();

    WalletModel* const walletModel;
    QList<RecentRequestEntry> entries;
    QMap<std::string, uint256> assetIds;  // by exact name
    int64_t highestId = 0;
};
