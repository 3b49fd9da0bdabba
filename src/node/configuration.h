// What the entries of both programs do between the command line and the node's start.
#pragma once

#include <string>

// Checks the data directory, reads the configuration file and selects the network. Throws a
// std::exception whose text is for the user.
void ReadConfiguration();

// A handler for uiInterface.InitMessage.
void LogInitMessage(const std::string& message);
