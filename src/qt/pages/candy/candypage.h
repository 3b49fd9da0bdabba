#pragma once

#include "payload/records.h"
#include "qt/dialogs/payloadform.h"
#include "qt/models/walletmodel.h"
#include "qt/pages/candy/getcandyworker.h"
#include "qt/util/backgroundjob.h"
#include "qt/util/nodebridge.h"

#include <QWidget>

#include <optional>

class ColumnFitter;
class AssetNameBox;
class ClientModel;
class CustomSlider;
class QLabel;
class QLineEdit;
class QMessageBox;
class QSpinBox;
class QTableWidget;
class QTextEdit;
class QVBoxLayout;
struct CandyClaim;

// The page on which candy is put out and claimed, with the history of the claims.
//
// Owned by the wallet view, which deletes it before the models; window thread only. Deleting it
// waits for a claim that is running.
class CandyPage : public QWidget
{
    Q_OBJECT

public:
    CandyPage();

    void setClientModel(ClientModel* clientModel);
    void setModel(WalletModel* walletModel);
    // The tab takes the layout, which has a margin only at the top.
    void setGetHistoryTabLayout(QVBoxLayout* layout);
    // Names of assets for which this wallet may put out candy.
    void updateAssetsInfo(const QByteArrayList& names);

    // How long it is until that height, for the user.
    static QString waitingText(int64_t claimHeight, int chainHeight);

protected:
    void showEvent(QShowEvent* event) override;

private:
    using Candy = CCandy_BlockTime_Info;

    // --- put.cpp: the first tab ---

    QWidget* createPutTab();
    void updateCandyValue();
    void putCandy();
    // These two throw a Refusal.
    void checkBeforeUnlock() const;
    Proposal proposePut(const CWallet& wallet) const;

    // --- candytable.cpp: the list on the second tab ---

    QWidget* createGetTab();
    QWidget* createPagingRow();
    // The nearest page that exists, from the node's list as it is now. Waits for neither cs_main
    // nor the wallet.
    void showPage(int page);
    void updateGetCandyList();
    void writeRow(int row, const Candy& candy);

    // --- claim.cpp ---

    void createWaitingBox();
    // By value: the row may go while a box is open.
    void getCandy(Candy candy);
    // Throws a Refusal.
    static CandyClaim checkClaim(const CWallet& wallet, const Candy& candy);
    void handlerGetCandyResult(const GetCandyWorker::Result& result);

    WalletModel* model = nullptr;
    PayloadForm putForm;
    PayloadForm getForm;
    QWidget* tabGetHistory;

    AssetNameBox* assetsComboBox;
    QLineEdit* expireLineEdit;
    CustomSlider* candyRatioSlider;
    QLabel* candyValueLabel;
    QTextEdit* commentTextEdit;

    QTableWidget* tableWidgetGetCandy;
    ColumnFitter* columnFitter;
    QLabel* labelTotal;
    QSpinBox* spinBox;
    QWidgetList toEarlierPages;
    QWidgetList toLaterPages;
    int currentPage = 1;
    CCandy_BlockTime_InfoVec shownCandy;

    // From the hand-over to the job until its result.
    struct RunningClaim {
        Candy candy;
        WalletModel::UnlockContext unlock;
    };
    std::optional<RunningClaim> runningClaim;
    QMessageBox* waitingBox;
    BackgroundJob claiming;

    NodeBridge bridge;
};
