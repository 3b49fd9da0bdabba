#pragma once

#include <cstdint>

#include "primitives/amount.h"

class CBlock;

// The first block of a network. All networks share its transaction; its output can never be spent.
CBlock BuildGenesisBlock(uint32_t nTime, uint32_t nNonce, uint32_t nBits, const CAmount& reward);
