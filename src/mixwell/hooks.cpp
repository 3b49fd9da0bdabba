// Mixing's answers to the wallet and the masternodes.
#include "masternode/mixinghooks.h"
#include "mixwell/client.h"
#include "wallet/servicehooks.h"

// Forwards each call to the shared mixwellClient and keeps no state; just the amount is converted,
// from whole coins to smallest units, so 5 becomes 5 * COIN.
int GetWantedMixwellRounds()
{
    return mixwellClient.nMixwellRounds;
}

CAmount GetWantedMixedAmount()
{
    return mixwellClient.nMixwellAmount * COIN;
}

void SwitchMixingOff()
{
    mixwellClient.fEnableMixwell = false;
}

void ClearSkippedDenominations()
{
    mixwellClient.ClearSkippedDenominations();
}

bool IsMixingWithMasternode(const CService& address)
{
    return mixwellClient.IsCurrentMixingMasternode(address);
}
