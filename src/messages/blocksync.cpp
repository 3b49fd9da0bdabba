// Messages by which blocks and their headers are announced, asked for and delivered.
#include "messages/blocksync.h"

#include <algorithm>

#include "chain/chain.h"
#include "connections/local.h"
#include "connections/relay.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "messages/handlers.h"
#include "messages/headersync.h"
#include "messages/itemrequests.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "messages/readahead.h"
#include "messages/txrelay.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/threads.h"
#include "util/time.h"
#include "validation/accept.h"
#include "validation/block_check.h"
#include "validation/choice.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/headers.h"
#include "validation/globals.h"
#include "validation/room.h"
#include "validation/signals.h"
#include "validation/tip.h"

namespace
{
constexpr int MAX_BLOCKS_TO_ANNOUNCE = 500;
constexpr size_t MAX_DIRECT_FETCH_DEPTH = MAX_BLOCKS_IN_TRANSIT_PER_PEER;
// An honest locator has about 30 hashes.
constexpr size_t MAX_LOCATOR_HASHES = 101;
// A pruning node keeps serving its oldest blocks for so many seconds.
constexpr int64_t PRUNED_SERVING_TIME = 3600;

// Remembers that the block is fetched from the peer, unless it has enough to do.
bool FetchFrom(NodeId id, const uint256& hash, const CBlockIndex* index, std::vector<CInv>& fetched)
{
    if (GetNodeState(id).nBlocksInFlight >= MAX_BLOCKS_IN_TRANSIT_PER_PEER) return false;
    MarkBlockAsInFlight(id, hash, index);
    fetched.emplace_back(MSG_BLOCK, hash);
    return true;
}

bool IsTransaction(const CInv& inv)
{
    return inv.type == MSG_TX || inv.type == MSG_TXLOCK_REQUEST || inv.type == MSG_UBTX;
}

// What one "inv" leads to.
struct Announcements {
    uint256 hashNewBlock;  // the last unknown one: its headers bring those of all others
    std::vector<CInv> fetched;
};

void HandleBlockAnnouncement(PeerMessage& message, const CInv& inv, bool fHave,
                             Announcements& result)
{
    CNode& from = message.from;
    UpdateBlockAvailability(from.id, inv.hash);
    if (fHave || fImporting || fReindex || mapBlocksInFlight.contains(inv.hash)) return;
    if (IsHeaderSyncUnderWay()) {
        LogPrintCategory("net", "delaying getheaders (%d) %s to peer=%d\n",
                         GetBestHeader()->nHeight, inv.hash.ToString(), from.id);
        from.PushBlockHashFromINV(inv.hash);
        return;
    }
    result.hashNewBlock = inv.hash;
    if (IsTipRecent()) FetchFrom(from.id, inv.hash, nullptr, result.fetched);
}

std::vector<CBlockHeader> ReadHeaders(CDataStream& payload, uint64_t nCount)
{
    std::vector<CBlockHeader> headers(nCount);
    for (CBlockHeader& header : headers) {
        HeaderEntry entry;
        payload >> entry;
        header = entry.header;
    }
    ShareAmongCores(headers.size(), [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) headers[i].UpdateHash();
    });
    return headers;
}

bool IsChain(const std::vector<CBlockHeader>& headers)
{
    for (size_t i = 1; i < headers.size(); ++i) {
        if (headers[i].hashPrevBlock != headers[i - 1].GetHash()) return false;
    }
    return true;
}

