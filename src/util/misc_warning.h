// The current general warning of the node, shown by the status bar and by RPC. Any thread may set
// and read it.
#pragma once

#include <string>

void SetMiscWarning(const std::string& warning);
std::string GetMiscWarning();
