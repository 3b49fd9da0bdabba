// Filters that remember sets of items approximately: what was inserted is always found, and now and
// then something else is too. They have no locks; their owners guard them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "serialize/serialize.h"

class COutPoint;
class CTransaction;

// How a filter grows by itself when a transaction matches it (the low two bits of its flags).
enum bloomflags : uint8_t {
    BLOOM_UPDATE_NONE = 0,
    BLOOM_UPDATE_ALL = 1,            // every output that matches can later be found as spent
    BLOOM_UPDATE_P2PUBKEY_ONLY = 2,  // only those that pay to public keys themselves
    BLOOM_UPDATE_MASK = 3,
};

// The filter of BIP37, by which a light client says what it wants to hear of. Items are byte
// strings; a uint256 counts as its 32 bytes.
class CBloomFilter
{
public:
    // Matches everything.
    CBloomFilter() = default;
    // Sized for a number of elements and a rate of false finds, within the limits of the protocol.
    CBloomFilter(uint32_t nElements, double nFPRate, uint32_t nTweak, uint8_t nFlags);

    void insert(std::span<const unsigned char> item);
    void insert(const COutPoint& outpoint);
    bool contains(std::span<const unsigned char> item) const;
    bool contains(const COutPoint& outpoint) const;
    // From here on it contains nothing.
    void clear();

    // A received filter that is outside must not be used: it would cost unbounded work.
    bool IsWithinSizeConstraints() const;
    // Whether the transaction concerns the filter's owner. May insert outpoints, see bloomflags.
    bool IsRelevantAndUpdate(const CTransaction& tx);
    // Finds out from the bytes whether everything or nothing matches. Reading a filter does this.
    void UpdateEmptyFull();

    SERIALIZATION_OP
    {
        READ_WRITE(self.vFilter, self.nHashFuncs, self.nTweak, self.nFlags);
        if constexpr (action.ForRead()) self.UpdateEmptyFull();
    }

private:
    friend class CRollingBloomFilter;

    void SetSize(uint32_t nElements, uint32_t bytes);
    uint32_t BitOf(uint32_t function, std::span<const unsigned char> item) const;
    bool MatchesPushedData(const class CScript& script) const;

    std::vector<unsigned char> vFilter;
    bool fFull = true;
    bool fEmpty = false;
    uint32_t nHashFuncs = 0;
    uint32_t nTweak = 0;
    uint8_t nFlags = 0;
};

// Remembers at least the last n insertions, and forgets what is older than twice as many. Takes its
// memory at the first insertion.
class CRollingBloomFilter
{
public:
    CRollingBloomFilter(uint32_t nElements, double nFPRate);

    void insert(std::span<const unsigned char> item);
    bool contains(std::span<const unsigned char> item) const;
    void reset();

private:
    // Both halves take every item, each starts anew once in a cycle, half a cycle apart. The one
    // that started earlier is asked.
    uint32_t nCycleLength;
    double nFPRate;
    uint32_t nInsertCount = 0;
    CBloomFilter filterA;
    CBloomFilter filterB;
};
