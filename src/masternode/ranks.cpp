// The two orders of the list: by score against a block, and by how long each has waited for pay.

#include "masternode/list.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "masternode/queue.h"
#include "masternode/votes.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/random.h"
#include "validation/globals.h"
#include "validation/lookups.h"

#include <algorithm>

namespace
{
// Votes for the coming blocks, verifications and transaction locks each use a handful of heights.
constexpr size_t KEPT_SCORE_ORDERS = 48;

bool HasRank(const CMasternode& mn, int nMinProtocol)
{
    return mn.nProtocolVersion >= nMinProtocol && !mn.IsOutpointSpent();
}
}  // namespace

const CMasternodeMan::ScoreOrder& CMasternodeMan::GetScoreOrder(const uint256& blockHash) const
{
    const bool fVIP0001 = fVIP0001WasLockedIn;
    const auto kept = std::ranges::find_if(scoreOrders, [&](const ScoreOrder& order) {
        return order.blockHash == blockHash && order.fVIP0001 == fVIP0001;
    });
    if (kept != scoreOrders.end()) {
        scoreOrders.splice(scoreOrders.begin(), scoreOrders, kept);
        return scoreOrders.front();
    }

    std::vector<std::pair<arith_uint256, const CMasternode*>> scores;
    scores.reserve(mapMasternodeEntries.size());
    for (const auto& [outpoint, mn] : mapMasternodeEntries) {
        scores.emplace_back(mn.CalculateScore(blockHash), &mn);
    }
    std::ranges::sort(scores, [](const auto& a, const auto& b) {
        if (a.first != b.first) return a.first > b.first;
        return b.second->vin.prevout < a.second->vin.prevout;
    });

    if (scoreOrders.size() == KEPT_SCORE_ORDERS) scoreOrders.pop_back();
    ScoreOrder& order = scoreOrders.emplace_front(ScoreOrder{blockHash, fVIP0001, {}});
    order.entries.reserve(scores.size());
    for (const auto& [score, pmn] : scores) order.entries.push_back(pmn);
    return order;
}

// Null when there are no ranks. Under cs_main and the list's lock, like the next.
const CMasternodeMan::ScoreOrder* CMasternodeMan::GetScoreOrderAt(const char* caller,
                                                                  int nBlockHeight) const
{
    if (!IsMasternodeListSynced()) return nullptr;
    uint256 blockHash;
    if (GetBlockHash(blockHash, nBlockHeight)) return &GetScoreOrder(blockHash);
    LogPrintMessage("CMasternodeMan::%s -- ERROR: GetBlockHash() failed at nBlockHeight %d\n",
                    caller, nBlockHeight);
    return nullptr;
}

std::vector<const CMasternode*> CMasternodeMan::GetRanked(int nBlockHeight, int nMinProtocol) const
{
    std::vector<const CMasternode*> ranked;
    const ScoreOrder* order = GetScoreOrderAt("GetMasternodeRanks", nBlockHeight);
    if (!order) return ranked;
    nMinProtocol = ResolveProtocol(nMinProtocol);
    for (const CMasternode* pmn : order->entries) {
        if (HasRank(*pmn, nMinProtocol)) ranked.push_back(pmn);
    }
    return ranked;
}

bool CMasternodeMan::GetMasternodeRank(const COutPoint& outpoint, int& nRankRet, int nBlockHeight,
                                       int nMinProtocol) const
{
    nRankRet = -1;
    LOCK2(cs_main, cs);
    nMinProtocol = ResolveProtocol(nMinProtocol);
    // Before the order, so that an invented outpoint costs no ranking.
    const CMasternode* wanted = FindEntry(outpoint);
    if (!wanted || !HasRank(*wanted, nMinProtocol)) return false;
    const ScoreOrder* order = GetScoreOrderAt("GetMasternodeRank", nBlockHeight);
    if (!order) return false;
    nRankRet =
        1 + std::count_if(order->entries.begin(), std::ranges::find(order->entries, wanted),
                          [&](const CMasternode* pmn) { return HasRank(*pmn, nMinProtocol); });
    return true;
}

bool CMasternodeMan::GetMasternodeRanks(rank_pair_vec_t& ranksRet, int nBlockHeight,
                                        int nMinProtocol) const
{
    ranksRet.clear();
    LOCK2(cs_main, cs);
    const std::vector<const CMasternode*> ranked = GetRanked(nBlockHeight, nMinProtocol);
    ranksRet.reserve(ranked.size());
    for (const CMasternode* pmn : ranked) ranksRet.emplace_back(ranksRet.size() + 1, *pmn);
    return !ranksRet.empty();
}

