// Addresses, pings, alerts and complaints.
#include <algorithm>
#include <ios>

#include "chain/chain.h"
#include "connections/local.h"
#include "connections/relay.h"
#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "messages/alert.h"
#include "messages/handlers.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "net/timedata.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/random.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "validation/signals.h"

namespace
{
constexpr size_t MAX_ADDRESSES = 1000;
// An address is passed on when it is fresh, in seconds, and came with few others.
constexpr int64_t FRESH_ADDRESS = 600;
constexpr size_t MAX_ADDRESSES_TO_RELAY = 10;
constexpr int64_t RELAY_CHOICE_PERIOD = 24 * 60 * 60;
constexpr int64_t UNBELIEVABLE_TIME_AGE = 5 * 24 * 60 * 60;
constexpr int64_t GOSSIP_TIME_PENALTY = 2 * 60 * 60;

// The peers that hear of an address stay the same for a day: asking again and again does not spread
// it further. The secret keeps peers from choosing which nodes hear of their addresses.
void RelayAddress(const CAddress& addr, size_t nPeers, const CConnman& connman)
{
    static const uint256 salt = GetRandHash();
    const uint64_t nAddrHash = addr.GetHash();
    const uint64_t nPeriod = (GetTime() + nAddrHash) / RELAY_CHOICE_PERIOD;
    uint256 seed = salt;
    WriteLE(seed.begin(), ReadLE<uint64_t>(seed.begin()) ^ (nAddrHash << 32) ^ nPeriod);
    const uint256 hashRand = Hash(seed.begin(), seed.end());

    std::vector<std::pair<uint256, CNodeRef>> ranked;
    for (CNodeRef& node : connman.CopyNodeVector()) {
        if (!CConnman::NodeFullyConnected(node.get())) continue;
        uint256 key = hashRand;
        WriteLE(key.begin(), ReadLE<uint32_t>(key.begin()) ^ static_cast<uint32_t>(node->id));
        ranked.emplace_back(Hash(key.begin(), key.end()), std::move(node));
    }
    const auto end = ranked.begin() + std::min(nPeers, ranked.size());
    std::partial_sort(ranked.begin(), end, ranked.end());
    for (auto chosen = ranked.begin(); chosen != end; ++chosen) chosen->second->PushAddress(addr);
}
}  // namespace

bool HandleAddr(PeerMessage& message)
{
    CNode& from = message.from;
    std::vector<CAddress> received;
    message.payload >> received;
    if (received.size() > MAX_ADDRESSES) {
        message.Punish(20);
        return LogPrintError("message addr size() = %u", received.size());
    }

    const bool fRelay = !from.fGetAddr && received.size() <= MAX_ADDRESSES_TO_RELAY;
    const int64_t now = GetAdjustedTime();
    std::vector<CAddress> reachable;
    for (CAddress& addr : received) {
        if (message.fInterrupt) return true;
        if (!(addr.nServices & NODE_NETWORK)) continue;
        if (addr.nTime <= CAddress::TIME_UNKNOWN || addr.nTime > now + FRESH_ADDRESS) {
            addr.nTime = now - UNBELIEVABLE_TIME_AGE;
        }
        from.addrKnown.insert(addr.GetKey());
        const bool fReachable = IsReachable(addr);
        if (fRelay && addr.nTime > now - FRESH_ADDRESS && addr.IsRoutable()) {
            RelayAddress(addr, fReachable ? 2 : 1, message.connman);
        }
        if (fReachable) reachable.push_back(addr);
    }
    message.connman.AddNewAddresses(reachable, from.addr, GOSSIP_TIME_PENALTY);
    // A seed may name itself first, alone, and answers some time later.
    if (from.fOneShot && !(from.fGetAddr && received.size() == 1)) {
        from.fOneShot = false;
        from.fDisconnect = true;
    }
    if (received.size() < MAX_ADDRESSES) from.fGetAddr = false;
    return true;
}

