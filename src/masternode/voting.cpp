// Payment votes on the network: checking those of peers, serving them, and casting our own.
#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "keys/message_signer.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/signing.h"
#include "masternode/sync.h"
#include "masternode/votes.h"
#include "messages/extensions.h"
#include "messages/itemrequests.h"
#include "messages/netfulfilled.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "util/log.h"
#include "validation/globals.h"

#include <algorithm>

namespace
{
// A masternode votes for the block this far beyond its tip; votes are taken up to twice as far.
constexpr int VOTE_BLOCKS_AHEAD = 10;
// The upper bound is inclusive on receipt: with the tip at 1000, ProcessVote takes a vote for 1020
// and drops one for 1021.
constexpr int MAX_VOTE_BLOCKS_AHEAD = 20;
constexpr int MISBEHAVIOUR_POINTS = 20;

// Judges the signature by the key in our own masternode list, so false can also mean that our
// entry is missing or out of date. The sender loses points only when CheckSignature asks for it.
bool IsSignedByVoter(const CMasternodePaymentVote& vote, const CNode* from)
{
    masternode_info_t voter;
    if (!mnodeman.GetMasternodeInfo(vote.vinVoter.prevout, voter)) {
        LogPrintMessage("MASTERNODEPAYMENTVOTE -- masternode is missing %s\n",
                        vote.vinVoter.prevout.ToStringShort());
        return false;
    }
    int points = 0;
    if (vote.CheckSignature(voter.pubKeyMasternode, points)) return true;
    if (points > 0) PunishPeer(from->id, points);
    return false;
}

void SendVote(const CMasternodePaymentVote& vote, CNode* to, CConnman& connman)
{
    connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::MASTERNODEPAYMENTVOTE, vote);
}

// Answers from verified votes alone. A vote that failed its checks still counts as wanted, so a
// forgery cannot keep the true vote with the same hash from being fetched.
bool HaveVote(const CInv& inv)
{
    return mnpayments.HasVerifiedPaymentVote(inv.hash);
}

bool ServeVote(const CInv& inv, CNode* to, CConnman& connman)
{
    // This is a copy, so sending it does not depend on the map still holding the vote.
    const auto vote = mnpayments.GetVote(inv.hash);
    if (vote) SendVote(*vote, to, connman);
    return vote.has_value();
}

// The inventory hash here is a block's, not a vote's. Votes are kept by height, so the block index
// serves just to turn the hash into a height.
bool HaveVotesOfBlock(const CInv& inv)
{
    const CBlockIndex* block = LookupBlockIndex(inv.hash);
    return block && mnpayments.HasVotes(block->nHeight);
}

// One request may be answered with several vote messages. False means that the block is unknown or
// that there are no votes for its height.
bool ServeVotesOfBlock(const CInv& inv, CNode* to, CConnman& connman)
{
    const CBlockIndex* block = LookupBlockIndex(inv.hash);
    if (!block) return false;
    const auto votes = mnpayments.GetVotes(block->nHeight);
    for (const CMasternodePaymentVote& vote : votes) SendVote(vote, to, connman);
    return !votes.empty();
}
}  // namespace

void RegisterPaymentHandlers()
{
    RegisterMessageHandler(
        PeerService::MASTERNODE_PAYMENTS,
        {NetMsgType::MASTERNODEPAYMENTSYNC, NetMsgType::MASTERNODEPAYMENTVOTE},
        [](CNode* from, const std::string& command, CDataStream& payload, CConnman& connman) {
            mnpayments.ProcessMessage(from, command, payload, connman);
        });
    // The two inventory types differ in what their hash names: a single vote here, and below a
    // block whose votes are all wanted.
    RegisterInventoryType(MSG_MASTERNODE_PAYMENT_VOTE, {HaveVote, ServeVote});
    RegisterInventoryType(MSG_MASTERNODE_PAYMENT_BLOCK, {HaveVotesOfBlock, ServeVotesOfBlock});
}

// Voter, height and payee must be final before this call, since the signature is made over their
// text. Signing leaves GetHash unchanged, as the hash does not cover vchSig.
bool CMasternodePaymentVote::Sign(const CKey& key, const CPubKey& pubkey)
{
    return SignAndVerify("CMasternodePaymentVote::Sign", GetSignedText(), key, pubkey, vchSig);
}

