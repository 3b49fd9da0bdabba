// The archive of the height directory that the program carries.
#pragma once

// Unpacks every entry below the directory; nothing is written outside of it, whatever the names
// say. False, with the reason in the log, when any of it failed; what was unpacked by then stays.
bool unzip(const char* zipPath, const char* dir);
// Writes the archive in the program to "temp.zip" in the directory and unpacks it there.
bool unzip_candy(const char* dir);
