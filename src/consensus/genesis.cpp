/*
 * Builds the first block of a network around a coinbase that differs between callers only in its
 * reward.
 */
#include "consensus/genesis.h"

#include "consensus/deployment.h"
#include "primitives/block.h"
#include "primitives/merkle.h"
#include "util/strencodings.h"

// The 9 bytes are 5 for the first number, 2 for the second and 2 that announce a headline longer
// than 75 bytes: 9 + 91 = 100.
static_assert(deployment::GENESIS_HEADLINE.size() <= 91,
              "a coinbase's script has 100 bytes at most, and 9 go before the headline");

CBlock BuildGenesisBlock(uint32_t nTime, uint32_t nNonce, uint32_t nBits, const CAmount& reward)
{
    const std::string_view headline = deployment::GENESIS_HEADLINE;
    CMutableTransaction coinbase;
    coinbase.nVersion = 1;
    coinbase.vin.emplace_back();
    coinbase.vin[0].scriptSig << CScriptNum(486604799) << CScriptNum(4)
                              << std::vector<unsigned char>(headline.begin(), headline.end());
    coinbase.vout.emplace_back(reward, CScript()
                                           << ParseHex(deployment::GENESIS_KEY) << OP_CHECKSIG);

    CBlock block;
    block.nVersion = 1;
    block.nTime = nTime;
    block.nBits = nBits;
    block.nNonce = nNonce;
    block.vtx.emplace_back(std::move(coinbase));
    // The root is taken from vtx and the hash from the finished header, so this order must stay.
    block.hashMerkleRoot = BlockMerkleRoot(block);
    block.UpdateHash();
    return block;
}
