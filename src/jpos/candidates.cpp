#include "jpos/candidates.h"

#include "chain/blockindex.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "jpos/loop.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "validation/payee_feed.h"

#include <algorithm>
#include <string>
#include <unordered_map>

namespace
{
struct Listed {
    JposCandidate candidate;
    int nProtocolVersion;
};

// By the text of the collateral key id. Of entries that share one, the greatest outpoint stays.
std::unordered_map<std::string, Listed> ViewList(size_t& listed)
{
    std::unordered_map<std::string, Listed> view;
    view.reserve(mnodeman.size());
    mnodeman.ForEachMasternode([&](const CMasternode& mn) {
        ++listed;
        Listed& entry = view[mn.collateralKeyID.ToString()];
        entry.candidate.outpoint = mn.vin.prevout;
        entry.candidate.pubKeyCollateralAddress = mn.pubKeyCollateralAddress;
        entry.candidate.pubKeyMasternode = mn.pubKeyMasternode;
        entry.candidate.addr = mn.addr;
        entry.candidate.nState = mn.nState;
        entry.candidate.nPingTime = mn.lastPing.sigTime;
        entry.candidate.sigTime = mn.sigTime;
        entry.nProtocolVersion = mn.nProtocolVersion;
    });
    return view;
}

bool IsOfficial(const COutPoint& outpoint)
{
    return std::ranges::any_of(Params().OfficialMasternodes(), [&](const COutPointData& official) {
        return official.n == outpoint.n && official.hash == outpoint.hash;
    });
}

// Looks at the collateral; false when no pass can take the masternode.
bool Qualify(Listed& entry, int height, bool paidLately)
{
    JposCandidate& mn = entry.candidate;
    mn.fOfficial = IsOfficial(mn.outpoint);
    if (!paidLately && !mn.fOfficial) return false;

    const int status = CMasternode::CheckCollateral(mn.outpoint, mn.nLockedTxHeight);
    const bool usable = status == CMasternode::COLLATERAL_OK;
    const unsigned int age = usable ? getCanbeSelectTime({"", "", mn.nLockedTxHeight}, height) : 0;
    mn.fGeneral = usable && paidLately && age > unsigned(g_nMasternodeCanBeSelectedTime);
    const bool qualified = mn.fGeneral || (usable && mn.fOfficial);

    if (activeMasternode.IsOwnKey(mn.pubKeyMasternode) &&
        (qualified || LogAcceptCategory("jposinfo"))) {
        LogPrintMessage(
            "JPOS_Message:%smeeted active masternode:%s,output:%s,err:%d,canBeSelectTime:%d,"
            "nProtocolVersion:%d,height:%d\n",
            qualified ? "" : "not ", mn.addr.ToStringIP(), mn.outpoint.ToString(), status, age,
            entry.nProtocolVersion, height);
    }
    return qualified;
}
}  // namespace

JposCandidates GetFullMasternodeData(const CBlockIndex& last)
{
    const int height = last.nHeight;
    JposCandidates result;
    std::unordered_map<std::string, Listed> view = ViewList(result.nListed);
    const auto payees = GetPayeesAt(last);
    result.nPayees = payees.size();

    size_t old = 0, notFound = 0;
    for (const auto& [payee, paid] : payees) {
        const auto found = view.find(payee);
        if (found == view.end()) {
            if (const char* mark = GetLogMark(notFound++)) {
                LogPrintMessage(
                    "JPOS_Warning:%spayee(%s) not found in masternode map,nHeight:%d,"
                    "blockTime:%lld,nPayeeTimes:%d\n",
                    mark, payee, paid.nHeight, paid.blockTime, paid.nPayeeTimes);
            }
            continue;
        }
        JposCandidate& mn = found->second.candidate;
        mn.paid = paid;
        const bool paidLately = height - paid.nHeight < g_nCanSelectMasternodeHeight;
        if (const char* mark = paidLately ? nullptr : GetLogMark(old++)) {
            LogPrintMessage(
                "JPOS_Message:%spayee(%s),ip:%s,nHeight:%d is old,blockTime:%lld,nPayeeTimes:%d,"
                "currHeight:%d\n",
                mark, payee, mn.addr.ToStringIP(), paid.nHeight, paid.blockTime, paid.nPayeeTimes,
                height);
        }
        if (Qualify(found->second, height, paidLately)) result.entries.push_back(mn);
    }
    LogPrintMessage(
        "JPOS_Message:after GetFullMasternodeData,old masternode count:%d,pay not found count:%d\n",
        old, notFound);
    return result;
}
