#include "storage/txidmap.h"

#include "util/random.h"

uint32_t HashTxid(const uint256& txid)
{
    static const uint256 salt = GetRandHash();
    return txid.GetHash(salt);
}
