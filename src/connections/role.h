// What part this node takes in the network. Written from the options at start-up, before the
// threads that read it exist.
#pragma once

inline bool fMasterNode = false;  // runs as a masternode
inline bool fLiteMode = false;    // masternode, mixing and transaction-lock features are off
