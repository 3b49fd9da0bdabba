#pragma once

#include "primitives/block.h"
#include "primitives/merkle.h"
#include "primitives/transaction.h"
#include "validation/blocksignature.h"

#include <utility>

// Gives the coinbase another input script, and the header the root that fits.
inline CBlock WithScript(CBlock block, const CScript& script)
{
    CMutableTransaction coinbase(block.vtx[0]);
    coinbase.vin[0].scriptSig = script;
    block.vtx[0] = coinbase;
    block.hashMerkleRoot = BlockMerkleRoot(block);
    block.UpdateHash();
    return block;
}

inline CBlock WithoutSignature(const CBlock& block)
{
    CScript script = block.vtx[0].vin[0].scriptSig;
    script.resize(script.size() - BLOCK_SIGNATURE_BYTES);
    return WithScript(block, script);
}
