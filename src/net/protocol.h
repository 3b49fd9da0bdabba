// The vocabulary of the peer-to-peer protocol: message headers, command names, inventory items and
// address records.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <string>
#include <vector>

#include "net/netaddress.h"
#include "serialize/serialize.h"
#include "util/uint256.h"

// PROTOCOL_VERSION (serialize/serialize.h) is what this node speaks, and the lowest it accepts.
inline constexpr int MIN_PEER_PROTO_VERSION = 70210;
// Everything before the end of the handshake is sent in this version.
inline constexpr int INIT_PROTO_VERSION = 209;
// From this version on, addresses in messages carry their time.
inline constexpr int CADDR_TIME_VERSION = 31402;

// What stands before the payload of every message.
class CMessageHeader
{
public:
    using MessageStart = std::array<unsigned char, 4>;
    static constexpr size_t COMMAND_SIZE = 12;
    static constexpr size_t HEADER_SIZE = 24;
    static constexpr size_t MESSAGE_SIZE_OFFSET = 16;
    static constexpr size_t CHECKSUM_OFFSET = 20;

    // An empty header, to be read into.
    explicit CMessageHeader(const MessageStart& messageStart) : messageStart(messageStart) {}
    // A longer command is cut. The checksum is filled in when the payload is complete.
    CMessageHeader(const MessageStart& messageStart, const std::string& command, uint32_t size);

    std::string GetCommand() const;
    // Whether the header belongs to the network, has a well-formed command and a possible size. The
    // checksum is the reader's business.
    bool IsValid(const MessageStart& expected) const;

    SERIALIZATION_OP
    {
        READ_WRITE(CFlatData(self.messageStart.data(), self.messageStart.data() + 4),
                   CFlatData(self.command), self.nMessageSize, CFlatData(self.checksum));
    }

    MessageStart messageStart;
    char command[COMMAND_SIZE] = {};     // padded with zeros; a name of full length has none
    uint32_t nMessageSize = UINT32_MAX;  // of the payload
    unsigned char checksum[4] = {};      // the first bytes of the payload's double SHA-256
};

// Every command that a peer may send, by its name here and on the wire. Others are counted together
// and never routed.
#define NET_MESSAGES(X)                     \
    X(VERSION, "version")                   \
    X(VERACK, "verack")                     \
    X(ADDR, "addr")                         \
    X(INV, "inv")                           \
    X(GETDATA, "getdata")                   \
    X(MERKLEBLOCK, "merkleblock")           \
    X(GETBLOCKS, "getblocks")               \
    X(GETHEADERS, "getheaders")             \
    X(TX, "tx")                             \
    X(HEADERS, "headers")                   \
    X(BLOCK, "block")                       \
    X(GETADDR, "getaddr")                   \
    X(MEMPOOL, "mempool")                   \
    X(PING, "ping")                         \
    X(PONG, "pong")                         \
    X(ALERT, "alert")                       \
    X(NOTFOUND, "notfound")                 \
    X(FILTERLOAD, "filterload")             \
    X(FILTERADD, "filteradd")               \
    X(FILTERCLEAR, "filterclear")           \
    X(REJECT, "reject")                     \
    X(SENDHEADERS, "sendheaders")           \
    X(TXLOCKREQUEST, "ix")                  \
    X(TXLOCKVOTE, "txlvote")                \
    X(SPORK, "spork")                       \
    X(GETSPORKS, "getsporks")               \
    X(MASTERNODEPAYMENTVOTE, "mnw")         \
    X(MASTERNODEPAYMENTSYNC, "mnget")       \
    X(MNANNOUNCE, "mnb")                    \
    X(MNPING, "mnp")                        \
    X(UBACCEPT, "uba")                      \
    X(UBVIN, "ubi")                         \
    X(UBFINALTX, "ubf")                     \
    X(UBSIGNFINALTX, "ubs")                 \
    X(UBCOMPLETE, "ubc")                    \
    X(UBSTATUSUPDATE, "ubsu")               \
    X(UBTX, "ubtx")                         \
    X(UBQUEUE, "ubq")                       \
    X(UBEG, "ubeg")                         \
    X(SYNCSTATUSCOUNT, "ssc")               \
    X(MNGOVERNANCESYNC, "govsync")          \
    X(MNGOVERNANCEOBJECT, "govobj")         \
    X(MNGOVERNANCEOBJECTVOTE, "govobjvote") \
    X(MNVERIFY, "mnv")

