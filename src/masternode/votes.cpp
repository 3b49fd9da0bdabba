// One vote, the tally of one height, and the window of tallies.
#include "masternode/votes.h"

#include "chain/synchooks.h"
#include "consensus/sporkhooks.h"
#include "crypto/hash.h"
#include "keys/address.h"
#include "masternode/list.h"
#include "script/hex_text.h"
#include "script/standard.h"
#include "util/log.h"
#include "validation/lookups.h"
#include "validation/objections.h"

#include <algorithm>

CMasternodePayments mnpayments;

namespace
{
// Heights of votes that are kept: so many for each masternode, and never fewer than so many.
constexpr float STORAGE_COEFFICIENT = 1.25f;
constexpr int MIN_STORED_BLOCKS = 5000;
// What a height has on average when all is well.
constexpr int AVERAGE_VOTES = (PAYMENT_VOTERS_TOTAL + PAYMENT_VOTES_REQUIRED) / 2;
// GetScheduledPayees looks at the tip and this many heights after it.
constexpr int SCHEDULED_BLOCKS_AHEAD = 8;
}  // namespace

std::string PayeeToString(const CScript& payee)
{
    CTxDestination destination;
    ExtractDestination(payee, destination);
    return CQuenaryAddress(destination).ToString();
}

// The signature isn't covered, so signing a vote doesn't change its hash. The payee is, so a voter
// who names two payees at one height yields two hashes, and duplicates by hash alone don't reveal
// that.
uint256 CMasternodePaymentVote::GetHash() const
{
    CHashWriter writer(SER_GETHASH, PROTOCOL_VERSION);
    writer << payee << nBlockHeight << vinVoter.prevout;
    return writer.GetHash();
}

std::string CMasternodePaymentVote::GetSignedText() const
{
    return vinVoter.prevout.ToStringShort() + std::to_string(nBlockHeight) + ScriptToAsmStr(payee);
}

// Appends without looking for duplicates: AddPaymentVote has already turned away a hash that is
// stored. It leaves nVoid alone, so FindVoidVotes must run afterwards.
void CMasternodeBlockPayees::AddPayee(const CMasternodePaymentVote& vote)
{
    const auto known = std::ranges::find(vecPayees, vote.payee, &CMasternodePayee::payee);
    if (known == vecPayees.end()) {
        vecPayees.push_back({vote.payee, {vote.GetHash()}});
    } else {
        known->vecVoteHashList.push_back(vote.GetHash());
    }
}

bool CMasternodeBlockPayees::GetBestPayee(CScript& payee) const
{
    // On a tie the first maximum wins, which is the candidate whose first vote arrived earliest
    // here, so nodes may differ. If nothing counts, payee stays untouched.
    const auto best = std::ranges::max_element(vecPayees, {}, &CMasternodePayee::GetVoteCount);
    if (best == vecPayees.end() || best->GetVoteCount() == 0) {
        LogPrintCategory(
            "mnpayments",
            "CMasternodeBlockPayees::GetBestPayee -- ERROR: couldn't find any payee\n");
        return false;
    }
    payee = best->payee;
    return true;
}

bool CMasternodeBlockPayees::IsWellCovered() const
{
    int total = 0;
    for (const CMasternodePayee& candidate : vecPayees) {
        if (candidate.GetVoteCount() >= PAYMENT_VOTES_REQUIRED) return true;
        total += candidate.GetVoteCount();
    }
    // Without a clear winner, enough votes spread over several payees also suffice. If there were
    // 10 voters and 6 votes required, the bound would be 8: splits of 5 and 3 pass, 4 and 3 don't.
    return total >= AVERAGE_VOTES;
}

int CMasternodePayments::GetMinMasternodePaymentsProto() const
{
    return IsSporkActive(SPORK_10_MASTERNODE_PAY_UPDATED_NODES) ? UPDATED_PAYMENT_PROTO_VERSION
                                                                : MIN_PAYMENT_PROTO_VERSION;
}

int CMasternodePayments::GetStorageLimit() const
{
    // 6000 masternodes give 7500 heights; 3000 would give 3750 and are raised to 5000.
    return std::max(static_cast<int>(mnodeman.size() * STORAGE_COEFFICIENT), MIN_STORED_BLOCKS);
}