bool CMasternodePaymentVote::CheckSignature(const CPubKey& pubkey, int& nDos) const
{
    // Reset first, so that a caller never acts on points left from an earlier check.
    nDos = 0;
    std::string error;
    if (CMessageSigner::VerifyMessage(pubkey, vchSig, GetSignedText(), error)) return true;
    // A signature that fits some other key may come from a masternode whose new key we have not
    // learned yet, so it costs nothing. One that fits no key at all costs 20 points.
    if (!CMessageSigner::FitsSomeKey(vchSig, GetSignedText())) nDos = MISBEHAVIOUR_POINTS;
    return LogPrintError(
        "CMasternodePaymentVote::CheckSignature -- Got bad Masternode payment signature, "
        "masternode=%s, error: %s",
        vinVoter.prevout.ToStringShort(), error);
}

// Checks the payee's form, the voter's listing, its protocol version and its rank, but not the
// signature, which ProcessVote checks separately. A vote for nValidationHeight itself is not a
// past one, so it gets the full set of checks.
bool CMasternodePaymentVote::IsValid(CNode* from, int nValidationHeight, std::string& error,
                                     CConnman& connman) const
{
    // The signed text does not tell how the script pushes its key hash, so a relay could make
    // another payee out of a true vote. Masternodes are paid in this one form.
    if (!payee.IsPayToPublicKeyHash()) {
        error = "Payee is not a key hash";
        return false;
    }
    const COutPoint& voter = vinVoter.prevout;
    masternode_info_t info;
    if (!mnodeman.GetMasternodeInfo(voter, info)) {
        error = "Unknown Masternode: prevout=" + voter.ToStringShort();
        // Before the list is synchronised, a missing entry is to be expected and is no reason to
        // ask this peer.
        if (IsMasternodeListSynced()) mnodeman.AskForMN(from, voter, connman);
        return false;
    }

    // Votes on past heights are held to the lowest version, so that raising the current minimum
    // does not invalidate them. If 70210 is demanded now, a voter with 70208 passes for a height
    // below the tip and fails for the tip or later.
    const bool past = nBlockHeight < nValidationHeight;
    const int minProtocol =
        past ? MIN_PAYMENT_PROTO_VERSION : mnpayments.GetMinMasternodePaymentsProto();
    if (info.nProtocolVersion < minProtocol) {
        error = tinyformat::format(
            "Masternode protocol is too old: nProtocolVersion=%d, nMinRequiredProtocol=%d",
            info.nProtocolVersion, minProtocol);
        return false;
    }
    // Only masternodes build their own votes on the past ones.
    if (past && !fMasterNode) return true;

    int rank = 0;
    // The ranking comes from the block 101 below the height voted on, not below our tip: a vote
    // for height 1010 is ranked by block 909. Nodes on the same chain thus start from the same
    // block whenever they check it.
    if (!mnodeman.GetMasternodeRank(voter, rank, nBlockHeight - PAYMENT_SCORE_DEPTH, minProtocol)) {
        LogPrintCategory("mnpayments",
                         "CMasternodePaymentVote::IsValid -- Can't calculate rank for masternode "
                         "%s\n",
                         voter.ToStringShort());
        return false;
    }
    // Rank 10 may still vote, rank 11 may not.
    if (rank <= PAYMENT_VOTERS_TOTAL) return true;

    // No fault of the sender, whose list may be another.
    error = tinyformat::format("Masternode is not in the top %d (%d)", PAYMENT_VOTERS_TOTAL, rank);
    return false;
}

// Announces just the hash; a peer that wants the vote then fetches it through ServeVote. The vote
// must therefore be stored with AddPaymentVote before it is relayed, or there would be nothing to
// serve.
void CMasternodePaymentVote::Relay(CConnman& connman) const
{
    if (!IsFullySynced()) {
        LogPrintCategory("mnpayments",
                         "CMasternodePayments::Relay -- won't relay until fully synced\n");
        return;
    }
    connman.RelayInv(CInv(MSG_MASTERNODE_PAYMENT_VOTE, GetHash()),
                     fVIP0001WasLockedIn ? mnpayments.GetMinMasternodePaymentsProto()
                                         : UPDATED_PAYMENT_PROTO_VERSION);
}

void CMasternodePayments::ProcessMessage(CNode* from, const std::string& command,
                                         CDataStream& payload, CConnman& connman)
{
    if (fLiteMode) return;
    if (command == NetMsgType::MASTERNODEPAYMENTSYNC) {
        ProcessSyncRequest(from, payload, connman);
    } else if (command == NetMsgType::MASTERNODEPAYMENTVOTE) {
        CMasternodePaymentVote vote;
        payload >> vote;
        // Votes from peers below the minimum version are ignored without a penalty.
        if (from->nVersion >= GetMinMasternodePaymentsProto()) ProcessVote(from, vote, connman);
    }
}

