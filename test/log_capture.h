#pragma once

#include "util/log.h"

#include <gtest/gtest.h>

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
