// What the masternodes ask of mixing, which stands on them and defines these functions. Any thread
// may call, with no lock held.
#pragma once

class CService;

// Whether the wallet is mixing with the masternode at this address.
bool IsMixingWithMasternode(const CService& address);