void CMasternodePayments::ProcessSyncRequest(CNode* from, CDataStream& payload, CConnman& connman)
{
    // This comes before MayGive, so a request that we cannot answer yet does not use up the peer's
    // allowance and can be repeated later.
    if (!IsFullySynced()) return;
    int32_t blocksWanted;  // the answer is the same for any number
    payload >> blocksWanted;

    if (!MayGive(*from, NetMsgType::MASTERNODEPAYMENTSYNC, Params().FulfilledExpireSeconds())) {
        LogPrintMessage("MASTERNODEPAYMENTSYNC -- peer already asked me for the list, peer=%d\n",
                        from->id);
        return;
    }
    Sync(from, connman);
    LogPrintMessage("MASTERNODEPAYMENTSYNC -- Sent Masternode payment votes to peer %d\n",
                    from->id);
}

// Nothing is remembered of a vote that fails: a forgery has the hash of the true one.
void CMasternodePayments::ProcessVote(CNode* from, const CMasternodePaymentVote& vote,
                                      CConnman& connman)
{
    const uint256 hash = vote.GetHash();
    // Done before any check, so that the request is closed whatever becomes of the vote.
    itemRequests.Finish(from->id, CInv(MSG_MASTERNODE_PAYMENT_VOTE, hash));
    if (!IsMasternodeListSynced()) return;

    // Read once, so that the range, the order of checks and the validation all use the same height
    // even if a new block arrives meanwhile.
    const int tip = nCachedBlockHeight;
    // The hash covers the content but not the signature, so a known hash brings nothing new,
    // whoever signed this copy.
    if (HasVerifiedPaymentVote(hash)) {
        LogPrintCategory("mnpayments", "MASTERNODEPAYMENTVOTE -- hash=%s, nHeight=%d seen\n",
                         hash.ToString(), tip);
        return;
    }
    // With a storage limit of 5000 and the tip at 100000, votes for 95000 up to 100020 pass.
    const int firstBlock = tip - GetStorageLimit();
    if (vote.nBlockHeight < firstBlock || vote.nBlockHeight > tip + MAX_VOTE_BLOCKS_AHEAD) {
        LogPrintCategory("mnpayments",
                         "MASTERNODEPAYMENTVOTE -- vote out of range: nFirstBlock=%d, "
                         "nBlockHeight=%d, nHeight=%d\n",
                         firstBlock, vote.nBlockHeight, tip);
        return;
    }
    const COutPoint& voter = vote.vinVoter.prevout;
    // Called at one of two places below, never at both, so a vote has its signature checked at
    // most once.
    const auto isSigned = [&] {
        if (IsSignedByVoter(vote, from)) return true;
        // Our entry may be outdated.
        mnodeman.AskForMN(from, voter, connman);
        return false;
    };
    // A forgery costs nothing, and each past height has a ranking of its own.
    const bool signatureFirst = vote.nBlockHeight < tip && mnodeman.Has(voter);
    // With the tip at 1000, a listed voter's vote for 990 must prove its signature before a
    // ranking is computed for it. A vote for 1005 is ranked first and its signature checked later.
    // An unlisted voter has no key to check against, so IsValid deals with it.
    if (signatureFirst && !isSigned()) return;
    std::string error;
    if (!vote.IsValid(from, tip, error, connman)) {
        LogPrintCategory("mnpayments", "MASTERNODEPAYMENTVOTE -- invalid message, error: %s\n",
                         error);
        return;
    }
    // A second vote is let through on purpose, since two different ones prove that the voter
    // contradicts itself and void its say. AddPaymentVote tests the limit again, because another
    // thread may add a vote after this line.
    if (CountVotesOf(voter, vote.nBlockHeight) == MAX_VOTES_PER_VOTER) {
        LogPrintMessage("MASTERNODEPAYMENTVOTE -- masternode already voted, masternode=%s\n",
                        voter.ToStringShort());
        return;
    }
    if (!signatureFirst && !isSigned()) return;

    LogPrintCategory("mnpayments",
                     "MASTERNODEPAYMENTVOTE -- vote: address=%s, nBlockHeight=%d, nHeight=%d, "
                     "prevout=%s, hash=%s new\n",
                     PayeeToString(vote.payee), vote.nBlockHeight, tip, voter.ToStringShort(),
                     hash.ToString());
    // A vote that was not stored is not announced either, as a peer could not fetch it from us.
    if (!AddPaymentVote(vote)) return;
    vote.Relay(connman);
    // Produced blocks bring new votes so often that the stage would never end.
    if (vote.nBlockHeight < g_nStartJPOSHeight) {
        masternodeSync.BumpStageTime("MASTERNODEPAYMENTVOTE");
    }
}

