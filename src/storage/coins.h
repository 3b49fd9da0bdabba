// The unspent outputs of transactions, and the layers of views through which they are read and
// changed: scratch caches on top of the node's main cache on top of the coin database.
//
// A view has no lock of its own. The main cache and everything stacked on it is used under cs_main;
// even reading fills a cache.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "primitives/compressor.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "storage/txidmap.h"
#include "util/uint256.h"

struct CCoinsStats;

// The outputs of one transaction that are still unspent, and what checks need to know about it.
class CCoins
{
public:
    bool fCoinBase = false;
    std::vector<CTxOut> vout;  // by index; a spent output is null, and the last one never is
    int32_t nHeight = 0;       // of the block that holds the transaction
    int32_t nVersion = 0;      // of the transaction

    CCoins() = default;
    CCoins(const CTransaction& tx, int height) { FromTx(tx, height); }

    // Outputs that can never be spent are left out.
    void FromTx(const CTransaction& tx, int height);

    void Clear() { *this = CCoins(); }
    // Restores the rule about the last output after one was spent.
    void Cleanup();
    // False when there is no such unspent output.
    bool Spend(uint32_t index);
    bool IsAvailable(uint32_t index) const { return index < vout.size() && !vout[index].IsNull(); }
    bool IsFullySpent() const;

    // Heap memory held by the outputs.
    size_t DynamicMemoryUsage() const;

    friend bool operator==(const CCoins& a, const CCoins& b);

    // The availability mask of the stored form covers the outputs from the third on. Adds the bytes
    // it takes and how many of them are not zero.
    void CalcMaskSize(unsigned int& nBytes, unsigned int& nNonzeroBytes) const;

    // The stored form. A record without unspent outputs has none.
    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const;
    template <typename Stream>
    void Unserialize(Stream& s, int nType, int nVersion);
    size_t GetSerializeSize(int nType, int nVersion) const
    {
        return ::GetSerializeSize(*this, nType, nVersion);
    }
};

struct CCoinsCacheEntry {
    enum Flags : unsigned char {
        DIRTY = 1,  // differs from the view below and must be written there
        FRESH = 2,  // the view below has no unspent output of it: once spent it can be forgotten
    };

    CCoins coins;
    unsigned char flags = 0;
};

using CCoinsMap = TxidMap<CCoinsCacheEntry>;

class CCoinsView
{
public:
    virtual ~CCoinsView() = default;

    // False when the transaction has no unspent output here.
    virtual bool GetCoins(const uint256& txid, CCoins& coins) const;
    virtual bool HaveCoins(const uint256& txid) const;
    // The block up to which the view is complete; null when nothing is known.
    virtual uint256 GetBestBlock() const;
    // Takes over the changes of the cache above and empties its map. On failure, false or an
    // exception, the map still holds every change.
    virtual bool BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock);
    // Waits until everything that was taken over is on the disk. False when it will never be.
    virtual bool AwaitWriting();
    virtual bool GetStats(CCoinsStats& stats) const;
};

// Forwards everything to another view, which it does not own.
class CCoinsViewBacked : public CCoinsView
{
public:
    explicit CCoinsViewBacked(CCoinsView* base) : base(base) {}

    bool GetCoins(const uint256& txid, CCoins& coins) const override;
    uint256 GetBestBlock() const override;
    bool BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock) override;
    bool AwaitWriting() override;
    bool GetStats(CCoinsStats& stats) const override;
    void SetBackend(CCoinsView& view) { base = &view; }

protected:
    CCoinsView* base;
};

class CCoinsViewCache;

// Write access to one record of a cache; the cache settles the change when it ends. A cache has at
// most one at a time.
class CCoinsModifier
{
public:
    ~CCoinsModifier();
    CCoinsModifier(const CCoinsModifier&) = delete;
    CCoinsModifier& operator=(const CCoinsModifier&) = delete;

    CCoins* operator->() { return &entry.coins; }
    CCoins& operator*() { return entry.coins; }

private:
    friend class CCoinsViewCache;
    CCoinsModifier(CCoinsViewCache& cache, const uint256& txid, CCoinsCacheEntry& entry,
                   size_t nUsageBefore);

    CCoinsViewCache& cache;
    const uint256 txid;
    CCoinsCacheEntry& entry;
    size_t nUsageBefore;
};

// Keeps records in memory and collects changes until Flush() hands them down in one piece. Dropping
// the cache drops its changes. On top of another cache it copies a record only to change it, since
// one payout can have thousands of outputs. A large one then leaves the cache below, if that has
// only read it.
class CCoinsViewCache : public CCoinsViewBacked
{
public:
    explicit CCoinsViewCache(CCoinsView* base) : CCoinsViewBacked(base) {}
    ~CCoinsViewCache() override;
    CCoinsViewCache(const CCoinsViewCache&) = delete;
    CCoinsViewCache& operator=(const CCoinsViewCache&) = delete;

