// The votes that this node casts, and those that its peers bring.
#include "quicklock/quicklock.h"

#include "assets/permissions.h"
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "messages/extensions.h"
#include "messages/itemrequests.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/lookups.h"

#include <functional>

namespace
{
constexpr int64_t ABSTENTION_SECONDS = 15 * 60;
// A masternode that votes for a rival this soon cannot have forgotten its first vote: after a start
// it abstains for longer.
constexpr int64_t DOUBLE_VOTE_SECONDS = 10 * 60;

bool HaveItem(const CInv& inv)
{
    return quicklock.AlreadyHave(inv.hash);
}

bool ServeRequest(const CInv& inv, CNode* to, CConnman& connman)
{
    const CTransactionPtr request = quicklock.GetTxLockRequest(inv.hash);
    if (!request) return false;
    connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::TXLOCKREQUEST, *request);
    return true;
}

bool ServeVote(const CInv& inv, CNode* to, CConnman& connman)
{
    CTxLockVote vote;
    if (!quicklock.GetTxLockVote(inv.hash, vote)) return false;
    connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::TXLOCKVOTE, vote);
    return true;
}

void LogInvalid(const CTxLockVote& vote)
{
    LogPrintCategory("quicklock", "CQuicklock::ProcessTxLockVote -- Vote is invalid, txid=%s\n",
                     vote.txHash.ToString());
}

void LogOwnVote(const char* what, const CTxLockVote& vote)
{
    LogPrintMessage("CQuicklock::Vote -- %s: txHash=%s, outpoint=%s, vote=%s\n", what,
                    vote.txHash.ToString(), vote.outpoint.ToStringShort(),
                    vote.GetHash().ToString());
}
}  // namespace

void RegisterQuicklockHandlers()
{
    RegisterMessageHandler(PeerService::QUICKLOCK, {NetMsgType::TXLOCKVOTE},
                           std::bind_front(&CQuicklock::ProcessMessage, &quicklock));
    RegisterInventoryType(MSG_TXLOCK_REQUEST, {HaveItem, ServeRequest});
    RegisterInventoryType(MSG_TXLOCK_VOTE, {HaveItem, ServeVote});
}

void CQuicklock::ProcessMessage(CNode* from, const std::string& command, CDataStream& payload,
                                CConnman& connman)
{
    if (command != NetMsgType::TXLOCKVOTE || fLiteMode || !IsAvailable() ||
        from->nVersion < MIN_QUICKLOCK_PROTO_VERSION) {
        return;
    }
    CTxLockVote vote;
    payload >> vote;
    const uint256 hash = vote.GetHash();
    itemRequests.Finish(from->id, CInv(MSG_TXLOCK_VOTE, hash));
    if (!IsMasternodeListSynced() || AlreadyHave(hash)) return;
    if (!vote.IsValid(from, connman)) return LogInvalid(vote);

    LOCK(cs_main);
    {
        LOCK(cs_quicklock);
        if (!mapLockVotes.contains(hash)) ReceiveVote(vote, connman);
    }
    AnnounceLocks();
}

void CQuicklock::ReceiveVote(const CTxLockVote& vote, CConnman& connman)
{
    uint256 owner;
    const bool fHeld = GetLockedOutPointTxHash(vote.outpoint, owner);
    const auto isBacked = [&] {
        const CTxLockCandidate* candidate = FindCandidate(owner);
        return candidate && HasBacking(owner, candidate->mapOutPointLocks.at(vote.outpoint));
    };
    const bool fBacked = fHeld && isBacked();
    ProcessTxLockVote(vote, connman);
    // One vote can end what users are told of a lock, and another bring it back.
    if (fHeld && isBacked() != fBacked) vecChangedLocks.push_back(owner);
}

bool CQuicklock::ProcessTxLockVote(const CTxLockVote& vote, CConnman& connman)
{
    if (!HasTxLockRequest(vote.txHash)) return ProcessOrphanVote(vote, connman);
    CTxLockCandidate& candidate = mapLockCandidates.at(vote.txHash);
    // A masternode could sign any number of votes on coins that the transaction does not spend.
    if (!candidate.Spends(vote.outpoint)) {
        LogInvalid(vote);
        return false;
    }
    StoreAndRelay(vote, connman);
    if (!CountVote(candidate, vote)) return false;
    TryToFinalizeLockCandidate(vote.txHash);
    return true;
}

void CQuicklock::StoreAndRelay(const CTxLockVote& vote, CConnman& connman)
{
    const uint256 hash = vote.GetHash();
    mapLockVotes.try_emplace(hash, vote);
    mapCoinVoters[vote.outpoint].Note(vote);
    connman.RelayInv(CInv(MSG_TXLOCK_VOTE, hash), MIN_QUICKLOCK_PROTO_VERSION);
}

std::vector<uint256> CQuicklock::GetVotedTransactions(const COutPoint& outpoint,
                                                      const COutPoint& masternode) const
{
    std::vector<uint256> txids;
    const auto voted = mapOutpointVoteTxs.find(outpoint);
    if (voted == mapOutpointVoteTxs.end()) return txids;
    for (const uint256& txid : voted->second) {
        const CTxLockCandidate* candidate = FindCandidate(txid);
        if (candidate && candidate->HasMasternodeVoted(outpoint, masternode)) txids.push_back(txid);
    }
    return txids;
}

