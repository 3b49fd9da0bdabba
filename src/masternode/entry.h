// What a node knows of one masternode.
//
// An entry has no lock of its own: the list's lock guards those in the list, and a copy belongs to
// the thread that made it.
#pragma once

#include "keys/destination.h"
#include "keys/pubkey.h"
#include "masternode/ping.h"
#include "masternode/rules.h"
#include "net/netaddress.h"
#include "primitives/transaction.h"
#include "util/arith_uint256.h"

#include <climits>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

class CBlockIndex;
class CConnman;
class CMasternodeBroadcast;

// The summary of an entry that the list hands out.
struct masternode_info_t {
    int32_t nState = 0;  // a CMasternode::State
    int32_t nProtocolVersion = 0;
    int64_t sigTime = 0;  // of the broadcast; any value, see SecondsBetween
    CTxIn vin;            // the collateral, without script and final
    CService addr;
    CPubKey pubKeyCollateralAddress;  // signs broadcasts and is paid
    CPubKey pubKeyMasternode;         // signs everything else
    int64_t nTimeLastWatchdogVote = 0;
    int64_t nLastUbq = 0;  // the list's count of mixing queues when it last announced one
    int64_t nLastCheckTime = 0;
    int64_t nLastPaidTime = 0;
    int64_t nLastPingTime = 0;     // only in what GetInfo gives
    bool fValid = false;           // likewise
    int32_t nLockedTxHeight = -1;  // of the collateral; filled by the callers that need it
    // Of pubKeyCollateralAddress. Holds in everything that comes from the list.
    CKeyID collateralKeyID;

    masternode_info_t() = default;
    masternode_info_t(int nState, int nProtocolVersion, int64_t sigTime, const COutPoint& outpoint,
                      const CService& addr, const CPubKey& pubKeyCollateralAddress,
                      const CPubKey& pubKeyMasternode, int64_t nTimeLastWatchdogVote = 0);

    // The script that pays this masternode.
    CScript GetPayee() const;
};

// How often a masternode voted on each governance object. Only earlier versions ask, when they read
// the file. A newly made copy starts empty; assignment and moving keep it.
struct GovernanceVoteCounts : std::map<uint256, int32_t> {
    GovernanceVoteCounts() = default;
    GovernanceVoteCounts(const GovernanceVoteCounts&) : map() {}
    GovernanceVoteCounts(GovernanceVoteCounts&&) = default;
    GovernanceVoteCounts& operator=(const GovernanceVoteCounts&) = default;
    GovernanceVoteCounts& operator=(GovernanceVoteCounts&&) = default;
};

class CMasternode : public masternode_info_t
{
public:
    // Stored in the cache file.
    enum State : int {
        MASTERNODE_PRE_ENABLED,
        MASTERNODE_ENABLED,
        MASTERNODE_EXPIRED,
        MASTERNODE_OUTPOINT_SPENT,
        MASTERNODE_UPDATE_REQUIRED,
        MASTERNODE_WATCHDOG_EXPIRED,
        MASTERNODE_NEW_START_REQUIRED,
        MASTERNODE_POSE_BAN,
    };

    enum CollateralStatus {
        COLLATERAL_OK,
        COLLATERAL_UTXO_MISSING,  // spent, unknown, or no output of plain coins
        COLLATERAL_WRONG_AMOUNT,
        COLLATERAL_LOCK_TOO_SHORT,
    };

    CMasternodePing lastPing;           // empty: none was accepted
    std::vector<unsigned char> vchSig;  // of the broadcast
    // The block at which the collateral had enough confirmations; part of the score.
    uint256 collateralConfBlockHash;
    int32_t nLastPaidBlock = 0;
    int32_t nPoSeScore = 0;
    int32_t nPoSeBanUntilHeight = 0;
    bool fMixingAllowed = true;
    bool fTestEntry = false;  // the check does not look at the chain
    GovernanceVoteCounts mapVotedGovernanceObjects;

    // Enabled, of our protocol and dated now.
    CMasternode();
    CMasternode(const CService& addr, const COutPoint& outpoint,
                const CPubKey& pubKeyCollateralAddress, const CPubKey& pubKeyMasternode,
                int nProtocolVersion);
    explicit CMasternode(const CMasternodeBroadcast& mnb);

    masternode_info_t GetInfo() const;
    // The hash of the broadcast that this entry stands for.
    uint256 GetBroadcastHash() const;

    // --- The collateral; these take cs_main ---

