// The debug log: one text file in the data directory, or standard output.
//
// Messages are whole lines that end in "\n". Those of a feature belong to a category, which the
// user switches on with -debug=<category>. Any thread may log at any time; messages written before
// OpenDebugLog wait in memory. A format text that does not fit its arguments throws.
#pragma once

#include <atomic>
#include <exception>
#include <string>
#include <vector>

#include "util/tinyformat.h"

extern std::atomic<bool> fPrintToConsole;  // standard output in place of the file
extern std::atomic<bool> fPrintToDebugLog;
extern std::atomic<bool> fLogTimestamps;
extern std::atomic<bool> fLogTimeMicros;
extern std::atomic<bool> fLogThreadNames;
extern std::atomic<bool> fLogIPs;          // whether messages may name the addresses of peers
extern std::atomic<bool> fDebug;           // some category is on
extern std::atomic<bool> fReopenDebugLog;  // set by the hang-up signal; the next write reopens

// Writes the message as it is behind the line's time stamp and thread name. Returns the number of
// characters written or queued, 0 when it was dropped.
int LogPrintStr(const std::string& message);

// All categories; "kova" stands for most of those of its services together. In the order of the help, with
// the separator between them.
std::string JoinLogCategories(const char* separator);
std::string JoinServiceCategories(const char* separator);

// Whether messages of the category are written; always true for a null category.
bool LogAcceptCategory(const char* category);
// Replaces the values of -debug while the node runs; a last value of "0" switches all off.
void SetDebugCategories(const std::vector<std::string>& categories);

// Cuts an oversized file down to its tail; called before OpenDebugLog.
void ShrinkDebugFile();
// Called once, when the data directory and the options are known.
void OpenDebugLog();

// Reports an exception that escaped from a thread's work, in the log and on standard error. Null
// stands for one that is not a std::exception.
void PrintExceptionContinue(const std::exception* exception, const char* thread);

template <typename... Args>
void LogPrintMessage(const char* fmt, const Args&... args)
{
    LogPrintStr(tinyformat::format(fmt, args...));
}

// LogPrintCategory(category, fmt, args...). A macro, so that the arguments of a message that is
// switched off are not even evaluated.
#define LogPrintCategory(category, ...)                                \
    do {                                                               \
        if (LogAcceptCategory(category)) LogPrintMessage(__VA_ARGS__); \
    } while (false)

// Writes "ERROR: " and the message as a line of its own and gives false, so that a failing check
// can end with it. A message without arguments is not taken as a format text.
bool LogPrintError(const std::string& message);

template <typename Arg, typename... Args>
bool LogPrintError(const char* fmt, const Arg& arg, const Args&... args)
{
    return LogPrintError(tinyformat::format(fmt, arg, args...));
}
