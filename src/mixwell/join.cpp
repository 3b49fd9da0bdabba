// The client gets a seat in a session: in one that is announced, or in a new one.
#include "chain/chain.h"
#include "connections/connman.h"
#include "masternode/list.h"
#include "mixwell/client.h"
#include "util/log.h"
#include "util/translation.h"
#include "wallet/mixing/mixable.h"
#include "wallet/mixing/pledged.h"
#include "wallet/wallet.h"

namespace
{
// Both ways to a seat end alike: a masternode is noted in vecMasternodesUsed, connected to, and
// asked by AskForSeat. JoinExistingQueue takes the denominations from an announcement and checks
// that the wallet has coins for them; StartNewQueue draws them from the wallet's coins and then
// looks for a masternode. True means that the request was sent, not that a seat was given. Session
// fields are changed under a SessionLock, which is not held while a connection is made.
constexpr int MAX_TRIES = 10;

// AllNodes includes peers whose handshake is not finished. Without a connection to the address the
// answer is false, and the caller goes on to make one.
bool IsDisconnecting(const CService& addr, const CConnman& connman)
{
    return connman.ForNode(addr, CConnman::AllNodes,
                           [](CNode* node) { return node->fDisconnect.load(); });
}

// Takes the connection that is there, if any.
CNodeRef Connect(const CService& addr, CConnman& connman)
{
    return connman.ConnectNode(CAddress(addr, NODE_NETWORK), nullptr, true);
}

// One of the denominations of the coins that are still to be mixed; 0 when there are none.
int DrawDenomination(CAmount nValueMin, CAmount nValueMax, int nRounds)
{
    // FitsWallet takes these two locks in the same order; taking them in opposite orders could
    // deadlock.
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const MixingSelection selected =
        SelectCoinsUmbrix(ListMixableCoins(*pwalletMain), nValueMax, nRounds);
    if (selected.nValue < nValueMin) return 0;
    std::vector<CAmount> amounts;
    for (const COutput& coin : selected.coins) amounts.push_back(coin.tx->vout[coin.i].nValue);
    // Zero is kept for the caller as the sign that there are too few coins, so the draw is
    // repeated until it gives something else.
    int nDenom = 0;
    while (nDenom == 0) nDenom = CMixwell::GetDenominationsByAmounts(amounts);
    return nDenom;
}
}  // namespace

bool CMixwellClient::JoinExistingQueue(const Need& need, CConnman& connman)
{
    // Each continue below gives up this announcement and goes on to the next untried one. The loop
    // ends when none is left.
    while (const std::optional<CUmbrixQueue> queue = queues.TakeUntried()) {
        if (queue->IsTimedOut()) continue;
        const COutPoint& outpoint = queue->masternodeVin.prevout;
        masternode_info_t masternode;
        if (!mnodeman.GetMasternodeInfo(outpoint, masternode)) {
            LogPrintMessage(
                "CMixwellClient::JoinExistingQueue -- ubq masternode is not in masternode list, "
                "masternode=%s\n",
                outpoint.ToStringShort());
            continue;
        }
        // The version is compared first because it costs nothing, while FitsWallet takes two locks
        // and lists the wallet's coins.
        if (masternode.nProtocolVersion < MIXING_MIN_PEER_VERSION || !FitsWallet(*queue, need)) {
            continue;
        }
        {
            // The lock covers just this line, so that connecting does not hold up the session.
            // Noted before the connection is tried, the masternode is passed over by
            // DrawMasternode even if it cannot be reached.
            SessionLock lock(*this);
            vecMasternodesUsed.push_back(outpoint);
        }
        if (IsDisconnecting(masternode.addr, connman)) continue;

        const std::string addr = masternode.addr.ToString();
        LogPrintMessage(
            "CMixwellClient::JoinExistingQueue -- attempt to connect to masternode from queue, "
            "addr=%s\n",
            addr);
        const CNodeRef node = Connect(masternode.addr, connman);
        if (!node) {
            LogPrintMessage("CMixwellClient::JoinExistingQueue -- can't connect, addr=%s\n", addr);
            SetAutoStatus(_("Error connecting to Masternode."));
            continue;
        }
        LogPrintMessage(
            "CMixwellClient::JoinExistingQueue -- connected (from queue), sending UBACCEPT: "
            "nSessionDenom: %d (%s), addr=%s\n",
            queue->nDenom, CMixwell::GetDenominationsToString(queue->nDenom), addr);
        // Once connected, the result is final for this call: if AskForSeat returns false, no
        // further queue is tried.
        return AskForSeat(outpoint, *node, queue->nDenom, connman);
    }
    return false;
}

