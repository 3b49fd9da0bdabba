#include "script/sign.h"

#include "keys/key.h"
#include "primitives/transaction.h"
#include "script/keystore.h"
#include "script/standard.h"

#include <cassert>
#include <set>

namespace
{

using Value = std::vector<unsigned char>;
using Stack = std::vector<Value>;

class DummySignatureChecker : public BaseSignatureChecker
{
public:
    bool CheckSig(const Value&, const Value&, const CScript&) const override { return true; }
};

bool SignWithKey(const CKeyID& id, const BaseSignatureCreator& creator, const CScript& scriptCode,
                 CScript& scriptSig)
{
    Value signature;
    if (!creator.CreateSig(signature, id, scriptCode)) return false;
    scriptSig << signature;
    return true;
}

// Signs for one script, without looking into the redeem script of a script hash: for that kind
// scriptSig becomes the redeem script itself.
bool SolveStep(const BaseSignatureCreator& creator, const CScript& scriptPubKey, CScript& scriptSig,
               txnouttype& type)
{
    scriptSig.clear();
    Stack solutions;
    if (!Solver(scriptPubKey, type, solutions)) return false;
    switch (type) {
        case TXOUT_PUBKEY:
            return SignWithKey(CPubKey(solutions[0]).GetID(), creator, scriptPubKey, scriptSig);
        case TXOUT_PUBKEYHASH: {
            const CKeyID id{uint160(solutions[0])};
            if (!SignWithKey(id, creator, scriptPubKey, scriptSig)) return false;
            CPubKey key;
            creator.KeyStore().GetPubKey(id, key);
            scriptSig << key;
            return true;
        }
        case TXOUT_SCRIPTHASH:
            return creator.KeyStore().GetCScript(CScriptID(uint160(solutions[0])), scriptSig);
        case TXOUT_MULTISIG: {
            scriptSig << OP_0;
            int missing = solutions.front()[0];
            for (size_t i = 1; i + 1 < solutions.size() && missing > 0; ++i) {
                const CKeyID id = CPubKey(solutions[i]).GetID();
                if (SignWithKey(id, creator, scriptPubKey, scriptSig)) --missing;
            }
            return missing == 0;
        }
        default:
            return false;
    }
}

CScript PushStack(const Stack& stack)
{
    CScript script;
    for (const Value& value : stack) script << value;
    return script;
}

CScript CombineMultisig(const CScript& script, const BaseSignatureChecker& checker,
                        const Stack& solutions, const Stack& stack1, const Stack& stack2)
{
    std::set<Value> candidates;
    for (const Stack* stack : {&stack1, &stack2}) {
        for (const Value& value : *stack) {
            if (!value.empty()) candidates.insert(value);
        }
    }

    assert(solutions.size() >= 2);
    std::vector<const Value*> signatures(solutions.size() - 2);  // by key
    for (const Value& candidate : candidates) {
        for (size_t i = 0; i < signatures.size(); ++i) {
            if (!signatures[i] && checker.CheckSig(candidate, solutions[i + 1], script)) {
                signatures[i] = &candidate;
                break;
            }
        }
    }

    CScript result;
    result << OP_0;
    int missing = solutions.front()[0];
    for (const Value* signature : signatures) {
        if (signature && missing > 0) {
            result << *signature;
            --missing;
        }
    }
    for (; missing > 0; --missing) result << OP_0;
    return result;
}

CScript CombineByType(const CScript& script, const BaseSignatureChecker& checker, txnouttype type,
                      const Stack& solutions, Stack& stack1, Stack& stack2)
{
    switch (type) {
        case TXOUT_NONSTANDARD:
        case TXOUT_NULLDATA:
            // Nothing is known of the contents: the bigger one may be further on.
            return PushStack(stack1.size() >= stack2.size() ? stack1 : stack2);
        case TXOUT_PUBKEY:
        case TXOUT_PUBKEYHASH:
            return PushStack(stack1.empty() || stack1[0].empty() ? stack2 : stack1);
        case TXOUT_SCRIPTHASH: {
            if (stack1.empty() || stack1.back().empty()) return PushStack(stack2);
            if (stack2.empty() || stack2.back().empty()) return PushStack(stack1);
            const Value redeem = stack1.back();
            const CScript redeemScript(redeem.begin(), redeem.end());
            stack1.pop_back();
            stack2.pop_back();
            txnouttype redeemType;
            Stack redeemSolutions;
            Solver(redeemScript, redeemType, redeemSolutions);
            return CombineByType(redeemScript, checker, redeemType, redeemSolutions, stack1, stack2)
                   << redeem;
        }
        case TXOUT_MULTISIG:
            return CombineMultisig(script, checker, solutions, stack1, stack2);
    }
    return CScript();
}

}  // namespace

