// The environment of the process, and outside commands.
#pragma once

#include <string>

#include "util/options.h"

// Called first thing in main: OpenSSL reads no configuration file of the machine, and its random
// pool knows the time of the start.
void SetupEnvironment();

// Prepares the system's network library; false when the node cannot use it.
bool SetupNetworking();

// Runs a command of the user's configuration through the system shell and waits for it. A failure
// is only logged. Text from outside must have passed SanitizeString before it becomes part of it.
void runCommand(const std::string& command);
// Runs the command of an option such as -blocknotify, with the text for each "%s", without waiting;
// nothing when the option is not set. A few commands of one option run side by side and further
// ones wait their turn; no option waits for another. Of too many the last are dropped, with a line
// in the log.
void RunNotifyCommand(OptionOf<const char*> option, const std::string& text);
// At the end of the program: gives the queued commands a moment, and leaves those that still wait
// to a shell that outlives it.
void FinishCommands();
