// What objects and votes have in common.
#pragma once

#include <cstddef>
#include <cstdint>

class CConnman;
class CInv;
class CTxIn;

// Older peers take no part in governance.
inline constexpr int MIN_GOVERNANCE_PEER_PROTO_VERSION = 70206;
// Seconds that the time of a signed record may lie ahead.
inline constexpr int64_t GOVERNANCE_MAX_TIME_AHEAD = 3600;
// Up to here a peer whose clock is a minute slow takes it too.
inline constexpr int64_t GOVERNANCE_RELIABLE_TIME_AHEAD = GOVERNANCE_MAX_TIME_AHEAD - 60;
// Seconds that a record waits for its object or its masternode.
inline constexpr int64_t GOVERNANCE_ORPHAN_EXPIRATION_TIME = 600;
inline constexpr size_t GOVERNANCE_SIGNATURE_SIZE = 65;

// Script and sequence of a masternode's input are hashed but not signed. If they could vary, any
// peer could make countless records of one.
bool IsPlainInput(const CTxIn& input);

// Whether anybody hears of what is announced now.
bool HasListeners(const CConnman& connman);
// Tells the peers of it, when the node is synchronised. `who` names the caller in the log.
void RelayRecord(const char* who, const CInv& inv, CConnman& connman);
