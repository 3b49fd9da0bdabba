// Block counts that keep their meaning in time: from the JPOS start on, blocks come five times as
// fast as the mined ones for which the rules were written.
#pragma once

namespace Consensus
{
struct Params;
}

// How many produced blocks take the time of one mined block.
int ConvertBlockNum();

// The confirmations that stand for one mined block at a height.
int ConvertBlockConfirmationsByHeight(const int& nHeight);

// The confirmations that a masternode's collateral needs at a height.
int ConvertMasternodeConfirmationsByHeight(const int& nHeight, const Consensus::Params& params);

// A height is a superblock's when it is a multiple of the cycle that applies there.
int ConvertSuperblockCycle(const int& nHeight);
