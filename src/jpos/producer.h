// The thread on which a masternode produces the blocks of its time slots.
#pragma once

class CChainParams;
class CConnman;

// Stops the thread and, with start and any number but 0, starts it anew: a second one could only
// race the first for the same slot. Starts nothing on a node without a masternode key. The caller
// holds no lock.
void GenerateQuenarysByJPOS(bool start, int threads, const CChainParams& params, CConnman& connman);
