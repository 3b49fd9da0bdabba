// One pass of a selection: whether it may run, and whom it seats.
#include "consensus/heights.h"
#include "jpos/order.h"
#include "jpos/selection.h"
#include "masternode/local.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/payee_feed.h"

bool HasPayeeHistory(int height)
{
    const int start = g_nLocalStartSavePayeeHeight;
    if (height - start >= g_nCanSelectMasternodeHeight || start == g_nSaveMasternodePayeeHeight) {
        return true;
    }
    LogPrintMessage(
        "JPOS_Warning:local start save masternode height(%d) minus curr height(%d) less than "
        "masternode can be select height(%d),default save masternode payee height:%d\n",
        start, height, g_nCanSelectMasternodeHeight, g_nSaveMasternodePayeeHeight);
    return false;
}

namespace
{
class Pass
{
public:
    Pass(int seats, SPORK_SELECT_LOOP kind, JposSelection& selection)
        : seats(seats), kind(kind), selection(selection)
    {
    }

    // False when there are too few candidates.
    bool Run();

private:
    bool IsOfficial() const
    {
        return kind == SELECT_OFFICIAL || kind == SELECT_OFFICIAL_AFTER_TIMEOUTS;
    }
    JposTier Admit() const;
    bool SeatOfficial(JposTier candidates);
    bool SeatGeneral(const JposTier& candidates);
    void LogNewLoop(const std::array<int, JPOS_TIERS>& sizes,
                    const std::array<TierSeats, JPOS_TIERS>& division) const;
    // The location names the tier, if there is one.
    void Seat(const JposCandidate& mn, const std::string& location);

