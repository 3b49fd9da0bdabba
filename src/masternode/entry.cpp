#include "masternode/entry.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "consensus/sporkhooks.h"
#include "crypto/hash.h"
#include "masternode/broadcast.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/votes.h"
#include "net/timedata.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "validation/globals.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace
{
struct Coin {
    CTxOut out;
    int nHeight;
    int nTxVersion;
};

// An output of plain coins that no block up to a height spends. Under cs_main.
std::optional<Coin> FindPlainCoin(const COutPoint& outpoint, int nUnspentAt)
{
    const CCoins* coins = pcoinsTip->AccessCoins(outpoint.hash);
    if (coins && coins->IsAvailable(outpoint.n)) {
        const CTxOut& out = coins->vout[outpoint.n];
        if (!HoldsPlainCoins(out)) return std::nullopt;
        return Coin{out, coins->nHeight, coins->nVersion};
    }
    CSpentCollateral_IndexValue spent;
    if (nUnspentAt >= chainActive.Height() ||
        !pblocktree->Read_SpentCollateral_Index(outpoint, spent) ||
        spent.nSpentHeight <= nUnspentAt) {
        return std::nullopt;
    }
    return Coin{{MN_COLLATERAL_AMOUNT, spent.script, spent.nUnlockedHeight},
                spent.nHeight,
                spent.nTxVersion};
}
}  // namespace

masternode_info_t::masternode_info_t(int nState, int nProtocolVersion, int64_t sigTime,
                                     const COutPoint& outpoint, const CService& addr,
                                     const CPubKey& pubKeyCollateralAddress,
                                     const CPubKey& pubKeyMasternode, int64_t nTimeLastWatchdogVote)
    : nState(nState),
      nProtocolVersion(nProtocolVersion),
      sigTime(sigTime),
      vin(outpoint),
      addr(addr),
      pubKeyCollateralAddress(pubKeyCollateralAddress),
      pubKeyMasternode(pubKeyMasternode),
      nTimeLastWatchdogVote(nTimeLastWatchdogVote),
      collateralKeyID(pubKeyCollateralAddress.GetID())
{
}

CScript masternode_info_t::GetPayee() const
{
    return GetScriptForDestination(collateralKeyID);
}

CMasternode::CMasternode()
{
    nState = MASTERNODE_ENABLED;
    nProtocolVersion = PROTOCOL_VERSION;
    sigTime = GetAdjustedTime();
}

CMasternode::CMasternode(const CService& addr, const COutPoint& outpoint,
                         const CPubKey& pubKeyCollateralAddress, const CPubKey& pubKeyMasternode,
                         int nProtocolVersion)
    : masternode_info_t(MASTERNODE_ENABLED, nProtocolVersion, GetAdjustedTime(), outpoint, addr,
                        pubKeyCollateralAddress, pubKeyMasternode)
{
}

CMasternode::CMasternode(const CMasternodeBroadcast& mnb)
    : masternode_info_t(mnb.nState, mnb.nProtocolVersion, mnb.sigTime, mnb.vin.prevout, mnb.addr,
                        mnb.pubKeyCollateralAddress, mnb.pubKeyMasternode, mnb.sigTime),
      lastPing(mnb.lastPing),
      vchSig(mnb.vchSig),
      collateralConfBlockHash(mnb.collateralConfBlockHash)
{
}

masternode_info_t CMasternode::GetInfo() const
{
    masternode_info_t info = *this;
    info.nLastPingTime = lastPing.sigTime;
    info.fValid = true;
    return info;
}

uint256 CMasternode::GetBroadcastHash() const
{
    CHashWriter hasher(SER_GETHASH, PROTOCOL_VERSION);
    hasher << vin << pubKeyCollateralAddress << sigTime;
    return hasher.GetHash();
}

CMasternode::CollateralStatus CMasternode::CheckCollateral(const COutPoint& outpoint)
{
    int nHeight;
    return CheckCollateral(outpoint, nHeight);
}

