// The environment of the process, and outside commands.
#pragma once

#include <string>

#include "util/options.h"

// Called first thing in main: the standard streams are open, OpenSSL reads no configuration file of
// the machine, and its random pool knows the time of the start.
void SetupEnvironment();

// Puts /dev/null in the place of the standard streams, so that the caller need not wait for their
// end. A thread with open files of its own has to do it for itself.
void LeaveStandardStreams();

// Prepares the system's network library; false when the node cannot use it.
bool SetupNetworking();

// Runs a command of the user's configuration through the system shell and waits for it. A failure
// is only logged. False when the system started no shell for it, so that it may be tried again.
// Text from outside must have passed SanitizeString before it becomes part of it.
bool runCommand(const std::string& command);
// Runs the command of an option such as -blocknotify, with the text for each "%s", without waiting;
// nothing when the option is not set. A few commands of one option run side by side and further
// ones wait their turn, also when the system has no thread or process left; no option waits for
// another. Of too many the last are dropped, with a line in the log.
void RunNotifyCommand(OptionOf<const char*> option, const std::string& text);
// To be called each second: begins what has to wait for the system, and lets others go on where a
// command has run for ten minutes; later, the more of such commands still run.
void TendCommands();
// At the end of the program: gives the queued commands a moment, and leaves those that still wait
// to a shell that outlives it.
void FinishCommands();
