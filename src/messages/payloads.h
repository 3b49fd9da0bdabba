// Payloads that have no record of their own.
#pragma once

#include <cstdint>
#include <string>

#include "net/protocol.h"
#include "primitives/block.h"

class CConnman;
class CNode;

// Items in one message that a peer may send, and that we send.
inline constexpr size_t MAX_INV_SZ = 50000;
inline constexpr size_t MAX_INV_TO_SEND = 1000;
inline constexpr size_t MAX_HEADERS_RESULTS = 2000;
inline constexpr size_t MAX_REJECT_MESSAGE_LENGTH = 111;

// Tells a peer what was wrong with its message. The version is that of the stream, 0 for the
// peer's; a longer reason is cut.
void PushReject(CNode* pnode, CConnman& connman, int nVersion, const std::string& strCommand,
                uint8_t nCode, const std::string& strReason);
// The same for a block or a transaction.
void PushReject(CNode* pnode, CConnman& connman, const std::string& strCommand, uint8_t nCode,
                const std::string& strReason, const uint256& hash);

// An entry of "headers": a block without transactions, whose count means nothing.
struct HeaderEntry {
    CBlockHeader header;

    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const
    {
        ::Serialize(s, header, nType, nVersion);
        WriteCompactSize(s, 0);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int nType, int nVersion)
    {
        // Without the hash, which takes longer than all else: cores can share those of a message.
        ::Unserialize(s, AsBase<CBlockHeaderFields>(header), nType, nVersion);
        ReadCompactSize(s);
    }
};
