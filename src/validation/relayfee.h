#pragma once

#include "primitives/feerate.h"

class CBlockIndex;

// The least that the chain's rules ask of a transaction with a payload in the next block. The fee
// that this node relays for must not decide which blocks it takes. The caller holds cs_main.
CFeeRate GetPayloadFeeRate();

// Takes over what the vip0001 deployment means at a new tip: its flags and, unless -minrelaytxfee
// is given, the relay fee. True when the deployment became active or inactive. The caller holds
// cs_main.
//
// A new relay fee throws away what the pool has learned about fees. So start-up calls this for the
// tip that it loaded before it reads the stored estimates.
bool FollowVIP0001(const CBlockIndex* tip);
