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
#include <span>

class CTxOut;

// The payload of an output that carries none: also the first bytes of every other payload.
inline constexpr unsigned char PAYLOAD_MARKER[4] = {'k', 'o', 'v', 'a'};

inline constexpr size_t PAYLOAD_HEADER_BYTES = 42;

enum PayloadClass : uint32_t {
    PAYLOAD_UNKNOWN = 0,  // stands for every code that no rule knows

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

enum class PayloadFamily { unknown, app, asset, coin };

constexpr PayloadFamily FamilyOf(PayloadClass payloadClass)
{
    switch (payloadClass) {
        case PAYLOAD_REGISTER_APP:
        case PAYLOAD_ADD_AUTH:
        case PAYLOAD_DELETE_AUTH:
        case PAYLOAD_EXTEND_DATA:
            return PayloadFamily::app;
        case PAYLOAD_ISSUE_ASSET:
        case PAYLOAD_ADD_ISSUE:
        case PAYLOAD_TRANSFER_ASSET:
        case PAYLOAD_DESTROY_ASSET:
        case PAYLOAD_CHANGE_ASSET:
        case PAYLOAD_PUT_CANDY:
        case PAYLOAD_GET_CANDY:
            return PayloadFamily::asset;
        case PAYLOAD_COIN_REMARK:
            return PayloadFamily::coin;
        case PAYLOAD_UNKNOWN:
            break;
    }
    return PayloadFamily::unknown;
}

// Any code, as it comes from outside.
constexpr PayloadClass ToPayloadClass(uint32_t code)
{
    const PayloadClass payloadClass{code};
    return FamilyOf(payloadClass) == PayloadFamily::unknown ? PAYLOAD_UNKNOWN : payloadClass;
}

constexpr bool IsAppClass(PayloadClass payloadClass)
{
    return FamilyOf(payloadClass) == PayloadFamily::app;
}

constexpr bool IsAssetClass(PayloadClass payloadClass)
{
    return FamilyOf(payloadClass) == PayloadFamily::asset;
}

// True for the record that a block producer signs into its coinbase.
bool IsBlockProductionPayload(std::span<const unsigned char> vReserve);

// Nothing when the payload is too short to have a class or is a block-production record.
std::optional<PayloadClass> GetPayloadClass(std::span<const unsigned char> vReserve);
std::optional<PayloadClass> GetPayloadClass(const CTxOut& txout);

// True when the output's value counts units of an asset; every other output holds coins.
bool IsAssetOutput(const CTxOut& txout);

// Whether spending the output brings the coins of its value. One with a message of a class that no
// rule knows holds coins that nobody can ever spend.
bool BringsCoins(const CTxOut& txout);

// False for an output of plain coins, a block producer's included.
bool CarriesPayload(const CTxOut& txout);

// An output of plain coins, with or without a remark.
bool HoldsPlainCoins(const CTxOut& txout);
