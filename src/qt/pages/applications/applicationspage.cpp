#include "qt/pages/applications/applicationspage.h"

#include "qt/pages/applications/applicationsregistry.h"
#include "qt/util/forms.h"
#include "qt/widgets/payloadfields.h"

#include <QTabWidget>
#include <QVBoxLayout>

ApplicationsPage::ApplicationsPage()
    : registry(new ApplicationsRegistry(this)),
      tabRegistRecord(GUIUtil::named<QWidget>("tabRegistRecord"))
{
    setObjectName("ApplicationsPage");
    QTabWidget* tabs = PayloadFields::tabs(this);
    tabs->addTab(PayloadFields::formTab("tabDistribute", "distributeFrame", registry, 960),
                 tr("Regist"));
    tabs->addTab(tabRegistRecord, tr("Regist Record"));
}

void ApplicationsPage::setWalletModel(WalletModel* model)
{
    registry->setWalletModel(model);
}

void ApplicationsPage::setRegistRecordLayout(QVBoxLayout* layout)
{
    tabRegistRecord->setLayout(layout);
}
