#pragma once

#include "qt/models/history/updatetransaction.h"
#include "qt/models/walletbalances.h"

#include <QMap>
#include <QWidget>

#include <optional>

class BalanceCard;
class ClientModel;
class MixingPanel;
class OverViewEntry;
class QGridLayout;
class QVBoxLayout;
class WalletModel;

// The first page: the wallet's balances, its assets and mixing. It follows the models by itself.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class OverviewPage : public QWidget
{
    Q_OBJECT

public:
    explicit OverviewPage(QWidget* parent = nullptr);

    void setClientModel(ClientModel* model);
    void setWalletModel(WalletModel* model);
    void setBalance(const WalletBalances& newBalances);
    // A new asset gets a row at the top; the row of one that is not named stays as it is.
    void updateAssetsInfo(const QList<AssetBalance>& assets);

private:
    // The wallet's own coins of one kind, and below them those that it only watches.
    struct Column {
        BalanceCard* own;
        BalanceCard* watched;
    };

    QWidget* createBalances();
    static Column addColumn(QGridLayout* grid, int column, const QString& name,
                            const QString& caption, const QString& watchedCaption);
    QWidget* createAssetsHeading();
    void showBalances();
    void updateWatchOnlyLabels(bool showWatchOnly);

    WalletModel* walletModel = nullptr;
    std::optional<WalletBalances> balances;  // nothing until the first arrive

    Column available, pending, immature, locked, total;
    MixingPanel* mixingPanel;
    QWidget* assetsHeading;
    QVBoxLayout* entries;
    QMap<uint256, OverViewEntry*> entryByAsset;
};