// A cheat may have filled the heights with invented headers. The blocks behind the refused ones
// show which are real, so they are fetched, in their order.
void FetchRefused(PeerMessage& message, const std::vector<CBlockHeader>& headers)
{
    const NodeId id = message.from.id;
    GetNodeState(id).fHeadersRefused = true;
    UpdateBlockAvailability(id, headers.back().GetHash());
    std::vector<CInv> fetched;
    for (const CBlockHeader& header : headers) {
        const uint256 hash = header.GetHash();
        if (LookupBlockIndex(hash)) continue;
        const auto inFlight = mapBlocksInFlight.find(hash);
        if (inFlight != mapBlocksInFlight.end() && inFlight->second.peer == id) continue;
        if (inFlight != mapBlocksInFlight.end() || !FetchFrom(id, hash, nullptr, fetched)) break;
    }
    if (!fetched.empty()) message.Reply(NetMsgType::GETDATA, fetched);
}

// Counts a sound block at a height that is full against what the peer may add there. False when
// that is used up, or the share of its part of the network. Unsound blocks are refused without
// taking room.
bool TakeRoomFor(const CBlock& block, const CNode& from)
{
    constexpr int MAX_BLOCKS_AT_FULL_HEIGHT = 2;
    const std::optional<int> height = GetOverfullHeight(block);
    CValidationState state;
    if (!height || !CheckBlock(block, *height, state)) return true;
    int& taken = GetNodeState(from.id).mapBlocksAtFullHeights[*height];
    if (taken == MAX_BLOCKS_AT_FULL_HEIGHT) return false;
    ++taken;
    return blockRoom.TakeShare(block, from.addr.GetGroup());
}

// The blocks up to the newest header of the message, when they lead to a better tip.
void FetchDirectly(PeerMessage& message, const CBlockIndex* last)
{
    if (!IsTipRecent() || !last->IsValid(BLOCK_VALID_TREE) || !MayWin(*last)) return;
    std::vector<const CBlockIndex*> missing;
    const CBlockIndex* walk = last;
    while (walk && !chainActive.Contains(walk) && missing.size() <= MAX_DIRECT_FETCH_DEPTH) {
        if (!(walk->nStatus & BLOCK_HAVE_DATA) &&
            !mapBlocksInFlight.contains(walk->GetBlockHash())) {
            missing.push_back(walk);
        }
        walk = walk->pprev;
    }
    if (!chainActive.Contains(walk)) {
        LogPrintCategory("net", "Large reorg, won't direct fetch to %s (%d)\n",
                         last->GetBlockHash().ToString(), last->nHeight);
        return;
    }
    std::ranges::reverse(missing);
    std::vector<CInv> fetched;
    for (const CBlockIndex* index : missing) {
        if (!FetchFrom(message.from.id, index->GetBlockHash(), index, fetched)) break;
        LogPrintCategory("net", "Requesting block %s from  peer=%d\n",
                         index->GetBlockHash().ToString(), message.from.id);
    }
    if (fetched.size() > 1) {
        LogPrintCategory("net", "Downloading blocks toward %s (%d) via headers direct fetch\n",
                         last->GetBlockHash().ToString(), last->nHeight);
    }
    if (!fetched.empty()) message.Reply(NetMsgType::GETDATA, fetched);
}

// Whether we lack the parent of the first header, which the peer cannot know. The headers between
// are asked for, so that honest peers need not be told apart from cheats.
bool IsAheadOfOurHeaders(PeerMessage& message, const std::vector<CBlockHeader>& headers)
{
    LOCK(cs_main);
    if (LookupBlockIndex(headers[0].hashPrevBlock)) return false;
    const uint256 hash = headers.back().GetHash();
    if (hash == Params().GetConsensus().hashGenesisBlock) return false;
    UpdateBlockAvailability(message.from.id, hash);
    if (IsHeaderSyncUnderWay()) {
        message.from.PushBlockHashFromINV(hash);
    } else {
        PushGetHeaders(&message.from, message.connman, GetBestHeader(), uint256());
    }
    return true;
}

