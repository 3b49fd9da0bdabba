#pragma once

#include "util/log.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

// What the function logs, without time stamps.
template <typename Function>
std::string LogOf(Function function)
{
    const bool wasToConsole = fPrintToConsole.exchange(true);
    const bool hadTimestamps = fLogTimestamps.exchange(false);
    testing::internal::CaptureStdout();
    function();
    fPrintToConsole = wasToConsole;
    fLogTimestamps = hadTimestamps;
    return testing::internal::GetCapturedStdout();
}

// For such a function: what has been logged since it began, also by other threads.
inline std::string LogSoFar()
{
    std::ifstream captured("/proc/self/fd/1");
    return {std::istreambuf_iterator<char>(captured), {}};
}
