// The data directory, the files named by options in it, and what makes a write last.
#pragma once

#include <sys/types.h>

#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>

std::filesystem::path GetDefaultDataDir();

// The directory of the selected network, or the base directory that all networks share. Made on
// first use, for its owner alone; failure to do so throws. Empty when -datadir names no directory.
std::filesystem::path GetDataDir(bool forNetwork = true);
void ClearDatadirCache();

// Chosen together with the network and before GetDataDir(true); empty for the main network.
void SetNetworkDataSubdir(const std::string& name);

std::filesystem::path GetConfigFile();            // -conf, in the base directory
std::filesystem::path GetMasternodeConfigFile();  // -mnconf, in the network's directory
std::filesystem::path GetPidFile();               // -pid, in the network's directory
void CreatePidFile(const std::filesystem::path& path, pid_t pid);

// For a file that other programs wait for: it appears whole, with the rights of all new files. What
// cannot be replaced, like /dev/null or a file in another user's folder, is written in place.
bool WriteAtOnce(const std::filesystem::path& path, std::string_view content);
// Replaces an existing file in one step.
bool RenameOver(const std::filesystem::path& from, const std::filesystem::path& to);
// For its owner alone. False when the directory exists already; every other failure throws.
bool TryCreateDirectory(const std::filesystem::path& path);

// Writes the stream through to the device. On false the data may be lost: keep the old file, and
// record nothing that relies on the new one.
[[nodiscard]] bool FileCommit(FILE* file);
// Makes new names in the directory last, as far as the system can.
void CommitDirectory(const std::filesystem::path& directory);
bool TruncateFile(FILE* file, unsigned int length);
// Reserves space up to offset + length, so that later appends do not fragment the file. It never
// shrinks the file, and where it fails the appends still work.
void AllocateFileRange(FILE* file, unsigned int offset, unsigned int length);

// Asks for that many open files and returns the limit then in force.
int RaiseFileDescriptorLimit(int wanted);
// Whether one more connection could take a file from the databases, a descriptor that select() can
// watch, or one of those that are kept for others. Ask before accepting it.
bool FilesRunShort(int kept = 0);
