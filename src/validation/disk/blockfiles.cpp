#include "validation/disk/blockfiles.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "primitives/merkle.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/translation.h"
#include "util/version.h"
#include "validation/criticalblock.h"
#include "validation/disk/flush.h"
#include "validation/disk/freeplaces.h"
#include "validation/disk/record.h"

#include <algorithm>
#include <map>
#include <string>

CCriticalSection cs_BlockFiles;
std::vector<CBlockFileInfo> vBlockFileInfo;
int nCurrentBlockFile = 0;
std::set<int> setChangedFileInfo;
bool fBlockFilesFailed = false;

namespace
{
// Whose contents have changed since they were committed; guarded by cs_BlockFiles.
std::set<int> filesToCommit;

void NoteChange(int number)
{
    setChangedFileInfo.insert(number);
    filesToCommit.insert(number);
}

unsigned int CountChunks(unsigned int bytes, unsigned int chunkBytes)
{
    return (uint64_t{bytes} + chunkBytes - 1) / chunkBytes;
}

// Reserves whole chunks, so that the disk's free space is asked for once a chunk and the file stays
// in one piece. False when the disk is full.
bool Preallocate(CValidationState& state, const CDiskBlockPos& pos, const char* prefix,
                 unsigned int usedSize, unsigned int chunkBytes)
{
    const unsigned int chunks = CountChunks(usedSize, chunkBytes);
    if (chunks <= CountChunks(pos.nPos, chunkBytes)) return true;
    if (fPruneMode) fPruneCheckDue = true;
    const unsigned int end = chunks * chunkBytes;
    if (!CheckDiskSpace(end - pos.nPos, "blocks")) return state.Error("out of disk space");
    if (const FilePtr file = OpenDiskFile(pos, prefix, false)) {
        LogPrintMessage("Pre-allocating up to position 0x%x in %s%05u.dat\n", end, prefix,
                        pos.nFile);
        AllocateFileRange(file.get(), pos.nPos, end - pos.nPos);
    }
    return true;
}

CBlockFileInfo GetInfo(int number)
{
    return number < int(vBlockFileInfo.size()) ? vBlockFileInfo[number] : CBlockFileInfo();
}

bool CommitFile(int number, const char* prefix, bool pruned)
{
    const CDiskBlockPos pos(number, 0);
    // Pruned files are not made again.
    if (pruned && !std::filesystem::exists(GetBlockPosFilename(pos, prefix))) return true;
    const FilePtr file = OpenDiskFile(pos, prefix, false);
    return file && FileCommit(file.get());
}

bool CutFile(int number, const char* prefix, unsigned int usedSize)
{
    const FilePtr file = OpenDiskFile(CDiskBlockPos(number, 0), prefix, false);
    if (file) TruncateFile(file.get(), usedSize);
    return file != nullptr;
}

// Gives back what the current pair has reserved and not used.
bool CutCurrentPair()
{
    const CBlockFileInfo info = GetInfo(nCurrentBlockFile);
    return CutFile(nCurrentBlockFile, "blk", info.nDataSize) &&
           CutFile(nCurrentBlockFile, "rev", info.nUndoDataSize);
}
}  // namespace

std::filesystem::path GetBlockPosFilename(const CDiskBlockPos& pos, const char* prefix)
{
    return GetDataDir() / "blocks" / tinyformat::format("%s%05u.dat", prefix, pos.nFile);
}

FilePtr OpenDiskFile(const CDiskBlockPos& pos, const char* prefix, bool readOnly)
{
    if (pos.IsNull() || !WriteWaitingRecords(prefix, pos.nFile)) return nullptr;
    const std::filesystem::path path = GetBlockPosFilename(pos, prefix);
    FilePtr file(std::fopen(path.c_str(), readOnly ? "rb" : "rb+"));
    if (!file && !readOnly) {
        std::filesystem::create_directories(path.parent_path());
        // One that is there may open a moment later, when descriptors are free again.
        file.reset(std::fopen(path.c_str(), "wb+x"));
    }
    if (!file) {
        LogPrintMessage("Unable to open file %s\n", path.string());
        return nullptr;
    }
    if (pos.nPos != 0 && std::fseek(file.get(), pos.nPos, SEEK_SET) != 0) {
        LogPrintMessage("Unable to seek to position %u of %s\n", pos.nPos, path.string());
        return nullptr;
    }
    return file;
}

FilePtr OpenBlockFile(const CDiskBlockPos& pos, bool readOnly)
{
    return OpenDiskFile(pos, "blk", readOnly);
}

FilePtr OpenUndoFile(const CDiskBlockPos& pos, bool readOnly)
{
    return OpenDiskFile(pos, "rev", readOnly);
}

bool WriteBlockToDisk(const CBlock& block, CDiskBlockPos& pos,
                      const std::array<unsigned char, 4>& messageStart, bool mayWait)
{
    const CDataStream bytes = SerializeForDisk(block);
    return WriteRecord("blk", pos, messageStart, {bytes.data(), bytes.size()}, {}, mayWait);
}

bool ReadBlockData(CBlock& block, const CDiskBlockPos& pos)
{
    block.SetNull();
    CAutoFile file(OpenBlockFile(pos, true).release(), SER_DISK, CLIENT_VERSION);
    if (file.IsNull()) {
        return LogPrintError("ReadBlockFromDisk: OpenBlockFile failed for %s", pos.ToString());
    }
    try {
        file >> block;
    } catch (const std::exception& e) {
        return LogPrintError("%s: Deserialize or I/O error - %s at %s", "ReadBlockFromDisk",
                             e.what(), pos.ToString());
    }
    return true;
}

