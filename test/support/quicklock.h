// Votes for transaction locks, as the masternodes of a test would cast them.
#pragma once

#include "keys/message_signer.h"
#include "quicklock/records.h"
#include "support/masternodes.h"

inline CTxLockVote MakeLockVote(const TestMasternode& voter, const uint256& txid,
                                const COutPoint& outpoint)
{
    CTxLockVote vote(txid, outpoint, voter.outpoint);
    CMessageSigner::SignMessage(vote.GetSignedText(), vote.vchMasternodeSig, voter.key);
    return vote;
}
