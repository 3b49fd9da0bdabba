// What keys and addresses ask of the chain parameters.
#pragma once

#include <cstdint>
#include <vector>

class CChainParams;

// Which version bytes a Base58Check text begins with.
enum class Base58Kind : int {
    PUBKEY_HASH,
    SCRIPT_HASH,
    SECRET,
    EXT_PUBLIC,
    EXT_SECRET,
};

// Null stands for the selected network.
const std::vector<unsigned char>& GetBase58Prefix(Base58Kind kind,
                                                  const CChainParams* network = nullptr);
// The second step in the path of an HD key.
uint32_t GetExtCoinType();
