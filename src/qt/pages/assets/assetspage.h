#pragma once

#include <QWidget>

class AssetsDistribute;
class QVBoxLayout;
class WalletModel;

// The page on which assets are issued and added to, with the record of both.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class AssetsPage : public QWidget
{
    Q_OBJECT

public:
    AssetsPage();

    void setWalletModel(WalletModel* model);
    // The tab takes the layout, which has a margin only at the top.
    void setDistributeRecordLayout(QVBoxLayout* layout);
    // Names of assets that this wallet issued.
    void updateAssetsInfo(const QStringList& names);

private:
    AssetsDistribute* const assetsDistribute;
    QWidget* const tabDistributeRecord;
};
