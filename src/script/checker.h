// What a script can ask about the transaction that spends it.
#pragma once

#include "script/sighash.h"

#include <cstdint>
#include <memory>
#include <vector>

class CMutableTransaction;
class CPubKey;
class CScript;
class CScriptNum;
class CTransaction;

// The sequence number of an input as a relative lock time.
inline constexpr uint32_t SEQUENCE_DISABLE_BIT = 1U << 31;
inline constexpr uint32_t SEQUENCE_TIME_TYPE_BIT = 1U << 22;  // seconds instead of blocks
inline constexpr uint32_t SEQUENCE_VALUE_MASK = 0x0000ffff;

// This one knows no transaction and denies everything.
class BaseSignatureChecker
{
public:
    virtual bool CheckSig(const std::vector<unsigned char>& vchSig,
                          const std::vector<unsigned char>& vchPubKey,
                          const CScript& scriptCode) const
    {
        return false;
    }
    virtual bool CheckLockTime(const CScriptNum& nLockTime) const { return false; }
    virtual bool CheckSequence(const CScriptNum& nSequence) const { return false; }
    virtual ~BaseSignatureChecker() = default;
};

// Answers for one input of a transaction, which must outlive the checker. One thread at a time uses
// a checker. A caller that checks all inputs of a large transaction gives every checker the same
// hasher.
class TransactionSignatureChecker : public BaseSignatureChecker
{
public:
    TransactionSignatureChecker(const CTransaction* txTo, unsigned int nIn,
                                const SignatureHasher* hasher = nullptr);
    ~TransactionSignatureChecker() override;

    bool CheckSig(const std::vector<unsigned char>& vchSig,
                  const std::vector<unsigned char>& vchPubKey,
                  const CScript& scriptCode) const override;
    bool CheckLockTime(const CScriptNum& nLockTime) const override;
    bool CheckSequence(const CScriptNum& nSequence) const override;

    // What a signature of this input signs. Remembered for the last script code: the keys of a
    // multisignature check, and signing followed by checking, ask again and again.
    uint256 SignatureDigest(const CScript& scriptCode, int nHashType) const;

protected:
    // The signature comes without its hash type.
    virtual bool VerifySignature(const std::vector<unsigned char>& vchSig, const CPubKey& pubkey,
                                 const uint256& sighash) const;

private:
    const CTransaction* txTo;
    unsigned int nIn;
    const SignatureHasher* hasher;

    struct Memory;
    const std::unique_ptr<Memory> memory;
};

// The same over a private copy of a transaction that is still being built.
class MutableTransactionSignatureChecker : public TransactionSignatureChecker
{
public:
    MutableTransactionSignatureChecker(const CMutableTransaction* txTo, unsigned int nIn);

private:
    MutableTransactionSignatureChecker(std::shared_ptr<const CTransaction> copy, unsigned int nIn);
    const std::shared_ptr<const CTransaction> copy;
};
