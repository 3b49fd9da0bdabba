// Answers to the peers that ask for blocks, transactions and other items.
#include <optional>

#include "chain/blockfileinfo.h"
#include "chain/chain.h"
#include "connections/relay.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "consensus/pow.h"
#include "mempool/txmempool.h"
#include "messages/extensions.h"
#include "messages/handlers.h"
#include "messages/headersync.h"
#include "messages/itemrequests.h"
#include "messages/payloads.h"
#include "messages/questiontime.h"
#include "net/merkleblock.h"
#include "util/log.h"
#include "util/time.h"
#include "validation/disk/blockfiles.h"
#include "validation/signals.h"

namespace
{
// Side branches are served for so long, in seconds: what a peer asks for must not tell how long
// this node has been running.
constexpr int64_t SIDE_BRANCH_AGE = 30 * 24 * 60 * 60;
// Older blocks wait when the limit for uploads comes near.
constexpr int64_t HISTORICAL_BLOCK_AGE = 7 * 24 * 60 * 60;

bool IsServable(const CBlockIndex* index, const CBlockIndex* best)
{
    if (chainActive.Contains(index)) return true;
    if (!index->IsValid(BLOCK_VALID_SCRIPTS) || !best ||
        best->GetBlockTime() - index->GetBlockTime() >= SIDE_BRANCH_AGE) {
        return false;
    }
    return best->nHeight >= g_nStartJPOSHeight ||
           GetBlockProofEquivalentTime(*best, *index, *best, Params().GetConsensus()) <
               SIDE_BRANCH_AGE;
}

// Where the block is stored; nothing when the peer does not get it. The caller holds cs_main.
std::optional<CDiskBlockPos> FindBlockFor(CNode& to, const CConnman& connman, const CInv& inv)
{
    const CBlockIndex* index = LookupBlockIndex(inv.hash);
    if (!index) return std::nullopt;
    const CBlockIndex* best = GetBestHeader();
    if (!IsServable(index, best)) {
        LogPrintMessage(
            "%s: ignoring request from peer=%i for old block that isn't in the main chain\n",
            "ProcessGetData", to.id);
        return std::nullopt;
    }
    const bool fHistorical =
        inv.type == MSG_FILTERED_BLOCK ||
        (best && best->GetBlockTime() - index->GetBlockTime() > HISTORICAL_BLOCK_AGE);
    if (fHistorical && !to.fWhitelisted && connman.OutboundTargetReached(true)) {
        LogPrintCategory("net", "historical block serving limit reached, disconnect peer=%d\n",
                         to.id);
        to.fDisconnect = true;
        return std::nullopt;
    }
    if (!(index->nStatus & BLOCK_HAVE_DATA)) return std::nullopt;
    return CDiskBlockPos(index->nFile, index->nBlockFilePos);
}

void PushFilteredBlock(CNode& to, CConnman& connman, const CBlock& block)
{
    CMerkleBlock merkleBlock;
    {
        LOCK(to.cs_filter);
        merkleBlock = CMerkleBlock(block, *to.pfilter);
    }
    connman.PushMessageWithVersionAndFlag(&to, 0, 0, NetMsgType::MERKLEBLOCK, merkleBlock);
    for (const auto& [nIndex, txid] : merkleBlock.vMatchedTxs) {
        connman.PushMessageWithVersionAndFlag(&to, 0, 0, NetMsgType::TX, block.vtx[nIndex]);
    }
}

void ServeBlock(CNode& to, CConnman& connman, const CInv& inv)
{
    std::optional<CDiskBlockPos> pos;
    uint256 hashTip;
    {
        LOCK(cs_main);
        pos = FindBlockFor(to, connman, inv);
        hashTip = chainActive.Tip()->GetBlockHash();
    }
    if (!pos) return;

    CBlock block;
    // A damaged one is no reason to stop the node, but honest peers would ban it for sending that.
    if (!ReadBlockData(block, *pos) || !IsBlock(block, inv.hash)) {
        LogPrintError("%s: cannot load block %s from disk", "ProcessGetData", inv.hash.ToString());
    } else if (inv.type == MSG_BLOCK) {
        connman.PushMessageWithVersionAndFlag(&to, 0, 0, NetMsgType::BLOCK, block);
    } else {
        PushFilteredBlock(to, connman, block);
    }
    if (inv.hash == to.hashContinue) {
        // The peer then asks for the blocks after this one.
        connman.PushMessageWithVersionAndFlag(&to, 0, 0, NetMsgType::INV,
                                              std::vector<CInv>{CInv(MSG_BLOCK, hashTip)});
        to.hashContinue.SetNull();
    }
}

bool ServeItem(CNode& to, CConnman& connman, const CInv& inv)
{
    if (const auto relayed = FindRelayed(inv)) {
        connman.PushMessageWithVersionAndFlag(&to, 0, 0, inv.GetCommand(), *relayed);
        return true;
    }
    if (inv.type == MSG_TX) {
        const CTransactionPtr tx = mempool.get(inv.hash);
        if (tx) connman.PushMessageWithVersionAndFlag(&to, 0, 0, NetMsgType::TX, *tx);
        return tx != nullptr;
    }
    LOCK(cs_main);
    return ServeExtensionItem(inv, &to, connman);
}
}  // namespace

