#include "messages/readahead.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "chain/chain.h"
#include "connections/node.h"
#include "crypto/hash.h"
#include "messages/peerstate.h"
#include "primitives/block.h"
#include "validation/ahead.h"

static void BeginBlocks(CNode& from, CNodeState& state)
{
    // Peers send the blocks in the order in which we asked for them. One that comes otherwise is
    // not what was expected, and is read when its turn comes.
    auto requested = state.vBlocksInFlight.begin();
    size_t place = 0;
    LOCK(from.cs_vProcessMsg);
    for (CNetMessage& message : from.vProcessMsg) {
        if (requested == state.vBlocksInFlight.end() || !requested->pindex ||
            message.hdr.GetCommand() != NetMsgType::BLOCK) {
            return;
        }
        const CBlockIndex& index = *requested++->pindex;
        if (place++ < state.blocksAhead.size()) continue;
        if (!BlockAhead::HasRoom(message.hdr.nMessageSize)) return;
        // The message thread may need the payload too.
        auto read = [payload = message.vRecv, header = message.hdr,
                     version = from.nRecvVersion.load()](CBlock& block) mutable {
            if (!HasChecksumOf(header, Hash(payload.begin(), payload.end()))) return;
            payload.SetVersion(version);
            payload >> block;
        };
        state.blocksAhead.push_back(
            BlockAhead::Begin(index, message.hdr.nMessageSize, std::move(read)));
    }
}

void ReadAhead(CNode& from)
{
    // A thread has time to wake while these are handled, and is called once for many.
    constexpr size_t FEW_BLOCKS = 2;

    CNodeState& state = GetNodeState(from.id);
    const size_t begun = state.blocksAhead.size();
    if (begun > FEW_BLOCKS) return;
    BeginBlocks(from, state);
    if (state.blocksAhead.size() > begun) BlockAhead::CallThread();
}

std::shared_ptr<const CBlock> TakeReadBlock(const CNode& from)
{
    std::shared_ptr<BlockAhead> ahead;
    {
        LOCK(cs_main);
        std::deque<std::shared_ptr<BlockAhead>>& blocks = GetNodeState(from.id).blocksAhead;
        if (blocks.empty()) return nullptr;
        ahead = std::move(blocks.front());
        blocks.pop_front();
    }
    return ahead ? ahead->Take() : nullptr;
}

bool HasChecksumOf(const CMessageHeader& header, const uint256& payloadHash)
{
    return std::equal(std::begin(header.checksum), std::end(header.checksum), payloadHash.begin());
}
