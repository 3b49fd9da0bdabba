// The threads that mine blocks by proof of work.
#pragma once

class CBlockHeader;
class CChainParams;
class CConnman;
class arith_uint256;

// Stops the miners and, with start, starts that many anew; a negative number stands for one on each
// processor. They end by themselves when masternodes take over. The caller holds no lock.
void GenerateQuenarys(bool start, int threads, const CChainParams& params, CConnman& connman);

// Tries the header's nonce and the following ones up to the next multiple of 256. True when the
// nonce that it leaves in the header meets the target.
bool ScanNonces(CBlockHeader& header, const arith_uint256& target);
