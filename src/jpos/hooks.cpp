// The answers to validation about whose turn it is.
#include "chain/chain.h"
#include "jpos/turns.h"
#include "validation/loophooks.h"

const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header, const CBlockIndex& prev)
{
    return jposTurns.FindFault(signer, header, prev);
}

bool IsListed(const CKeyID& key)
{
    return jposTurns.IsListed(key);
}

void SelectProducers(const CBlockIndex& tip)
{
    jposTurns.GetLoop(tip, tip.GetBlockTime());
}

void ForgetLoops()
{
    jposTurns.Clear();
}
