#include "wallet/outputs.h"

#include "keys/address.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "script/standard.h"
#include "wallet/coinwishes.h"

AddressFilter::AddressFilter(const CQuenaryAddress* address)
{
    if (address && address->IsValid()) dest = address->Get();
}

bool AddressFilter::Passes(const CTxOut& out) const
{
    if (!dest) return true;
    CTxDestination paid;
    return ExtractDestination(out.scriptPubKey, paid) && paid == *dest;
}

std::optional<uint256> GetHeldAsset(const CTxOut& out)
{
    if (!IsAssetOutput(out)) return {};
    const std::optional<Payload> payload = ReadPayload(out.vReserve);
    return payload ? payload->GetAssetId() : std::nullopt;
}

bool Currency::IsHeldBy(const CTxOut& out) const
{
    return assetId ? GetHeldAsset(out) == assetId : !IsAssetOutput(out);
}
