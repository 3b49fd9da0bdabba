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

    template <typename Stream>
    void Serialize(Stream& s, int type, int version) const
    {
        ::Serialize(s, nVersion, type, version);
        ::Serialize(s, hashPrevBlock, type, version);
        ::Serialize(s, hashMerkleRoot, type, version);
        ::Serialize(s, nTime, type, version);
        ::Serialize(s, nBits, type, version);
        ::Serialize(s, nNonce, type, version);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int type, int version)
    {
        ::Unserialize(s, nVersion, type, version);
        ::Unserialize(s, hashPrevBlock, type, version);
        ::Unserialize(s, hashMerkleRoot, type, version);
        ::Unserialize(s, nTime, type, version);
        ::Unserialize(s, nBits, type, version);
        ::Unserialize(s, nNonce, type, version);
        UpdateHash();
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

    template <typename Stream>
    void Serialize(Stream& s, int type, int version) const
    {
        CBlockHeader::Serialize(s, type, version);
        ::Serialize(s, vtx, type, version);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int type, int version)
    {
        CBlockHeader::Unserialize(s, type, version);
        ::Unserialize(s, vtx, type, version);
    }
};

// Hashes of blocks of one chain, from its tip down with growing gaps.
struct CBlockLocator {
    std::vector<uint256> vHave;

    CBlockLocator() = default;
    explicit CBlockLocator(std::vector<uint256> vHave) : vHave(std::move(vHave)) {}

    void SetNull() { vHave.clear(); }
    bool IsNull() const { return vHave.empty(); }

    template <typename Stream>
    void Serialize(Stream& s, int type, int version) const
    {
        if (!(type & SER_GETHASH)) ::Serialize(s, version, type, version);
        ::Serialize(s, vHave, type, version);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int type, int version)
    {
        if (!(type & SER_GETHASH)) ::Unserialize(s, version, type, version);
        ::Unserialize(s, vHave, type, version);
    }
};