    const int seats;
    const SPORK_SELECT_LOOP kind;
    JposSelection& selection;
    std::vector<JposProducer>& producers = selection.loop.producers;
};

bool Pass::Run()
{
    if (IsOfficial()) LogPrintMessage("JPOS_Message:Spork message select official master node\n");
    JposTier candidates = Admit();
    if (candidates.empty()) {
        LogPrintMessage("JPOS_Error:meeted mapMasternodes is empty,actual masternode map size:%d\n",
                        selection.candidates.nListed);
        return false;
    }
    return IsOfficial() ? SeatOfficial(std::move(candidates)) : SeatGeneral(candidates);
}

JposTier Pass::Admit() const
{
    JposTier admitted;
    for (const JposCandidate& mn : selection.candidates.entries) {
        const bool seatedAlready = kind == SELECT_BESIDE_OFFICIAL && mn.fOfficial;
        if (IsOfficial() ? mn.fOfficial : mn.fGeneral && !seatedAlready) admitted.push_back(&mn);
    }
    return admitted;
}

bool Pass::SeatOfficial(JposTier candidates)
{
    SortMasternodeByScore(candidates, selection.scoreTime, "Official");
    candidates.resize(std::min<size_t>(seats, candidates.size()));
    for (const JposCandidate* mn : candidates) Seat(*mn, "");
    if (seats != g_nMasternodeJPosCount || std::ssize(producers) >= g_nMasternodeMinCount) {
        return true;
    }
    LogPrintMessage(
        "JPOS_Error: tmpVecResultMasternodes size less than masternode min count,"
        "tmpVecResultMasternodes size:%d,g_nMasternodeMinCount:%d\n",
        producers.size(), g_nMasternodeMinCount);
    return false;
}

bool Pass::SeatGeneral(const JposTier& candidates)
{
    constexpr const char* LABELS[JPOS_TIERS] = {"L1", "L2", "L3"};
    std::array<JposTier, JPOS_TIERS> tiers = SplitIntoTiers(candidates, selection.height);
    std::array<int, JPOS_TIERS> sizes;
    for (size_t i = 0; i < JPOS_TIERS; ++i) {
        SortMasternodeByScore(tiers[i], selection.scoreTime, LABELS[i]);
        sizes[i] = tiers[i].size();
    }
    const std::array<TierSeats, JPOS_TIERS> division = DivideSeats(sizes, seats);

    const int seated = producers.size();
    if (std::ssize(candidates) + seated < g_nMasternodeMinCount) {
        LogPrintMessage(
            "JPOS_Error:mnSize less than masternode min count,mnSize:%d,nSporkLoop1Size:%d,"
            "g_nMasternodeMinCount:%d,nFullMasternode:%d,nMeetedMasternode:%d,payeeInfoCount:%d,"
            "nP1:%d,nP2:%d,nP3:%d,mapMasternodesL1:%d,mapMasternodesL2:%d,mapMasternodesL3:%d\n",
            candidates.size(), seated, g_nMasternodeMinCount, selection.candidates.nListed,
            candidates.size(), selection.candidates.nPayees, division[0].share, division[1].share,
            division[2].share, sizes[0], sizes[1], sizes[2]);
        return false;
    }

    LogNewLoop(sizes, division);
    for (size_t i = 0; i < JPOS_TIERS; ++i) {
        const TierSeats& tier = division[i];
        if (i + 1 < JPOS_TIERS && tier.share + tier.increase > sizes[i]) {
            LogPrintMessage("JPOS_Error:nP%d:%d,nP%dIncrease:%d,vec%dSize:%d\n", i + 1, tier.share,
                            i + 1, tier.increase, i + 1, sizes[i]);
        }
        const std::string location = tinyformat::format("location:P%d,", i + 1);
        for (int n = 0; n < tier.taken; ++n) Seat(*tiers[i][n], location);
    }
    return true;
}

void Pass::LogNewLoop(const std::array<int, JPOS_TIERS>& sizes,
                      const std::array<TierSeats, JPOS_TIERS>& division) const
{
    const auto& [p1, p2, p3] = division;
    const int admitted = sizes[0] + sizes[1] + sizes[2];
    const int64_t start = selection.loop.nStartTimeMS / 1000;
    LogPrintMessage(
        "JPOS_Message:start new loop,local info:%s,currHeight:%d,startNewLoopTime:%lld(%s),select "
        "%d masternode,min online masternode count:%d,nRemainNum:%d,intervalHeight:%d,mnSize:%d,"
        "g_nMasternodeMinCount:%d,nFullMasternode:%d,nMeetedMasternode:%d,payeeInfoCount:%d,"
        "mapMasternodesL1:%d,mapMasternodesL2:%d,mapMasternodesL3:%d,nP1:%d(nP1Increase:%d),"
        "nP2:%d(nP2Increase:%d),nP3:%d(nP3Increase:%d),g_nPushForwardTime:%d\n",
        activeMasternode.GetSnapshot().serviceAddress.ToString(), selection.height, start,
        DateTimeStrFormat("%Y-%m-%d %H:%M:%S", start),
        producers.size() + p1.taken + p2.taken + p3.taken, g_nMasternodeMinCount,
        seats - p1.share - p2.share - p3.share, admitted / 2, admitted, g_nMasternodeMinCount,
        selection.candidates.nListed, admitted, selection.candidates.nPayees, sizes[0], sizes[1],
        sizes[2], p1.share, p1.increase, p2.share, p2.increase, p3.share, p3.increase,
        selection.loop.nPushForwardTime);
}

void Pass::Seat(const JposCandidate& mn, const std::string& location)
{
    JposProducer producer{mn.pubKeyMasternode.GetID().ToString(), mn.addr.ToStringIP(),
                          mn.nLockedTxHeight, mn.outpoint};
    LogPrintMessage(
        "JPOS_Message:%s masterNodeIP[%d]:%s(jpos_select),keyid:%s,pingTime:%lld,sigTime:%lld,%s"
        "currHeight:%d,nPayeeBlockTime:%d,nPayeeTimes:%d,lastHeight:%d\n",
        IsOfficial() ? "Official" : "General", producers.size(), producer.strAddress,
        producer.strKeyID, mn.nPingTime, mn.sigTime, location, selection.height, mn.paid.blockTime,
        mn.paid.nPayeeTimes, mn.paid.nHeight);
    producers.push_back(std::move(producer));
}
}  // namespace

void SelectMasterNodeByPayee(int seats, SPORK_SELECT_LOOP kind, JposSelection& selection)
{
    selection.loop.nResult =
        Pass(seats, kind, selection).Run() ? g_nSelectMasterNodeSucc : g_nSelectMasterNodeFail;
}
