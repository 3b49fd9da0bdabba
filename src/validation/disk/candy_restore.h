// Puts back what every address holds, from files of the height directory: those of the archive in
// the program, or others that fit the chain.
#pragma once

#include <filesystem>
#include <string>

class CValidationState;

// Takes the chain back to the last block of these files, replaces what every address holds by what
// they say, and connects the later blocks anew. Files that are damaged or do not agree with the
// chain change nothing. False with the error; when it was the chain's, the state has it too. The
// caller holds cs_main.
bool RestoreBalances(const std::filesystem::path& heightDir, CValidationState& state,
                     std::string& error);
// The same from the archive in the program.
bool ResetCandyHeight(CValidationState& state, std::string& error);