bool CMasternodePayments::AddPaymentVote(const CMasternodePaymentVote& vote)
{
    uint256 scoreBlock;
    // Voters are ranked by an earlier block; while its hash is unknown here, the vote is refused
    // and nothing is stored.
    if (!GetBlockHash(scoreBlock, vote.nBlockHeight - PAYMENT_SCORE_DEPTH)) return false;

    // The input's script and sequence are neither hashed nor signed: any peer that relays the vote
    // can pad them.
    CMasternodePaymentVote plain(vote.vinVoter.prevout, vote.nBlockHeight, vote.payee);
    plain.vchSig = vote.vchSig;

    // Held from the count to the tally, so that two threads can't both pass the voter's limit.
    // CountVotesOf locks cs again, so the mutex must stay recursive.
    LOCK(cs);
    if (CountVotesOf(vote.vinVoter.prevout, vote.nBlockHeight) == MAX_VOTES_PER_VOTER) return false;
    // A known hash must stop here, or the tally below would count the vote twice.
    if (!mapMasternodePaymentVotes.emplace(vote.GetHash(), std::move(plain)).second) return false;
    CMasternodeBlockPayees& tally = mapMasternodeBlocks[vote.nBlockHeight];
    tally.nBlockHeight = vote.nBlockHeight;
    tally.AddPayee(vote);
    // Must follow AddPayee, since the new vote can also void earlier ones by the same voter.
    FindVoidVotes(tally);
    ReviewObjections();
    return true;
}

bool CMasternodePayments::HasVerifiedPaymentVote(const uint256& hash) const
{
    LOCK(cs);
    return mapMasternodePaymentVotes.contains(hash);
}

// Takes no lock and returns pointers into the vote map, so the caller must hold cs until it is
// done with them. Hashes in the tally whose vote is no longer stored are skipped.
std::vector<const CMasternodePaymentVote*> CMasternodePayments::FindVotes(int height) const
{
    std::vector<const CMasternodePaymentVote*> votes;
    const CMasternodeBlockPayees* tally = FindTally(height);
    if (!tally) return votes;
    for (const CMasternodePayee& candidate : tally->vecPayees) {
        for (const uint256& hash : candidate.vecVoteHashList) {
            const auto found = mapMasternodePaymentVotes.find(hash);
            if (found != mapMasternodePaymentVotes.end()) votes.push_back(&found->second);
        }
    }
    return votes;
}

const CMasternodeBlockPayees* CMasternodePayments::FindTally(int height) const
{
    const auto found = mapMasternodeBlocks.find(height);
    return found == mapMasternodeBlocks.end() ? nullptr : &found->second;
}

int CMasternodePayments::CountVotesOf(const COutPoint& voter, int height) const
{
    LOCK(cs);
    return std::ranges::count_if(FindVotes(height), [&](const CMasternodePaymentVote* vote) {
        return vote->vinVoter.prevout == voter;
    });
}

// A voter who names more than one payee at a height loses all of those votes. If one voter names A
// and B, each gets one void vote; naming C as well voids one for each of the three.
void CMasternodePayments::FindVoidVotes(CMasternodeBlockPayees& tally) const
{
    std::map<COutPoint, std::vector<CMasternodePayee*>> named;
    for (CMasternodePayee& candidate : tally.vecPayees) {
        // The count starts afresh, so running this after every new vote doesn't add the same void
        // votes again.
        candidate.nVoid = 0;
        for (const uint256& hash : candidate.vecVoteHashList) {
            const auto vote = mapMasternodePaymentVotes.find(hash);
            if (vote == mapMasternodePaymentVotes.end()) continue;
            named[vote->second.vinVoter.prevout].push_back(&candidate);
        }
    }
    for (const auto& [voter, candidates] : named) {
        // A voter's hash for one payee is unique at a height, so a longer list means different
        // payees, not a repeated vote.
        if (candidates.size() == 1) continue;
        for (CMasternodePayee* candidate : candidates) ++candidate->nVoid;
    }
}

// Returns a copy, which stays valid after cs is released even if the vote is removed.
std::optional<CMasternodePaymentVote> CMasternodePayments::GetVote(const uint256& hash) const
{
    LOCK(cs);
    const auto found = mapMasternodePaymentVotes.find(hash);
    if (found == mapMasternodePaymentVotes.end()) return std::nullopt;
    return found->second;
}