CMasternode::CollateralStatus CMasternode::CheckCollateral(const COutPoint& outpoint, int& nHeight,
                                                           int nUnspentAt)
{
    LOCK(cs_main);
    const bool fCached = pcoinsTip->HaveCoinsInCache(outpoint.hash);
    const auto coin = FindPlainCoin(outpoint, nUnspentAt);
    // Strangers name any coins, whose payments can have thousands of others.
    if (!fCached && (!coin || coin->out.nValue != MN_COLLATERAL_AMOUNT)) {
        pcoinsTip->Uncache(outpoint.hash);
    }
    if (!coin) return COLLATERAL_UTXO_MISSING;
    if (coin->out.nValue != MN_COLLATERAL_AMOUNT) return COLLATERAL_WRONG_AMOUNT;
    if (GetLockedMonthByHeight(coin->nHeight, coin->out, coin->nTxVersion) <
        MN_COLLATERAL_MIN_MONTHS) {
        return COLLATERAL_LOCK_TOO_SHORT;
    }
    nHeight = coin->nHeight;
    return COLLATERAL_OK;
}

int CMasternode::GetRequiredConfirmations(int nCollateralHeight)
{
    return ConvertMasternodeConfirmationsByHeight(nCollateralHeight, Params().GetConsensus());
}

const CBlockIndex* CMasternode::GetConfirmationBlock(int nCollateralHeight)
{
    LOCK(cs_main);
    return chainActive[nCollateralHeight + GetRequiredConfirmations(nCollateralHeight) - 1];
}

bool CMasternode::IsInputAssociatedWithPubkey(int nUnspentAt) const
{
    LOCK(cs_main);
    // No other output will do: one transaction may hold the collaterals of several owners.
    const auto coin = FindPlainCoin(vin.prevout, nUnspentAt);
    return coin &&
           coin->out.scriptPubKey == GetScriptForDestination(pubKeyCollateralAddress.GetID());
}

void CMasternode::Check(bool fForce)
{
    LOCK(cs_main);
    if (ShutdownRequested()) return;
    // A check that lies ahead was made while the clock was fast.
    const int64_t nSinceLast = SecondsBetween(nLastCheckTime, GetTime());
    if (!fForce && nSinceLast >= 0 && nSinceLast < MN_CHECK_SECONDS) return;
    nLastCheckTime = GetTime();
    LogPrintCategory("masternode", "CMasternode::Check -- Masternode %s is in %s state\n",
                     vin.prevout.ToStringShort(), GetStateString());

    if (!fTestEntry && !FollowCollateral()) {
        if (IsOutpointSpent()) return;
        nState = MASTERNODE_OUTPOINT_SPENT;
        FlagGovernanceItemsAsDirty();
        LogPrintCategory("masternode",
                         "CMasternode::Check -- Failed to find Masternode UTXO, masternode=%s\n",
                         vin.prevout.ToStringShort());
        return;
    }
    if (IsOutpointSpent()) FlagGovernanceItemsAsDirty();
    if (StaysBanned()) return;

    const int nNewState = JudgeState();
    if (nNewState == nState) return;
    nState = nNewState;
    LogPrintCategory("masternode", "CMasternode::Check -- Masternode %s is in %s state now\n",
                     vin.prevout.ToStringShort(), GetStateString());
}

// False when it is not usable. A reorganisation may confirm it in another block, which changes the
// score, and all nodes must give the same ranks.
bool CMasternode::FollowCollateral()
{
    int nHeight;
    if (CheckCollateral(vin.prevout, nHeight) != COLLATERAL_OK) return false;
    const CBlockIndex* confirmation = GetConfirmationBlock(nHeight);
    if (confirmation && confirmation->GetBlockHash() != collateralConfBlockHash) {
        collateralConfBlockHash = confirmation->GetBlockHash();
        mnodeman.ForgetRanks();
    }
    return true;
}

// Starts and ends bans. True while there is one.
bool CMasternode::StaysBanned()
{
    const int nHeight = fTestEntry ? 0 : chainActive.Height();
    if (IsPoSeBanned()) {
        if (nHeight < nPoSeBanUntilHeight) return true;
        LogPrintMessage("CMasternode::Check -- Masternode %s is unbanned and back in list now\n",
                        vin.prevout.ToStringShort());
        nPoSeScore = 0;
        return false;
    }
    if (nPoSeScore < MN_POSE_BAN_MAX_SCORE) return false;
    nState = MASTERNODE_POSE_BAN;
    // For one round of payments.
    nPoSeBanUntilHeight = nHeight + mnodeman.size();
    LogPrintMessage("CMasternode::Check -- Masternode %s is banned till block %d now\n",
                    vin.prevout.ToStringShort(), nPoSeBanUntilHeight);
    return true;
}

