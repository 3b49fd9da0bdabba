#include "quicklock/records.h"

#include "chain/chain.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "consensus/sporkhooks.h"
#include "crypto/hash.h"
#include "keys/message_signer.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "masternode/signing.h"
#include "mempool/locktime.h"
#include "mempool/policy.h"
#include "primitives/payload_class.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/globals.h"
#include "validation/lookups.h"
#include "validation/pool/relayfee.h"

#include <algorithm>
#include <optional>
#include <set>
#include <stdexcept>

namespace
{
constexpr size_t MANY_INPUTS = 100;
// Wallets wait for so many confirmations; one fewer will do, for a node that is a block behind.
constexpr int INPUT_CONFIRMATIONS = 6;
// The voters are drawn by a block that did not exist when the coin was made.
constexpr int RANK_HEIGHT_OFFSET = 4;

// Looks coins up without leaving them in the cache: strangers choose which. Under cs_main.
class PassingCoins
{
public:
    ~PassingCoins()
    {
        for (const uint256& txid : fetched) pcoinsTip->Uncache(txid);
    }

    const CCoins* FindUnspent(const COutPoint& outpoint)
    {
        const bool fNew = payments.insert(outpoint.hash).second;
        if (fNew && !pcoinsTip->HaveCoinsInCache(outpoint.hash)) fetched.push_back(outpoint.hash);
        const CCoins* coins = pcoinsTip->AccessCoins(outpoint.hash);
        if (fNew && coins) nOutputsRead += coins->DynamicMemoryUsage() / sizeof(CTxOut);
        if (nOutputsRead > MAX_OUTPUTS_READ) return nullptr;  // as the pool refuses it
        return coins && coins->IsAvailable(outpoint.n) ? coins : nullptr;
    }

private:
    std::set<uint256> payments;
    std::vector<uint256> fetched;
    size_t nOutputsRead = 0;
};

// The coins that the inputs bring; nothing when one of them is spent or too new.
std::optional<CAmount> SumMatureInputs(const CTransaction& tx)
{
    const int nHeight = chainActive.Height();
    const int nRequired = INPUT_CONFIRMATIONS * ConvertBlockConfirmationsByHeight(nHeight) - 1;
    PassingCoins view;
    CAmount nValueIn = 0;
    for (const CTxIn& in : tx.vin) {
        const CCoins* coins = view.FindUnspent(in.prevout);
        if (!coins) {
            LogPrintCategory("quicklock", "CTxLockRequest::IsValid -- Failed to find UTXO %s\n",
                             in.prevout.ToStringShort());
            return std::nullopt;
        }
        if (const int nAge = nHeight + 1 - coins->nHeight; nAge < nRequired) {
            LogPrintCategory("quicklock",
                             "CTxLockRequest::IsValid -- outpoint %s too new: nTxAge=%d, "
                             "nConfirmationsRequired=%d, txid=%s\n",
                             in.prevout.ToStringShort(), nAge, nRequired, tx.GetHash().ToString());
            return std::nullopt;
        }
        // One coin may be named any number of times, so the sum stops before it can overflow.
        const CTxOut& spent = coins->vout[in.prevout.n];
        if (BringsCoins(spent) && nValueIn <= MAX_MONEY) nValueIn += spent.nValue;
    }
    return nValueIn;
}

// Nothing when an amount is out of range.
std::optional<CAmount> SumOutputs(const CTransaction& tx)
{
    try {
        return tx.GetValueOut(false);
    } catch (const std::runtime_error& e) {
        LogPrintCategory("quicklock", "CTxLockRequest::IsValid -- %s\n", e.what());
        return std::nullopt;
    }
}

CAmount GetFeeForVotes(size_t nInputs)
{
    constexpr CAmount FEE_PER_INPUT = 100000;
    constexpr CAmount LOW_FEE_PER_INPUT = 10000;
    const CAmount perInput = fVIP0001ActiveAtTip ? LOW_FEE_PER_INPUT : FEE_PER_INPUT;
    return perInput * std::max<CAmount>(1, nInputs);
}

CAmount GetMaxLockValue()
{
    const int64_t nCoins = GetSporkValue(SPORK_5_QUICKLOCK_MAX_VALUE);
    return std::clamp<int64_t>(nCoins, 0, MAX_MONEY / COIN) * COIN;
}
}  // namespace

bool GetLockVoterRank(const COutPoint& masternode, int nCoinHeight, int& nRankRet)
{
    return mnodeman.GetMasternodeRank(masternode, nRankRet, nCoinHeight + RANK_HEIGHT_OFFSET,
                                      MIN_QUICKLOCK_PROTO_VERSION);
}