void ProcessGetData(CNode* pfrom, CConnman& connman, const std::atomic<bool>& fInterrupt)
{
    std::vector<CInv> notFound;
    std::deque<CInv>& requests = pfrom->vRecvGetData;
    bool fBlockServed = false;
    while (!requests.empty() && !pfrom->fPauseSend && !fBlockServed) {
        if (fInterrupt) return;
        const CInv inv = requests.front();
        if (inv.type == MSG_FILTERED_BLOCK && questionTime.IsUp()) break;
        requests.pop_front();
        LogPrintCategory("net", "ProcessGetData -- inv = %s\n", inv.ToString());
        if (inv.type == MSG_BLOCK || inv.type == MSG_FILTERED_BLOCK) {
            // One at a time, so that the other peers get their turn.
            const int64_t nStart = GetSteadyMicros();
            ServeBlock(*pfrom, connman, inv);
            if (inv.type == MSG_FILTERED_BLOCK) questionTime.Charge(nStart);
            fBlockServed = true;
        } else if (!inv.IsKnownType()) {
            continue;
        } else if (!ServeItem(*pfrom, connman, inv)) {
            notFound.push_back(inv);
            continue;
        }
        if (NoteTaker(inv.hash, *pfrom)) GetMainSignals().Inventory(inv.hash);
    }
    pfrom->nRequestsWaiting = requests.size();
    if (!notFound.empty()) {
        connman.PushMessageWithVersionAndFlag(pfrom, 0, 0, NetMsgType::NOTFOUND, notFound);
    }
}

bool HandleGetData(PeerMessage& message)
{
    CNode& from = message.from;
    std::vector<CInv> items;
    message.payload >> items;
    if (items.size() > MAX_INV_SZ) {
        message.Punish(20);
        return LogPrintError("message getdata size() = %u", items.size());
    }
    if (fDebug || items.size() != 1) {
        LogPrintCategory("net", "received getdata (%u invsz) peer=%d\n", items.size(), from.id);
    }
    if (items.size() == 1 || (fDebug && !items.empty())) {
        LogPrintCategory("net", "received getdata for: %s peer=%d\n", items[0].ToString(), from.id);
    }
    from.vRecvGetData.insert(from.vRecvGetData.end(), items.begin(), items.end());
    ProcessGetData(&from, message.connman, message.fInterrupt);
    return true;
}

bool HandleNotFound(PeerMessage& message)
{
    std::vector<CInv> items;
    message.payload >> items;
    for (const CInv& inv : items) itemRequests.Finish(message.from.id, inv);
    return true;
}
