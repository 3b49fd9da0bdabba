// The node without windows.
#include "masternode/config.h"
#include "node/configuration.h"
#include "node/init.h"
#include "node/interaction.h"
#include "node/options.h"
#include "util/args.h"
#include "util/log.h"
#include "util/process.h"
#include "util/scheduler.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "util/version.h"

#include <unistd.h>

#include <boost/thread/thread.hpp>

#include <cerrno>
#include <cstring>
#include <iostream>
#include <string>

namespace
{
// Prints what the user asked to read; false when the node is to start.
bool AnswerQuestions()
{
    if (IsArgSet("-?") || IsArgSet("-h") || IsArgSet("-help")) {
        std::cout << "Kova Core Daemon version " << FormatFullVersion() << "\n\nUsage:\n"
                  << "  kovad [options]\n\n"
                  << HelpMessage(HMM_DAEMON);
        return true;
    }
    if (IsArgSet("-version")) {
        std::cout << "Kova Core Daemon version " << FormatFullVersion() << "\n" << LicenseInfo();
        return true;
    }
    return false;
}

void Show(const std::string& message, unsigned int style)
{
    std::cerr << message << std::endl;
    if (!(style & CClientUIInterface::STYLE_SECURE)) LogPrintMessage("%s\n", message);
}

// There is nobody to ask: every answer is no.
bool AnswerMessageBox(const std::string& message, const std::string&, unsigned int style)
{
    Show(message, style);
    return false;
}

bool AnswerQuestion(const std::string&, const std::string& message, const std::string&,
                    unsigned int style)
{
    Show(message, style);
    return false;
}

bool Run()
{
    boost::thread_group threadGroup;
    CScheduler scheduler;
    bool started = false;
    try {
        started = AppInit2(threadGroup, scheduler, false);
    } catch (const std::exception& e) {
        PrintExceptionContinue(&e, "AppInit");
    } catch (...) {
        PrintExceptionContinue(nullptr, "AppInit");
    }
    if (started) LogPrintMessage("kovad is up as process %d\n", getpid());
    while (started && !ShutdownRequested()) MilliSleep(200);

    Interrupt(threadGroup);
    threadGroup.join_all();
    Shutdown();
    return started;
}
}  // namespace

int main(int argc, char* argv[])
{
    SetupEnvironment();
    ParseParameters(argc, argv);
    if (AnswerQuestions()) return 0;
    try {
        ReadConfiguration();
        if (std::string error; !masternodeConfig.read(error)) {
            std::cerr << "Error reading masternode configuration file: " << error << std::endl;
            return 1;
        }
    } catch (const std::exception& e) {
        std::cerr << "Error: " << e.what() << std::endl;
        return 1;
    }
    SoftSetBoolArg("-server", true);
    uiInterface.ThreadSafeMessageBox.connect(AnswerMessageBox);
    uiInterface.ThreadSafeQuestion.connect(AnswerQuestion);
    uiInterface.InitMessage.connect(LogInitMessage);
    InitLogging();
    InitParameterInteraction();
    // Before there are threads: a fork would lose them.
    if (GetBoolArg("-daemon", false) && daemon(1, 0) != 0) {
        std::cerr << "Error: daemon() failed: " << std::strerror(errno) << std::endl;
        return 1;
    }
    return Run() ? 0 : 1;
}
