// The answers to validation about whose turn it is.
#include "chain/chain.h"
#include "jpos/turns.h"
#include "masternode/list.h"
#include "validation/loophooks.h"

const char* FindTurnFault(const CKeyID& signer, const CBlockHeader& header, const CBlockIndex& prev)
{
    return jposTurns.FindFault(signer, header, prev);
}

bool HasMasternodes()
{
    return mnodeman.size() > 0;
}

bool HasVote(const CKeyID& key, const CBlockIndex& fork)
{
    return jposTurns.HasVote(key, fork);
}

void SelectProducers(const CBlockIndex& tip)
{
    jposTurns.GetLoop(tip, tip.GetBlockTime());
}

void ForgetLoops()
{
    jposTurns.Clear();
}
