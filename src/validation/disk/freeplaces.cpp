#include "validation/disk/freeplaces.h"

#include "primitives/block.h"
#include "serialize/streams.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/version.h"
#include "validation/disk/blockfiles.h"

#include <iterator>
#include <map>
#include <string>

namespace
{
// The start bytes and the length before a block.
constexpr unsigned int FRAME_BYTES = 8;
constexpr uint64_t MAX_RELEASED_BYTES = 32'000'000;
const std::string DATABASE_KEY = "freeplaces";

// By file and position, the size. Guarded by cs_BlockFiles.
using Places = std::map<std::pair<int, unsigned int>, unsigned int>;
Places freePlaces;
Places released;
uint64_t releasedBytes = 0;

// Neighbours become one, so that larger blocks fit.
void Free(const Places::value_type& place)
{
    const auto next = freePlaces.insert(place).first;
    if (next == freePlaces.begin()) return;
    const auto before = std::prev(next);
    const auto& [file, pos] = before->first;
    if (next->first != std::pair(file, pos + before->second)) return;
    before->second += next->second;
    freePlaces.erase(next);
}

// A pruned file is gone.
bool IsInFile(const Places::value_type& place)
{
    const auto& [file, pos] = place.first;
    return file < int(vBlockFileInfo.size()) &&
           pos + place.second <= vBlockFileInfo[file].nDataSize;
}
}  // namespace

unsigned int GetStoredSize(const CDiskBlockPos& pos)
{
    uint32_t size = 0;
    if (pos.nPos < sizeof(size)) return 0;
    const CDiskBlockPos length(pos.nFile, pos.nPos - sizeof(size));
    CAutoFile file(OpenBlockFile(length, true).release(), SER_DISK, CLIENT_VERSION);
    try {
        if (!file.IsNull()) file >> size;
    } catch (const std::exception& e) {
        LogPrintError("GetStoredSize: %s at %s", e.what(), pos.ToString());
    }
    return size;
}

void ReleasePlace(const CDiskBlockPos& pos)
{
    LOCK(cs_BlockFiles);
    const unsigned int size = GetStoredSize(pos);
    // A damaged length would free its neighbours too.
    CBlock block;
    if (!ReadBlockData(block, pos) || size != GetSerializeSize(block, SER_DISK, CLIENT_VERSION)) {
        return;
    }
    released[{pos.nFile, pos.nPos - FRAME_BYTES}] = size + FRAME_BYTES;
    releasedBytes += size;
}

bool IsReleaseDue()
{
    LOCK(cs_BlockFiles);
    return releasedBytes > MAX_RELEASED_BYTES;
}

CDiskBlockPos TakeFreePlace(unsigned int recordSize)
{
    LOCK(cs_BlockFiles);
    std::erase_if(freePlaces, [](const auto& place) { return !IsInFile(place); });
    for (const auto& [place, size] : freePlaces) {
        if (size < recordSize) continue;
        const CDiskBlockPos pos(place.first, place.second);
        const unsigned int rest = size - recordSize;
        freePlaces.erase(place);
        if (rest > 0) freePlaces[{pos.nFile, pos.nPos + recordSize}] = rest;
        return pos;
    }
    return {};
}

std::unique_ptr<CDBBatch> EncodeFreePlaces()
{
    LOCK(cs_BlockFiles);
    auto batch = std::make_unique<CDBBatch>(pblocktree->GetObfuscateKey());
    if (freePlaces.empty()) {
        batch->Erase(DATABASE_KEY);
    } else {
        batch->Write(DATABASE_KEY, freePlaces);
    }
    return batch;
}

void FreeReleasedPlaces()
{
    LOCK(cs_BlockFiles);
    if (released.empty()) return;
    for (const auto& place : released) Free(place);
    released.clear();
    releasedBytes = 0;
    pblocktree->WriteBatch(*EncodeFreePlaces());
}

void LoadFreePlaces()
{
    LOCK(cs_BlockFiles);
    if (!pblocktree->Read(DATABASE_KEY, freePlaces)) freePlaces.clear();
}

void ForgetFreePlaces()
{
    LOCK(cs_BlockFiles);
    freePlaces.clear();
    released.clear();
    releasedBytes = 0;
}
