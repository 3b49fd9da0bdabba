// A block as a peer sends it.
#include "primitives/block.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "primitives/merkle.h"
#include "serialize/streams.h"

// Reads a block, writes it again and aborts unless the result equals the bytes consumed; input
// left over after the block is ignored. The block then goes through the merkle root computation.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    CDataStream stream(data, data + size, SER_NETWORK, PROTOCOL_VERSION);
    CBlock block;
    try {
        stream >> block;
    } catch (const std::ios_base::failure&) {
        return 0;
    }

    CDataStream written(SER_NETWORK, PROTOCOL_VERSION);
    written << block;
    if (written.size() != size - stream.size() ||
        !std::equal(written.begin(), written.end(), reinterpret_cast<const char*>(data))) {
        std::abort();
    }

    // A repeated tail keeps the root, and must be reported.
    bool mutated = false;
    const uint256 root = BlockMerkleRoot(block, &mutated);
    // An odd last hash is paired with itself, so [a, b, c] and [a, b, c, c] share a root. A lone
    // transaction is its own root, so repeating it would change the root.
    if (block.vtx.size() % 2 == 1 && block.vtx.size() > 1) {
        block.vtx.push_back(block.vtx.back());
        if (BlockMerkleRoot(block, &mutated) != root || !mutated) std::abort();
    }
    block.ToString();
    return 0;
}
