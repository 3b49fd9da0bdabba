// What this node announced lately, for the peers that then ask for it. Any thread may call.
#pragma once

#include <cstdint>
#include <memory>

class CDataStream;
class CInv;

// Keeps a payload for 15 minutes, less while very much is announced. One that is there already
// stays, and goes at its own time.
void RememberRelayed(const CInv& inv, CDataStream payload);
// Null when it is not there. Peers ask by the item that was announced to them.
std::shared_ptr<const CDataStream> FindRelayed(const CInv& inv);