bool CQuicklock::CountVote(CTxLockCandidate& candidate, const CTxLockVote& vote)
{
    // What this node has refused, masternodes may take later.
    if (candidate.fAccepted && candidate.IsTimedOut()) {
        LogPrintCategory(
            "quicklock",
            "CQuicklock::ProcessTxLockVote -- too late, Transaction Lock timed out, txid=%s\n",
            vote.txHash.ToString());
        return false;
    }
    LogPrintCategory("quicklock",
                     "CQuicklock::ProcessTxLockVote -- Transaction Lock Vote, txid=%s\n",
                     vote.txHash.ToString());
    if (!candidate.Spends(vote.outpoint)) return false;
    COutPointLock& tally = candidate.GetTally(vote.outpoint);

    for (const uint256& other : GetVotedTransactions(vote.outpoint, vote.outpointMasternode)) {
        if (other == vote.txHash) continue;
        LogPrintMessage("CQuicklock::ProcessTxLockVote -- masternode sent conflicting votes! %s\n",
                        vote.outpointMasternode.ToStringShort());
        COutPointLock& rival = mapLockCandidates.at(other).mapOutPointLocks.at(vote.outpoint);
        tally.fAttacked = rival.fAttacked = true;
        if (!rival.FindVote(vote.outpointMasternode)->IsOlderThan(DOUBLE_VOTE_SECONDS)) {
            mnodeman.PoSeBan(vote.outpointMasternode);
        }
    }
    mapOutpointVoteTxs[vote.outpoint].insert(vote.txHash);
    if (!tally.AddVote(vote)) return false;
    LogPrintCategory("quicklock",
                     "CQuicklock::ProcessTxLockVote -- Transaction Lock signatures count: %d/%d, "
                     "vote hash=%s\n",
                     candidate.CountVotes(), GetMaxSignatures(*candidate.request),
                     vote.GetHash().ToString());
    return true;
}

void CQuicklock::AbstainAfterStart()
{
    nStartTime = GetSteadyTime();
}

void CQuicklock::Vote(const uint256& txid, CConnman& connman)
{
    if (GetSteadyTime() - nStartTime < ABSTENTION_SECONDS) return;
    LOCK(cs_main);
    {
        LOCK(cs_quicklock);
        const auto found = mapLockCandidates.find(txid);
        if (found == mapLockCandidates.end()) return;
        Vote(found->second, connman);
        TryToFinalizeLockCandidate(txid);
    }
    AnnounceLocks();
}

void CQuicklock::Vote(CTxLockCandidate& candidate, CConnman& connman)
{
    if (!fMasterNode || !IsAvailable() || !candidate.fAccepted ||
        DependsOnPermission(*candidate.request) || !DeservesVotes(*candidate.request)) {
        return;
    }
    const uint256& txid = candidate.request->GetHash();
    const COutPoint self = activeMasternode.GetCollateralOutpoint();
    for (const CTxIn& in : candidate.request->vin) {
        const COutPoint& outpoint = in.prevout;
        const int nCoinHeight = GetUTXOHeight(outpoint);
        if (nCoinHeight < 0) {
            LogPrintCategory("quicklock", "CQuicklock::Vote -- Failed to find UTXO %s\n",
                             outpoint.ToStringShort());
            return;
        }
        if (!MayVoteOn(txid, outpoint, nCoinHeight, self)) continue;
        if (!CastVote(candidate, CTxLockVote(txid, outpoint, self), connman)) return;
    }
}

bool CQuicklock::MayVoteOn(const uint256& txid, const COutPoint& outpoint, int nCoinHeight,
                           const COutPoint& self) const
{
    int nRank = 0;
    if (!GetLockVoterRank(self, nCoinHeight, nRank)) {
        LogPrintCategory("quicklock",
                         "CQuicklock::Vote -- Can't calculate rank for masternode %s\n",
                         self.ToStringShort());
        return false;
    }
    if (nRank > QUICKLOCK_VOTERS) {
        LogPrintCategory("quicklock", "CQuicklock::Vote -- Masternode not in the top %d (%d)\n",
                         QUICKLOCK_VOTERS, nRank);
        return false;
    }
    LogPrintCategory("quicklock", "CQuicklock::Vote -- In the top %d (%d)\n", QUICKLOCK_VOTERS,
                     nRank);
    const auto own = mapOwnVotes.find(outpoint);
    const bool fGivenToRival = own != mapOwnVotes.end() && own->second != txid;
    if (!fGivenToRival && GetVotedTransactions(outpoint, self).empty()) return true;
    LogPrintMessage(
        "CQuicklock::Vote -- WARNING: We already voted for this outpoint, skipping: txHash=%s, "
        "outpoint=%s\n",
        txid.ToString(), outpoint.ToStringShort());
    return false;
}

// False when this node cannot sign for its masternode.
bool CQuicklock::CastVote(CTxLockCandidate& candidate, CTxLockVote vote, CConnman& connman)
{
    if (!vote.Sign()) {
        LogPrintMessage("CQuicklock::Vote -- Failed to sign consensus vote\n");
        return false;
    }
    if (!vote.CheckSignature()) {
        LogPrintMessage("CQuicklock::Vote -- Signature invalid\n");
        return false;
    }
    if (!candidate.GetTally(vote.outpoint).AddVote(vote)) return true;
    mapOwnVotes.emplace(vote.outpoint, vote.txHash);
    LogOwnVote("Vote created successfully, relaying", vote);
    std::set<uint256>& voted = mapOutpointVoteTxs[vote.outpoint];
    voted.insert(vote.txHash);
    if (voted.size() > 1) LogOwnVote("WARNING: Vote conflicts with some existing votes", vote);
    StoreAndRelay(vote, connman);
    return true;
}