// Fills the block as far as it counts. False when that is the header alone, which the state judges.
bool ReadBlock(PeerMessage& message, bool fTrusted, CBlock& block, CValidationState& state)
{
    // With one input and one output, both without a script.
    constexpr size_t LEAST_TRANSACTION_BYTES = 60;

    message.payload >> static_cast<CBlockHeader&>(block);
    {
        LOCK(cs_main);
        const bool fRequested = fTrusted || mapBlocksInFlight.contains(block.GetHash());
        if (!NeedsTransactions(block, state, Params(), fRequested)) return false;
    }
    const std::string_view bytes(message.payload.data(), message.payload.size());
    CViewReader reader(bytes);
    if (ReadCompactSize(reader) > bytes.size() / LEAST_TRANSACTION_BYTES) {
        message.Punish(100);
        ThrowStreamFailure("number of transactions: size too large");
    }
    message.payload >> block.vtx;
    return true;
}

struct BlockQuestion {
    CBlockLocator locator;
    uint256 hashStop;

    explicit BlockQuestion(CDataStream& payload)
    {
        payload >> locator >> hashStop;
        locator.vHave.resize(std::min(locator.vHave.size(), MAX_LOCATOR_HASHES));
    }
    // The first block that the peer does not have; null when it is up to date.
    const CBlockIndex* FindStart() const
    {
        const CBlockIndex* fork = FindForkInGlobalIndex(chainActive, locator);
        return fork ? chainActive.Next(fork) : nullptr;
    }
};

int HeightOf(const CBlockIndex* index)
{
    return index ? index->nHeight : -1;
}

// Whether a block of the active chain is, and stays for a while, where a peer can get it.
bool IsServed(const CBlockIndex* index)
{
    if (!fPruneMode) return true;
    const int nKept = PRUNE_KEEP_BLOCKS - PRUNED_SERVING_TIME / GetBlockSpacing(index->nHeight);
    return (index->nStatus & BLOCK_HAVE_DATA) && index->nHeight > chainActive.Height() - nKept;
}
}  // namespace

bool HandleInv(PeerMessage& message)
{
    // The first masternode announcements that come in are asked for even when they are known.
    static bool fAnnouncementsSeen = false;

    CNode& from = message.from;
    // It is asked for nothing before that.
    if (!from.fSuccessfullyConnected) return true;
    std::vector<CInv> items;
    message.payload >> items;
    if (items.size() > MAX_INV_SZ) {
        message.Punish(20);
        return LogPrintError("message inv size() = %u", items.size());
    }
    const bool fTakesTransactions = AcceptsTransactionsFrom(from);

    LOCK(cs_main);
    Announcements blocks;
    bool fAnnouncements = false;
    for (const CInv& inv : items) {
        if (!inv.IsKnownType()) {
            LogPrintCategory("net", "got inv of unknown type %d: %s peer=%d\n", inv.type,
                             inv.hash.ToString(), from.id);
            continue;
        }
        if (message.fInterrupt) return true;
        from.AddInventoryKnown(inv);
        bool fHave = AlreadyHave(inv);
        if (inv.type == MSG_MASTERNODE_ANNOUNCE && !fAnnouncementsSeen) {
            fHave = false;
            fAnnouncements = true;
        }
        LogPrintCategory("net", "got inv: %s  %s peer=%d\n", inv.ToString(), fHave ? "have" : "new",
                         from.id);

        if (inv.type == MSG_BLOCK) {
            HandleBlockAnnouncement(message, inv, fHave, blocks);
        } else if (!fTakesTransactions && IsTransaction(inv)) {
            LogPrintCategory("net", "transaction (%s) inv sent in violation of protocol peer=%d\n",
                             inv.hash.ToString(), from.id);
        } else if (!fHave && !fImporting && !fReindex && !IsFarBehind()) {
            itemRequests.Add(from, inv);
        }
        if (NoteTaker(inv.hash, from)) GetMainSignals().Inventory(inv.hash);
    }
    fAnnouncementsSeen |= fAnnouncements;
    if (!blocks.hashNewBlock.IsNull()) {
        PushGetHeaders(&from, message.connman, GetBestHeader(), blocks.hashNewBlock);
        LogPrintCategory("net", "getheaders (%d) %s to peer=%d\n", GetBestHeader()->nHeight,
                         blocks.hashNewBlock.ToString(), from.id);
    }
    if (!blocks.fetched.empty()) message.Reply(NetMsgType::GETDATA, blocks.fetched);
    return true;
}

