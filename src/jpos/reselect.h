// The thread that finds new producers for a chain that stands still, and goes on once a block need
// not be held back any more. Every node runs it.
#pragma once

class CChainParams;
class CConnman;

// Runs until it is interrupted.
void ThreadJPOSAutoReselect(const CChainParams& params, CConnman& connman);
