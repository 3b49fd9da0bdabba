#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/limits.h"
#include "consensus/validation_state.h"
#include "primitives/block.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/time.h"
#include "util/version.h"
#include "validation/accept.h"
#include "validation/activate.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/flush.h"
#include "validation/disk/load.h"

#include <boost/thread/thread.hpp>

#include <array>
#include <deque>
#include <map>

namespace
{
constexpr uint32_t MIN_RECORD_BYTES = 80;
constexpr uint64_t RECORD_FRAME_BYTES = 8;

// Where the blocks lie whose parent is still to come, in our own files. It may come in a later
// file. Only the one thread that imports uses this.
std::multimap<uint256, CDiskBlockPos> mapBlocksAwaitingParent;

bool IsKnown(const uint256& hash)
{
    LOCK(cs_main);
    return LookupBlockIndex(hash) != nullptr;
}

// Finds the blocks in one file, whatever lies between them.
class Importer
{
public:
    Importer(const CChainParams& params, FILE* file, CDiskBlockPos* pos)
        : params(params),
          pos(pos),
          file(file),
          stream(file, 2 * MAX_BLOCK_BYTES, MAX_BLOCK_BYTES + RECORD_FRAME_BYTES, SER_DISK,
                 CLIENT_VERSION)
    {
    }

    // False when the disk refuses to give what a file holds.
    bool Run();
    int CountLoaded() const { return loaded; }

private:
    bool FindRecord(uint32_t& size);
    void ReadBlock(CBlock& block, uint32_t size);
    // False when the rest of the file is to be left.
    bool Import(const CBlock& block);
    bool Accept(const CBlock& block, const CDiskBlockPos* blockPos, CValidationState& state);
    void AcceptChildren(const uint256& hash);

    const CChainParams& params;
    CDiskBlockPos* const pos;
    FILE* const file;  // belongs to the stream
    CBufferedFile stream;
    uint64_t resume = 0;  // where the search goes on after a failure
    int loaded = 0;
    bool childLost = false;
};

bool Importer::Run()
{
    uint32_t size = 0;
    bool more = true;
    while (more && !std::ferror(file) && FindRecord(size)) {
        try {
            CBlock block;
            ReadBlock(block, size);
            more = Import(block);
        } catch (const std::exception& e) {
            LogPrintMessage("%s: Deserialize or I/O error - %s\n", "LoadExternalBlockFile",
                            e.what());
        }
    }
    return !std::ferror(file) && !childLost;
}

// False at the end of the file.
bool Importer::FindRecord(uint32_t& size)
{
    const std::array<unsigned char, 4>& start = params.MessageStart();
    try {
        while (true) {
            boost::this_thread::interruption_point();
            stream.SetPos(resume);
            stream.SetLimit();
            stream.FindByte(start[0]);
            resume = stream.GetPos() + 1;
            std::array<unsigned char, 4> found;
            stream.read(found.data(), found.size());
            if (found != start) continue;
            stream >> size;
            if (size >= MIN_RECORD_BYTES && size <= MAX_BLOCK_BYTES) return true;
        }
    } catch (const std::exception&) {
        return false;
    }
}

void Importer::ReadBlock(CBlock& block, uint32_t size)
{
    const uint64_t offset = stream.GetPos();
    if (pos) pos->nPos = offset;
    stream.SetLimit(offset + size);
    stream >> block;
    resume = stream.GetPos();
}

bool Importer::Import(const CBlock& block)
{
    const uint256 hash = block.GetHash();
    const bool genesis = hash == params.GetConsensus().hashGenesisBlock;
    // No peer sends that one, but it is made anew where there is none.
    if (genesis && !IsBlock(block, hash)) return true;
    if (!genesis && !IsKnown(block.hashPrevBlock)) {
        LogPrintCategory("reindex", "%s: Out of order block %s, parent %s not known\n",
                         "LoadExternalBlockFile", hash.ToString(), block.hashPrevBlock.ToString());
        if (pos) mapBlocksAwaitingParent.emplace(block.hashPrevBlock, *pos);
        return true;
    }

    CValidationState state;
    int heldHeight = 0;
    {
        LOCK(cs_main);
        const CBlockIndex* known = LookupBlockIndex(hash);
        if (!known || !(known->nStatus & BLOCK_HAVE_DATA)) {
            Accept(block, pos, state);
        } else {
            heldHeight = known->nHeight;
        }
    }
    if (state.IsError()) return false;
    if (heldHeight > 0 && heldHeight % 1000 == 0) {
        LogPrintCategory("reindex", "Block Import: already had block %s at height %d\n",
                         hash.ToString(), heldHeight);
    }
    if (genesis) {
        CValidationState activation;
        if (!ActivateBestChain(activation, params)) return false;
    }
    NotifyHeaderTip();
    AcceptChildren(hash);
    return !childLost;
}

bool Importer::Accept(const CBlock& block, const CDiskBlockPos* blockPos, CValidationState& state)
{
    LOCK(cs_main);
    const bool accepted = AcceptBlock(block, state, params, nullptr, true, blockPos, nullptr);
    loaded += accepted;
    // All files are read before the first block is connected.
    return accepted && FlushStateToDisk(state, FLUSH_MODE_IF_NEEDED);
}

void Importer::AcceptChildren(const uint256& hash)
{
    std::deque<uint256> parents{hash};
    for (; !parents.empty(); parents.pop_front()) {
        const uint256 parent = parents.front();
        auto child = mapBlocksAwaitingParent.lower_bound(parent);
        while (child != mapBlocksAwaitingParent.end() && child->first == parent) {
            CBlock block;
            if (!ReadBlockData(block, child->second)) {
                // Once the files are rebuilt, new blocks may have taken its place.
                childLost |= pos != nullptr;
            } else {
                LogPrintCategory("reindex", "%s: Processing out of order child %s of %s\n",
                                 "LoadExternalBlockFile", block.GetHash().ToString(),
                                 parent.ToString());
                CValidationState state;
                if (Accept(block, &child->second, state)) parents.push_back(block.GetHash());
            }
            child = mapBlocksAwaitingParent.erase(child);
            NotifyHeaderTip();
        }
    }
}
}  // namespace

bool LoadExternalBlockFile(const CChainParams& params, FILE* file, CDiskBlockPos* pos)
{
    const int64_t start = GetSteadyMillis();
    Importer importer(params, file, pos);
    const bool complete = importer.Run();
    if (importer.CountLoaded() > 0) {
        LogPrintMessage("Loaded %i blocks from external file in %dms\n", importer.CountLoaded(),
                        GetSteadyMillis() - start);
    }
    return complete;
}