    static CollateralStatus CheckCollateral(const COutPoint& outpoint);
    // Gives the height of its block when it is usable. What only blocks above nUnspentAt spend
    // counts as unspent.
    static CollateralStatus CheckCollateral(const COutPoint& outpoint, int& nHeight,
                                            int nUnspentAt = INT_MAX);
    static int GetRequiredConfirmations(int nCollateralHeight);
    // The block that gave a collateral its last required confirmation, or null.
    static const CBlockIndex* GetConfirmationBlock(int nCollateralHeight);
    // Whether the collateral output itself pays the collateral key.
    bool IsInputAssociatedWithPubkey(int nUnspentAt) const;

    // --- The state ---

    // Works the state out anew; unless forced, at most every MN_CHECK_SECONDS. For a listed entry
    // the caller holds cs_main and then the list's lock.
    void Check(bool fForce = false);
    // Takes over a newer broadcast, or any in the place of one from a fast clock, under the same
    // locks. False when it is neither, or is our own with a foreign protocol.
    bool UpdateFromNewBroadcast(const CMasternodeBroadcast& mnb, CConnman& connman);

    bool IsEnabled() const { return nState == MASTERNODE_ENABLED; }
    bool IsPoSeBanned() const { return nState == MASTERNODE_POSE_BAN; }
    bool IsExpired() const { return nState == MASTERNODE_EXPIRED; }
    bool IsOutpointSpent() const { return nState == MASTERNODE_OUTPOINT_SPENT; }
    bool IsUpdateRequired() const { return nState == MASTERNODE_UPDATE_REQUIRED; }
    bool IsWatchdogExpired() const { return nState == MASTERNODE_WATCHDOG_EXPIRED; }
    bool IsNewStartRequired() const { return nState == MASTERNODE_NEW_START_REQUIRED; }
    // Whether a ping is enough to keep or make a masternode in this state enabled.
    static bool IsValidStateForAutoStart(int nState);
    // Whether this node runs this masternode. Any wallet can announce one with our key, but only we
    // can sign its ping.
    bool IsOurs() const;

    static std::string StateToString(int nState);
    std::string GetStateString() const { return StateToString(nState); }
    std::string GetStatus() const { return GetStateString(); }

    bool IsBroadcastedWithin(int nSeconds) const;
    // Whether this node dated or took the broadcast while its clock was fast, so that no other
    // lists it. The caller holds cs_main.
    bool IsFromFastClock() const;
    // False as well for a ping that was made for an earlier broadcast.
    bool HasPingSinceBroadcast() const;
    // At a time, or with -1 now. False without a ping.
    bool IsPingedWithin(int nWindowSeconds, int64_t nTime = -1) const;

    static bool IsValidNetAddr(const CService& addr);
    bool IsValidNetAddr() const { return IsValidNetAddr(addr); }

    // --- Scores ---

    // What ranks it against a block: the higher, the better.
    arith_uint256 CalculateScore(const uint256& blockHash) const;

    bool IsPoSeVerified() const { return nPoSeScore <= -MN_POSE_BAN_MAX_SCORE; }
    // A verifier found it at its address. That saves nobody from a ban.
    void DecreasePoSeScore();

    // --- Governance ---

    void AddGovernanceVote(const uint256& hash);
    void RemoveGovernanceObject(const uint256& hash);
    // Has its votes counted anew: they no longer count, or count again.
    void FlagGovernanceItemsAsDirty() const;
    // 0 stands for now.
    void UpdateWatchdogVoteTime(uint64_t nWatchdogVoteTime = 0);

    // The record in the cache file.
    SERIALIZATION_OP
    {
        READ_WRITE(self.vin, self.addr, self.pubKeyCollateralAddress, self.pubKeyMasternode,
                   self.lastPing, self.vchSig, self.sigTime, self.nLastUbq, self.nLastCheckTime,
                   self.nLastPaidTime, self.nTimeLastWatchdogVote, self.nState,
                   self.collateralConfBlockHash, self.nLastPaidBlock, self.nProtocolVersion,
                   self.nPoSeScore, self.nPoSeBanUntilHeight, self.fMixingAllowed, self.fTestEntry,
                   self.mapVotedGovernanceObjects);
        if constexpr (action.ForRead()) self.FinishReading();
    }

private:
    void FinishReading();
    bool FollowCollateral();
    bool StaysBanned();
    int JudgeState() const;
    bool HasMissedBlocks() const;
};
