// The threads that mine blocks by proof of work.
#pragma once

class CChainParams;
class CConnman;

// Stops the miners and, with start, starts that many anew; a negative number stands for one on each
// processor. They end by themselves when masternodes take over.
void GenerateQuenarys(bool start, int threads, const CChainParams& params, CConnman& connman);
