#include "validation/disk/headers.h"

#include "chain/chain.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/version.h"
#include "validation/disk/blockfiles.h"

#include <optional>

namespace
{
// Keeps the last block file open.
class BlockFileReader
{
public:
    // False when there is no such header in the file.
    bool Read(CBlockHeaderFields& header, const CDiskBlockPos& pos)
    {
        if (pos.IsNull()) return false;
        if (!file || number != pos.nFile) {
            number = pos.nFile;
            file.emplace(OpenBlockFile(pos, true).release(), SER_DISK, CLIENT_VERSION);
        }
        if (file->IsNull() || std::fseek(file->Get(), pos.nPos, SEEK_SET) != 0) return false;
        try {
            *file >> header;
            return true;
        } catch (const std::ios_base::failure&) {
            return false;
        }
    }

private:
    std::optional<CAutoFile> file;
    int number = -1;
};

// A file may be damaged, or cut off while it is read.
bool BelongsTo(const CBlockHeaderFields& header, const CBlockIndex& index)
{
    return header.nVersion == index.nVersion && header.nTime == index.nTime &&
           header.nBits == index.nBits &&
           header.hashPrevBlock == (index.pprev ? index.pprev->GetBlockHash() : uint256());
}
}  // namespace

std::vector<CBlockHeaderFields> ReadHeadersFromDisk(const std::vector<const CBlockIndex*>& blocks)
{
    std::vector<CDiskBlockPos> places;
    {
        LOCK(cs_main);
        for (const CBlockIndex* index : blocks) {
            const bool stored = index->nStatus & BLOCK_HAVE_DATA;
            places.push_back(stored ? CDiskBlockPos(index->nFile, index->nBlockFilePos)
                                    : CDiskBlockPos());
        }
    }
    BlockFileReader files;
    std::vector<CBlockHeaderFields> headers(blocks.size());
    for (size_t i = 0; i < blocks.size(); ++i) {
        if (!files.Read(headers[i], places[i]) || !BelongsTo(headers[i], *blocks[i])) {
            headers[i] = pblocktree->ReadHeader(*blocks[i]);
        }
    }
    return headers;
}