CAmount GetLockFee(size_t nInputs, size_t nBytes)
{
    // Not this node's own rate, which its owner may have changed.
    return std::max(GetFeeForVotes(nInputs),
                    GetDefaultRelayFee(fVIP0001ActiveAtTip).GetFee(nBytes));
}

static bool IsLockableWithFee(const CTransaction& tx, CAmount nLeastFee)
{
    if (tx.vout.empty()) return false;
    if (tx.vin.size() > MANY_INPUTS) {
        LogPrintCategory("quicklock", "CTxLockRequest::IsValid -- WARNING: Too many inputs: tx=%s",
                         tx.ToString());
    }
    LOCK(cs_main);
    if (!CheckFinalTx(tx)) {
        LogPrintCategory("quicklock", "CTxLockRequest::IsValid -- Transaction is not final: tx=%s",
                         tx.ToString());
        return false;
    }
    const std::optional<CAmount> nValueIn = SumMatureInputs(tx);
    if (!nValueIn) return false;
    if (*nValueIn > GetMaxLockValue()) {
        LogPrintCategory(
            "quicklock",
            "CTxLockRequest::IsValid -- Transaction value too high: nValueIn=%d, tx=%s", *nValueIn,
            tx.ToString());
        return false;
    }
    const std::optional<CAmount> nValueOut = SumOutputs(tx);
    if (!nValueOut) return false;
    if (const CAmount nFee = *nValueIn - *nValueOut; nFee < nLeastFee) {
        LogPrintCategory("quicklock",
                         "CTxLockRequest::IsValid -- did not include enough fees in transaction: "
                         "fees=%d, tx=%s",
                         nFee, tx.ToString());
        return false;
    }
    return true;
}

bool IsLockable(const CTransaction& tx)
{
    return IsLockableWithFee(tx, GetFeeForVotes(tx.vin.size()));
}

bool DeservesVotes(const CTransaction& tx)
{
    return IsLockableWithFee(
        tx, GetLockFee(tx.vin.size(), ::GetSerializeSize(tx, SER_NETWORK, PROTOCOL_VERSION)));
}

int GetMaxSignatures(const CTransaction& tx)
{
    return static_cast<int>(tx.vin.size()) * QUICKLOCK_VOTERS;
}

LockAge::LockAge() : nTimeCreated(GetSteadyTime()) {}

bool LockAge::IsOlderThan(int64_t nSeconds) const
{
    return GetSteadyTime() - nTimeCreated > nSeconds;
}

bool LockAge::IsExpired(int nHeight) const
{
    return nConfirmedHeight != -1 &&
           nHeight - nConfirmedHeight > Params().GetConsensus().nQuicklockKeepBlocks;
}

uint256 CTxLockVote::GetHash() const
{
    CHashWriter hasher(SER_GETHASH, PROTOCOL_VERSION);
    hasher << txHash << outpoint << outpointMasternode;
    return hasher.GetHash();
}

std::string CTxLockVote::GetSignedText() const
{
    return txHash.ToString() + outpoint.ToStringShort();
}

bool CTxLockVote::Sign()
{
    return SignAndVerify("CTxLockVote::Sign", GetSignedText(), activeMasternode.privKeyMasternode,
                         activeMasternode.pubKeyMasternode, vchMasternodeSig);
}

bool CTxLockVote::CheckSignature()
{
    masternode_info_t info;
    if (!mnodeman.GetMasternodeInfo(outpointMasternode, info)) {
        LogPrintMessage("CTxLockVote::CheckSignature -- Unknown Masternode: masternode=%s\n",
                        outpointMasternode.ToString());
        return false;
    }
    // The signed text does not name the masternode, and any wallet can announce one with the key of
    // another. Only a ping proves that it holds the key.
    if (info.nLastPingTime == 0) return false;
    std::string error;
    if (CMessageSigner::VerifyMessage(info.pubKeyMasternode, vchMasternodeSig, GetSignedText(),
                                      error)) {
        signer = info.pubKeyMasternode.GetID();
        return true;
    }
    LogPrintMessage("CTxLockVote::CheckSignature -- VerifyMessage() failed, error: %s\n", error);
    return false;
}

