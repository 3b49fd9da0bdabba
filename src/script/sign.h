// Writes the scripts that spend standard outputs, and merges what several signers wrote.
#pragma once

#include "script/interpreter.h"

#include <vector>

class CKeyID;
class CKeyStore;
class CMutableTransaction;
class CScript;
class CTransaction;

// Makes the signatures for ProduceSignature. Key store and transaction must outlive it.
class BaseSignatureCreator
{
public:
    explicit BaseSignatureCreator(const CKeyStore* keystore) : keystore(keystore) {}
    virtual ~BaseSignatureCreator() = default;

    const CKeyStore& KeyStore() const { return *keystore; }
    // Verifies the finished script.
    virtual const BaseSignatureChecker& Checker() const = 0;
    // One signature with its hash type; false without the key.
    virtual bool CreateSig(std::vector<unsigned char>& vchSig, const CKeyID& keyid,
                           const CScript& scriptCode) const = 0;

protected:
    const CKeyStore* keystore;
};

// Signs one input of a transaction.
class TransactionSignatureCreator : public BaseSignatureCreator
{
public:
    TransactionSignatureCreator(const CKeyStore* keystore, const CTransaction* txTo,
                                unsigned int nIn, int nHashType,
                                const SignatureHasher* hasher = nullptr);

    const BaseSignatureChecker& Checker() const override { return checker; }
    bool CreateSig(std::vector<unsigned char>& vchSig, const CKeyID& keyid,
                   const CScript& scriptCode) const override;

private:
    int nHashType;
    TransactionSignatureChecker checker;
};

// Needs no private keys: its signatures are placeholders of the greatest size. Tells how large a
// signed transaction will be, and whether a script could be signed if the keys were there.
class DummySignatureCreator : public BaseSignatureCreator
{
public:
    using BaseSignatureCreator::BaseSignatureCreator;

    const BaseSignatureChecker& Checker() const override;
    bool CreateSig(std::vector<unsigned char>& vchSig, const CKeyID& keyid,
                   const CScript& scriptCode) const override;
};

// Writes the input script that spends an output. False when it is not complete; scriptSig then
// holds what could be signed, for another signer and CombineSignatures.
bool ProduceSignature(const BaseSignatureCreator& creator, const CScript& scriptPubKey,
                      CScript& scriptSig);

// Signs input nIn, which must exist. It copies the transaction: for the inputs of a large one, make
// a TransactionSignatureCreator for each, over one copy and one hasher.
bool SignSignature(const CKeyStore& keystore, const CScript& fromPubKey, CMutableTransaction& txTo,
                   unsigned int nIn, int nHashType);

// One input script with the signatures of two.
CScript CombineSignatures(const CScript& scriptPubKey, const CTransaction& txTo, unsigned int nIn,
                          const CScript& scriptSig1, const CScript& scriptSig2);
CScript CombineSignatures(const CScript& scriptPubKey, const BaseSignatureChecker& checker,
                          const CScript& scriptSig1, const CScript& scriptSig2);
