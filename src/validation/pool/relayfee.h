#pragma once

#include "primitives/feerate.h"

class CBlockIndex;

// The fee that nodes relay for, before and after the vip0001 deployment became active.
CFeeRate GetDefaultRelayFee(bool vip0001);

// Takes over what the vip0001 deployment means at a new tip: its flags and, unless -minrelaytxfee
// is given, the relay fee. True when the deployment became active or inactive. The caller holds
// cs_main.
//
// A new relay fee throws away what the pool has learned about fees. So start-up calls this for the
// tip that it loaded before it reads the stored estimates.
bool FollowVIP0001(const CBlockIndex* tip);