TransactionSignatureCreator::TransactionSignatureCreator(const CKeyStore* keystore,
                                                         const CTransaction* txTo, unsigned int nIn,
                                                         int nHashType,
                                                         const SignatureHasher* hasher)
    : BaseSignatureCreator(keystore), nHashType(nHashType), checker(txTo, nIn, hasher)
{
}

bool TransactionSignatureCreator::CreateSig(Value& vchSig, const CKeyID& keyid,
                                            const CScript& scriptCode) const
{
    CKey key;
    if (!keystore->GetKey(keyid, key)) return false;
    if (!key.Sign(checker.SignatureDigest(scriptCode, nHashType), vchSig)) return false;
    vchSig.push_back(static_cast<unsigned char>(nHashType));
    return true;
}

const BaseSignatureChecker& DummySignatureCreator::Checker() const
{
    static const DummySignatureChecker checker;
    return checker;
}

bool DummySignatureCreator::CreateSig(Value& vchSig, const CKeyID& keyid,
                                      const CScript& scriptCode) const
{
    // DER with an R of 33 bytes and an S of 32, then the hash type.
    vchSig.assign(72, 0);
    vchSig[0] = 0x30;
    vchSig[1] = 69;
    vchSig[2] = 0x02;
    vchSig[3] = 33;
    vchSig[4] = 0x01;
    vchSig[4 + 33] = 0x02;
    vchSig[5 + 33] = 32;
    vchSig[6 + 33] = 0x01;
    vchSig[6 + 33 + 32] = SIGHASH_ALL;
    return true;
}

bool ProduceSignature(const BaseSignatureCreator& creator, const CScript& scriptPubKey,
                      CScript& scriptSig)
{
    txnouttype type;
    if (!SolveStep(creator, scriptPubKey, scriptSig, type)) return false;
    if (type == TXOUT_SCRIPTHASH) {
        const CScript redeemScript = scriptSig;
        bool solved = SolveStep(creator, redeemScript, scriptSig, type);
        if (type == TXOUT_SCRIPTHASH) {
            // The interpreter looks into one level only.
            scriptSig.clear();
            solved = false;
        }
        scriptSig << std::span<const unsigned char>(redeemScript);
        if (!solved) return false;
    }
    return VerifyScript(scriptSig, scriptPubKey, STANDARD_VERIFY_FLAGS, creator.Checker());
}

bool SignSignature(const CKeyStore& keystore, const CScript& fromPubKey, CMutableTransaction& txTo,
                   unsigned int nIn, int nHashType)
{
    assert(nIn < txTo.vin.size());
    const CTransaction copy(txTo);
    const TransactionSignatureCreator creator(&keystore, &copy, nIn, nHashType);
    return ProduceSignature(creator, fromPubKey, txTo.vin[nIn].scriptSig);
}

CScript CombineSignatures(const CScript& scriptPubKey, const CTransaction& txTo, unsigned int nIn,
                          const CScript& scriptSig1, const CScript& scriptSig2)
{
    return CombineSignatures(scriptPubKey, TransactionSignatureChecker(&txTo, nIn), scriptSig1,
                             scriptSig2);
}

CScript CombineSignatures(const CScript& scriptPubKey, const BaseSignatureChecker& checker,
                          const CScript& scriptSig1, const CScript& scriptSig2)
{
    txnouttype type;
    Stack solutions;
    Solver(scriptPubKey, type, solutions);
    Stack stack1;
    Stack stack2;
    EvalScript(stack1, scriptSig1, SCRIPT_VERIFY_STRICT_ENCODING, BaseSignatureChecker());
    EvalScript(stack2, scriptSig2, SCRIPT_VERIFY_STRICT_ENCODING, BaseSignatureChecker());
    return CombineByType(scriptPubKey, checker, type, solutions, stack1, stack2);
}
