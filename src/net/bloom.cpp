#include "net/bloom.h"

#include <algorithm>
#include <cmath>

#include "crypto/murmur3.h"
#include "primitives/transaction.h"
#include "script/standard.h"
#include "util/endian.h"
#include "util/random.h"

namespace
{

constexpr uint32_t MAX_FILTER_BYTES = 36000;
constexpr uint32_t MAX_HASH_FUNCS = 50;
constexpr double LN2 = 0.6931471805599453;

uint32_t BitsFor(uint32_t nElements, double nFPRate)
{
    return static_cast<uint32_t>(-2.0813689810056077 * nElements * std::log(nFPRate));
}

struct OutPointBytes {
    unsigned char bytes[36];

    explicit OutPointBytes(const COutPoint& outpoint)
    {
        std::copy(outpoint.hash.begin(), outpoint.hash.end(), bytes);
        WriteLE(bytes + 32, outpoint.n);
    }
};

bool PaysToPublicKeys(const CScript& script)
{
    txnouttype type;
    std::vector<std::vector<unsigned char>> solutions;
    return Solver(script, type, solutions) && (type == TXOUT_PUBKEY || type == TXOUT_MULTISIG);
}

}  // namespace

CBloomFilter::CBloomFilter(uint32_t nElements, double nFPRate, uint32_t nTweak, uint8_t nFlags)
    : nTweak(nTweak), nFlags(nFlags)
{
    SetSize(nElements, std::min(BitsFor(nElements, nFPRate) / 8, MAX_FILTER_BYTES));
    nHashFuncs = std::min(nHashFuncs, MAX_HASH_FUNCS);
}

void CBloomFilter::SetSize(uint32_t nElements, uint32_t bytes)
{
    vFilter.resize(bytes);
    nHashFuncs = static_cast<uint32_t>(bytes * 8 / std::max(nElements, 1u) * LN2);
    fFull = false;
    fEmpty = true;
}

uint32_t CBloomFilter::BitOf(uint32_t function, std::span<const unsigned char> item) const
{
    return MurmurHash3(function * 0xFBA4C795 + nTweak, item) % (vFilter.size() * 8);
}

void CBloomFilter::insert(std::span<const unsigned char> item)
{
    if (fFull || vFilter.empty()) return;
    for (uint32_t i = 0; i < nHashFuncs; ++i) {
        const uint32_t bit = BitOf(i, item);
        vFilter[bit / 8] |= 1 << bit % 8;
    }
    fEmpty = false;
}

void CBloomFilter::insert(const COutPoint& outpoint)
{
    insert(OutPointBytes(outpoint).bytes);
}

bool CBloomFilter::contains(std::span<const unsigned char> item) const
{
    if (fFull) return true;
    if (fEmpty) return false;
    for (uint32_t i = 0; i < nHashFuncs; ++i) {
        const uint32_t bit = BitOf(i, item);
        if (!(vFilter[bit / 8] >> bit % 8 & 1)) return false;
    }
    return true;
}

bool CBloomFilter::contains(const COutPoint& outpoint) const
{
    return contains(OutPointBytes(outpoint).bytes);
}

void CBloomFilter::clear()
{
    std::fill(vFilter.begin(), vFilter.end(), 0);
    fFull = false;
    fEmpty = true;
}

bool CBloomFilter::IsWithinSizeConstraints() const
{
    return vFilter.size() <= MAX_FILTER_BYTES && nHashFuncs <= MAX_HASH_FUNCS;
}

void CBloomFilter::UpdateEmptyFull()
{
    const auto all = [&](unsigned char value) {
        return std::all_of(vFilter.begin(), vFilter.end(),
                           [=](auto byte) { return byte == value; });
    };
    fFull = all(0xFF);
    fEmpty = all(0);
}

bool CBloomFilter::MatchesPushedData(const CScript& script) const
{
    std::vector<unsigned char> data;
    opcodetype opcode;
    for (auto pc = script.begin(); pc < script.end();) {
        if (!script.GetOp(pc, opcode, data)) return false;
        if (!data.empty() && contains(data)) return true;
    }
    return false;
}

bool CBloomFilter::IsRelevantAndUpdate(const CTransaction& tx)
{
    if (fFull) return true;
    if (fEmpty) return false;

    bool found = contains(tx.GetHash());
    bool fGrown = false;
    const uint8_t update = nFlags & BLOOM_UPDATE_MASK;
    for (uint32_t i = 0; i < tx.vout.size(); ++i) {
        const CScript& script = tx.vout[i].scriptPubKey;
        const auto isFollowed = [&] {
            return update == BLOOM_UPDATE_ALL ||
                   (update == BLOOM_UPDATE_P2PUBKEY_ONLY && PaysToPublicKeys(script));
        };
        if ((found && !isFollowed()) || !MatchesPushedData(script)) continue;
        found = true;
        if (!isFollowed()) continue;
        insert(COutPoint(tx.GetHash(), i));
        fGrown = true;
    }
    if (fGrown) UpdateEmptyFull();
    return found || std::any_of(tx.vin.begin(), tx.vin.end(), [&](const CTxIn& input) {
               return contains(input.prevout) || MatchesPushedData(input.scriptSig);
           });
}

CRollingBloomFilter::CRollingBloomFilter(uint32_t nElements, double nFPRate)
    : nCycleLength(2 * nElements), nFPRate(nFPRate)
{
    reset();
}

void CRollingBloomFilter::insert(std::span<const unsigned char> item)
{
    if (filterA.vFilter.empty()) {
        const uint32_t bytes = BitsFor(nCycleLength, nFPRate) / 8;
        filterA.SetSize(nCycleLength, bytes);
        filterB.SetSize(nCycleLength, bytes);
    }
    if (nInsertCount == 0) filterA.clear();
    if (nInsertCount == nCycleLength / 2) filterB.clear();
    // Size and tweak are the same, so the bits are.
    for (uint32_t i = 0; i < filterA.nHashFuncs; ++i) {
        const uint32_t bit = filterA.BitOf(i, item);
        filterA.vFilter[bit / 8] |= 1 << bit % 8;
        filterB.vFilter[bit / 8] |= 1 << bit % 8;
    }
    filterA.fEmpty = filterB.fEmpty = false;
    if (++nInsertCount == nCycleLength) nInsertCount = 0;
}

bool CRollingBloomFilter::contains(std::span<const unsigned char> item) const
{
    return (nInsertCount < nCycleLength / 2 ? filterB : filterA).contains(item);
}

void CRollingBloomFilter::reset()
{
    filterA.clear();
    filterB.clear();
    filterA.nTweak = filterB.nTweak = GetRand(0xFFFFFFFF);
    nInsertCount = 0;
}
