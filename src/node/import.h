// Blocks that come from files: our own when the index is rebuilt, and those that the user brings.
#pragma once

#include <filesystem>
#include <vector>

class CBlockIndex;

// The body of the thread that runs once, beside the rest of start-up: rebuilds the index when that
// is asked for, imports the old bootstrap file and the given ones, and makes the best chain active.
// An interrupted rebuilding goes on at the next start.
void ThreadImport(const std::vector<std::filesystem::path>& files);

// Before a rebuilding in prune mode: deletes the undo files, and the block files behind a gap.
void CleanupBlockRevFiles();

// Runs the user's -blocknotify command for a new tip, without waiting for it.
void RunBlockNotifyCommand(bool initialDownload, const CBlockIndex* tip);