    bool GetCoins(const uint256& txid, CCoins& coins) const override;
    bool HaveCoins(const uint256& txid) const override;
    uint256 GetBestBlock() const override;
    bool BatchWrite(CCoinsMap& mapCoins, const uint256& hashBlock) override;
    void SetBestBlock(const uint256& hash) { hashBlock = hash; }

    // Whether the record is in memory already; asks no other view.
    bool HaveCoinsInCache(const uint256& txid) const { return cacheCoins.Find(txid) != nullptr; }

    // The record of a transaction, or null when there is none. Valid until the next call that
    // changes, flushes or uncaches records, here or in a cache above or below.
    const CCoins* AccessCoins(const uint256& txid) const;

    // The record starts empty when there is none.
    CCoinsModifier ModifyCoins(const uint256& txid);
    // Takes an output, which must be available, out of its record. When that was the last one,
    // `rest` takes what the record said of the transaction. Cheap however many outputs there are.
    CTxOut SpendOutput(const COutPoint& outpoint, CCoins& rest);
    // Puts an output back into a record that still has others. As cheap.
    void RestoreOutput(const COutPoint& outpoint, const CTxOut& txout);
    // For a transaction that is known to have no unspent outputs yet: starts empty without asking
    // the views below.
    CCoinsModifier ModifyNewCoins(const uint256& txid);

    // Hands every change down and empties the cache, or fails and keeps every change. False or an
    // exception, as the view below fails.
    bool Flush();
    // Drops the record if it was only read.
    void Uncache(const uint256& txid);

    unsigned int GetCacheSize() const { return cacheCoins.size(); }
    size_t DynamicMemoryUsage() const;

    // The output that an input spends, which must be available.
    const CTxOut& GetOutputFor(const CTxIn& input) const;
    // The sum of the asset outputs, or of the coin outputs, that the transaction spends; all must
    // be available. The largest number when the sum exceeds it.
    CAmount GetValueIn(const CTransaction& tx, bool fAsset) const;
    // Whether everything that the transaction spends is there. A coinbase spends nothing.
    bool HaveInputs(const CTransaction& tx) const;
    // Coin value times age of the inputs, by the transaction's size; every input's record must
    // exist. inChainInputValue takes the value of the inputs that count.
    double GetPriority(const CTransaction& tx, int nHeight, CAmount& inChainInputValue) const;

private:
    friend class CCoinsModifier;

    // Null when there is none.
    CCoinsCacheEntry* FetchCoins(const uint256& txid) const;

    mutable uint256 hashBlock;
    mutable CCoinsMap cacheCoins;
    mutable size_t cachedCoinsUsage = 0;  // heap memory inside the records
    bool hasModifier = false;
};

template <typename Stream>
void CCoins::Serialize(Stream& s, int nType, int nStreamVersion) const
{
    unsigned int nMaskSize = 0, nMaskCode = 0;
    CalcMaskSize(nMaskSize, nMaskCode);
    const bool fFirst = IsAvailable(0);
    const bool fSecond = IsAvailable(1);
    // Bit 0: coinbase, bits 1 and 2: the first two outputs. Above them the number of mask bytes
    // that are not zero, less one when neither of these outputs is left: then there must be some.
    const uint32_t nCode =
        8 * (nMaskCode - (fFirst || fSecond ? 0 : 1)) + fCoinBase + 2 * fFirst + 4 * fSecond;
    SerializeMany(s, nType, nStreamVersion, CVarInt(nVersion), CVarInt(nCode));
    for (unsigned int b = 0; b < nMaskSize; ++b) {
        unsigned char mask = 0;
        for (unsigned int i = 0; i < 8; ++i) mask |= IsAvailable(2 + 8 * b + i) << i;
        ::Serialize(s, mask, nType, nStreamVersion);
    }
    for (const CTxOut& txout : vout) {
        if (!txout.IsNull()) ::Serialize(s, CTxOutCompressor(txout), nType, nStreamVersion);
    }
    ::Serialize(s, CVarInt(nHeight), nType, nStreamVersion);
}

template <typename Stream>
void CCoins::Unserialize(Stream& s, int nType, int nStreamVersion)
{
    uint32_t nCode;
    ::Unserialize(s, CVarInt(nVersion), nType, nStreamVersion);
    ::Unserialize(s, CVarInt(nCode), nType, nStreamVersion);
    fCoinBase = nCode & 1;
    std::vector<bool> available{(nCode & 2) != 0, (nCode & 4) != 0};
    for (uint32_t left = nCode / 8 + (nCode & 6 ? 0 : 1); left > 0;) {
        unsigned char mask;
        ::Unserialize(s, mask, nType, nStreamVersion);
        for (int i = 0; i < 8; ++i) available.push_back(mask >> i & 1);
        if (mask != 0) --left;
    }
    vout.clear();
    vout.resize(available.size());
    for (size_t i = 0; i < vout.size(); ++i) {
        if (available[i]) ::Unserialize(s, CTxOutCompressor(vout[i]), nType, nStreamVersion);
    }
    ::Unserialize(s, CVarInt(nHeight), nType, nStreamVersion);
    Cleanup();
}
