// What the wallet asks of mixing.
#include "mixwell/client.h"
#include "wallet/servicehooks.h"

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
