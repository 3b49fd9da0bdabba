// Which outputs an amount, a balance or a selection of coins is about.
#pragma once

#include "keys/destination.h"

#include <optional>

class CQuenaryAddress;
class CTxOut;
class uint256;

// Lets everything pass when there is no valid address, else the outputs that pay to it.
class AddressFilter
{
public:
    explicit AddressFilter(const CQuenaryAddress* address);
    bool Passes(const CTxOut& out) const;

private:
    std::optional<CTxDestination> dest;
};

// The asset whose units an output holds; nothing also when its payload cannot be read.
std::optional<uint256> GetHeldAsset(const CTxOut& out);
