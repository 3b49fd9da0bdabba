#pragma once

#include "qt/models/clientmodel.h"

#include <QStatusBar>

class QLabel;
class QProgressBar;
class UnitDisplayStatusBarControl;

// The bottom of the main window: synchronisation, peers, the wallet's keys and the unit.
//
// It shows what its setters get, and reads no model. Window thread only.
class MainStatusBar : public QStatusBar
{
    Q_OBJECT

public:
    // A new tip or best header, and what is known of the node at that moment.
    struct Tip {
        int height;
        qint64 age;  // seconds
        double progress;
        bool header;
        ClientModel::BlockSource source;
        bool chainSynced;
        int bestHeaderHeight;
        qint64 bestHeaderAge;
    };

    explicit MainStatusBar(bool withWallet, QWidget* parent = nullptr);

    UnitDisplayStatusBarControl* unitControl() const { return units; }
    bool showsProgress() const;

    // What the node warns of, in place of the usual notice; empty when it does not.
    void showWarning(const QString& warning);
    void showNetwork(int connections, bool active);
    // False for a header of which there is nothing to tell but the progress of the headers.
    bool showTip(const Tip& tip);
    // The stages that follow the chain.
    void showAdditionalData(const QString& status, double progress, bool finished);
    // How many seconds ago the last block was made, if it should long have had a successor; else 0.
    // Once the chain is synchronised, there is no tick meanwhile.
    void showSilence(qint64 seconds);
    void showHDStatus(bool enabled);
    // A WalletModel::EncryptionStatus; others are ignored.
    void showEncryptionStatus(int status);

Q_SIGNALS:
    void connectionsClicked();
    void progressClicked();

private:
    void showIcon(QLabel* indicator, const QIcon& icon);
    void showPhase(const Tip& tip);
    void showHeaderProgress(const Tip& tip);
    void showProgress(const QString& format, double progress);
    void turnSpinner();
    // Once the chain is synchronised: what may speak against the tick has changed.
    void showSynced();
    void showTick();
    void showSyncedToolTip();
    void setSyncToolTip(const QString& text);

    QString usualNotice;
    QLabel* notice;
    QLabel* progressLabel;
    QProgressBar* progressBar;
    UnitDisplayStatusBarControl* units;
    QLabel* encryptionIndicator;
    QLabel* hdIndicator;
    QLabel* connectionsIndicator;
    QLabel* syncIndicator;

    QString stage;      // of those that follow the chain; empty while that catches up
    QString processed;  // what the last block told
    qint64 silence = 0;
    bool connected = false;
    int lastHeight = -1;
    int spinnerFrame = 0;
};
