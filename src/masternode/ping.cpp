#include "masternode/ping.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "crypto/hash.h"
#include "keys/message_signer.h"
#include "masternode/list.h"
#include "masternode/signing.h"
#include "masternode/sync.h"
#include "net/timedata.h"
#include "util/log.h"

namespace
{
// A ping names the block so far below its maker's tip, and is taken up to the second depth.
constexpr int PING_BLOCK_DEPTH = 12;
constexpr int PING_MAX_BLOCK_DEPTH = 24;
// By so much a ping may come sooner than its turn.
constexpr int PING_TOLERANCE_SECONDS = 60;
}  // namespace

CMasternodePing::CMasternodePing(const COutPoint& outpoint)
{
    LOCK(cs_main);
    if (chainActive.Height() < PING_BLOCK_DEPTH) return;
    vin = CTxIn(outpoint);
    blockHash = chainActive[chainActive.Height() - PING_BLOCK_DEPTH]->GetBlockHash();
    sigTime = GetAdjustedTime();
}

bool CMasternodePing::IsExpired() const
{
    return SecondsBetween(sigTime, GetAdjustedTime()) > MN_NEW_START_REQUIRED_SECONDS;
}

bool CMasternodePing::IsTooFarAhead() const
{
    return SecondsBetween(GetAdjustedTime(), sigTime) > MN_MAX_FUTURE_SECONDS;
}

bool CMasternodePing::IsFromTip() const
{
    return LookupBlockIndex(blockHash)->nHeight >= chainActive.Height() - PING_BLOCK_DEPTH;
}

uint256 CMasternodePing::GetHash() const
{
    CHashWriter hasher(SER_GETHASH, PROTOCOL_VERSION);
    hasher << vin << sigTime;
    return hasher.GetHash();
}

std::string CMasternodePing::GetSignedText() const
{
    return vin.ToString() + blockHash.ToString() + std::to_string(sigTime);
}

bool CMasternodePing::Sign(int64_t nTime, const CKey& keyMasternode,
                           const CPubKey& pubKeyMasternode)
{
    sigTime = nTime;
    return SignAndVerify("CMasternodePing::Sign", GetSignedText(), keyMasternode, pubKeyMasternode,
                         vchSig);
}

bool CMasternodePing::IsSignedBy(const CPubKey& pubKeyMasternode) const
{
    std::string error;
    return CMessageSigner::VerifyMessage(pubKeyMasternode, vchSig, GetSignedText(), error);
}

bool CMasternodePing::SimpleCheck() const
{
    if (IsTooFarAhead()) {
        LogPrintMessage(
            "CMasternodePing::SimpleCheck -- Signature rejected, too far into the "
            "future, masternode=%s\n",
            vin.prevout.ToStringShort());
        return false;
    }
    if (!LookupBlockIndex(blockHash)) {
        LogPrintCategory("masternode",
                         "CMasternodePing::SimpleCheck -- Masternode ping is invalid, unknown "
                         "block hash: masternode=%s blockHash=%s\n",
                         vin.prevout.ToStringShort(), blockHash.ToString());
        return false;
    }
    LogPrintCategory("masternode",
                     "CMasternodePing::SimpleCheck -- Masternode ping verified: masternode=%s  "
                     "blockHash=%s  sigTime=%d\n",
                     vin.prevout.ToStringShort(), blockHash.ToString(), sigTime);
    return true;
}

// Whether the entry is in a state to take a ping of this block and time.
bool CMasternodePing::MayFollow(const CMasternode& mn, bool fFromNewBroadcast) const
{
    const std::string name = vin.prevout.ToStringShort();
    if (!fFromNewBroadcast && mn.IsNewStartRequired()) {
        LogPrintCategory("masternode",
                         "CMasternodePing::CheckAndUpdate -- masternode is completely expired, new "
                         "start is required, masternode=%s\n",
                         name);
        return false;
    }
    if (!fFromNewBroadcast && mn.IsUpdateRequired()) {
        LogPrintCategory(
            "masternode",
            "CMasternodePing::CheckAndUpdate -- masternode protocol is outdated, masternode=%s\n",
            name);
        return false;
    }
    if (LookupBlockIndex(blockHash)->nHeight < chainActive.Height() - PING_MAX_BLOCK_DEPTH) {
        LogPrintMessage(
            "CMasternodePing::CheckAndUpdate -- Masternode ping is invalid, block hash "
            "is too old: masternode=%s  blockHash=%s\n",
            name, blockHash.ToString());
        return false;
    }
    LogPrintCategory(
        "masternode",
        "CMasternodePing::CheckAndUpdate -- New ping: masternode=%s  blockHash=%s  sigTime=%d\n",
        name, blockHash.ToString(), sigTime);
    // Not through IsPingedWithin, which would take a time of -1 for now.
    if (!mn.lastPing.IsEmpty() && SecondsBetween(mn.lastPing.sigTime, sigTime) <
                                      MN_MIN_PING_SECONDS - PING_TOLERANCE_SECONDS) {
        LogPrintCategory(
            "masternode",
            "CMasternodePing::CheckAndUpdate -- Masternode ping arrived too early, masternode=%s\n",
            name);
        return false;
    }
    return true;
}

bool CMasternodePing::CheckAndUpdate(CMasternode* pmn, bool fFromNewBroadcast,
                                     CConnman& connman) const
{
    if (!SimpleCheck()) return false;
    const std::string name = vin.prevout.ToStringShort();
    if (!pmn || !(vin == pmn->vin)) {
        LogPrintCategory(
            "masternode",
            "CMasternodePing::CheckAndUpdate -- Couldn't find Masternode entry, masternode=%s\n",
            name);
        return false;
    }
    if (!MayFollow(*pmn, fFromNewBroadcast)) return false;
    if (!IsSignedBy(pmn->pubKeyMasternode)) {
        LogPrintMessage(
            "CMasternodePing::CheckAndUpdate -- Got bad Masternode ping signature, masternode=%s\n",
            name);
        return false;
    }

    if (!IsMasternodeListSynced() && !pmn->IsPingedWithin(MN_EXPIRATION_SECONDS / 2)) {
        LogPrintCategory("masternode",
                         "CMasternodePing::CheckAndUpdate -- bumping sync timeout, masternode=%s\n",
                         name);
        masternodeSync.BumpStageTime("CMasternodePing::CheckAndUpdate");
    }
    LogPrintCategory("masternode",
                     "CMasternodePing::CheckAndUpdate -- Masternode ping accepted, masternode=%s\n",
                     name);
    mnodeman.StorePing(*pmn, *this);
    if (fSentinelCurrent && !fFromNewBroadcast) {
        mnodeman.UpdateWatchdogVoteTime(vin.prevout, sigTime);
    }

    pmn->Check(true);
    if (!pmn->IsEnabled() && !pmn->IsExpired() && !pmn->IsWatchdogExpired()) return false;
    LogPrintCategory("masternode",
                     "CMasternodePing::CheckAndUpdate -- Masternode ping acceepted and relayed, "
                     "masternode=%s\n",
                     name);
    Relay(connman);
    return true;
}

void CMasternodePing::Relay(CConnman& connman) const
{
    if (!IsFullySynced()) {
        LogPrintCategory("masternode",
                         "CMasternodePing::Relay -- won't relay until fully synced\n");
        return;
    }
    connman.RelayInv(CInv(MSG_MASTERNODE_PING, GetHash()), PROTOCOL_VERSION);
}
