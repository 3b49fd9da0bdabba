#include "masternode/rules.h"

#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"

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

bool MakesPayment(const CTxOut& out, const CScript& payee, CAmount amount)
{
    return out.scriptPubKey == payee && out.nValue == amount && out.nUnlockedHeight == 0 &&
           BringsCoins(out);
}
