#include "qt/app/application.h"

#include "node/failurewatch.h"
#include "qt/app/core.h"
#include "qt/app/paymentserver.h"
#include "qt/app/splashscreen.h"
#include "qt/dialogs/shutdownwindow.h"
#include "qt/models/clientmodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "qt/payments/certificates.h"
#include "qt/util/backgroundjob.h"
#include "qt/util/messagebox.h"
#include "qt/util/networkstyle.h"
#include "qt/util/platformstyle.h"
#include "qt/window/quenarygui.h"
#include "util/options.h"
#include "util/shutdown.h"
#include "util/ui_interface.h"
#include "wallet/wallet.h"

#include <QDebug>
#include <QProcess>
#include <QScreen>
#include <QSessionManager>

#include <algorithm>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <stdexcept>
#include <utility>
#include <vector>

namespace
{
constexpr int SHUTDOWN_POLL_MILLIS = 200;
constexpr int PAYMENTS_DELAY_MILLIS = 100;
// Every window fits it.
constexpr QSizeF SMALLEST_SCREEN(1024, 560);
constexpr char SCALE_VARIABLE[] = "QT_SCALE_FACTOR";
constexpr char PLATFORM_VARIABLE[] = "QT_QPA_PLATFORM";

// For the toolkit while it is constructed, not for the programs that this one starts, itself
// included.
class PassingVariable
{
public:
    PassingVariable(const char* variable, const QByteArray& value)
        : name(variable), before(qgetenv(variable))
    {
        qputenv(name, value);
    }
    PassingVariable(const PassingVariable&) = delete;
    PassingVariable& operator=(const PassingVariable&) = delete;
    ~PassingVariable() { before.isNull() ? qunsetenv(name) : qputenv(name, before); }

private:
    const char* name;
    QByteArray before;
};

// The toolkit reads this while it is constructed.
int& WithScaling(int& argc)
{
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    // Rounded up, the windows would be larger than the screen.
    QApplication::setHighDpiScaleFactorRoundingPolicy(
        Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    return argc;
}

// The scale that the screen has, but for the errors of its measures, or the largest that leaves the
// windows their room. None makes them smaller than they are drawn.
double FittingScale(const QScreen& screen)
{
    constexpr double STEPS = 20;
    const double measured = screen.devicePixelRatio();
    const double asked = std::round(measured * STEPS) / STEPS;
    const QSizeF room = QSizeF(screen.availableSize()) * measured;
    const double largest =
        std::min(room.width() / SMALLEST_SCREEN.width(), room.height() / SMALLEST_SCREEN.height());
    return std::min(asked, std::max(largest, 1.0));
}

// When the display goes away, the toolkit calls exit() within the event loop. That destroys what
// belongs to the window thread before the globals, which the node's threads still use.
struct DisplayLoss {
    ~DisplayLoss()
    {
        if (qApp) static_cast<QuenaryApplication*>(qApp)->endWithoutDisplay();
    }
};
}  // namespace

QuenaryApplication::QuenaryApplication(int& argc, char** argv)
    : QApplication(WithScaling(argc), argv)
{
    // The toolkit has taken the user's locale; the node's numbers keep their decimal point.
    std::setlocale(LC_NUMERIC, "C");
    setQuitOnLastWindowClosed(false);
    // Or the main window, which answers a close in its own way, would call off the user's logout.
    setFallbackSessionManagementEnabled(false);
    // Whether it starts at the log-in is an option of its own. The desktop would start it as well,
    // and without the arguments that name the wallet.
    connect(this, &QGuiApplication::saveStateRequest, [](QSessionManager& session) {
        session.setRestartHint(QSessionManager::RestartNever);
    });
}

std::unique_ptr<QuenaryApplication> QuenaryApplication::scaledToScreen(int& argc, char** argv)
{
    // Under Wayland, the program can neither place its windows nor bring them to the front, and the
    // toolkit ends it at once when the desktop goes. Most such desktops have an X server, too.
    std::optional<PassingVariable> platform;
    std::optional<PassingVariable> density;
    if (qEnvironmentVariableIsSet("WAYLAND_DISPLAY") && qEnvironmentVariableIsSet("DISPLAY") &&
        qEnvironmentVariableIsEmpty(PLATFORM_VARIABLE)) {
        platform.emplace(PLATFORM_VARIABLE, "xcb;wayland");
        // KDE turns it off, although X programs learn the scale in no other way there.
        density.emplace("QT_AUTO_SCREEN_SCALE_FACTOR", "1");
    }

    // The toolkit takes its own options out of them.
    const std::vector<char*> arguments(argv, argv + argc + 1);
    auto application = std::make_unique<QuenaryApplication>(argc, argv);
    const double scale = FittingScale(*primaryScreen());
    const double correction = scale / primaryScreen()->devicePixelRatio();
    if (qFuzzyCompare(correction, 1)) return application;

    // The application object knows the screen only once it is constructed, but takes a scale only
    // before.
    application.reset();
    argc = static_cast<int>(arguments.size()) - 1;
    std::ranges::copy(arguments, argv);
    const QByteArray chosen = qgetenv(SCALE_VARIABLE);
    const double factor = (chosen.isEmpty() ? 1 : chosen.toDouble()) * correction;
    const PassingVariable scaling(SCALE_VARIABLE, QByteArray::number(factor, 'g', 17));
    return std::make_unique<QuenaryApplication>(argc, argv);
}

QuenaryApplication::~QuenaryApplication()
{
    release();
}

bool QuenaryApplication::event(QEvent* event)
{
    if (event->type() != QEvent::Quit) return QApplication::event(event);
    // The toolkit would close the windows first, and stay when the main window only minimises. The
    // user's logout would wait for it.
    quit();
    return true;
}

void QuenaryApplication::createNetworkStyle(const QString& networkId)
{
    networkStyle = NetworkStyle::instantiate(networkId);
    setWindowIcon(networkStyle->getTrayAndWindowIcon());
}

void QuenaryApplication::createPaymentServer()
{
    paymentServer = std::make_unique<PaymentServer>(this, true);
    connect(paymentServer.get(), &PaymentServer::windowRequested, this,
            &QuenaryApplication::bringToFront);
}

void QuenaryApplication::createOptionsModel(bool resetSettings)
{
    optionsModel = std::make_unique<OptionsModel>(nullptr, resetSettings);
}

void QuenaryApplication::createSplashScreen()
{
    splash = std::make_unique<SplashScreen>(networkStyle.get());
    splash->show();
}

int QuenaryApplication::run()
{
    try {
        requestInitialize();
        const FailureWatch failures;
        exec();
        shutDown();
        if (failures.hasFailed()) returnValue = EXIT_FAILURE;
    } catch (...) {
        handleRunawayException(LogRunawayException());
    }
    // The next process finds the settings written and the payments' socket free.
    release();
    return restartArguments && !restart() ? EXIT_FAILURE : returnValue;
}

void QuenaryApplication::requestInitialize()
{
    window = std::make_unique<QuenaryGUI>(networkStyle.get());
    connect(window.get(), &QuenaryGUI::requestedRestart, this, &QuenaryApplication::requestRestart);
    connect(&shutdownPoll, &QTimer::timeout, window.get(), &QuenaryGUI::detectShutdown);
    shutdownPoll.start(SHUTDOWN_POLL_MILLIS);

    qDebug() << __func__ << ": Requesting initialize";
    startThread();
    QMetaObject::invokeMethod(core.get(), &QuenaryCore::initialize);
}

void QuenaryApplication::startThread()
{
    core = std::make_unique<QuenaryCore>();
    core->moveToThread(&coreThread);
    connect(core.get(), &QuenaryCore::initializeResult, this,
            &QuenaryApplication::initializeResult);
    connect(core.get(), &QuenaryCore::shutdownResult, this, &QuenaryApplication::shutdownResult);
    connect(core.get(), &QuenaryCore::runawayException, this,
            &QuenaryApplication::handleRunawayException);
    coreThread.start();
    if (!coreThread.isRunning()) throw std::runtime_error("The system gives no thread");
    thread_local const DisplayLoss displayLoss;
}

void QuenaryApplication::initializeResult(bool success)
{
    qDebug() << __func__ << ": Initialization result:" << success;
    returnValue = success ? EXIT_SUCCESS : EXIT_FAILURE;
    if (shuttingDown) return;
    if (!success) return quit();

    qWarning() << "Platform customization:" << PlatformStyle::chosen().getName();
    LoadRootCAs();
    paymentServer->setOptionsModel(optionsModel.get());
    clientModel = std::make_unique<ClientModel>(optionsModel.get());
    window->setClientModel(clientModel.get());
    if (pwalletMain) {
        attachWallet();
    } else {
        showWindow();
    }
}

void QuenaryApplication::attachWallet()
{
    walletModel = std::make_unique<WalletModel>(pwalletMain, optionsModel.get());
    window->setWalletModel(walletModel.get());
    connect(walletModel.get(), &WalletModel::coinsSent, paymentServer.get(),
            &PaymentServer::fetchPaymentACK);

    uiInterface.InitMessage(_("Analyzing transactions,please wait..."));
    connect(walletModel.get(), &WalletModel::loadWalletFinish, this,
            &QuenaryApplication::showWindow);
    walletModel->ShowHistoryPage();
}

void QuenaryApplication::showWindow()
{
    if (walletModel) disconnect(walletModel.get(), &WalletModel::loadWalletFinish, this, nullptr);
    if (GetBoolOption("-min")) {
        window->showMinimized();
    } else {
        window->show();
    }
    splash.reset();

    PaymentServer* payments = paymentServer.get();
    connect(payments, &PaymentServer::receivedPaymentRequest, window.get(),
            &QuenaryGUI::handlePaymentRequest);
    connect(payments, &PaymentServer::message, window.get(), &QuenaryGUI::message);
    connect(window.get(), &QuenaryGUI::receivedURI, payments, &PaymentServer::handleURIOrFile);
    QTimer::singleShot(PAYMENTS_DELAY_MILLIS, payments, &PaymentServer::uiReady);
}

void QuenaryApplication::bringToFront()
{
    if (window) window->showNormalIfMinimized();
    for (QWidget* widget : {static_cast<QWidget*>(splash.get()), activeModalWidget()}) {
        if (!widget) continue;
        widget->raise();
        widget->activateWindow();
    }
}

void QuenaryApplication::requestRestart(const QStringList& args)
{
    restartArguments = args;
    // Which also turns a second request away.
    StartShutdown();
    quit();
}

void QuenaryApplication::shutDown()
{
    requestShutdown();
    // Other code may still ask the event loop to quit.
    while (!nodeStopped) exec();
}

void QuenaryApplication::requestShutdown()
{
    qDebug() << __func__ << ": Requesting shutdown";
    shuttingDown = true;
    StartShutdown();
    shutdownPoll.stop();
    shutdownWindow = ShutdownWindow::showShutdownWindow(window.get());
    window->hide();

    // The payment server reads the wallet and may open boxes.
    paymentServer.reset();
    window->setClientModel(nullptr);
    window->setWalletModel(nullptr);
    walletModel.reset();
    clientModel.reset();
    stopNode();
}

void QuenaryApplication::stopNode()
{
    if (std::exchange(nodeStopping, true)) return;
    QMetaObject::invokeMethod(core.get(), &QuenaryCore::shutdown);
}

void QuenaryApplication::endWithoutDisplay()
{
    if (!core) return;
    StartShutdown();
    window->leaveNode();
    if (walletModel) walletModel->stop();
    BackgroundJob::stopAll();
    stopNode();
    // Behind all that the core thread has to do.
    QMetaObject::invokeMethod(
        core.get(),
        [this] {
            if (core->hasFailed()) returnValue = EXIT_FAILURE;
        },
        Qt::BlockingQueuedConnection);
    std::_Exit(returnValue);
}

void QuenaryApplication::shutdownResult()
{
    qDebug() << __func__ << ": Shutdown result:" << returnValue;
    nodeStopped = true;
    shutdownWindow.reset();
    splash.reset();
    window->awaitErrorBox();
    quit();
}

void QuenaryApplication::handleRunawayException(const QString& message)
{
    shutdownPoll.stop();
    GUIUtil::showLastMessage("Runaway exception",
                             QuenaryGUI::tr("A fatal error occurred. Kova Core can no longer "
                                            "continue safely and will quit.") +
                                 "\n\n" + message);
    // Without destructors: the node's threads still use what they would destroy.
    std::_Exit(EXIT_FAILURE);
}

void QuenaryApplication::release()
{
    if (core) {
        qDebug() << __func__ << ": Stopping thread";
        coreThread.quit();
        coreThread.wait();
        core.reset();
        qDebug() << __func__ << ": Stopped thread";
    }
    window.reset();
    // The windows have stored their places since the user asked for it.
    if (optionsModel && optionsModel->isSettingsReset()) OptionsModel::clearStore();
    optionsModel.reset();
}

bool QuenaryApplication::restart() const
{
    qDebug() << __func__ << ": Restart initiated...";
    if (QProcess::startDetached(applicationFilePath(), *restartArguments)) return true;
    GUIUtil::showLastMessage(QObject::tr("Kova Core"),
                             tr("Kova Core has shut down but could not be started again."));
    return false;
}
