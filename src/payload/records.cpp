/*
 * Both ids follow from content alone, so equal records share one.
 */
#include "payload/records.h"

#include "crypto/hash.h"

uint256 CAppData::GetId() const
{
    return SerializeHash(*this);
}

uint256 CAssetData::GetId() const
{
    return SerializeHash(*this);
}
