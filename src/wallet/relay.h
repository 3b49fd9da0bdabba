// The wallet's only way to the network.
#pragma once

class CConnman;
class CTransaction;

// Tells the peers about a transaction of the pool.
void RelayToPeers(const CTransaction& tx, CConnman& connman);
// Asks the masternodes to lock its inputs.
void RequestTxLock(const CTransaction& tx, CConnman& connman);
