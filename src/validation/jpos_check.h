#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CBlock;
class CValidationState;
struct JposLoop;

// The checks of a block that a masternode produced: its signature, its time slot and its active
// time.

// The payload of a produced coinbase: the product's marker (4 bytes), the tag of the algorithm, a
// version (2 bytes), the producer's key id, then its signature of all that.
inline constexpr int nConsensusAlgorithmLen = 4;
inline constexpr int nKeyIdSize = 20;

// Splits that payload; false, filling nothing, when it is too short.
bool ParseCoinBaseReserve(const std::vector<unsigned char>& reserve,
                          std::vector<unsigned char>& keyId, std::vector<unsigned char>& signature,
                          std::vector<unsigned char>& algorithm, uint16_t& version,
                          std::string& signedHead);

// What holds whatever the loop: no work, a record signed by the key it names, the whole block
// signed by that key too, and a time that has come. Only for a block whose Merkle root is right,
// because all failures but the last one make the block invalid for good.
bool CheckJPOSBlock(const CBlock& block, CValidationState& state, int height);
// For a block that has passed that: the key has the slot in this loop, and claims no more active
// time than it has. Charges no score and sets the corruption flag, so that the block is not marked.
// When to ask, and by which loop, is in validation/turn.h.
bool CheckProducer(const CBlock& block, CValidationState& state, int height, const JposLoop& loop);
