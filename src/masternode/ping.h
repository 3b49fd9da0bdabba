// "mnp": a masternode's proof that it is alive and on our chain, signed with its operating key.
//
// A plain value. A failed check does not blame the peer that sent the ping: it may be due to this
// node's clock, chain or list.
#pragma once

#include "primitives/transaction.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

#include <cstdint>
#include <string>
#include <vector>

class CConnman;
class CKey;
class CMasternode;
class CPubKey;

inline constexpr uint32_t DEFAULT_SENTINEL_VERSION = 0x010001;

class CMasternodePing
{
public:
    CTxIn vin;          // the collateral
    uint256 blockHash;  // 12 blocks below its maker's tip
    int64_t sigTime = 0;
    std::vector<unsigned char> vchSig;
    // Neither hashed nor signed.
    bool fSentinelCurrent = false;
    uint32_t nPingSentinelVersion = DEFAULT_SENTINEL_VERSION;

    CMasternodePing() = default;
    // Fresh and unsigned; empty while the chain is lower than 12. Takes cs_main.
    explicit CMasternodePing(const COutPoint& outpoint);

    friend bool operator==(const CMasternodePing& a, const CMasternodePing& b)
    {
        return a.vin == b.vin && a.blockHash == b.blockHash;
    }
    bool IsEmpty() const { return blockHash.IsNull() && vin == CTxIn(); }
    // So old that its masternode would need a new start.
    bool IsExpired() const;
    bool IsTooFarAhead() const;
    // Whether it was made on this node's tip or a later one, and so tells the time: those that come
    // with the list are minutes old. The caller holds cs_main, and the block is known.
    bool IsFromTip() const;

    // Of input and time alone, so a forged ping can have the hash of a true one.
    uint256 GetHash() const;
    std::string GetSignedText() const;

    bool Sign(int64_t nTime, const CKey& keyMasternode, const CPubKey& pubKeyMasternode);
    // Logs nothing and needs no lock.
    bool IsSignedBy(const CPubKey& pubKeyMasternode) const;
    // Date and block. The caller holds cs_main.
    bool SimpleCheck() const;
    // Checks the ping against its entry (null: not listed) and stores it there. True when it is
    // also one to relay. The caller holds cs_main and the list's lock.
    bool CheckAndUpdate(CMasternode* pmn, bool fFromNewBroadcast, CConnman& connman) const;
    void Relay(CConnman& connman) const;

    SERIALIZATION_OP
    {
        READ_WRITE(self.vin, self.blockHash, self.sigTime, self.vchSig);
        // Older peers end the message here.
        if constexpr (action.ForRead()) {
            if (s.empty()) {
                self.fSentinelCurrent = false;
                self.nPingSentinelVersion = DEFAULT_SENTINEL_VERSION;
                return;
            }
        }
        READ_WRITE(self.fSentinelCurrent, self.nPingSentinelVersion);
    }

private:
    bool MayFollow(const CMasternode& mn, bool fFromNewBroadcast) const;
};
