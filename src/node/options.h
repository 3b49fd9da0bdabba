// The texts that describe the program to its user.
#pragma once

#include <string>

enum HelpMessageMode {
    HMM_DAEMON = 0,    // for kovad
    HMM_WINDOWED = 1,  // for the desktop client
};

// Every option with its default; those for developers only with -help-debug.
std::string HelpMessage(HelpMessageMode mode);

// Copyright and licence.
std::string LicenseInfo();