bool IsBlock(const CBlock& block, const uint256& hash)
{
    if (block.GetHash() == hash && BlockMerkleRoot(block) == block.hashMerkleRoot) return true;
    return LogPrintError("Block %s is damaged on disk", hash.ToString());
}

bool ReadBlockFromDisk(CBlock& block, const CDiskBlockPos& pos, const Consensus::Params& params)
{
    if (!ReadBlockData(block, pos)) return false;
    LOCK(cs_main);
    if (GetPrevBlockHeight(block.hashPrevBlock) + 1 < g_nStartJPOSHeight &&
        !CheckCriticalBlock(block) && !CheckProofOfWork(block.GetHash(), block.nBits, params)) {
        return LogPrintError("ReadBlockFromDisk: Errors in block header at %s", pos.ToString());
    }
    return true;
}

bool ReadBlockFromDisk(CBlock& block, const CBlockIndex* index, const Consensus::Params& params)
{
    CDiskBlockPos pos;
    {
        LOCK(cs_main);
        if (index->nStatus & BLOCK_HAVE_DATA) {
            pos = CDiskBlockPos(index->nFile, index->nBlockFilePos);
        }
    }
    if (!ReadBlockFromDisk(block, pos, params)) return false;
    const uint256 hash = index->GetBlockHash();
    if (block.GetHash() != hash) {
        return LogPrintError(
            "ReadBlockFromDisk(CBlock&, CBlockIndex*): GetHash() doesn't match index for %s at %s",
            index->ToString(), pos.ToString());
    }
    return IsBlock(block, hash);
}

bool ReadCoinbaseFromDisk(CTransaction& coinbase, const CBlockIndex& index)
{
    if (!(index.nStatus & BLOCK_HAVE_DATA)) return false;
    const CDiskBlockPos pos(index.nFile, index.nBlockFilePos);
    CAutoFile file(OpenBlockFile(pos, true).release(), SER_DISK, CLIENT_VERSION);
    if (file.IsNull()) return false;
    try {
        CBlockHeaderFields header;
        file >> header;
        if (ReadCompactSize(file) == 0) return false;
        file >> coinbase;
    } catch (const std::exception& e) {
        return LogPrintError("%s: %s at %s", "ReadCoinbaseFromDisk", e.what(), pos.ToString());
    }
    return true;
}

bool FindBlockPos(CValidationState& state, CDiskBlockPos& pos, unsigned int addSize,
                  unsigned int height, uint64_t time, bool known)
{
    LOCK(cs_BlockFiles);
    if (!known) pos = TakeFreePlace(addSize);
    if (!known && !pos.IsNull()) {
        vBlockFileInfo[pos.nFile].RecordBlock(height, time);
        NoteChange(pos.nFile);
        return true;
    }
    int number = known ? pos.nFile : nCurrentBlockFile;
    const auto info = [&]() -> CBlockFileInfo& {
        if (number >= int(vBlockFileInfo.size())) vBlockFileInfo.resize(number + 1);
        return vBlockFileInfo[number];
    };
    if (!known) {
        while (info().nDataSize + addSize >= BLOCK_FILE_MAX_BYTES) ++number;
        pos = CDiskBlockPos(number, info().nDataSize);
    }
    if (number != nCurrentBlockFile) {
        if (!known) {
            LogPrintMessage("Leaving block file %i: %s\n", nCurrentBlockFile,
                            vBlockFileInfo[nCurrentBlockFile].ToString());
        }
        // The next write of the index commits it.
        if (!known && !CutCurrentPair()) {
            return AbortWithFatalError(state, "Failed to write block files");
        }
        nCurrentBlockFile = number;
    }

    info().RecordBlock(height, time);
    if (known) {
        info().nDataSize = std::max(pos.nPos + addSize, info().nDataSize);
    } else {
        info().nDataSize += addSize;
        if (!Preallocate(state, pos, "blk", info().nDataSize, BLOCK_FILE_CHUNK_BYTES)) return false;
    }
    NoteChange(number);
    return true;
}

bool FindUndoPos(CValidationState& state, int file, CDiskBlockPos& pos, unsigned int addSize)
{
    LOCK(cs_BlockFiles);
    CBlockFileInfo& info = vBlockFileInfo.at(file);
    pos = CDiskBlockPos(file, info.nUndoDataSize);
    info.nUndoDataSize += addSize;
    NoteChange(file);
    return Preallocate(state, pos, "rev", info.nUndoDataSize, UNDO_FILE_CHUNK_BYTES);
}

bool CommitBlockFiles()
{
    std::map<int, CBlockFileInfo> files;
    bool committed = true;
    {
        LOCK(cs_BlockFiles);
        for (const int number : filesToCommit) files[number] = GetInfo(number);
        filesToCommit.clear();
    }
    // Without the lock, so that no thread that stores blocks waits for the disk.
    for (const auto& [number, info] : files) {
        const bool pruned = info.nDataSize == 0;
        committed &= CommitFile(number, "blk", pruned);
        committed &= CommitFile(number, "rev", pruned);
    }
    LOCK(cs_BlockFiles);
    if (!committed) fBlockFilesFailed = true;
    return !fBlockFilesFailed;
}

bool CheckDiskSpace(uint64_t additionalBytes, const char* folder)
{
    const std::filesystem::path place = GetDataDir() / folder;
    const uint64_t available =
        std::filesystem::space(std::filesystem::exists(place) ? place : GetDataDir()).available;
    if (available >= MIN_FREE_DISK_BYTES + additionalBytes) return true;
    return AbortWithFatalError("Disk space is low!", _("Error: Disk space is low!"));
}
