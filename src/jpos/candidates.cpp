#include "jpos/candidates.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/heights.h"
#include "jpos/loop.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "validation/payee_feed.h"

#include <algorithm>
#include <climits>
#include <map>
#include <ranges>
#include <string>
#include <unordered_map>
#include <vector>

namespace
{
// What a block spends counts after so many others. A masternode that spent its collateral on one of
// two branches would otherwise have different producers selected there, and they would stay apart.
constexpr int SPENT_BLOCKS = 100;

struct Listed {
    JposCandidate candidate;
    int nProtocolVersion;
};

// By the text of the collateral key id, which several entries may share. Those come in the order of
// their outpoints.
using View = std::unordered_map<std::string, std::vector<Listed>>;
using Payees = std::map<std::string, CMasternodePayee_IndexValue>;

View ViewList(size_t& listed)
{
    View view;
    view.reserve(mnodeman.size());
    mnodeman.ForEachMasternode([&](const CMasternode& mn) {
        ++listed;
        Listed& entry = view[mn.collateralKeyID.ToString()].emplace_back();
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
bool Qualify(Listed& entry, int height, int unspentAt, bool paidLately)
{
    JposCandidate& mn = entry.candidate;
    mn.fOfficial = IsOfficial(mn.outpoint);
    if (!paidLately && !mn.fOfficial) return false;

    const int status = CMasternode::CheckCollateral(mn.outpoint, mn.nLockedTxHeight, unspentAt);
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

// Those that were paid so few blocks ago, and official ones.
std::vector<JposCandidate> Collect(View& view, const Payees& payees, const CBlockIndex& last,
                                   int maxPaidAge)
{
    const int height = last.nHeight;
    const int unspentAt =
        HasExactRules(height + 1)
            ? std::min(height - SPENT_BLOCKS, chainActive.FindFork(&last)->nHeight)
            : INT_MAX;
    std::vector<JposCandidate> candidates;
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
        std::vector<Listed>& entries = found->second;
        const bool paidLately = height - paid.nHeight < maxPaidAge;
        if (const char* mark = paidLately ? nullptr : GetLogMark(old++)) {
            LogPrintMessage(
                "JPOS_Message:%spayee(%s),ip:%s,nHeight:%d is old,blockTime:%lld,nPayeeTimes:%d,"
                "currHeight:%d\n",
                mark, payee, entries.back().candidate.addr.ToStringIP(), paid.nHeight,
                paid.blockTime, paid.nPayeeTimes, height);
        }
        // The greatest outpoint wins. One that cannot be selected must not stand in the way.
        for (Listed& entry : std::views::reverse(entries)) {
            entry.candidate.paid = paid;
            if (!Qualify(entry, height, unspentAt, paidLately)) continue;
            candidates.push_back(entry.candidate);
            break;
        }
    }
    LogPrintMessage(
        "JPOS_Message:after GetFullMasternodeData,old masternode count:%d,pay not found count:%d\n",
        old, notFound);
    return candidates;
}
}  // namespace

JposCandidates GetFullMasternodeData(const CBlockIndex& last)
{
    JposCandidates result;
    View view = ViewList(result.nListed);
    const Payees payees = GetPayeesAt(last);
    result.nPayees = payees.size();
    result.entries = Collect(view, payees, last, g_nCanSelectMasternodeHeight);
    // Without producers no block would come, and nobody could be paid again.
    if (std::ranges::count_if(result.entries, &JposCandidate::fGeneral) < g_nMasternodeMinCount) {
        result.entries = Collect(view, payees, last, INT_MAX);
    }
    return result;
}
