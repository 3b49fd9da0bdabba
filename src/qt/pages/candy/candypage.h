#pragma once

#include <QWidget>

class ClientModel;
class QVBoxLayout;
class WalletModel;

// The page on which candy is put out and claimed, with the history of the claims.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class CandyPage : public QWidget
{
    Q_OBJECT

public:
    CandyPage();

    void setClientModel(ClientModel* model);
    void setModel(WalletModel* model);
    // The tab takes the layout, which has a margin only at the top.
    void setGetHistoryTabLayout(QVBoxLayout* layout);
    // Names of assets for which this wallet may put out candy.
    void updateAssetsInfo(const QStringList& names);
};