bool CMixwellClient::FitsWallet(const CUmbrixQueue& queue, const Need& need) const
{
    std::vector<int> bits;
    if (!CMixwell::GetDenominationsBits(queue.nDenom, bits)) return false;
    LogPrintCategory("mixwell", "CMixwellClient::JoinExistingQueue -- found valid queue: %s\n",
                     queue.ToString());

    LOCK2(cs_main, pwalletMain->cs_wallet);
    MixingSelection selected;
    // Just the answer counts here and the selection is thrown away. PrepareDenominate selects
    // again when the entry is made.
    if (SelectCoinsByDenominations(ListMixableCoins(*pwalletMain), queue.nDenom,
                                   CMixwell::vecStandardDenominations[bits.front()],
                                   need.nBalanceNeedsAnonymized, 0, nMixwellRounds, selected)) {
        return true;
    }
    LogPrintMessage(
        "CMixwellClient::JoinExistingQueue -- Couldn't match denominations %d %d (%s)\n",
        bits.front(), queue.nDenom, CMixwell::GetDenominationsToString(queue.nDenom));
    return false;
}

bool CMixwellClient::StartNewQueue(const Need& need, CConnman& connman)
{
    // Drawn once and kept for all tries, so a change of masternode does not change the
    // denominations asked for.
    const int nDenom =
        DrawDenomination(need.nValueMin, need.nBalanceNeedsAnonymized, nMixwellRounds);
    if (nDenom == 0) {
        LogPrintMessage(
            "CMixwellClient::StartNewQueue -- Can't mix: no compatible inputs found!\n");
        return Refuse(_("Can't mix: no compatible inputs found!"));
    }
    // Each masternode drawn uses up a try, also one that is passed over without a connection.
    for (int nTries = 0; nTries < MAX_TRIES; ++nTries) {
        const masternode_info_t masternode = DrawMasternode();
        if (!masternode.fValid) {
            LogPrintMessage("CMixwellClient::StartNewQueue -- Can't find random masternode!\n");
            return Refuse(_("Can't find random Masternode."));
        }
        const std::string addr = masternode.addr.ToString();
        if (HasAnnouncedTooRecently(masternode)) {
            LogPrintMessage(
                "CMixwellClient::StartNewQueue -- Too early to mix on this masternode! "
                "masternode=%s  addr=%s  nLastUbq=%d  CountEnabled/5=%d  nUbqCount=%d\n",
                masternode.vin.prevout.ToStringShort(), addr, masternode.nLastUbq,
                mnodeman.CountEnabled(MIXING_MIN_PEER_VERSION) / 5, mnodeman.GetUbqCount());
            continue;
        }
        if (IsDisconnecting(masternode.addr, connman)) continue;

        LogPrintMessage("CMixwellClient::StartNewQueue -- attempt %d connection to Masternode %s\n",
                        nTries, addr);
        const CNodeRef node = Connect(masternode.addr, connman);
        if (!node) {
            LogPrintMessage("CMixwellClient::StartNewQueue -- can't connect, addr=%s\n", addr);
            continue;
        }
        LogPrintMessage("CMixwellClient::StartNewQueue -- connected, addr=%s\n", addr);
        LogPrintMessage(
            "CMixwellClient::StartNewQueue -- connected, sending UBACCEPT, nSessionDenom: %d "
            "(%s)\n",
            nDenom, CMixwell::GetDenominationsToString(nDenom));
        return AskForSeat(masternode.vin.prevout, *node, nDenom, connman);
    }
    return false;
}

// Drawing and noting happen under one lock, so no other thread that takes it can draw the same
// masternode in between. If none is found, the invalid result is returned and the list stays as it
// is.
masternode_info_t CMixwellClient::DrawMasternode()
{
    SessionLock lock(*this);
    const masternode_info_t masternode =
        mnodeman.FindRandomNotInVec(vecMasternodesUsed, MIXING_MIN_PEER_VERSION);
    if (masternode.fValid) vecMasternodesUsed.push_back(masternode.vin.prevout);
    return masternode;
}

bool CMixwellClient::AskForSeat(const COutPoint& masternode, CNode& node, int nDenom,
                                CConnman& connman)
{
    SessionLock lock(*this);
    // The user may have stopped or reset mixing while the connection was made.
    if (!fEnableMixwell || txSessionCollateral.vin.empty()) return false;
    // The check above makes front() valid. The pledge comes before any session field is set, so a
    // refusal leaves the session unchanged.
    if (!PledgeCoins(*pwalletMain, {txSessionCollateral.vin.front().prevout})) return false;
    // Masternode, denominations and state are in place before UBACCEPT goes out, so the answer
    // finds them set.
    infoMixingMasternode = {masternode, node.addr};
    nSessionDenom = nDenom;
    SetAutoStatus(_("Mixing in progress..."));
    SetState(POOL_STATE_QUEUE);
    nTimeLastStep = clock();
    // On a new connection the peer's version is not known yet.
    connman.PushMessageWithVersionAndFlag(&node, PROTOCOL_VERSION, 0, NetMsgType::UBACCEPT,
                                          int32_t{nDenom}, txSessionCollateral);
    return true;
}
