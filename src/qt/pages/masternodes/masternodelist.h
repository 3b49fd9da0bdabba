#pragma once

#include "masternode/remote.h"
#include "qt/util/backgroundjob.h"

#include <QWidget>

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

class ClientModel;
class MasternodeTable;
class QLabel;
class QMenu;
class QPushButton;
class WalletModel;

// The page of the user's masternodes and of all others. A table that is hidden is not refreshed.
//
// Owned by the wallet view, which deletes it before the models; window thread only.
class MasternodeList : public QWidget
{
    Q_OBJECT

public:
    explicit MasternodeList(QWidget* parent = nullptr);

    void setClientModel(ClientModel* model);
    void setWalletModel(WalletModel* model) { walletModel = model; }

protected:
    void showEvent(QShowEvent* event) override;

private:
    using Entry = CMasternodeConfig::CMasternodeEntry;

    // --- masternodelist.cpp: the two tabs ---

    QWidget* createMyTab();
    QLayout* createButtons();
    QWidget* createNetworkTab();
    void showContextMenu(const QPoint& point);

    void refreshWhatIsDue();
    void updateMyNodeList(bool fForce = false);
    void updateNodeList();
    void editFilter(const QString& text);

    // --- masternodelist_start.cpp ---

    void startSelected();
    void startAll();
    void startMissing();
    // Asks the question and for the passphrase, then runs `start` with the wallet unlocked.
    bool whenAgreed(const QString& title, const QString& question,
                    const std::function<void()>& start);
    // Leaves alone what would lose by it.
    void startMany(StartMode mode, const QString& title, const QString& question);
    // What the masternode loses if it runs already, or nothing.
    static QString costOfRestart(const Entry& entry);
    static QString describe(const QString& alias, const std::optional<AliasResult>& result);
    static QString summarize(const std::vector<AliasResult>& results);

    WalletModel* walletModel = nullptr;

    MasternodeTable* myTable;
    QMenu* startAliasMenu;
    QPushButton* startButton;
    QLabel* secondsLabel;
    int64_t timeMyTableUpdated = 0;

    MasternodeTable* networkTable;
    QLabel* countLabel;
    QString filter;
    std::optional<int64_t> timeFilterEdited;  // while the filter waits to be applied
    int64_t timeNetworkListUpdated;
    BackgroundJob listing;
};
