// Everything that is settled before the node starts. The command line has been parsed.
#pragma once

#include <optional>

class QuenaryApplication;

// Prints the text for -help or -version; false when neither is asked for. Needs no display, and is
// called before the application object exists.
bool AnswerQuestions(int& argc, char** argv);

// Settles language, data directory, network, log and options, and shows the splash screen.
// Gives the exit code when the program is not to run; the user knows why then.
std::optional<int> PrepareStart(QuenaryApplication& application, int argc, char** argv);
