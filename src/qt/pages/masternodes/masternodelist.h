#pragma once

#include <QWidget>

class ClientModel;
class PlatformStyle;
class WalletModel;

// The page of the user's masternodes and of all others.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class MasternodeList : public QWidget
{
    Q_OBJECT

public:
    explicit MasternodeList(const PlatformStyle* platformStyle, QWidget* parent = nullptr);

    void setClientModel(ClientModel* model);
    void setWalletModel(WalletModel* model);
};
