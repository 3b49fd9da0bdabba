#pragma once

#include "util/uint256.h"

#include <vector>

class CTransaction;

// The signatures of payments, for measuring what libsecp256k1 alone takes for them.
class PaymentSignatures
{
public:
    // Takes the first input of each, which spends an output to the hash of its key.
    explicit PaymentSignatures(const std::vector<CTransaction>& payments);

    // Verifies all of them with so many threads and returns the seconds that it took.
    double Verify(int threads) const;

private:
    struct Signature {
        std::vector<unsigned char> key, der;
        uint256 digest;
    };
    std::vector<Signature> signatures;
};
