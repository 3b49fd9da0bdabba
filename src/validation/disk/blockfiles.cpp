#include "validation/disk/blockfiles.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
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
#include <string>

CCriticalSection cs_BlockFiles;
std::vector<CBlockFileInfo> vBlockFileInfo;
int nCurrentBlockFile = 0;
std::set<int> setChangedFileInfo;
bool fBlockFilesFailed = false;

namespace
{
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

bool CommitFile(int number, const char* prefix, unsigned int usedSize, bool finalize)
{
    const CDiskBlockPos pos(number, 0);
    // Pruned files are not made again.
    if (number != nCurrentBlockFile && usedSize == 0 &&
        !std::filesystem::exists(GetBlockPosFilename(pos, prefix))) {
        return true;
    }
    const FilePtr file = OpenDiskFile(pos, prefix, false);
    if (!file) return false;
    if (finalize) TruncateFile(file.get(), usedSize);
    return FileCommit(file.get());
}

bool CommitPair(int number, bool finalize)
{
    const CBlockFileInfo info =
        number < int(vBlockFileInfo.size()) ? vBlockFileInfo[number] : CBlockFileInfo();
    const bool blocks = CommitFile(number, "blk", info.nDataSize, finalize);
    const bool undo = CommitFile(number, "rev", info.nUndoDataSize, finalize);
    if (!blocks || !undo) fBlockFilesFailed = true;
    return !fBlockFilesFailed;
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
    FilePtr file(std::fopen(path.c_str(), "rb+"));
    if (!file && !readOnly) {
        std::filesystem::create_directories(path.parent_path());
        file.reset(std::fopen(path.c_str(), "wb+"));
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

bool WriteBlockToDisk(std::string_view block, CDiskBlockPos& pos,
                      const std::array<unsigned char, 4>& messageStart, bool mayWait)
{
    return WriteRecord("blk", pos, messageStart, block, {}, mayWait);
}

bool WriteBlockToDisk(const CBlock& block, CDiskBlockPos& pos,
                      const std::array<unsigned char, 4>& messageStart, bool mayWait)
{
    const CDataStream bytes = SerializeForDisk(block);
    return WriteBlockToDisk({bytes.data(), bytes.size()}, pos, messageStart, mayWait);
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
    if (index->nStatus & BLOCK_HAVE_DATA) pos = CDiskBlockPos(index->nFile, index->nBlockFilePos);
    if (!ReadBlockFromDisk(block, pos, params)) return false;
    if (block.GetHash() != index->GetBlockHash()) {
        return LogPrintError(
            "ReadBlockFromDisk(CBlock&, CBlockIndex*): GetHash() doesn't match index for %s at %s",
            index->ToString(), pos.ToString());
    }
    return true;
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
        setChangedFileInfo.insert(pos.nFile);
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
        if (!CommitPair(nCurrentBlockFile, !known)) {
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
    setChangedFileInfo.insert(number);
    return true;
}

bool FindUndoPos(CValidationState& state, int file, CDiskBlockPos& pos, unsigned int addSize)
{
    LOCK(cs_BlockFiles);
    CBlockFileInfo& info = vBlockFileInfo.at(file);
    pos = CDiskBlockPos(file, info.nUndoDataSize);
    info.nUndoDataSize += addSize;
    setChangedFileInfo.insert(file);
    return Preallocate(state, pos, "rev", info.nUndoDataSize, UNDO_FILE_CHUNK_BYTES);
}

bool CommitBlockFiles(bool finalize)
{
    LOCK(cs_BlockFiles);
    bool committed = CommitPair(nCurrentBlockFile, finalize);
    // Undo data goes to the file of its block, which may be an older one.
    for (const int number : setChangedFileInfo) {
        if (number != nCurrentBlockFile) committed &= CommitPair(number, false);
    }
    return committed;
}

bool CheckDiskSpace(uint64_t additionalBytes, const char* folder)
{
    const std::filesystem::path place = GetDataDir() / folder;
    const uint64_t available =
        std::filesystem::space(std::filesystem::exists(place) ? place : GetDataDir()).available;
    if (available >= MIN_FREE_DISK_BYTES + additionalBytes) return true;
    return AbortWithFatalError("Disk space is low!", _("Error: Disk space is low!"));
}
