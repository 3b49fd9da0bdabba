#include "masternode/rules.h"

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"

bool IsMainNetwork()
{
    return Params().NetworkName() == CBaseChainParams::MAIN;
}

bool IsRegressionTestNetwork()
{
    return Params().NetworkName() == CBaseChainParams::REGTEST;
}

int GetMainNetworkPort()
{
    return Params(CBaseChainParams::MAIN).DefaultPort();
}

bool IsMasternodePortAllowed(int port)
{
    return (port == GetMainNetworkPort()) == IsMainNetwork();
}
