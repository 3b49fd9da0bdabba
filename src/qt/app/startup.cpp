#include "qt/app/startup.h"

#include "consensus/chainparams.h"
#include "masternode/config.h"
#include "node/configuration.h"
#include "node/interaction.h"
#include "qt/app/application.h"
#include "qt/app/intro.h"
#include "qt/app/language.h"
#include "qt/app/paymentserver.h"
#include "qt/dialogs/helpmessagedialog.h"
#include "qt/res/look.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/wheelguard.h"
#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "util/ui_interface.h"

#include <QSslConfiguration>

#include <cstdlib>
#include <iostream>

namespace
{
constexpr int TOOL_TIP_WRAP_LENGTH = 80;

// They name the settings store, until the network gives it a name of its own.
void SetNames()
{
    QCoreApplication::setOrganizationName("Kova");
    QCoreApplication::setOrganizationDomain("kova.example.org");
    QCoreApplication::setApplicationName("Kova-Qt");
    // By which the desktop finds the windows' name and icon.
    QGuiApplication::setDesktopFileName("kova-qt");
}

void AcceptAllTlsVersions()
{
    QSslConfiguration tls = QSslConfiguration::defaultConfiguration();
    tls.setProtocol(QSsl::TlsV1_0OrLater);
    QSslConfiguration::setDefaultConfiguration(tls);
}

void DebugMessageHandler(QtMsgType type, const QMessageLogContext&, const QString& message)
{
    if (type == QtDebugMsg && !LogAcceptCategory("qt")) return;
    LogPrintMessage("GUI: %s\n", message.toStdString());
}

int Refuse(const QString& text)
{
    GUIUtil::showMessage(nullptr, QMessageBox::Critical, QObject::tr("Kova Core"), text);
    return EXIT_FAILURE;
}
}  // namespace

bool AnswerQuestions(int& argc, char** argv)
{
    const bool version = IsArgSet("-version");
    if (!version && !IsArgSet("-?") && !IsArgSet("-h") && !IsArgSet("-help")) return false;

    const QCoreApplication application(argc, argv);
    SetNames();
    InstallTranslators();
    const auto mode = version ? HelpMessageDialog::AboutMode : HelpMessageDialog::CommandLineMode;
    std::cout << HelpMessageDialog::plainText(mode).toLocal8Bit().constData() << std::endl;
    return true;
}

std::optional<int> PrepareStart(QuenaryApplication& application, int argc, char** argv)
{
    application.installEventFilter(new WheelGuard(&application));
    ApplyLook();
    AcceptAllTlsVersions();
    SetNames();
    InstallTranslators();

    if (!Intro::pickDataDirectory()) return EXIT_SUCCESS;
    try {
        ReadConfiguration();
        // A payment can choose the network, and the network's own settings the language.
        PaymentServer::ipcParseCommandLine(argc, argv);
        application.createNetworkStyle(QString::fromStdString(Params().NetworkName()));
        InstallTranslators();

        // The first that needs the network's directory, which may be impossible to make.
        if (std::string error; !masternodeConfig.read(error)) {
            return Refuse(QObject::tr("Error reading masternode configuration file: %1")
                              .arg(QString::fromStdString(error)));
        }
    } catch (const std::exception& e) {
        return Refuse(QObject::tr("Error: %1").arg(e.what()));
    }
    if (PaymentServer::ipcSendCommandLine()) {
        std::cerr << "Kova Core is running already and has taken over. The options of this start "
                     "had no effect.\n";
        return EXIT_SUCCESS;
    }
    application.createPaymentServer();
    application.installEventFilter(
        new GUIUtil::ToolTipToRichTextFilter(TOOL_TIP_WRAP_LENGTH, &application));

    qInstallMessageHandler(DebugMessageHandler);
    InitLogging();
    InitParameterInteraction();
    application.createOptionsModel(IsArgSet("-resetguisettings"));
    uiInterface.InitMessage.connect(LogInitMessage);

    if (GetBoolOption("-splash") && !GetBoolOption("-min")) application.createSplashScreen();
    return std::nullopt;
}
