/*
 * Hashes block headers and prints blocks, giving out a stored hash only while the live fields
 * still equal the copy it was made from.
 */
#include "primitives/block.h"

#include <array>
#include <cstring>

#include "crypto/x11/x11.h"
#include "util/tinyformat.h"

namespace
{
// Collects the bytes of a header, which has always the same size.
struct HeaderBytes {
    std::array<unsigned char, 80> bytes;
    size_t length = 0;

    // Checks no bounds: the fields fit because they take 4 + 32 + 32 + 4 + 4 + 4 = 80 bytes.
    void write(const void* data, size_t size)
    {
        std::memcpy(bytes.data() + length, data, size);
        length += size;
    }
};
}  // namespace

uint256 CBlockHeader::ComputeHash() const
{
    HeaderBytes header;
    Serialize(header, SER_GETHASH, PROTOCOL_VERSION);
    return HashX11(header.bytes.begin(), header.bytes.end());
}

uint256 CBlockHeader::GetHash() const
{
    const CBlockHeaderFields& fields = *this;
    // Without the null test a fresh header would match its equally empty copy and give zero as its
    // hash.
    return !hash.IsNull() && fields == hashedFields ? hash : ComputeHash();
}

void CBlockHeader::UpdateHash()
{
    hash = ComputeHash();
    hashedFields = *this;
}

std::string CBlock::ToString() const
{
    std::string text = tinyformat::format(
        "CBlock(hash=%s, ver=%d, hashPrevBlock=%s, hashMerkleRoot=%s, nTime=%u, nBits=%08x, "
        "nNonce=%u, vtx=%u)\n",
        GetHash().ToString(), nVersion, hashPrevBlock.ToString(), hashMerkleRoot.ToString(), nTime,
        nBits, nNonce, vtx.size());
    for (const CTransaction& tx : vtx) text += "  " + tx.ToString() + "\n";
    return text;
}
