// Blocks, and the locator by which two peers find their common chain.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

// The 80 bytes that identify a block.
struct CBlockHeaderFields {
    int32_t nVersion = 0;
    uint256 hashPrevBlock;
    uint256 hashMerkleRoot;
    uint32_t nTime = 0;  // seconds
    uint32_t nBits = 0;  // compact target
    uint32_t nNonce = 0;

    bool operator==(const CBlockHeaderFields&) const = default;

    SERIALIZATION_OP
    {
        READ_WRITE(self.nVersion, self.hashPrevBlock, self.hashMerkleRoot, self.nTime, self.nBits,
                   self.nNonce);
    }
};

// A header that remembers its hash, which costs many microseconds to compute.
class CBlockHeader : public CBlockHeaderFields
{
public:
    void SetNull() { *this = CBlockHeader(); }

    // The X11 hash of the fields as they stand. Free when they are still those that the last
    // UpdateHash() saw; otherwise computed on every call, so callers in a loop keep the result.
    uint256 GetHash() const;

    // Computes the hash and remembers it. Reading a header from a stream does this.
    void UpdateHash();

    SERIALIZATION_OP
    {
        READ_WRITE(AsBase<CBlockHeaderFields>(self));
        if constexpr (action.ForRead()) self.UpdateHash();
    }

private:
    uint256 ComputeHash() const;

    CBlockHeaderFields hashedFields;
    uint256 hash;  // of hashedFields; zero before the first UpdateHash()
};

class CBlock : public CBlockHeader
{
public:
    std::vector<CTransaction> vtx;

    // Memory only: the payments chosen while a block is assembled.
    CTxOut txoutMasternodePayment;
    std::vector<CTxOut> voutSuperblockPayments;

    // Memory only: the block passed the checks that need no context.
    mutable bool fBlockChecked = false;

    CBlock() = default;
    explicit CBlock(const CBlockHeader& header) : CBlockHeader(header) {}

    void SetNull() { *this = CBlock(); }

    std::string ToString() const;

    SERIALIZATION_OP { READ_WRITE(AsBase<CBlockHeader>(self), self.vtx); }
};

// Hashes of blocks of one chain, from its tip down with growing gaps.
struct CBlockLocator {
    std::vector<uint256> vHave;

    CBlockLocator() = default;
    explicit CBlockLocator(std::vector<uint256> vHave) : vHave(std::move(vHave)) {}

    void SetNull() { vHave.clear(); }
    bool IsNull() const { return vHave.empty(); }

    SERIALIZATION_OP
    {
        if (!(nType & SER_GETHASH)) READ_WRITE(nVersion);
        READ_WRITE(self.vHave);
    }
};
