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
        auto payload = std::make_shared<CDataStream>(std::move(message.vRecv));
        auto read = [payload, header = message.hdr,
                     version = from.nRecvVersion.load()](CBlock& block) -> std::string_view {
            if (!HasChecksumOf(header, Hash(payload->begin(), payload->end()))) return {};
            // The message thread may need the payload again.
            const std::string_view bytes(payload->data(), payload->size());
            CViewReader reader(bytes);
            Unserialize(reader, block, SER_NETWORK, version);
            return reader.TakeRest().empty() ? bytes : std::string_view();
        };
        auto begun = BlockAhead::Begin(index, message.hdr.nMessageSize, std::move(read));
        state.blocksAhead.push_back({std::move(begun), std::move(payload)});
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

std::shared_ptr<const CBlock> TakeReadBlock(const CNode& from, CNetMessage& message)
{
    MessageAhead ahead;
    {
        LOCK(cs_main);
        std::deque<MessageAhead>& messages = GetNodeState(from.id).blocksAhead;
        if (messages.empty()) return nullptr;
        ahead = std::move(messages.front());
        messages.pop_front();
    }
    auto block = ahead.block ? ahead.block->Take() : nullptr;
    if (!block) message.vRecv = std::move(*ahead.payload);  // which nobody reads any more
    return block;
}

bool HasChecksumOf(const CMessageHeader& header, const uint256& payloadHash)
{
    return std::equal(std::begin(header.checksum), std::end(header.checksum), payloadHash.begin());
}
