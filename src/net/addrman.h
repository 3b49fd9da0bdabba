// The addresses of possible peers, and the choice among them.
//
// An attacker who floods the node with addresses must not take over its connections. So entries
// live in two tables of buckets, the new ones and those that were once connected, and a secret key
// decides from the network group of an address, and of the peer that told it, which few buckets it
// can reach. A taken slot is given up only by an entry that is unfit or has other slots.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "net/protocol.h"
#include "serialize/serialize.h"
#include "util/sync.h"
#include "util/uint256.h"

class CDataStream;

// An address with what is known of it.
class CAddrInfo : public CAddress
{
public:
    int64_t nLastAttempt = 0;   // seconds, 0 for never; not stored
    CNetAddr addrSource;        // the peer that told us
    int64_t nLastGood = 0;      // of the last successful connection
    int32_t nAttemptCount = 0;  // since then
    int32_t nRefCount = 0;      // slots of the new table that hold the entry
    bool fInTried = false;
    int32_t nRandomIndex = -1;  // its place in the manager's vRandom

    CAddrInfo() = default;
    CAddrInfo(const CAddress& addr, const CNetAddr& source) : CAddress(addr), addrSource(source) {}

    int GetTriedBucket(const uint256& key) const;
    int GetNewBucket(const uint256& key, const CNetAddr& source) const;
    int GetNewBucket(const uint256& key) const { return GetNewBucket(key, addrSource); }
    // The one slot that the entry can have in a bucket.
    int GetBucketPosition(const uint256& key, bool fNew, int bucket) const;

    // Whether the entry is not worth its slot.
    bool IsUnfit(int64_t now) const;
    // How likely it is taken when it is drawn, at most 1: failures and fresh attempts lower it.
    double GetSelectChance(int64_t now) const;

    SERIALIZATION_OP
    {
        READ_WRITE(AsBase<CAddress>(self), self.addrSource, self.nLastGood, self.nAttemptCount);
    }
};

// Any thread may call the public operations. Times are network-adjusted seconds.
class CAddrMan
{
public:
    static constexpr int NEW_BUCKETS = 1024;
    static constexpr int TRIED_BUCKETS = 256;
    static constexpr int BUCKET_SIZE = 64;
    static constexpr int MAX_NEW_REFERENCES = 8;  // slots of the new table for one entry

    CAddrMan() { Reset(); }
    CAddrMan(const CAddrMan&) = delete;
    CAddrMan& operator=(const CAddrMan&) = delete;
    virtual ~CAddrMan();

    // Forgets everything and draws a new key.
    void Reset();

    // True when an address was new. The penalty makes what others say look older than they say.
    bool Add(const CAddress& addr, const CNetAddr& source, int64_t nTimePenalty = 0);
    bool Add(const std::vector<CAddress>& addrs, const CNetAddr& source, int64_t nTimePenalty = 0);

    // One entry is kept for each IP and port, so no peer hides a node by telling a wrong port of
    // it.
    void Attempt(const CService& addr, int64_t nTime);    // a connection is being tried
    void Good(const CService& addr, int64_t nTime);       // it succeeded
    void Connected(const CService& addr, int64_t nTime);  // it has lasted until now
    void SetServices(const CService& addr, ServiceFlags nServices);

    // An address to connect to; a default entry when there is none.
    CAddrInfo Select(bool fNewOnly = false);
    // A random sample for a peer that asks.
    std::vector<CAddress> GetAddr();
    size_t size() const;

    // One consistent state with its key, so that every entry finds its slots again. Reading
    // replaces everything; when it throws, the rest is unusable until Reset.
    void Serialize(CDataStream& s) const;
    void Unserialize(CDataStream& s);

protected:
    // In [0, n). Tests replace it to know the choices.
    virtual int RandomInt(int n);

    // The number of an entry; -1 stands for none. Every address that a peer tells can take a new
    // one.
    using Id = int64_t;

    // The rest needs the lock.
    CAddrInfo* Find(const CService& addr, Id* pnId = nullptr);
    CAddrInfo& Create(const CAddrInfo& info, Id& nId);
    void SwapRandom(unsigned int first, unsigned int second);
    void Delete(Id nId);
    void ClearNew(int nUBucket, int nUBucketPos);
    void MakeTried(CAddrInfo& info, Id nId);
    bool Add_(const CAddress& addr, const CNetAddr& source, int64_t nTimePenalty);
    void Attempt_(const CService& addr, int64_t nTime);
    void Good_(const CService& addr, int64_t nTime);
    void Connected_(const CService& addr, int64_t nTime);
    void SetServices_(const CService& addr, ServiceFlags nServices);
    CAddrInfo Select_(bool fNewOnly);
    std::vector<CAddress> GetAddr_();

    mutable CCriticalSection cs_addrMan;
    Id nNextId;
    std::map<Id, CAddrInfo> mapInfo;
    std::map<CService, Id> mapAddrToId;
    std::vector<Id> vRandom;  // every id, in an order that GetAddr shuffles
    int32_t nTried;
    Id vvTried[TRIED_BUCKETS][BUCKET_SIZE];  // ids, -1 for an empty slot
    int32_t nNew;
    Id vvNew[NEW_BUCKETS][BUCKET_SIZE];
    uint256 nBucketKey;
};
