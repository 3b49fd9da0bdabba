#pragma once

#include "qt/models/walletbalances.h"
#include "qt/pages/overview/mixingbackup.h"
#include "qt/util/backgroundjob.h"

#include <QFrame>
#include <QMessageBox>

#include <optional>

class ClientModel;
class QLabel;
class QProgressBar;
class QPushButton;
class WalletModel;
struct MixingProgress;

// The part of the overview from which mixing is started, stopped and watched.
//
// Window thread only. It joins the threads that count, back up and try to mix; the models must
// outlive it.
class MixingPanel : public QFrame
{
    Q_OBJECT

public:
    explicit MixingPanel(QWidget* parent = nullptr);

    void setClientModel(ClientModel* model);
    // The model must have an options model.
    void setWalletModel(WalletModel* model);
    void setBalance(const WalletBalances& newBalances);

    // One status step; a timer calls it each second where mixing is available.
    void mixwellStatus();

protected:
    void showEvent(QShowEvent* event) override;

private:
    // --- mixingpanel_form.cpp ---

    void createForm();
    QWidget* createHeading();
    QLayout* createStatus();
    QLayout* createButtons();
    void updateAdvancedMWUI(bool show);

    // --- mixingpanel.cpp ---

    void DisableMixwellCompletely();
    int displayUnit() const;
    void tell(QMessageBox::Icon icon, const QString& text);

    void showSyncState();
    void showSwitch();
    void showStatus();
    void showSession();
    void updateMixwellProgress();
    void showProgress(const MixingProgress& progress, bool withPercentages);

    void toggleMixwell();
    bool mayStart();
    // Why there are none.
    static QString noBackups();
    void mixwellAuto();
    void mixwellReset();

    ClientModel* clientModel = nullptr;
    WalletModel* walletModel = nullptr;
    std::optional<WalletBalances> balances;
    bool advanced = false;
    std::optional<int> progressHeight;  // without one, the next step works the progress out anew

    QLabel* syncStatus;
    QPushButton* toggleButton;
    QFrame* details;
    QProgressBar* progressBar;
    QLabel* status;
    QLabel* anonymized;
    QLabel* amountAndRounds;
    QLabel* submittedCaption;
    QLabel* submitted;
    QLabel* lastMessage;
    QPushButton* tryButton;
    QPushButton* resetButton;

    MixingBackup backup;
    BackgroundJob counting;
    BackgroundJob trying;
};
