#include "wallet/outputs.h"

#include "app/payload/payload.h"
#include "keys/address.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "script/standard.h"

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

bool HoldsAsset(const CTxOut& out, const uint256& assetId)
{
    if (!IsAssetOutput(out)) return false;
    CAppHeader header;
    std::vector<unsigned char> message;
    if (!ParseReserve(out.vReserve, header, message)) return false;
    switch (header.nAppCmd) {
        case PAYLOAD_ISSUE_ASSET: {
            CAssetData data;
            return ParseIssueData(message, data) && data.GetId() == assetId;
        }
        case PAYLOAD_PUT_CANDY: {
            CPutCandyData data;
            return ParsePutCandyData(message, data) && data.assetId == assetId;
        }
        case PAYLOAD_GET_CANDY: {
            CGetCandyData data;
            return ParseGetCandyData(message, data) && data.assetId == assetId;
        }
        default: {
            CCommonData data;
            return ParseCommonData(message, data) && data.assetId == assetId;
        }
    }
}
