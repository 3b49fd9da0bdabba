#include "qt/pages/assets/assetspage.h"

#include "qt/pages/assets/assetsdistribute.h"
#include "qt/util/forms.h"
#include "qt/widgets/payloadfields.h"

#include <QTabWidget>
#include <QVBoxLayout>

AssetsPage::AssetsPage()
    : assetsDistribute(new AssetsDistribute(this)),
      tabDistributeRecord(GUIUtil::named<QWidget>("tabDistributeRecord"))
{
    setObjectName("AssetsPage");
    QTabWidget* tabs = PayloadFields::tabs(this);
    tabs->addTab(PayloadFields::formTab("tabDistribute", "distributeFrame", assetsDistribute, 960),
                 tr("Distribute"));
    tabs->addTab(tabDistributeRecord, tr("Distribute Record"));
}

void AssetsPage::setWalletModel(WalletModel* model)
{
    assetsDistribute->setWalletModel(model);
}

void AssetsPage::setDistributeRecordLayout(QVBoxLayout* layout)
{
    tabDistributeRecord->setLayout(layout);
}

void AssetsPage::updateAssetsInfo(const QStringList& names)
{
    assetsDistribute->updateAssetsInfo(names);
}
