#pragma once

#include "primitives/amount.h"

namespace Consensus
{
struct Params;
}

// What a block may create, from the height of its predecessor. Pure functions.

CAmount GetBlockSubsidy(int prevBits, int prevHeight, const Consensus::Params& params,
                        bool superblockPartOnly = false);
CAmount GetJPOSBlockSubsidy(int prevHeight, const Consensus::Params& params,
                            bool superblockPartOnly = false);
// The masternode's share of a block value.
CAmount GetMasternodePayment(int height, CAmount blockValue);
// By how much counts of blocks grow with the shorter spacing of masternode production.
int ConvertBlockParameterByHeight(int height, const Consensus::Params& params);
