// What peers send about filters: 0 for a filtered block, 1 for a bloom filter with a transaction.
#include "net/bloom.h"
#include "net/merkleblock.h"

#include <cstdlib>
#include <ios>

#include "serialize/streams.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size == 0) return 0;
    CDataStream stream(data + 1, data + size, SER_NETWORK, PROTOCOL_VERSION);
    try {
        if (data[0] == '0') {
            CPartialMerkleTree tree;
            stream >> tree;
            std::vector<uint256> matches;
            if (!tree.ExtractMatches(matches).IsNull() &&
                matches.size() > stream.GetSerializeSize(tree)) {
                std::abort();
            }
        } else if (data[0] == '1') {
            CBloomFilter filter;
            stream >> filter;
            if (!filter.IsWithinSizeConstraints()) return 0;
            CTransaction tx;
            stream >> tx;
            const bool relevant = filter.IsRelevantAndUpdate(tx);
            filter.insert(tx.GetHash());
            if (relevant && !filter.IsRelevantAndUpdate(tx)) std::abort();
        }
    } catch (const std::ios_base::failure&) {
        // The answer to bytes that are no such record.
    }
    return 0;
}
