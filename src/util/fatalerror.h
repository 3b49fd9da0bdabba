#pragma once

#include <string>

// The end of every unrecoverable failure: requests the shutdown, then tells the user
// without waiting for an answer. Any thread may call it. Always false.
bool AbortWithFatalError(const std::string& message, const std::string& userMessage = "");
