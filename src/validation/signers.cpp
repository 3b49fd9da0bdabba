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
// Blocks so far from the tip are forgotten. Branches leave the chain above that, and an import
// reads millions before the first is connected.
constexpr int KEPT_BLOCKS = 3000;

std::unordered_map<const CBlockIndex*, CKeyID> signers;
// When to look again for blocks to forget.
size_t pruneSize = 2 * KEPT_BLOCKS;

// What each key has signed of the last 1,000 produced blocks up to the fork asked about last.
const CBlockIndex* countedTo = nullptr;
std::map<CKeyID, int> counts;
// As much as the signer of the middle one of them, when they are ordered by that. Neither many
// fresh keys nor one that many share can change it much.
int shareOfOne = 1;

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

void CountUpTo(const CBlockIndex& fork)
{
    if (std::exchange(countedTo, &fork) == &fork) return;
    counts.clear();
    const CBlockIndex* index = &fork;
    for (int i = 0; i < g_nKnownSignerBlocks && index->nHeight >= g_nStartJPOSHeight; ++i) {
        ++counts[GetSigner(*index)];
        index = index->pprev;
    }
    counts.erase(CKeyID());
    std::vector<int> shares;
    int sum = 0;
    for (const auto& [key, share] : counts) {
        shares.push_back(share);
        sum += share;
    }
    std::ranges::sort(shares);
    shareOfOne = 1;
    int passed = 0;
    for (size_t i = 0; 2 * passed < sum; ++i) passed += shareOfOne = shares[i];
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

int GetWeight(const CKeyID& key, const CBlockIndex& fork)
{
    CountUpTo(fork);
    const auto found = counts.find(key);
    return found == counts.end() ? 0 : std::min(found->second, shareOfOne);
}

int CountVotes(int weight, const CBlockIndex& fork)
{
    CountUpTo(fork);
    return (2 * weight + shareOfOne) / (2 * shareOfOne);
}

bool HasMajority(const CBlockIndex& fork, const CBlockIndex& end)
{
    if (IsYoung(fork)) return false;
    std::set<CKeyID> builders;
    const int lowest = std::max(fork.nHeight, end.nHeight - g_nKnownSignerBlocks);
    for (const CBlockIndex* index = &end; index->nHeight > lowest; index = index->pprev) {
        builders.insert(GetSigner(*index));
    }
    CountUpTo(fork);
    int all = 0, theirs = 0;
    for (const auto& [key, share] : counts) {
        const int weight = std::min(share, shareOfOne);
        all += weight;
        if (builders.contains(key)) theirs += weight;
    }
    return 2 * theirs > all;
}

void ForgetSigners()
{
    signers.clear();
    pruneSize = 2 * KEPT_BLOCKS;
    countedTo = nullptr;
}
