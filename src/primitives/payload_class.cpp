/*
 * Classifies outputs by payload length and a few fixed bytes; the questions about coins and assets
 * build on GetPayloadClass, where no class means plain coins.
 */
#include "primitives/payload_class.h"

#include <cstring>

#include "primitives/transaction.h"
#include "util/endian.h"

bool IsBlockProductionPayload(std::span<const unsigned char> vReserve)
{
    constexpr size_t SHORTEST = 31;
    // The length test comes first, so the comparison stays inside the bytes.
    return vReserve.size() >= SHORTEST &&
           std::memcmp(vReserve.data() + sizeof(PAYLOAD_MARKER), "jpos", 4) == 0;
}

std::optional<PayloadClass> GetPayloadClass(std::span<const unsigned char> vReserve)
{
    // A producer's record can be 42 bytes or longer, and its bytes must not be read as a class
    // code.
    if (vReserve.size() < PAYLOAD_HEADER_BYTES || IsBlockProductionPayload(vReserve)) return {};
    return ToPayloadClass(
        ReadLE<uint32_t>(vReserve.data() + PAYLOAD_HEADER_BYTES - sizeof(uint32_t)));
}

std::optional<PayloadClass> GetPayloadClass(const CTxOut& txout)
{
    return GetPayloadClass(txout.vReserve);
}

bool IsAssetOutput(const CTxOut& txout)
{
    const auto code = GetPayloadClass(txout);
    return code && IsAssetClass(*code);
}

bool BringsCoins(const CTxOut& txout)
{
    const auto code = GetPayloadClass(txout);
    if (!code || IsAppClass(*code) || *code == PAYLOAD_COIN_REMARK) return true;
    // A bare header without a message says nothing, unless it makes the value an asset's.
    return !IsAssetClass(*code) && txout.vReserve.size() == PAYLOAD_HEADER_BYTES;
}

bool CarriesPayload(const CTxOut& txout)
{
    // Goes by length, so 5 to 41 bytes can count here although they have no class.
    return txout.vReserve.size() > sizeof(PAYLOAD_MARKER) && !txout.IsJPOSKovaOnly();
}

bool HoldsPlainCoins(const CTxOut& txout)
{
    const auto code = GetPayloadClass(txout);
    // Narrower than BringsCoins, which also accepts application outputs and bare headers of
    // unknown class.
    return !code || *code == PAYLOAD_COIN_REMARK;
}
