#include "validation/signers.h"

#include "chain/chain.h"
#include "consensus/heights.h"
#include "primitives/block.h"
#include "validation/disk/blockfiles.h"
#include "validation/jpos_check.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

namespace
{
// Blocks so far from the tip are forgotten, and settle nothing. In so many half of 14,000
// masternodes have a turn. An import reads millions before the first is connected.
constexpr int KEPT_BLOCKS = 10000;

std::unordered_map<const CBlockIndex*, CKeyID> signers;
// When to look again for blocks to forget.
size_t pruneSize = 2 * KEPT_BLOCKS;

// What each key has signed of the last 1,000 produced blocks up to the one asked about last.
const CBlockIndex* countedTo = nullptr;
std::map<CKeyID, int> counts;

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

bool IsYoung(const CBlockIndex& last)
{
    return last.nHeight < g_nStartJPOSHeight + g_nKnownSignerBlocks - 1;
}

int CountSigned(const CKeyID& key, const CBlockIndex& last)
{
    if (std::exchange(countedTo, &last) != &last) {
        counts.clear();
        const CBlockIndex* index = &last;
        for (int i = 0; i < g_nKnownSignerBlocks && index->nHeight >= g_nStartJPOSHeight; ++i) {
            ++counts[GetSigner(*index)];
            index = index->pprev;
        }
        counts.erase(CKeyID());
    }
    const auto found = counts.find(key);
    return found == counts.end() ? 0 : found->second;
}

bool HasMajority(const CBlockIndex& last, const CBlockIndex& end)
{
    if (IsYoung(last)) return false;
    std::set<CKeyID> builders;
    int signedBefore = 0;
    const int lowest = std::max(last.nHeight, end.nHeight - KEPT_BLOCKS);
    for (const CBlockIndex* index = &end; index->nHeight > lowest; index = index->pprev) {
        const CKeyID signer = GetSigner(*index);
        if (builders.insert(signer).second) signedBefore += CountSigned(signer, last);
    }
    return 2 * signedBefore > g_nKnownSignerBlocks;
}

void ForgetSigners()
{
    signers.clear();
    pruneSize = 2 * KEPT_BLOCKS;
    countedTo = nullptr;
}