std::vector<CMasternodePaymentVote> CMasternodePayments::GetVotes(int height) const
{
    LOCK(cs);
    std::vector<CMasternodePaymentVote> votes;
    for (const CMasternodePaymentVote* vote : FindVotes(height)) votes.push_back(*vote);
    return votes;
}

bool CMasternodePayments::HasVotes(int height) const
{
    LOCK(cs);
    // Tells only that a tally exists; its votes may all be void, and GetBlockPayee can still fail.
    return FindTally(height) != nullptr;
}

bool CMasternodePayments::GetBlockPayee(int height, CScript& payee) const
{
    LOCK(cs);
    const CMasternodeBlockPayees* tally = FindTally(height);
    return tally && tally->GetBestPayee(payee);
}

std::vector<CScript> CMasternodePayments::GetPayeesWithVotes(int height, int leastVotes) const
{
    LOCK(cs);
    std::vector<CScript> payees;
    const CMasternodeBlockPayees* tally = FindTally(height);
    if (!tally) return payees;
    for (const CMasternodePayee& candidate : tally->vecPayees) {
        // Several payees can qualify, in the order of their first votes.
        if (candidate.GetVoteCount() >= leastVotes) payees.push_back(candidate.payee);
    }
    return payees;
}

std::set<CScript> CMasternodePayments::GetScheduledPayees(int exceptHeight) const
{
    std::set<CScript> payees;
    // An empty set can therefore also mean that the list isn't synced yet.
    if (!IsMasternodeListSynced()) return payees;
    LOCK(cs);
    const int tip = nCachedBlockHeight;
    // With the tip at 1000 this covers 1000 to 1008, both included, less exceptHeight.
    for (int height = tip; height <= tip + SCHEDULED_BLOCKS_AHEAD; ++height) {
        CScript payee;
        if (height != exceptHeight && GetBlockPayee(height, payee)) payees.insert(payee);
    }
    return payees;
}

bool CMasternodePayments::IsEnoughData() const
{
    const size_t limit = GetStorageLimit();
    LOCK(cs);
    // Both must exceed their bound: many heights with few votes each aren't enough, nor are many
    // votes on few heights.
    return mapMasternodeBlocks.size() > limit &&
           mapMasternodePaymentVotes.size() > limit * AVERAGE_VOTES;
}

void CMasternodePayments::CheckAndRemove()
{
    if (!IsBlockchainSynced()) return;
    // At height 100000 with a limit of 5000, 95000 is the oldest height kept.
    const int firstKept = nCachedBlockHeight - GetStorageLimit();

    LOCK(cs);
    // Votes are keyed by hash, so the whole map is searched; tallies are keyed by height and go as
    // one range. Both use firstKept under one lock, so no kept tally loses votes here.
    std::erase_if(mapMasternodePaymentVotes, [&](const auto& stored) {
        const int height = stored.second.nBlockHeight;
        if (height >= firstKept) return false;
        LogPrintCategory("mnpayments",
                         "CMasternodePayments::CheckAndRemove -- Removing old Masternode payment: "
                         "nBlockHeight=%d\n",
                         height);
        return true;
    });
    mapMasternodeBlocks.erase(mapMasternodeBlocks.begin(),
                              mapMasternodeBlocks.lower_bound(firstKept));
    LogPrintMessage("CMasternodePayments::CheckAndRemove -- %s\n", ToString());
}

void CMasternodePayments::DropUnverifiedVotes()
{
    // Removes the votes without a signature but leaves the tallies as they are, so hashes may
    // remain there that lead to no vote; FindVotes and FindVoidVotes skip them.
    std::erase_if(mapMasternodePaymentVotes,
                  [](const auto& stored) { return stored.second.vchSig.empty(); });
}

void CMasternodePayments::Clear()
{
    // One lock for both maps, so no reader sees tallies whose votes are already gone.
    LOCK(cs);
    mapMasternodePaymentVotes.clear();
    mapMasternodeBlocks.clear();
}

std::string CMasternodePayments::ToString() const
{
    LOCK(cs);
    return tinyformat::format("Votes: %d, Blocks: %d", mapMasternodePaymentVotes.size(),
                              mapMasternodeBlocks.size());
}
