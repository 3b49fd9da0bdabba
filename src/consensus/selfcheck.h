// Whether a network can live with the values that this program was built with.
#pragma once

#include <string>

class CChainParams;

// Names a value of heights.h or of the network with which its chain would stop, split or lose
// coins; empty when there is none. What is at stake on the main network alone is checked there.
std::string FindFaultOfValues(const CChainParams& params);
