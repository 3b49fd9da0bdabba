// The node without windows.
#include "masternode/config.h"
#include "node/configuration.h"
#include "node/failurewatch.h"
#include "node/init.h"
#include "node/interaction.h"
#include "node/options.h"
#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "util/process.h"
#include "util/scheduler.h"
#include "util/secretarguments.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "util/version.h"

#include <fcntl.h>
#include <unistd.h>

#include <boost/thread/thread.hpp>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <stdexcept>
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

// There is no user to ask: every answer is no.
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

// Goes on in a child. The parent stays until the start has succeeded or failed, so that errors
// reach the terminal and the exit code. Gives the pipe that it waits on, or -1 with errno set.
int ForkDaemon()
{
    int ends[2];
    if (pipe(ends) != 0) return -1;
    const pid_t child = fork();
    if (child < 0) return -1;
    if (child > 0) {
        close(ends[1]);
        char started;
        std::_Exit(read(ends[0], &started, 1) == 1 ? 0 : 1);
    }
    close(ends[0]);
    fcntl(ends[1], F_SETFD, FD_CLOEXEC);
    setsid();
    return ends[1];
}

void LeaveTerminal(int parent)
{
    LeaveStandardStreams();
    if (write(parent, "", 1) != 1) LogPrintMessage("Nobody waited for the start\n");
    close(parent);
}

// Options behind a plain word are not read: the node would start on another network.
void RefusePlainWords(int argc, char* argv[])
{
    for (int i = 1; i < argc; ++i) {
        if (argv[i][0] == '-') continue;
        // Not quoted, since it may be the second word of a mnemonic or a passphrase.
        throw std::runtime_error(tinyformat::format(
            "Argument %d is no option. Options begin with \"-\", as in -datadir=<dir>.", i));
    }
}

bool Run(int parent)
{
    boost::thread_group threadGroup;
    CScheduler scheduler;
    const FailureWatch failures;
    bool started = false;
    try {
        started = AppInit2(threadGroup, scheduler);
    } catch (const std::exception& e) {
        PrintExceptionContinue(&e, "AppInit");
    } catch (...) {
        PrintExceptionContinue(nullptr, "AppInit");
    }
    // A start that was asked to end has not failed, as with -stopafterblockimport.
    const bool sound = started || ShutdownRequested();
    if (started) LogPrintMessage("kovad is up as process %d\n", getpid());
    if (started && parent != -1) LeaveTerminal(parent);
    while (started && !ShutdownRequested()) MilliSleep(200);

    Interrupt(threadGroup);
    threadGroup.join_all();
    Shutdown();
    const bool succeeded = sound && !failures.hasFailed();
    if (!started && succeeded && parent != -1) LeaveTerminal(parent);
    return succeeded;
}
}  // namespace

int main(int argc, char* argv[])
{
    SetupEnvironment();
    ParseParameters(argc, argv);
    HideSecretArguments(argc, argv);
    if (AnswerQuestions()) return 0;
    try {
        RefusePlainWords(argc, argv);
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
    const bool detached = GetBoolOption("-daemon");
    const int parent = detached ? ForkDaemon() : -1;
    if (detached && parent == -1) {
        std::cerr << "Error: daemon() failed: " << std::strerror(errno) << std::endl;
        return 1;
    }
    return Run(parent) ? 0 : 1;
}