// The state by protocol, pings and watchdog.
int CMasternode::JudgeState() const
{
    const bool fOurs = IsOurs();
    if (nProtocolVersion < mnpayments.GetMinMasternodePaymentsProto() ||
        (fOurs && nProtocolVersion < PROTOCOL_VERSION)) {
        return MASTERNODE_UPDATE_REQUIRED;
    }
    const int nAliveState = SecondsBetween(sigTime, lastPing.sigTime) < MN_MIN_PING_SECONDS
                                ? MASTERNODE_PRE_ENABLED
                                : MASTERNODE_ENABLED;

    // Until the list is synchronised, a missing ping may just not have reached us yet.
    if (!IsMasternodeListSynced() && !fOurs && !IsPingedWithin(MN_MIN_PING_SECONDS)) {
        if (!IsExpired() && !IsWatchdogExpired() && !IsNewStartRequired()) return nAliveState;
        LogPrintCategory("masternode",
                         "CMasternode::Check -- Masternode %s is in %s state, waiting for ping\n",
                         vin.prevout.ToStringShort(), GetStateString());
        return nState;
    }
    // While this node was away, silence proves nothing.
    if (!IsPingedWithin(MN_NEW_START_REQUIRED_SECONDS) && HasMissedBlocks() &&
        (fOurs || !mnodeman.HasMissedPings())) {
        return MASTERNODE_NEW_START_REQUIRED;
    }

    const bool fWatchdogExpired =
        IsFullySynced() && mnodeman.IsWatchdogActive() &&
        IsSporkActive(SPORK_14_REQUIRE_SENTINEL_FLAG) &&
        SecondsBetween(nTimeLastWatchdogVote, GetAdjustedTime()) > MN_WATCHDOG_MAX_SECONDS;
    LogPrintCategory("masternode",
                     "CMasternode::Check -- outpoint=%s, nTimeLastWatchdogVote=%d, "
                     "GetAdjustedTime()=%d, fWatchdogExpired=%d\n",
                     vin.prevout.ToStringShort(), nTimeLastWatchdogVote, GetAdjustedTime(),
                     fWatchdogExpired);
    if (fWatchdogExpired) return MASTERNODE_WATCHDOG_EXPIRED;
    if (!IsPingedWithin(MN_EXPIRATION_SECONDS)) return MASTERNODE_EXPIRED;
    return nAliveState;
}

// Whether the produced chain went on for as long since its last ping. When all masternodes were
// off, no block will come before some of them are back, and their owners may be asleep.
bool CMasternode::HasMissedBlocks() const
{
    const CBlockIndex* block = LookupBlockIndex(lastPing.blockHash);
    const int nHeight = chainActive.Height();
    return !block || nHeight < g_nStartJPOSHeight ||
           (nHeight - block->nHeight) * Params().GetConsensus().nJposBlockSpacing >=
               MN_NEW_START_REQUIRED_SECONDS;
}

bool CMasternode::UpdateFromNewBroadcast(const CMasternodeBroadcast& mnb, CConnman& connman)
{
    const bool fFromFastClock = IsFromFastClock();
    if (!mnb.IsNewerThan(CMasternodeBroadcast(*this)) && !mnb.fRecoveryReply && !fFromFastClock) {
        return false;
    }
    const bool fNewKey = pubKeyMasternode != mnb.pubKeyMasternode;
    pubKeyMasternode = mnb.pubKeyMasternode;
    sigTime = mnb.sigTime;
    vchSig = mnb.vchSig;
    nProtocolVersion = mnb.nProtocolVersion;
    addr = mnb.addr;
    // A ban that the next check begins stays due.
    if (nPoSeScore < MN_POSE_BAN_MAX_SCORE) nPoSeScore = 0;
    nLastCheckTime = 0;

    // Neither the votes nor a ping of the old key say anything about the new one. Of a ping that a
    // fast clock dated nobody else knows.
    if (fNewKey) FlagGovernanceItemsAsDirty();
    if (fNewKey || fFromFastClock) {
        mnodeman.StorePing(*this, mnb.lastPing);
    } else {
        mnb.lastPing.CheckAndUpdate(this, true, connman);
    }

    if (!IsOurs() || nProtocolVersion == PROTOCOL_VERSION) return true;
    LogPrintMessage(
        "CMasternode::UpdateFromNewBroadcast -- wrong PROTOCOL_VERSION, re-activate "
        "your MN: message nProtocolVersion=%d  PROTOCOL_VERSION=%d\n",
        nProtocolVersion, PROTOCOL_VERSION);
    return false;
}

