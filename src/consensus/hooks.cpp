// What keys and addresses need to know of the selected network.
#include "consensus/chainparams.h"
#include "keys/networkhooks.h"

const std::vector<unsigned char>& GetBase58Prefix(Base58Kind kind, const CChainParams* network)
{
    return (network ? *network : Params()).Base58Prefix(kind);
}

uint32_t GetExtCoinType()
{
    return Params().ExtCoinType();
}
