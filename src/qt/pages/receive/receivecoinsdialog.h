#pragma once

#include <QDialog>

class ClientModel;
class PlatformStyle;
class WalletModel;

// The page on which the user asks for a payment, and the list of earlier requests.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class ReceiveCoinsDialog : public QDialog
{
    Q_OBJECT

public:
    explicit ReceiveCoinsDialog(const PlatformStyle* platformStyle, QWidget* parent = nullptr);

    void setClientModel(ClientModel* model);
    void setModel(WalletModel* model);
};