// Queues hashes, not votes; the peer fetches those it lacks. The closing count is sent even when
// it is zero, so the peer gets an answer in that case too.
void CMasternodePayments::Sync(CNode* to, CConnman& connman) const
{
    if (!IsWinnersListSynced()) return;
    int32_t count = 0;
    const int tip = nCachedBlockHeight;
    // With the tip at 1000 this covers 1000 to 1019. Votes for older heights are asked for by
    // block hash instead, as RequestLowDataPaymentBlocks does.
    for (int height = tip; height < tip + MAX_VOTE_BLOCKS_AHEAD; ++height) {
        for (const CMasternodePaymentVote& vote : GetVotes(height)) {
            to->PushInventory(CInv(MSG_MASTERNODE_PAYMENT_VOTE, vote.GetHash()));
            ++count;
        }
    }
    LogPrintMessage("CMasternodePayments::Sync -- Sent %d votes to peer %d\n", count, to->id);
    connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::SYNCSTATUSCOUNT,
                                          int32_t{MASTERNODE_SYNC_MNW}, count);
}

void CMasternodePayments::RequestLowDataPaymentBlocks(CNode* from, CConnman& connman) const
{
    if (!IsMasternodeListSynced()) return;
    // Computed before the locks are taken: GetStorageLimit asks the masternode list, whose lock
    // must come before cs.
    const int beforeWindow = nCachedBlockHeight - GetStorageLimit();

    std::vector<CInv> wanted;
    {
        // The locks end with this scope, so the messages below are sent without them. The order is
        // cs_main first, then cs.
        LOCK2(cs_main, cs);
        // The first pass finds heights without any tally by walking back from the tip; the second
        // finds tallies that have too few votes. A height falls under one of them at most, so no
        // block is asked for twice.
        for (const CBlockIndex* block = chainActive.Tip(); block && block->nHeight > beforeWindow;
             block = block->pprev) {
            if (FindTally(block->nHeight)) continue;
            wanted.emplace_back(MSG_MASTERNODE_PAYMENT_BLOCK, block->GetBlockHash());
        }
        for (const auto& [height, tally] : mapMasternodeBlocks) {
            // Null for heights beyond the tip. Their votes cannot be requested this way, since
            // there is no block hash to name them by.
            const CBlockIndex* block = chainActive[height];
            if (!block || tally.IsWellCovered()) continue;
            wanted.emplace_back(MSG_MASTERNODE_PAYMENT_BLOCK, block->GetBlockHash());
        }
    }
    // Splits the request so that no message exceeds MAX_INV_SZ entries. With a limit of 50000,
    // 120000 blocks would go out as 50000, 50000 and 20000. Nothing is sent when nothing is
    // wanted.
    for (size_t first = 0; first < wanted.size(); first += MAX_INV_SZ) {
        const std::vector<CInv> batch(wanted.begin() + first,
                                      wanted.begin() + std::min(first + MAX_INV_SZ, wanted.size()));
        LogPrintMessage(
            "CMasternodePayments::RequestLowDataPaymentBlocks -- asking peer %d for %d payment "
            "blocks\n",
            from->id, batch.size());
        connman.PushMessageWithVersionAndFlag(from, 0, 0, NetMsgType::GETDATA, batch);
    }
}

void CMasternodePayments::UpdatedBlockTip(const CBlockIndex* tip, CConnman& connman)
{
    if (!tip) return;
    nCachedBlockHeight = tip->nHeight;
    LogPrintCategory("mnpayments",
                     "CMasternodePayments::UpdatedBlockTip -- nCachedBlockHeight=%d\n",
                     tip->nHeight);
    // With the tip at 1000, this node votes for 1010 and the report covers 1009, the height that
    // was voted on one block earlier, so those votes have had time to arrive.
    const int height = tip->nHeight + VOTE_BLOCKS_AHEAD;
    if (LogAcceptCategory("mnpayments")) CheckPreviousBlockVotes(height - 1);
    ProcessBlock(height, connman);
}

