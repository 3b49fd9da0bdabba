/*
 * Answers, for one input of a transaction, whether a signature fits and whether a lock time has
 * been reached. CheckSig parts a signature from its hash type, has SignatureDigest work out the
 * signed hash and hands both to VerifySignature, which a subclass can replace. SignatureDigest is
 * const but writes to the memory, which holds the last script code, its digests and a hasher made
 * on demand. The mutable variant runs the same code over its own copy.
 */
#include "script/checker.h"

#include "keys/pubkey.h"
#include "primitives/script.h"
#include "primitives/transaction.h"

#include <optional>

struct TransactionSignatureChecker::Memory {
    std::optional<SignatureHasher> hasher;  // when the caller gave none
    CScript scriptCode;
    std::vector<std::pair<int, uint256>> digests;  // of that script code, by hash type
};

TransactionSignatureChecker::TransactionSignatureChecker(const CTransaction* txTo, unsigned int nIn,
                                                         const SignatureHasher* hasher)
    : txTo(txTo), nIn(nIn), hasher(hasher), memory(std::make_unique<Memory>())
{
}

TransactionSignatureChecker::~TransactionSignatureChecker() = default;

uint256 TransactionSignatureChecker::SignatureDigest(const CScript& scriptCode, int nHashType) const
{
    // Digests belong to one script code, so a new one clears them. The hasher stays, as it is
    // built from the transaction alone.
    if (memory->scriptCode != scriptCode) {
        memory->scriptCode = scriptCode;
        memory->digests.clear();
    }
    for (const auto& [type, digest] : memory->digests) {
        if (type == nHashType) return digest;
    }
    if (!hasher && !memory->hasher) memory->hasher.emplace(*txTo);
    const SignatureHasher& source = hasher ? *hasher : *memory->hasher;
    return memory->digests.emplace_back(nHashType, source.Hash(scriptCode, nIn, nHashType)).second;
}

bool TransactionSignatureChecker::VerifySignature(const std::vector<unsigned char>& vchSig,
                                                  const CPubKey& pubkey,
                                                  const uint256& sighash) const
{
    return pubkey.Verify(sighash, vchSig);
}

bool TransactionSignatureChecker::CheckSig(const std::vector<unsigned char>& vchSig,
                                           const std::vector<unsigned char>& vchPubKey,
                                           const CScript& scriptCode) const
{
    const CPubKey pubkey(vchPubKey);
    // An empty signature has to stop here, as the lines below read and cut off its last byte.
    if (!pubkey.IsValid() || vchSig.empty()) return false;
    const std::vector<unsigned char> signature(vchSig.begin(), vchSig.end() - 1);
    return VerifySignature(signature, pubkey, SignatureDigest(scriptCode, vchSig.back()));
}

bool TransactionSignatureChecker::CheckLockTime(const CScriptNum& nLockTime) const
{
    const int64_t reached = txTo->nLockTime;
    // A height and a time cannot be compared, so both must lie on the same side of the threshold.
    // When the script asks for height 100, a lock time of 120 passes and one of 99 fails.
    const bool sameKind = (nLockTime < LOCK_TIME_THRESHOLD) == (reached < LOCK_TIME_THRESHOLD);
    // An input with the final sequence would switch the transaction's lock time off.
    return sameKind && nLockTime <= reached &&
           txTo->vin[nIn].nSequence != CTxIn::SEQUENCE_FINAL_VALUE;
}

bool TransactionSignatureChecker::CheckSequence(const CScriptNum& nSequence) const
{
    constexpr int64_t MASK = SEQUENCE_TIME_TYPE_BIT | SEQUENCE_VALUE_MASK;
    const uint32_t own = txTo->vin[nIn].nSequence;
    // The cast turns a negative version into a large number, so -1 passes this test just as 2
    // does.
    if (uint32_t(txTo->nVersion) < 2 || own & SEQUENCE_DISABLE_BIT) return false;

    const int64_t reached = own & MASK;
    const CScriptNum wanted = nSequence & MASK;
    // A script that asks for 10 blocks refuses an input with 0x00400010, which counts in seconds,
    // although its masked value is larger.
    const bool sameKind = (wanted < SEQUENCE_TIME_TYPE_BIT) == (reached < SEQUENCE_TIME_TYPE_BIT);
    return sameKind && wanted <= reached;
}

MutableTransactionSignatureChecker::MutableTransactionSignatureChecker(
    const CMutableTransaction* txTo, unsigned int nIn)
    : MutableTransactionSignatureChecker(std::make_shared<const CTransaction>(*txTo), nIn)
{
}

MutableTransactionSignatureChecker::MutableTransactionSignatureChecker(
    std::shared_ptr<const CTransaction> copy, unsigned int nIn)
    : TransactionSignatureChecker(copy.get(), nIn), copy(std::move(copy))
{
}
