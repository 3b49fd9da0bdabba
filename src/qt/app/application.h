#pragma once

#include <QApplication>
#include <QThread>
#include <QTimer>

#include <memory>
#include <optional>

class ClientModel;
class NetworkStyle;
class OptionsModel;
class PaymentServer;
class QuenaryCore;
class QuenaryGUI;
class SplashScreen;
class WalletModel;

// Owns the windows, the models and the core thread, and takes them through the program's life.
//
// The models exist only while the node runs: they are made after its start, and at its end the
// views go first, then the models, then the node. One in a process; window thread only.
class QuenaryApplication : public QApplication
{
    Q_OBJECT

public:
    // The command line has been parsed.
    QuenaryApplication(int& argc, char** argv);
    // On the X server where there is one, with the scale that the desktop asks for, or the largest
    // at which the windows fit the screen.
    static std::unique_ptr<QuenaryApplication> scaledToScreen(int& argc, char** argv);
    ~QuenaryApplication() override;

    // In this order, at their places in PrepareStart.
    void createNetworkStyle(const QString& networkId);
    void createPaymentServer();
    void createOptionsModel(bool resetSettings);
    void createSplashScreen();

    // The program from the node's start to its end. Gives the exit code.
    int run();

    // The halves of run(), for a caller that runs the event loop itself. The first builds the main
    // window and returns at once, the second returns when the node has stopped.
    void requestInitialize();
    void shutDown();
    // Ends the node in order and the process at once, without an event loop or a destructor.
    // Returns when no node runs.
    void endWithoutDisplay();

    QuenaryGUI* getWindow() const { return window.get(); }
    // Null while the node does not run; the wallet model also when the wallet is disabled.
    ClientModel* getClientModel() const { return clientModel.get(); }
    WalletModel* getWalletModel() const { return walletModel.get(); }

protected:
    bool event(QEvent* event) override;

private:
    void startThread();
    void initializeResult(bool success);
    void attachWallet();
    void showWindow();
    // The main window or the splash screen, and an open dialog.
    void bringToFront();
    void requestRestart(const QStringList& args);
    void requestShutdown();
    void stopNode();
    void shutdownResult();
    [[noreturn]] void handleRunawayException(const QString& message);
    void release();
    bool restart() const;

    std::unique_ptr<const NetworkStyle> networkStyle;
    std::unique_ptr<OptionsModel> optionsModel;
    std::unique_ptr<PaymentServer> paymentServer;
    std::unique_ptr<ClientModel> clientModel;
    std::unique_ptr<WalletModel> walletModel;
    std::unique_ptr<SplashScreen> splash;
    std::unique_ptr<QuenaryGUI> window;
    std::unique_ptr<QWidget> shutdownWindow;
    std::unique_ptr<QuenaryCore> core;
    QThread coreThread;
    QTimer shutdownPoll;

    int returnValue = 0;
    bool shuttingDown = false;
    bool nodeStopping = false;
    bool nodeStopped = false;
    std::optional<QStringList> restartArguments;
};
