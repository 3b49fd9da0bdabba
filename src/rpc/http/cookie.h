// A fresh credential for each run of the node, in a file of the data directory. Local programs that
// can read the file log in with it.
#pragma once

#include <filesystem>
#include <string>

std::filesystem::path GetAuthCookieFile();

// Writes a new cookie, "user:password", and hands it out. False when it could not be written whole.
bool GenerateAuthCookie(std::string* cookie);
// Removes the file if it still holds the cookie of this run. A program that goes on calling finds
// out that the node has ended, instead of logging in to another program on its port.
void RemoveAuthCookie();