bool HandleGetBlocks(PeerMessage& message)
{
    const BlockQuestion question(message.payload);
    LOCK(cs_main);
    const CBlockIndex* index = question.FindStart();
    LogPrintCategory("net", "getblocks %d to %s limit %d from peer=%d\n", HeightOf(index),
                     question.hashStop.IsNull() ? "end" : question.hashStop.ToString(),
                     MAX_BLOCKS_TO_ANNOUNCE, message.from.id);
    int nLeft = MAX_BLOCKS_TO_ANNOUNCE;
    for (; index; index = chainActive.Next(index)) {
        const uint256 hash = index->GetBlockHash();
        if (hash == question.hashStop) {
            LogPrintCategory("net", "  getblocks stopping at %d %s\n", index->nHeight,
                             hash.ToString());
            break;
        }
        if (!IsServed(index)) {
            LogPrintCategory("net", " getblocks stopping, pruned or too old block at %d %s\n",
                             index->nHeight, hash.ToString());
            break;
        }
        message.from.PushInventory(CInv(MSG_BLOCK, hash));
        if (--nLeft == 0) {
            LogPrintCategory("net", "  getblocks stopping at limit %d %s\n", index->nHeight,
                             hash.ToString());
            message.from.hashContinue = hash;
            break;
        }
    }
    return true;
}

// The blocks whose headers answer the question. False when it gets no answer.
bool FindHeaders(const BlockQuestion& question, const CNode& from,
                 std::vector<const CBlockIndex*>& found)
{
    LOCK(cs_main);
    CNodeState& state = GetNodeState(from.id);
    state.fAnswerOwed = IsCatchingUp();
    if (state.fAnswerOwed && !from.fWhitelisted) {
        LogPrintCategory("net",
                         "Ignoring getheaders from peer=%d because node is in initial block "
                         "download\n",
                         from.id);
        return false;
    }
    const CBlockIndex* index;
    if (question.locator.IsNull()) {
        index = LookupBlockIndex(question.hashStop);
        if (!index) return false;
    } else {
        index = question.FindStart();
    }
    LogPrintCategory("net", "getheaders %d to %s from peer=%d\n", HeightOf(index),
                     question.hashStop.ToString(), from.id);

    for (; index && found.size() < MAX_HEADERS_RESULTS; index = chainActive.Next(index)) {
        found.push_back(index);
        if (index->GetBlockHash() == question.hashStop) break;
    }
    state.pindexBestHeaderSent = found.empty() ? chainActive.Tip() : found.back();
    return true;
}

bool HandleGetHeaders(PeerMessage& message)
{
    const BlockQuestion question(message.payload);
    CNode& from = message.from;
    std::vector<const CBlockIndex*> found;
    if (!FindHeaders(question, from, found)) return true;
    // Other threads need not wait for the disk.
    std::vector<HeaderEntry> headers;
    for (const CBlockHeaderFields& fields : ReadHeadersFromDisk(found)) {
        static_cast<CBlockHeaderFields&>(headers.emplace_back().header) = fields;
    }
    message.Reply(NetMsgType::HEADERS, headers);
    return true;
}

