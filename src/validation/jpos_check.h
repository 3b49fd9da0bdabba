#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

class CBlock;
class CValidationState;

// What a block that a masternode produced must be like whosever turn it is.

// The payload of a produced coinbase: the product's marker (4 bytes), the tag of the algorithm, a
// version (2 bytes), the producer's key id, then its signature of all that.
inline constexpr int nConsensusAlgorithmLen = 4;
inline constexpr int nKeyIdSize = 20;

// Splits that payload; false, filling nothing, when it is too short.
bool ParseCoinBaseReserve(std::span<const unsigned char> reserve, std::vector<unsigned char>& keyId,
                          std::vector<unsigned char>& signature,
                          std::vector<unsigned char>& algorithm, uint16_t& version,
                          std::string& signedHead);

// No work, a record signed by the key it names, and the whole block signed by that key too. Only
// for a block whose Merkle root is right, because a failure makes the block invalid for good.
bool CheckJPOSBlock(const CBlock& block, CValidationState& state, int height);
