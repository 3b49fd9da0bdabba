#include "validation/blocksignature.h"

#include "keys/key.h"
#include "keys/message_signer.h"
#include "keys/pubkey.h"
#include "primitives/block.h"
#include "primitives/merkle.h"

namespace
{
constexpr unsigned char PUSH = BLOCK_SIGNATURE_BYTES - 1;

// What the producer of a block with that coinbase signs.
std::string SignedText(const CBlock& block, const CMutableTransaction& unsignedCoinbase)
{
    std::vector<uint256> ids{unsignedCoinbase.GetHash()};
    for (size_t i = 1; i < block.vtx.size(); ++i) ids.push_back(block.vtx[i].GetHash());
    CBlockHeader header = block;
    header.hashMerkleRoot = ComputeMerkleRoot(std::move(ids));
    return "jpos block " + header.GetHash().ToString();
}
}  // namespace

bool SignBlock(CBlock& block, const CKey& key)
{
    CMutableTransaction coinbase(block.vtx[0]);
    std::vector<unsigned char> signature;
    if (!CMessageSigner::SignMessage(SignedText(block, coinbase), signature, key)) return false;
    CScript& script = coinbase.vin[0].scriptSig;
    script.push_back(PUSH);
    script.insert(script.end(), signature.begin(), signature.end());
    block.vtx[0] = coinbase;
    block.hashMerkleRoot = BlockMerkleRoot(block);
    block.UpdateHash();
    return true;
}

bool IsBlockSigned(const CBlock& block, const CKeyID& key)
{
    CMutableTransaction coinbase(block.vtx[0]);
    CScript& script = coinbase.vin[0].scriptSig;
    if (script.size() < BLOCK_SIGNATURE_BYTES) return false;
    const auto begin = script.end() - BLOCK_SIGNATURE_BYTES;
    const std::vector<unsigned char> signature(begin + 1, script.end());
    if (*begin != PUSH || !CPubKey::IsCanonicalCompact(signature)) return false;
    script.erase(begin, script.end());
    std::string error;
    return CMessageSigner::VerifyMessage(key, signature, SignedText(block, coinbase), error);
}