std::vector<const CMasternode*> CMasternodeMan::GetPaymentCandidates(int nBlockHeight,
                                                                     bool fFilterSigTime,
                                                                     int nMnCount) const
{
    const int nMinProtocol = mnpayments.GetMinMasternodePaymentsProto();
    const std::set<CScript> scheduled = mnpayments.GetScheduledPayees(nBlockHeight);
    const double now = GetAdjustedTime();

    std::vector<const CMasternode*> candidates;
    for (const auto& [outpoint, mn] : mapMasternodeEntries) {
        if (!mn.IsEnabled() || mn.nProtocolVersion < nMinProtocol) continue;
        if (scheduled.contains(mn.GetPayee())) continue;
        if (fFilterSigTime && mn.sigTime + nMnCount * QUEUE_MINUTES_PER_MASTERNODE * 60 > now)
            continue;
        if (GetUTXOConfirmations(outpoint) >= nMnCount) candidates.push_back(&mn);
    }
    return candidates;
}

bool CMasternodeMan::GetNextMasternodeInQueueForPayment(int nBlockHeight, bool fFilterSigTime,
                                                        int& nCountRet,
                                                        masternode_info_t& infoRet) const
{
    infoRet = masternode_info_t();
    nCountRet = 0;
    if (!IsWinnersListSynced()) return false;

    LOCK2(cs_main, cs);
    const int nMnCount = CountMasternodes();
    auto candidates = GetPaymentCandidates(nBlockHeight, fFilterSigTime, nMnCount);
    // After an upgrade of the whole network nearly all are new.
    if (fFilterSigTime && std::ssize(candidates) < nMnCount / 3) {
        candidates = GetPaymentCandidates(nBlockHeight, false, nMnCount);
    }
    nCountRet = static_cast<int>(candidates.size());

    uint256 blockHash;
    if (!GetBlockHash(blockHash, nBlockHeight - PAYMENT_SCORE_DEPTH)) {
        LogPrintMessage(
            "CMasternode::GetNextMasternodeInQueueForPayment -- ERROR: GetBlockHash() "
            "failed at nBlockHeight %d\n",
            nBlockHeight - PAYMENT_SCORE_DEPTH);
        return false;
    }

    // A draw among the tenth of the network that has waited longest.
    std::ranges::sort(candidates, [](const CMasternode* a, const CMasternode* b) {
        if (a->nLastPaidBlock != b->nLastPaidBlock) return a->nLastPaidBlock < b->nLastPaidBlock;
        return a->vin.prevout < b->vin.prevout;
    });
    candidates.resize(std::min(nCountRet, std::max(1, nMnCount / 10)));
    arith_uint256 bestScore;
    for (const CMasternode* pmn : candidates) {
        const arith_uint256 score = pmn->CalculateScore(blockHash);
        if (score <= bestScore) continue;
        bestScore = score;
        infoRet = pmn->GetInfo();
    }
    return infoRet.fValid;
}

bool CMasternodeMan::GetNextMasternodeInQueueForPayment(bool fFilterSigTime, int& nCountRet,
                                                        masternode_info_t& infoRet) const
{
    LOCK2(cs_main, cs);
    return GetNextMasternodeInQueueForPayment(nCachedBlockHeight, fFilterSigTime, nCountRet,
                                              infoRet);
}

masternode_info_t CMasternodeMan::FindRandomNotInVec(const std::vector<COutPoint>& vecToExclude,
                                                     int nProtocolVersion) const
{
    LOCK(cs);
    nProtocolVersion = ResolveProtocol(nProtocolVersion);
    const int nEnabled = CountEnabled(nProtocolVersion);
    const int nChoices = nEnabled - static_cast<int>(vecToExclude.size());
    LogPrintMessage(
        "CMasternodeMan::FindRandomNotInVec -- %d enabled masternodes, %d masternodes "
        "to choose from\n",
        nEnabled, nChoices);
    if (nChoices < 1) return masternode_info_t();

    // Fewer are excluded than enabled, so at least one remains.
    const std::set<COutPoint> excluded(vecToExclude.begin(), vecToExclude.end());
    std::vector<const CMasternode*> choices;
    for (const auto& [outpoint, mn] : mapMasternodeEntries) {
        if (mn.IsEnabled() && mn.nProtocolVersion >= nProtocolVersion &&
            !excluded.contains(outpoint)) {
            choices.push_back(&mn);
        }
    }
    const CMasternode& chosen = *choices[GetRand(choices.size())];
    LogPrintCategory("masternode", "CMasternodeMan::FindRandomNotInVec -- found, masternode=%s\n",
                     chosen.vin.prevout.ToStringShort());
    return chosen.GetInfo();
}
