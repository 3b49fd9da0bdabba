// What the owner of this node's masternode reads: whether it works, and what he has to do.
#include "chain/chain.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "masternode/list.h"
#include "masternode/local.h"
#include "net/timedata.h"
#include "util/tinyformat.h"
#include "validation/lookups.h"

#include <algorithm>
#include <cstdlib>

namespace
{
// What the owner must do when another key is listed for this node's address, or another address for
// its key, or nothing.
std::string DescribeOtherEntry(const CService& address)
{
    bool fOwn = false, fOther = false;
    CService elsewhere;
    mnodeman.ForEachMasternode([&](const CMasternode& mn) {
        const bool fOurs = activeMasternode.IsOwnKey(mn.pubKeyMasternode);
        if (mn.addr == address) {
            (fOurs ? fOwn : fOther) = true;
        } else if (fOurs) {
            elsewhere = mn.addr;
        }
    });
    if (fOwn) return "";
    std::string places;
    if (elsewhere.IsValid() && address.IsValid()) {
        places = "Its key is listed for " + elsewhere.ToString() + ", and this node is at " +
                 address.ToString() + ". ";
    }
    if (fOther) {
        return places + address.ToString() +
               " is listed with another key. The masternodeprivkey of this node must be the key in "
               "its line of masternode.conf";
    }
    if (places.empty()) return "";
    return places +
           "If it has moved there, stop this node. Otherwise correct externalip here or the "
           "address in masternode.conf, start the wallet anew, and then the masternode from it";
}

// What the owner must do when his wallet has spent the coins of this masternode, or nothing.
std::string DescribeSpentCollateral(const COutPoint& collateral)
{
    if (collateral.IsNull() || GetUTXOHeight(collateral) >= 0) return "";
    return "Its collateral " + collateral.ToStringShort() +
           " is spent: the masternode needs a new one, and its line in masternode.conf too";
}

// What is wrong with the clock, or nothing.
std::string DescribeClock()
{
    const int64_t nLag = GetClockLag();
    if (std::abs(nLag) < Params().GetConsensus().nJposBlockSpacing / 2) return "";
    return tinyformat::format(
        "This computer's clock is %d seconds %s those of its peers, and from half a minute on "
        "its blocks are lost: set it right",
        std::abs(nLag), nLag > 0 ? "behind" : "ahead of");
}

std::string JoinSentences(std::string text, const std::string& next)
{
    if (!next.empty()) text += (text.ends_with('.') ? " " : ". ") + next;
    return text;
}
}  // namespace

std::string CActiveMasternode::GetStateString() const
{
    switch (GetSnapshot().nLocalState) {
        case INITIAL:
            return "INITIAL";
        case SYNC_IN_PROCESS:
            return "SYNC_IN_PROCESS";
        case INPUT_TOO_NEW:
            return "INPUT_TOO_NEW";
        case NOT_CAPABLE:
            return "NOT_CAPABLE";
        case STARTED:
            return "STARTED";
    }
    return "UNKNOWN";
}

std::string CActiveMasternode::GetStatus() const
{
    return JoinSentences(DescribeState(), DescribeClock());
}

std::string CActiveMasternode::DescribeState() const
{
    const Snapshot now = GetSnapshot();
    switch (now.nLocalState) {
        case INITIAL:
            return "Node just started, not yet activated";
        case SYNC_IN_PROCESS:
            return "Sync in progress. Must wait until sync is complete to start Masternode";
        case INPUT_TOO_NEW: {
            LOCK(cs_main);
            return tinyformat::format("Masternode input must have at least %d confirmations",
                                      ConvertMasternodeConfirmationsByHeight(
                                          chainActive.Height(), Params().GetConsensus()));
        }
        case NOT_CAPABLE:
            return JoinSentences(JoinSentences("Not capable masternode: " + now.strNotCapableText,
                                               DescribeSpentCollateral(now.collateralOutpoint)),
                                 DescribeOtherEntry(now.serviceAddress));
        case STARTED:
            return DescribeStart();
    }
    return "Unknown";
}

std::string CActiveMasternode::DescribeStart() const
{
    // Only a neighbour on the same line hears the pings.
    if (mnodeman.IsCutOff()) {
        return "Masternode started, but most others have been silent for an hour: this node seems "
               "to be cut off, and after three hours it needs a new start";
    }
    if (ArePingsRefused()) {
        return "Masternode started, but its peers do not take its pings: it needs a new start from "
               "the wallet with its collateral";
    }
    const COutPoint collateral = GetCollateralOutpoint();
    masternode_info_t own, rival;
    if (!mnodeman.GetMasternodeInfo(collateral, own)) return "Masternode successfully started";
    if (HasDouble(own)) {
        return "Masternode started, but another machine runs with the same masternodeprivkey: stop "
               "one of the two";
    }
    if (mnodeman.GetPayeeRival(collateral, own.collateralKeyID, rival)) {
        return "Masternode started, but its collateral lies at the same address as that of " +
               rival.addr.ToString() + ": both together earn as much as one";
    }
    return "Masternode successfully started";
}

bool CActiveMasternode::ArePingsRefused() const
{
    LOCK(csShared);
    const size_t nRefusing = std::ranges::count_if(
        doubts.now, [this](int32_t peer) { return doubts.before.contains(peer); });
    return doubts.nPeersPinged > 0 && 2 * nRefusing >= doubts.nPeersPinged;
}

bool CActiveMasternode::HasDouble(const masternode_info_t& own) const
{
    LOCK(csShared);
    return own.nLastPingTime > std::max(nOwnPingTime, own.sigTime);
}

std::string CActiveMasternode::DescribeProgress() const
{
    const char* type = nType == Type::LOCAL    ? "LOCAL"
                       : nType == Type::REMOTE ? "REMOTE"
                                               : "UNKNOWN";
    return tinyformat::format("status = %s, type = %s, pinger enabled = %d", GetStatus(), type,
                              fPingEnabled);
}
