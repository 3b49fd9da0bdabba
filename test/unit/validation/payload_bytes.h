#pragma once

#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"

#include <string>
#include <vector>

// The header of an asset's payload, which by itself is a payload without a message.
inline CAppHeader AssetHeader(uint32_t payloadClass)
{
    return {g_nAppHeaderVersion, uint256S(g_strKovaAssetId), payloadClass};
}

inline std::vector<unsigned char> BarePayload(uint32_t payloadClass)
{
    std::vector<unsigned char> bytes;
    FillHeader(AssetHeader(payloadClass), bytes);
    return bytes;
}

// With some bytes in place of a message.
inline std::vector<unsigned char> RawPayload(uint32_t payloadClass, size_t size = 50)
{
    std::vector<unsigned char> bytes = BarePayload(payloadClass);
    bytes.resize(size);
    return bytes;
}
