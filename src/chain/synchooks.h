// How far this node has caught up with the network. The masternode synchronisation defines these.
// Any thread may ask, under any lock.
#pragma once

bool IsBlockchainSynced();
bool IsMasternodeListSynced();
bool IsWinnersListSynced();
// With the payment votes and governance as well.
bool IsFullySynced();
