#pragma once

#include "chain/blockfileinfo.h"
#include "util/sync.h"

#include <array>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <set>
#include <vector>

class CBlock;
class CBlockIndex;
class CChainParams;
class CTransaction;
class CValidationState;
class uint256;
namespace Consensus
{
struct Params;
}

// Numbered pairs of files hold the blocks (blk00000.dat) and their undo data (rev00000.dat). A
// record is the network's four start bytes, a length and the data; stored positions point at the
// data.

inline constexpr unsigned int BLOCK_FILE_MAX_BYTES = 0x8000000;
inline constexpr unsigned int BLOCK_FILE_CHUNK_BYTES = 0x1000000;
inline constexpr unsigned int UNDO_FILE_CHUNK_BYTES = 0x100000;
inline constexpr uint64_t MIN_FREE_DISK_BYTES = 52428800;
// Blocks so near the tip are always kept, for reorganisations and for peers.
inline constexpr int PRUNE_KEEP_BLOCKS = 288;

// Guards the bookkeeping of the files. Taken after cs_main.
extern CCriticalSection cs_BlockFiles;
extern std::vector<CBlockFileInfo> vBlockFileInfo;
extern int nCurrentBlockFile;
// Files whose statistics and contents must reach the disk at the next flush.
extern std::set<int> setChangedFileInfo;
// What was written to a file may be lost, so the index on disk must not refer to it any more.
extern bool fBlockFilesFailed;

struct FileCloser {
    void operator()(FILE* file) const { std::fclose(file); }
};
using FilePtr = std::unique_ptr<FILE, FileCloser>;

std::filesystem::path GetBlockPosFilename(const CDiskBlockPos& pos, const char* prefix);
// Positioned at pos; null when the file cannot be opened, or lacks records that still wait for it.
// Missing ones are made unless readOnly.
FilePtr OpenDiskFile(const CDiskBlockPos& pos, const char* prefix, bool readOnly);
FilePtr OpenBlockFile(const CDiskBlockPos& pos, bool readOnly = false);
FilePtr OpenUndoFile(const CDiskBlockPos& pos, bool readOnly = false);

// Takes the position of the record and leaves that of the data. See WriteRecord for mayWait.
bool WriteBlockToDisk(const CBlock& block, CDiskBlockPos& pos,
                      const std::array<unsigned char, 4>& messageStart, bool mayWait = false);
// Without a look at what was read. Waits for no lock but that of a record being written.
bool ReadBlockData(CBlock& block, const CDiskBlockPos& pos);
// Whether what was read is the block with that hash, down to its transactions. A failure is logged.
bool IsBlock(const CBlock& block, const uint256& hash);
bool ReadBlockFromDisk(CBlock& block, const CDiskBlockPos& pos, const Consensus::Params& params);
// Also checks that it is the block of the entry.
bool ReadBlockFromDisk(CBlock& block, const CBlockIndex* index, const Consensus::Params& params);
// Without the rest of the block. False when it is not stored here.
bool ReadCoinbaseFromDisk(CTransaction& coinbase, const CBlockIndex& index);

// Chooses the place of a new block record and reserves room for it. With known set, pos is where an
// import found the block, and only the statistics change.
bool FindBlockPos(CValidationState& state, CDiskBlockPos& pos, unsigned int addSize,
                  unsigned int height, uint64_t time, bool known = false);
bool FindUndoPos(CValidationState& state, int file, CDiskBlockPos& pos, unsigned int addSize);

// Forces every changed file to stable storage. Once a file could not be written through it stays
// false until the index is loaded anew: the system reports lost data only once.
bool CommitBlockFiles();

// False, after requesting the shutdown, when the data directory, or a folder in it that may be on
// another disk, cannot take that many bytes more.
bool CheckDiskSpace(uint64_t additionalBytes = 0, const char* folder = "");

// Written from the options at start-up, before the threads that read them exist.
inline bool fPruneMode = false;
inline uint64_t nPruneTarget = 0;
// Guarded by cs_main: whether block files were deleted at some time in this data directory, and
// whether the next flush has to look for more.
inline bool fHavePruned = false;
inline bool fPruneCheckDue = false;

// Pruning chooses files, forgets them in memory, and unlinks them once the block index that no
// longer points into them is on disk. Adds to the files.
void FindFilesToPrune(std::set<int>& files, uint64_t pruneAfterHeight);
// Gives the blocks whose data is given up. The caller holds cs_main and cs_BlockFiles.
std::vector<uint256> PruneBlockFiles(const std::set<int>& files);
void UnlinkPrunedFiles(const std::set<int>& files);
