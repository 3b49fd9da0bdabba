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

// Keys that the chain up to a block does not know. Branches of such keys that are held back are
// judged anew with each block that comes in, wherever they leave the chain.
std::set<std::pair<const CBlockIndex*, CKeyID>> strangers;

// What CountBlocksToWin found for this tip. Each peer on another branch leads to that question
// several times a second.
const CBlockIndex* countedFor = nullptr;
std::map<const CBlockIndex*, int> counts;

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

Electorate::Electorate(const CBlockIndex& fork) : last(&fork)
{
    const int lowest = std::max(fork.nHeight - g_nKnownSignerBlocks + 1, g_nStartJPOSHeight);
    for (const CBlockIndex* index = &fork; index && index->nHeight >= lowest;
         index = index->pprev) {
        Count(*index, 1);
    }
}

void Electorate::MoveTo(const CBlockIndex& fork)
{
    const CBlockIndex* common = last ? FindCommonBlock(last, &fork) : nullptr;
    if (!common || last->nHeight + fork.nHeight - 2 * common->nHeight > g_nKnownSignerBlocks) {
        *this = Electorate(fork);
        return;
    }
    for (; last != common; last = last->pprev) Slide(*last, -1);
    for (const CBlockIndex* index = &fork; index != common; index = index->pprev) Slide(*index, 1);
    last = &fork;
}

// Counts a block, and the one that it drives out the other way.
void Electorate::Slide(const CBlockIndex& index, int change)
{
    Count(index, change);
    const int passed = index.nHeight - g_nKnownSignerBlocks;
    if (passed >= g_nStartJPOSHeight) Count(*index.GetAncestor(passed), -change);
}

void Electorate::Count(const CBlockIndex& index, int change)
{
    const CKeyID signer = GetSigner(index);
    if (signer.IsNull()) return;
    int& number = blocks[signer];
    // The disk may have failed when the block was counted in.
    if (number + change < 0) return;
    --keysWith[number];
    number += change;
    sum += change;
    if (number == std::ssize(keysWith)) keysWith.push_back(0);
    ++keysWith[number];
}

int Electorate::GetUnit() const
{
    int unit = 1;
    for (int passed = keysWith[1]; 2 * passed < sum; passed += unit * keysWith[unit]) ++unit;
    return unit;
}

int Electorate::GetWeight(const CKeyID& key) const
{
    const auto found = blocks.find(key);
    return found == blocks.end() ? 0 : std::min(found->second, GetUnit());
}

int Electorate::CountVotes(int weight) const
{
    return (2 * weight + GetUnit()) / (2 * GetUnit());
}

int Electorate::WeighBuilders(const CBlockIndex& end) const
{
    const int lowest = std::max(last->nHeight, end.nHeight - g_nKnownSignerBlocks);
    std::set<CKeyID> builders;
    int weight = 0;
    for (const CBlockIndex* index = &end; index->nHeight > lowest; index = index->pprev) {
        const CKeyID signer = GetSigner(*index);
        if (builders.insert(signer).second) weight += GetWeight(signer);
    }
    return weight;
}

bool Electorate::HasMajority(const CBlockIndex& end) const
{
    const int most = GetUnit();
    int all = 0;
    for (const auto& [key, number] : blocks) all += std::min(number, most);
    return !IsYoung(*last) && 2 * WeighBuilders(end) > all;
}

int CountBlocksToWin(const CBlockIndex& fork)
{
    const CBlockIndex* tip = chainActive.Tip();
    if (std::exchange(countedFor, tip) != tip) counts.clear();
    const auto [entry, isNew] = counts.try_emplace(&fork, 0);
    if (isNew) {
        const Electorate voters(fork);
        // Those who signed our blocks may have gone over.
        entry->second = (voters.CountVotes(voters.WeighBuilders(*tip)) + 1) / 2;
    }
    return entry->second;
}

void ForgetSigners()
{
    signers.clear();
    pruneSize = 2 * KEPT_BLOCKS;
    strangers.clear();
    countedFor = nullptr;
}
