#include "validation/signers.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "primitives/block.h"
#include "validation/disk/blockfiles.h"
#include "validation/jpos_check.h"

#include <cstdlib>
#include <set>
#include <unordered_map>
#include <utility>

namespace
{
// Blocks so far from the tip are forgotten. Branches leave the chain above that, and an import
// reads millions before the first is connected.
constexpr int KEPT_BLOCKS = 3000;

std::unordered_map<const CBlockIndex*, CKeyID> signers;
// When to look again for blocks to forget.
size_t pruneSize = 2 * KEPT_BLOCKS;

// Keys that the chain up to a block does not know. Branches of such keys that are held back are
// judged anew with each block that comes in, wherever they leave the chain.
std::set<std::pair<const CBlockIndex*, CKeyID>> strangers;

void Remember(const CBlockIndex& index, const CKeyID& signer)
{
    signers[&index] = signer;
    if (signers.size() < pruneSize) return;
    std::erase_if(signers, [tip = chainActive.Height()](const auto& entry) {
        return std::abs(entry.first->nHeight - tip) > KEPT_BLOCKS;
    });
    pruneSize = 2 * (signers.size() + KEPT_BLOCKS);
}

CKeyID GetSigner(const CTransaction& coinbase)
{
    std::vector<unsigned char> key, signature, algorithm;
    uint16_t version = 0;
    std::string head;
    CKeyID signer;
    if (!coinbase.vout.empty() &&
        ParseCoinBaseReserve(coinbase.vout[0].vReserve, key, signature, algorithm, version, head)) {
        std::copy(key.begin(), key.end(), signer.begin());
    }
    return signer;
}
}  // namespace

CKeyID GetSigner(const CBlock& block)
{
    return GetSigner(block.vtx[0]);
}

CKeyID GetSigner(const CBlockIndex& index)
{
    if (const auto known = signers.find(&index); known != signers.end()) return known->second;
    CTransaction coinbase;
    const bool produced = index.nHeight >= g_nStartJPOSHeight;
    if (!produced || !ReadCoinbaseFromDisk(coinbase, index)) return CKeyID();
    const CKeyID signer = GetSigner(coinbase);
    Remember(index, signer);
    return signer;
}

void NoteSigner(const CBlock& block, const CBlockIndex& index)
{
    if (index.nHeight >= g_nStartJPOSHeight) Remember(index, GetSigner(block));
}

bool IsKnownSigner(const CKeyID& key, const CBlockIndex& last)
{
    if (key.IsNull()) return false;
    if (strangers.contains({&last, key})) return false;
    const CBlockIndex* index = &last;
    for (int i = 0; i < g_nKnownSignerBlocks && index->nHeight >= g_nStartJPOSHeight; ++i) {
        if (GetSigner(*index) == key) return true;
        index = index->pprev;
    }
    if (strangers.size() > KEPT_BLOCKS) strangers.clear();
    strangers.emplace(&last, key);
    return false;
}

void ForgetSigners()
{
    signers.clear();
    strangers.clear();
}
