// The syntax of the console's lines. Any thread.
#pragma once

#include <optional>
#include <string>
#include <vector>

// Appends the words of a line, which is split and quoted as in a shell. False when a quote is still
// open at the end, or the last byte is a backslash.
bool parseCommandLine(std::vector<std::string>& words, const std::string& line);

// Whether the line sets a passphrase that would lose quotes or backslashes from its middle: a user
// who types it elsewhere as it stands here would be told that it is wrong. The backslash of \"
// between double quotes may go: a quote is written so there.
bool AltersNewPassphrase(const std::string& line);

// What is shown and remembered in place of a line that holds a passphrase or a key, also when its
// command is mistyped or missing; nothing for other lines. Entered again, it runs nothing.
std::optional<std::string> ConcealedCommand(const std::string& line);
