// What the payload bytes of a transaction output (CTxOut::vReserve) say about the output.
//
// This is the one classification: every sum, index, check and wallet balance asks these functions,
// and no other file looks at payload bytes to tell coins from assets.
//
// A payload begins with a header of 42 bytes: the marker, a version, an id of 32 bytes and the
// class code. The code is read without parsing the message that follows, so an output of exactly
// 42 payload bytes has a class although it holds no message.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

class CTxOut;

// The payload of an output that carries none: also the first bytes of every other payload.
inline constexpr unsigned char PAYLOAD_MARKER[4] = {'k', 'o', 'v', 'a'};

inline constexpr size_t PAYLOAD_HEADER_BYTES = 42;

enum PayloadClass : uint32_t {
    PAYLOAD_REGISTER_APP = 100,
    PAYLOAD_ADD_AUTH = 101,
    PAYLOAD_DELETE_AUTH = 102,
    PAYLOAD_EXTEND_DATA = 103,

    PAYLOAD_ISSUE_ASSET = 200,
    PAYLOAD_ADD_ISSUE = 201,
    PAYLOAD_TRANSFER_ASSET = 202,
    PAYLOAD_DESTROY_ASSET = 203,
    PAYLOAD_CHANGE_ASSET = 204,
    PAYLOAD_PUT_CANDY = 205,
    PAYLOAD_GET_CANDY = 206,

    PAYLOAD_COIN_REMARK = 300,
};

inline constexpr bool IsAppClass(uint32_t code)
{
    return code >= PAYLOAD_REGISTER_APP && code <= PAYLOAD_EXTEND_DATA;
}

inline constexpr bool IsAssetClass(uint32_t code)
{
    return code >= PAYLOAD_ISSUE_ASSET && code <= PAYLOAD_GET_CANDY;
}

// True for the record that a block producer signs into its coinbase.
bool IsBlockProductionPayload(const std::vector<unsigned char>& vReserve);

// The class code, which may be one that no rule knows; nothing when the payload is too short to
// have one or is a block-production record.
std::optional<uint32_t> GetPayloadClass(const std::vector<unsigned char>& vReserve);
std::optional<uint32_t> GetPayloadClass(const CTxOut& txout);

// True when the output's value counts units of an asset; every other output holds coins.
bool IsAssetOutput(const CTxOut& txout);

// Whether spending the output brings the coins of its value. One with a message of a class that no
// rule knows holds coins that nobody can ever spend.
bool BringsCoins(const CTxOut& txout);

// False for an output of plain coins, a block producer's included.
bool CarriesPayload(const CTxOut& txout);