// The own vote does not pass through ProcessVote or IsValid, so the conditions on the voter are
// checked here. False means that no vote was cast, which is the normal result for a node outside
// the top ten.
bool CMasternodePayments::ProcessBlock(int height, CConnman& connman)
{
    if (!fMasterNode || fLiteMode || !IsMasternodeListSynced()) return false;

    const COutPoint collateral = activeMasternode.GetCollateralOutpoint();
    // The height comes again when the chain changes, and a second payee would void the first.
    if (!CanVote(collateral, height)) return false;
    int rank = 0;
    // Uses the same depth and minimum version as IsValid does for coming heights, so that peers
    // with the same chain and list find the same rank and accept the vote.
    if (!mnodeman.GetMasternodeRank(collateral, rank, height - PAYMENT_SCORE_DEPTH,
                                    GetMinMasternodePaymentsProto())) {
        LogPrintCategory("mnpayments", "CMasternodePayments::ProcessBlock -- Unknown Masternode\n");
        return false;
    }
    if (rank > PAYMENT_VOTERS_TOTAL) {
        LogPrintCategory("mnpayments",
                         "CMasternodePayments::ProcessBlock -- Masternode not in the top %d (%d)\n",
                         PAYMENT_VOTERS_TOTAL, rank);
        return false;
    }
    LogPrintMessage("CMasternodePayments::ProcessBlock -- Start: nBlockHeight=%d, masternode=%s\n",
                    height, collateral.ToStringShort());

    int candidates = 0;
    masternode_info_t winner;
    if (!mnodeman.GetNextMasternodeInQueueForPayment(height, true, candidates, winner)) {
        LogPrintMessage(
            "CMasternodePayments::ProcessBlock -- ERROR: Failed to find masternode to pay\n");
        return false;
    }
    LogPrintMessage(
        "CMasternodePayments::ProcessBlock -- Masternode found by "
        "GetNextMasternodeInQueueForPayment(): %s\n",
        winner.vin.prevout.ToStringShort());

    // The voter is named by its collateral, but the vote is signed with the masternode key. Peers
    // use the collateral to look up that key in their list.
    CMasternodePaymentVote vote(collateral, height, winner.GetPayee());
    LogPrintMessage("CMasternodePayments::ProcessBlock -- vote: payee=%s, nBlockHeight=%d\n",
                    PayeeToString(vote.payee), height);
    LogPrintMessage("CMasternodePayments::ProcessBlock -- Signing vote\n");
    if (!vote.Sign(activeMasternode.privKeyMasternode, activeMasternode.pubKeyMasternode)) {
        return false;
    }
    LogPrintMessage("CMasternodePayments::ProcessBlock -- AddPaymentVote()\n");
    // Stored before it is relayed, so that peers can fetch it, and so that CanVote refuses a
    // second vote if this height comes again.
    if (!AddPaymentVote(vote)) return false;
    vote.Relay(connman);
    return true;
}

void CMasternodePayments::CheckPreviousBlockVotes(int height)
{
    // Until the votes are synchronised, a missing one says more about this node than about the
    // masternode.
    if (!IsWinnersListSynced()) return;
    // The lines are gathered and logged in one call, which keeps the report together.
    std::string report;
    const auto addLine = [&](const std::string& line) {
        report += "CMasternodePayments::CheckPreviousBlockVotes -- " + line + "\n";
    };
    addLine(tinyformat::format("nPrevBlockHeight=%d, expected voting MNs:", height));

    CMasternodeMan::rank_pair_vec_t ranks;
    // The ranks are fetched before cs is taken, because the list's lock must come first.
    if (!mnodeman.GetMasternodeRanks(ranks, height - PAYMENT_SCORE_DEPTH,
                                     GetMinMasternodePaymentsProto())) {
        addLine("GetMasternodeRanks failed");
        LogPrintStr(report);
        return;
    }

    LOCK(cs);
    // These are pointers into the vote map, so they may be used only while cs is held.
    const auto votes = FindVotes(height);
    for (const auto& [rank, masternode] : ranks) {
        // Relies on the ranks being in ascending order: the first one above 10 ends the search.
        if (rank > PAYMENT_VOTERS_TOTAL) break;
        const COutPoint& voter = masternode.vin.prevout;
        // Stops at the first match, so a voter with two votes for this height is reported with one
        // of them.
        const auto cast = std::ranges::find_if(
            votes, [&](const auto* vote) { return vote->vinVoter.prevout == voter; });
        if (cast == votes.end()) {
            addLine("  " + voter.ToStringShort() + " - no vote received");
            // A new entry starts at zero. The counts are not serialized, so they begin anew with
            // each start of the node, and they grow only while this log category is on.
            ++mapMissedVotes[voter];
        } else {
            addLine("  " + voter.ToStringShort() + " - voted for " + PayeeToString((*cast)->payee));
        }
    }
    addLine("Masternodes which missed a vote in the past:");
    for (const auto& [voter, missed] : mapMissedVotes) {
        addLine(tinyformat::format("  %s: %d", voter.ToStringShort(), missed));
    }
    LogPrintStr(report);
}
