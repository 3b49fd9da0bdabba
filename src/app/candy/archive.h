// Puts back what every address holds, from files of the height directory: those of the archive in
// the program, or others that fit the chain.
#pragma once

#include <filesystem>
#include <string>

class CValidationState;

// Unpacks every entry below the directory; nothing is written outside of it, whatever the names
// say. False, with the reason in the log, when any of it failed; what was unpacked by then stays.
bool unzip(const char* zipPath, const char* dir);
// Writes the archive in the program to "temp.zip" in the directory and unpacks it there.
bool unzip_candy(const char* dir);

// Takes the chain back to the last block of these files, replaces what every address holds by what
// they say, and connects the later blocks anew. Files that are damaged or do not agree with the
// chain change nothing. False with the error; when it was the chain's, the state has it too. The
// caller holds cs_main.
bool RestoreBalances(const std::filesystem::path& heightDir, CValidationState& state,
                     std::string& error);
// The same from the archive in the program.
bool ResetCandyHeight(CValidationState& state, std::string& error);
