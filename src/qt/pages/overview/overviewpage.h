#pragma once

#include "qt/models/history/updatetransaction.h"

#include <QModelIndex>
#include <QWidget>

class ClientModel;
class PlatformStyle;
class WalletModel;

// The first page: the wallet's balances, its assets and mixing. It follows the models by itself.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class OverviewPage : public QWidget
{
    Q_OBJECT

public:
    explicit OverviewPage(const PlatformStyle* platformStyle, QWidget* parent = nullptr);

    void setClientModel(ClientModel* model);
    void setWalletModel(WalletModel* model);
    void showOutOfSyncWarning(bool fShow);
    void updateAssetsInfo(const QList<AssetBalance>& balances);

Q_SIGNALS:
    // An index of the history's table model.
    void transactionClicked(const QModelIndex& index);
    void outOfSyncWarningClicked();
};