bool CTxLockVote::IsValid(CNode* from, CConnman& connman)
{
    const std::string voter = outpointMasternode.ToStringShort();
    if (!mnodeman.Has(outpointMasternode)) {
        LogPrintCategory("quicklock", "CTxLockVote::IsValid -- Unknown masternode %s\n", voter);
        mnodeman.AskForMN(from, outpointMasternode, connman);
        return false;
    }
    // Before the rank: a stranger must not make the node sort its list for any height he likes.
    if (!CheckSignature()) {
        LogPrintMessage("CTxLockVote::IsValid -- Signature invalid\n");
        return false;
    }

    LOCK(cs_main);
    const int nCoinHeight = GetUTXOHeight(outpoint);
    if (nCoinHeight < 0) {
        LogPrintCategory("quicklock", "CTxLockVote::IsValid -- Failed to find UTXO %s\n",
                         outpoint.ToStringShort());
        return false;
    }
    int nRank = 0;
    if (!GetLockVoterRank(outpointMasternode, nCoinHeight, nRank)) {
        LogPrintCategory("quicklock",
                         "CTxLockVote::IsValid -- Can't calculate rank for masternode %s\n", voter);
        return false;
    }
    LogPrintCategory("quicklock", "CTxLockVote::IsValid -- Masternode %s, rank=%d\n", voter, nRank);
    if (nRank <= QUICKLOCK_VOTERS) return true;
    LogPrintCategory(
        "quicklock",
        "CTxLockVote::IsValid -- Masternode %s is not in the top %d (%d), vote hash=%s\n", voter,
        QUICKLOCK_VOTERS, nRank, GetHash().ToString());
    return false;
}

void CoinVoters::Note(const CTxLockVote& vote)
{
    const auto known = std::ranges::find_if(voters, [&](const Voter& voter) {
        return voter.masternode == vote.outpointMasternode && voter.signer == vote.signer;
    });
    if (known == voters.end()) {
        voters.push_back({vote.outpointMasternode, vote.signer, vote.txHash});
    } else if (known->txid != vote.txHash) {
        known->txid.SetNull();
    }
}

bool CoinVoters::StandBehind(const CountedVote& vote, const uint256& txid) const
{
    bool fKnown = false;
    for (const Voter& voter : voters) {
        // By both, since a masternode may change its key, and several may have the same.
        if (voter.masternode != vote.masternode && voter.signer != vote.signer) continue;
        if (voter.txid != txid) return false;
        fKnown = true;
    }
    return fKnown;
}

bool COutPointLock::AddVote(const CTxLockVote& vote)
{
    if (HasMasternodeVoted(vote.outpointMasternode)) return false;
    nSigners += std::ranges::count(votes, vote.signer, &CountedVote::signer) == 0;
    votes.push_back({vote, vote.outpointMasternode, vote.signer});
    return true;
}

const CountedVote* COutPointLock::FindVote(const COutPoint& masternode) const
{
    const auto found = std::ranges::find(votes, masternode, &CountedVote::masternode);
    return found == votes.end() ? nullptr : &*found;
}

int COutPointLock::CountVotes() const
{
    return fAttacked ? 0 : nSigners;
}

bool COutPointLock::HasBacking(const CoinVoters& voters, const uint256& txid) const
{
    std::set<CKeyID> standing;
    for (const CountedVote& vote : votes) {
        if (voters.StandBehind(vote, txid)) standing.insert(vote.signer);
    }
    return standing.size() >= QUICKLOCK_VOTES_REQUIRED;
}

bool CTxLockCandidate::Spends(const COutPoint& outpoint) const
{
    return request && std::ranges::any_of(request->vin,
                                          [&](const CTxIn& in) { return in.prevout == outpoint; });
}

COutPointLock& CTxLockCandidate::GetTally(const COutPoint& outpoint)
{
    return mapOutPointLocks.try_emplace(outpoint, outpoint).first->second;
}

bool CTxLockCandidate::HasMasternodeVoted(const COutPoint& outpoint,
                                          const COutPoint& masternode) const
{
    const auto tally = mapOutPointLocks.find(outpoint);
    return tally != mapOutPointLocks.end() && tally->second.HasMasternodeVoted(masternode);
}

int CTxLockCandidate::CountVotes() const
{
    int nVotes = 0;
    for (const auto& [outpoint, tally] : mapOutPointLocks) nVotes += tally.CountVotes();
    return nVotes;
}

bool CTxLockCandidate::IsFullyVoted() const
{
    return request && std::ranges::all_of(request->vin, [this](const CTxIn& in) {
               const auto tally = mapOutPointLocks.find(in.prevout);
               return tally != mapOutPointLocks.end() && tally->second.IsReady();
           });
}
