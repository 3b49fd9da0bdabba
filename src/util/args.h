// The options of the command line and of the configuration file.
//
// An option is known by its name with one leading hyphen ("-datadir"). It has one value, the last
// given (the command line wins), and the list of all values given. One lock guards both; every
// accessor returns a copy. Code that runs often reads its option once and keeps the result.
#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

// Replaces all options. Reading stops at the first argument without a leading hyphen.
void ParseParameters(int argc, const char* const argv[]);

// Adds the options of the configuration file, which is created empty when it is missing. Throws a
// std::exception when it cannot be read or a line is not in name=value syntax.
void ReadConfigFile();
void ReadConfig(std::istream& config);

// Throws a std::runtime_error that names an option whose value is none of its kind.
void CheckArgs();
// The names given that are no options, separated by commas.
std::string UnknownArgs();

bool IsArgSet(const std::string& name);
std::string GetArg(const std::string& name, const std::string& fallback);
// A value that is no number reads as 0.
int64_t GetArg(const std::string& name, int64_t fallback);
// An option given without a value is on. Other texts than numbers, true, yes, false and no are off.
bool GetBoolArg(const std::string& name, bool fallback);
// All values in the order given: first the command line's, then the configuration file's.
std::vector<std::string> GetArgs(const std::string& name);

// Set the value of an option that has none yet; otherwise change nothing and return false.
bool SoftSetArg(const std::string& name, const std::string& value);
bool SoftSetBoolArg(const std::string& name, bool value);

// Replaces the value; the list of values given stays.
void SetArg(const std::string& name, const std::string& value);
// Replaces the list of values, and the value by the last of them.
void SetArgs(const std::string& name, const std::vector<std::string>& values);
// Removes the option and wipes its values from memory: some of them are secrets.
void EraseArg(const std::string& name);

// The layout of the option help.
std::string HelpMessageGroup(const std::string& title);
std::string HelpMessageOpt(const std::string& option, const std::string& description);