bool HandleGetAddr(PeerMessage& message)
{
    CNode& from = message.from;
    // A peer to which we connect could learn from the answer which addresses we chose to try.
    if (!from.fInbound) {
        LogPrintCategory("net", "Ignoring \"getaddr\" from outbound connection. peer=%d\n",
                         from.id);
        return true;
    }
    from.vAddrToSend.clear();
    // To gather them takes milliseconds, and a peer can ask a thousand times a second.
    LOCK(cs_main);
    GetNodeState(from.id).fAddressesAsked = true;
    return true;
}

bool HandlePing(PeerMessage& message)
{
    uint64_t nonce;
    message.payload >> nonce;
    message.Reply(NetMsgType::PONG, nonce);
    return true;
}

bool HandlePong(PeerMessage& message)
{
    CNode& from = message.from;
    const size_t nAvailable = message.payload.size();
    const uint64_t nExpected = from.nPingNonceSent;
    uint64_t nonce = 0;
    bool fFinished = false;
    std::string strProblem;
    if (nAvailable < sizeof(nonce)) {
        strProblem = "Short payload";
        fFinished = true;
    } else {
        message.payload >> nonce;
        if (nExpected == 0) {
            strProblem = "Unsolicited pong without ping";
        } else if (nonce == nExpected) {
            fFinished = true;
            const int64_t nPingTime = message.nTimeReceived - from.nPingUsecStart;
            if (nPingTime > 0) {
                from.nPingUsecTime = nPingTime;
                from.nMinPingUsecTime = std::min(from.nMinPingUsecTime.load(), nPingTime);
            } else {
                strProblem = "Timing mishap";
            }
        } else if (nonce == 0) {
            strProblem = "Nonce zero";
            fFinished = true;
        } else {
            strProblem = "Nonce mismatch";
        }
    }
    if (!strProblem.empty()) {
        LogPrintCategory("net", "pong peer=%d: %s, %x expected, %x received, %u bytes\n", from.id,
                         strProblem, nExpected, nonce, nAvailable);
    }
    if (fFinished) from.nPingNonceSent = 0;
    return true;
}

bool HandleAlert(PeerMessage& message)
{
    CAlert alert;
    message.payload >> alert;
    if (message.from.nForeignSignatures >= CNode::MAX_FOREIGN_SIGNATURES) return true;
    const uint256 hash = alert.GetHash();
    {
        LOCK(message.from.cs_inventory);
        if (message.from.setKnown.contains(hash)) return true;
    }
    if (!alert.ProcessAlert(Params().AlertKey())) {
        ++message.from.nForeignSignatures;
        return true;
    }
    {
        LOCK(message.from.cs_inventory);
        message.from.setKnown.insert(hash);
    }
    message.connman.ForEachNode([&](CNode* node) {
        if (CConnman::NodeFullyConnected(node)) alert.RelayTo(node, message.connman);
    });
    return true;
}

bool HandleReject(PeerMessage& message)
{
    try {
        std::string strCommand, strReason;
        uint8_t nCode;
        message.payload >> LimitedString<CMessageHeader::COMMAND_SIZE>(strCommand) >> nCode >>
            LimitedString<MAX_REJECT_MESSAGE_LENGTH>(strReason);
        std::string text = tinyformat::format("%s code %d: %s", strCommand, int{nCode}, strReason);
        if (strCommand == NetMsgType::BLOCK || strCommand == NetMsgType::TX ||
            strCommand == NetMsgType::TXLOCKREQUEST || strCommand == NetMsgType::UBTX) {
            uint256 hash;
            message.payload >> hash;
            text += ": hash " + hash.ToString();
            if (NoteRefusal(hash, message.from.id)) GetMainSignals().ResetRequestCount(hash);
        }
        LogPrintCategory("net", "Reject %s\n", SanitizeString(text));
    } catch (const std::ios_base::failure&) {
        // An answer could start an endless exchange of complaints.
        LogPrintCategory("net", "Unparseable reject message received\n");
    }
    return true;
}