namespace NetMsgType
{
#define DECLARE_NAME(name, text) inline constexpr const char* name = text;
NET_MESSAGES(DECLARE_NAME)
#undef DECLARE_NAME

// Only names of inventory types; no message has them.
inline constexpr const char* MASTERNODEPAYMENTBLOCK = "mnwb";
inline constexpr const char* MNBUDGETVOTE = "mvote";
inline constexpr const char* MNBUDGETPROPOSAL = "mprop";
inline constexpr const char* MNBUDGETFINAL = "fbs";
inline constexpr const char* MNBUDGETFINALVOTE = "fbvote";
inline constexpr const char* MNQUORUM = "mn quorum";
}  // namespace NetMsgType

// The names on the wire of all NET_MESSAGES.
const std::vector<std::string>& getAllNetMessageTypes();

// The kinds of data that an inventory item names.
enum InvType : int32_t {
    MSG_TX = 1,
    MSG_BLOCK,
    MSG_FILTERED_BLOCK,  // a block, answered with the transactions that the peer's filter matches
    MSG_TXLOCK_REQUEST,
    MSG_TXLOCK_VOTE,
    MSG_SPORK,
    MSG_MASTERNODE_PAYMENT_VOTE,
    MSG_MASTERNODE_PAYMENT_BLOCK,  // all payment votes for a block
    MSG_BUDGET_VOTE,               // this one and the next four are never served
    MSG_BUDGET_PROPOSAL,
    MSG_BUDGET_FINALIZED,
    MSG_BUDGET_FINALIZED_VOTE,
    MSG_MASTERNODE_QUORUM,
    MSG_MASTERNODE_ANNOUNCE,
    MSG_MASTERNODE_PING,
    MSG_UBTX,
    MSG_GOVERNANCE_OBJECT,
    MSG_GOVERNANCE_OBJECT_VOTE,
    MSG_MASTERNODE_VERIFY,
    MSG_TYPES_END,
};

// Names a piece of data by kind and hash. The kind comes from peers and may be any number.
class CInv
{
public:
    CInv() = default;
    CInv(int type, const uint256& hash) : type(type), hash(hash) {}

    bool IsKnownType() const { return type >= MSG_TX && type < MSG_TYPES_END; }
    // Throws std::out_of_range for an unknown type.
    std::string GetCommand() const;
    // For the log; takes any type.
    std::string ToString() const;

    auto operator<=>(const CInv&) const = default;

    SERIALIZATION_OP { READ_WRITE(self.type, self.hash); }

    int32_t type = 0;
    uint256 hash;
};

// What a node offers. Unknown bits are kept and passed on.
enum ServiceFlags : uint64_t {
    NODE_NONE = 0,
    NODE_NETWORK = 1,  // serves blocks
    NODE_GETUTXO = 2,
    NODE_BLOOM = 4,  // accepts filters
};

// The address of a node with what it offers and when it was last seen.
class CAddress : public CService
{
public:
    static constexpr uint32_t TIME_UNKNOWN = 100000000;

    CAddress() = default;
    CAddress(const CService& service, ServiceFlags services)
        : CService(service), nServices(services)
    {
    }

    void Init()
    {
        nServices = NODE_NONE;
        nTime = TIME_UNKNOWN;
    }

    SERIALIZATION_OP
    {
        if constexpr (action.ForRead()) self.Init();
        if (nType & SER_DISK) {
            int32_t streamVersion = nVersion;  // of no use when it is read
            READ_WRITE(streamVersion);
        }
        if ((nType & SER_DISK) || (nVersion >= CADDR_TIME_VERSION && !(nType & SER_GETHASH))) {
            READ_WRITE(self.nTime);
        }
        uint64_t services = self.nServices;
        READ_WRITE(services, AsBase<CService>(self));
        if constexpr (action.ForRead()) self.nServices = static_cast<ServiceFlags>(services);
    }

    ServiceFlags nServices = NODE_NONE;
    uint32_t nTime = TIME_UNKNOWN;  // seconds
};
