// What a transaction signature signs.
#pragma once

#include "util/uint256.h"

#include <cstdint>
#include <memory>

class CScript;
class CTransaction;

// The last byte of a signature: which parts of the transaction it covers.
enum {
    SIGHASH_ALL = 1,
    SIGHASH_NONE = 2,            // no outputs
    SIGHASH_SINGLE = 3,          // the output with the index of the input
    SIGHASH_ANYONECANPAY = 0x80  // with any of them: this input only
};

// From this transaction version on, signatures cover the unlock height and payload of outputs.
inline constexpr int32_t FIRST_SIGNED_PAYLOAD_VERSION = 102;

// The digests of one transaction, which must outlive the hasher.
//
// Each input is signed over the whole transaction, so a large one is hashed again and again. The
// hasher writes the common bytes once and remembers how far the hash had come before each run of
// inputs. It is only read after construction: the threads that check the inputs may share it.
class SignatureHasher
{
public:
    explicit SignatureHasher(const CTransaction& tx);
    ~SignatureHasher();

    // The digest for input nIn, with the code that the signature stands for. An input that does
    // not exist, and SIGHASH_SINGLE without an output of that index, give the number 1: signatures
    // of it are valid, as every node must agree.
    uint256 Hash(const CScript& scriptCode, unsigned int nIn, int nHashType) const;

private:
    struct Parts;
    const std::unique_ptr<const Parts> parts;
};

// One digest alone.
uint256 SignatureHash(const CScript& scriptCode, const CTransaction& txTo, unsigned int nIn,
                      int nHashType);