bool HandleHeaders(PeerMessage& message)
{
    CNode& from = message.from;
    const uint64_t nCount = ReadCompactSize(message.payload);
    if (nCount > MAX_HEADERS_RESULTS) {
        message.Punish(20);
        return LogPrintError("headers message size = %u", nCount);
    }
    const std::vector<CBlockHeader> headers = ReadHeaders(message.payload, nCount);
    if (!IsChain(headers)) {
        message.Punish(20);
        return LogPrintError("non-continuous headers sequence");
    }
    if (!headers.empty() && IsAheadOfOurHeaders(message, headers)) return true;

    CValidationState state;
    CBlockIndex* last = nullptr;
    const bool fAccepted = ProcessNewBlockHeaders(headers, state, Params(), &last);
    const bool fNeedsBlocks = !fAccepted && state.GetRejectCode() == REJECT_INTERNAL_NEEDS_BLOCK;
    const bool fRefused = !fAccepted && !fNeedsBlocks;

    LOCK(cs_main);
    if (fRefused && ChargeSender(from.id, state)) return LogPrintError("invalid header received");
    if (last) UpdateBlockAvailability(from.id, last->GetBlockHash());
    TakeHeaderAnswer(from, !fNeedsBlocks && nCount < MAX_HEADERS_RESULTS);
    if (fNeedsBlocks) {
        FetchRefused(message, headers);
        return true;
    }
    GetNodeState(from.id).fHeadersRefused = false;
    if (!headers.empty()) {
        NoteFork(from, last ? last : LookupBlockIndex(headers[0].hashPrevBlock), fRefused);
    }
    if (fRefused) {
        // They may be too new for this node's clock.
        AskForHeadersAgain(from);
    } else if (nCount == MAX_HEADERS_RESULTS && last && MayGoOn(from)) {
        LogPrintCategory("net", "more getheaders (%d) to end to peer=%d (startheight:%d)\n",
                         last->nHeight, from.id, from.nStartingHeight.load());
        PushGetHeaders(&from, message.connman, last, uint256());
    }
    if (last) FetchDirectly(message, last);
    return true;
}

bool HandleBlock(PeerMessage& message)
{
    const int64_t nStart = GetSteadyMicros();
    CNode& from = message.from;
    bool fForce = from.fWhitelisted && !IsInitialBlockDownload();
    CBlock own;
    CValidationState state;
    const bool fRead = message.block || ReadBlock(message, fForce, own, state);
    const CBlock& block = message.block ? *message.block : own;
    const CInv inv(MSG_BLOCK, block.GetHash());
    LogPrintCategory("net", "received block %s peer=%d\n", inv.hash.ToString(), from.id);
    from.AddInventoryKnown(inv);

    bool fFirstSource;
    {
        LOCK(cs_main);
        fForce |= TakeBlockInFlight(from.id, inv.hash);
        fForce = fForce && TakeRoomFor(block, from);
        ReadAhead(from);
        fFirstSource = mapBlockSource.emplace(inv.hash, from.id).second;
    }
    LogPrintMessage("JPOS_Message:received block from:%s,chainActive height:%d,blockHash:%s\n",
                    from.addr.ToStringIP(), g_nChainHeight.load(), inv.hash.ToString());

    bool fNew = false;
    if (fRead) {
        ProcessNewBlock(Params(), block, fForce, nullptr, &fNew);
    } else {
        ProcessUnreadBlock(Params(), block, state);
    }
    if (fNew) from.nLastBlockTime = GetSteadyMicros();

    LOCK(cs_main);
    ExtendDownloadTimes(GetSteadyMicros() - nStart);
    // The block will never be checked.
    if (!fNew && fFirstSource) mapBlockSource.erase(inv.hash);
    // With the blocks that were fetched in place of headers here, the headers can go on.
    const CNodeState& sender = GetNodeState(from.id);
    const CBlockIndex* index = LookupBlockIndex(inv.hash);
    if (sender.fHeadersRefused && sender.nBlocksInFlight == 0 && index) {
        PushGetHeaders(&from, message.connman, index, uint256());
    }
    return true;
}

bool HandleSendHeaders(PeerMessage& message)
{
    LOCK(cs_main);
    GetNodeState(message.from.id).fPreferHeaders = true;
    return true;
}
