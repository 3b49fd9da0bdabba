/*
 * Builds the candy page and keeps its list of claimable candy current. The constructor makes the
 * tabs and the waiting box. A changed tab, a candy signal from the node, a new block and the page
 * being shown all lead to updateGetCandyList, which redraws the current page of the list.
 */
#include "qt/pages/candy/candypage.h"

#include "qt/models/clientmodel.h"
#include "qt/util/forms.h"
#include "qt/widgets/payloadfields.h"
#include "util/ui_interface.h"

#include <QTabWidget>
#include <QTableWidget>
#include <QVBoxLayout>

CandyPage::CandyPage()
    : putForm(this, tr("Put Candy")),
      getForm(this, tr("Get Candy")),
      tabGetHistory(GUIUtil::named<QWidget>("tabGetHistory"))
{
    setObjectName("CandyPage");
    QTabWidget* tabs = PayloadFields::tabs(this);
    tabs->addTab(createPutTab(), tr("Put Candy"));
    tabs->addTab(createGetTab(), tr("Get Candy"));
    tabs->addTab(tabGetHistory, tr("Get History"));
    createWaitingBox();

    // Connected after the tabs are added: the first addTab already changes the current index, and
    // tableWidgetGetCandy is not set at that point.
    connect(tabs, &QTabWidget::currentChanged, this, &CandyPage::updateGetCandyList);
    bridge.forward(uiInterface.NotifyGetCandyListChanged, [this] { updateGetCandyList(); });
}

void CandyPage::setClientModel(ClientModel* clientModel)
{
    if (!clientModel) return;
    // Candy is listed from the block after its own, and until it expires.
    connect(clientModel, &ClientModel::numBlocksChanged, this, &CandyPage::updateGetCandyList);
}

void CandyPage::setModel(WalletModel* walletModel)
{
    model = walletModel;
    putForm.setModel(model);
    getForm.setModel(model);
}

void CandyPage::setGetHistoryTabLayout(QVBoxLayout* layout)
{
    tabGetHistory->setLayout(layout);
}

void CandyPage::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    updateGetCandyList();
}

void CandyPage::updateGetCandyList()
{
    // A hidden table is left as it is; showEvent and currentChanged catch up when it comes into
    // view.
    if (tableWidgetGetCandy->isVisible()) showPage(currentPage);
}