bool CMasternode::IsValidStateForAutoStart(int nState)
{
    return nState == MASTERNODE_PRE_ENABLED || nState == MASTERNODE_ENABLED ||
           nState == MASTERNODE_EXPIRED || nState == MASTERNODE_WATCHDOG_EXPIRED;
}

bool CMasternode::IsOurs() const
{
    return activeMasternode.IsOwnKey(pubKeyMasternode) && lastPing.vin.prevout == vin.prevout &&
           lastPing.IsSignedBy(pubKeyMasternode);
}

std::string CMasternode::StateToString(int nState)
{
    static constexpr const char* NAMES[] = {
        "PRE_ENABLED",        "ENABLED",         "EXPIRED",
        "OUTPOINT_SPENT",     "UPDATE_REQUIRED", "WATCHDOG_EXPIRED",
        "NEW_START_REQUIRED", "POSE_BAN"};
    return nState >= 0 && nState < std::ssize(NAMES) ? NAMES[nState] : "UNKNOWN";
}

bool CMasternode::IsBroadcastedWithin(int nSeconds) const
{
    return SecondsBetween(sigTime, GetAdjustedTime()) < nSeconds;
}

bool CMasternode::IsFromFastClock() const
{
    // When it is slow now, the tip lies ahead of it.
    const int64_t nNow = std::max(GetAdjustedTime(), chainActive.Tip()->GetBlockTime());
    return SecondsBetween(nNow, sigTime) > MN_MAX_FUTURE_SECONDS;
}

bool CMasternode::HasPingSinceBroadcast() const
{
    return !lastPing.IsEmpty() && SecondsBetween(lastPing.sigTime, sigTime) < MN_MIN_PING_SECONDS;
}

bool CMasternode::IsPingedWithin(int nWindowSeconds, int64_t nTime) const
{
    if (lastPing.IsEmpty()) return false;
    return SecondsBetween(lastPing.sigTime, nTime == -1 ? GetAdjustedTime() : nTime) <
           nWindowSeconds;
}

bool CMasternode::IsValidNetAddr(const CService& addr)
{
    return IsRegressionTestNetwork() || (addr.IsIPv4() && addr.IsRoutable());
}

arith_uint256 CMasternode::CalculateScore(const uint256& blockHash) const
{
    CHashWriter hasher(SER_GETHASH, PROTOCOL_VERSION);
    if (fVIP0001WasLockedIn) {
        hasher << vin.prevout << collateralConfBlockHash << blockHash;
        return UintToArith256(hasher.GetHash());
    }
    hasher << blockHash << ArithToUint256(UintToArith256(vin.prevout.hash) + vin.prevout.n);
    const arith_uint256 own = UintToArith256(hasher.GetHash());
    const arith_uint256 target = UintToArith256(SerializeHash(blockHash));
    return own > target ? own - target : target - own;
}

void CMasternode::FinishReading()
{
    collateralKeyID = pubKeyCollateralAddress.GetID();
}

void CMasternode::DecreasePoSeScore()
{
    if (nPoSeScore < MN_POSE_BAN_MAX_SCORE && !IsPoSeVerified()) --nPoSeScore;
}

void CMasternode::AddGovernanceVote(const uint256& hash)
{
    ++mapVotedGovernanceObjects[hash];
}

void CMasternode::RemoveGovernanceObject(const uint256& hash)
{
    mapVotedGovernanceObjects.erase(hash);
}

void CMasternode::FlagGovernanceItemsAsDirty() const
{
    mnodeman.AddDirtyVoter(vin.prevout);
}

void CMasternode::UpdateWatchdogVoteTime(uint64_t nWatchdogVoteTime)
{
    nTimeLastWatchdogVote =
        nWatchdogVoteTime == 0 ? GetAdjustedTime() : static_cast<int64_t>(nWatchdogVoteTime);
}
