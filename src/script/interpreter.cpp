/*
 * Runs scripts and decides whether an input may spend an output. Verify runs the input's script,
 * then the output's script on the stack it left, and for a script hash also the redeem script on a
 * saved copy of that stack. Each script gets a Run of its own, so only the main stack passes from
 * one to the next, not open conditions, the second stack or the operation count. Steps return an
 * error code, while unreadable numbers throw and are caught in Eval. The public functions at the
 * end turn the code into a bool and an optional error.
 */
#include "script/interpreter.h"

#include "crypto/hash.h"
#include "crypto/ripemd160.h"
#include "crypto/sha1.h"
#include "crypto/sha256.h"
#include "keys/pubkey.h"
#include "primitives/script.h"

#include <algorithm>
#include <cassert>
#include <span>

namespace
{

using Value = std::vector<unsigned char>;
using Stack = std::vector<Value>;

// Lock times need a fifth byte.
constexpr size_t LOCK_TIME_BYTES = 5;

// Zero and the negative zero are false.
bool IsTrue(const Value& value)
{
    // The last byte carries the sign in its top bit, so 80 counts as zero only there: the bytes 00
    // 80 are false, 80 00 are true.
    for (size_t i = 0; i < value.size(); ++i) {
        if (value[i] != 0) return i + 1 != value.size() || value[i] != 0x80;
    }
    return false;
}

bool IsDisabled(opcodetype opcode)
{
    // The ranges rely on the numeric order of the opcodes. Run::All asks this before it looks at
    // the conditions, so such an opcode fails the script even in a branch that is skipped.
    return (opcode >= OP_CAT && opcode <= OP_RIGHT) || (opcode >= OP_INVERT && opcode <= OP_XOR) ||
           opcode == OP_2MUL || opcode == OP_2DIV || (opcode >= OP_MUL && opcode <= OP_RSHIFT);
}

// How many elements an operation takes from the stack or looks at.
size_t ElementsNeeded(opcodetype opcode)
{
    // Run::All compares this with the stack before each operation, which is why Top, At and Pop
    // check nothing themselves. An operation that is added to Execute and reads the stack needs
    // its entry here.
    switch (opcode) {
        case OP_VERIFY:
        case OP_TOALTSTACK:
        case OP_IFDUP:
        case OP_DROP:
        case OP_DUP:
        case OP_SIZE:
        case OP_1ADD:
        case OP_1SUB:
        case OP_NEGATE:
        case OP_ABS:
        case OP_NOT:
        case OP_0NOTEQUAL:
        case OP_RIPEMD160:
        case OP_SHA1:
        case OP_SHA256:
        case OP_HASH160:
        case OP_HASH256:
        case OP_CHECKMULTISIG:  // its counts say how many more
        case OP_CHECKMULTISIGVERIFY:
            return 1;
        case OP_2DROP:
        case OP_2DUP:
        case OP_NIP:
        case OP_OVER:
        case OP_PICK:
        case OP_ROLL:
        case OP_SWAP:
        case OP_TUCK:
        case OP_EQUAL:
        case OP_EQUALVERIFY:
        case OP_ADD:
        case OP_SUB:
        case OP_BOOLAND:
        case OP_BOOLOR:
        case OP_NUMEQUAL:
        case OP_NUMEQUALVERIFY:
        case OP_NUMNOTEQUAL:
        case OP_LESSTHAN:
        case OP_GREATERTHAN:
        case OP_LESSTHANOREQUAL:
        case OP_GREATERTHANOREQUAL:
        case OP_MIN:
        case OP_MAX:
        case OP_CHECKSIG:
        case OP_CHECKSIGVERIFY:
            return 2;
        case OP_3DUP:
        case OP_ROT:
        case OP_WITHIN:
            return 3;
        case OP_2OVER:
        case OP_2SWAP:
            return 4;
        case OP_2ROT:
            return 6;
        // Some of these do use the stack and check it themselves: OP_IF and OP_NOTIF take nothing
        // in a skipped branch, and the lock-time checks need an element only when their flag is
        // set.
        default:
            return 0;
    }
}

bool IsMinimalPush(std::span<const unsigned char> data, opcodetype opcode)
{
    if (data.empty()) return opcode == OP_0;
    // These have opcodes of their own.
    if (data.size() == 1 && ((data[0] >= 1 && data[0] <= 16) || data[0] == 0x81)) return false;
    // Up to 75 bytes, the opcode is itself the length. So 75 bytes need opcode 75, and 76 bytes
    // need OP_PUSHDATA1.
    if (data.size() < OP_PUSHDATA1) return size_t(opcode) == data.size();
    if (data.size() <= 0xff) return opcode == OP_PUSHDATA1;
    if (data.size() <= 0xffff) return opcode == OP_PUSHDATA2;
    return true;
}

// 30 length 02 lenR R 02 lenS S hashtype, with R and S positive and as short as they can be.
bool IsStrictDER(const Value& sig)
{
    // A signature with a 33-byte R and a 32-byte S has 72 bytes: the length byte is 69, R starts
    // at 4, the length of S stands at 38, S starts at 39 and the hash type is at 71.
    const size_t size = sig.size();
    if (size < 9 || size > 73 || sig[0] != 0x30 || sig[1] != size - 3) return false;
    const size_t lenR = sig[3];
    // Without this, a large lenR would make the next line read past the end.
    if (5 + lenR >= size) return false;
    const size_t lenS = sig[5 + lenR];
    if (lenR + lenS + 7 != size) return false;

    // A number's tag stands two bytes before it. The top bit would make the number negative, so a
    // leading zero is allowed only in front of a byte that has that bit set.
    const auto isNumber = [&](size_t at, size_t length) {
        return sig[at - 2] == 0x02 && length > 0 && !(sig[at] & 0x80) &&
               !(length > 1 && sig[at] == 0 && !(sig[at + 1] & 0x80));
    };
    return isNumber(4, lenR) && isNumber(6 + lenR, lenS);
}

bool IsPlainPubKey(const Value& key)
{
    // Only the length and the first byte are looked at, not whether the key is a point on the
    // curve.
    return (key.size() == 65 && key[0] == 4) || (key.size() == 33 && (key[0] == 2 || key[0] == 3));
}

ScriptError_t SignatureEncodingError(const Value& sig, unsigned int flags)
{
    // An empty signature passes under any flags. It is the plain way to let a signature check come
    // out false without failing the script for its encoding.
    if (sig.empty()) return SCRIPT_ERR_NONE;
    constexpr unsigned int STRICT =
        SCRIPT_VERIFY_STRICT_DER | SCRIPT_VERIFY_LOW_S_ONLY | SCRIPT_VERIFY_STRICT_ENCODING;
    // Each of the three flags calls for strict DER, so the checks below see a well-formed
    // signature whenever their own flag is set.
    if ((flags & STRICT) && !IsStrictDER(sig)) return SCRIPT_ERR_NON_STRICT_DER;
    if ((flags & SCRIPT_VERIFY_LOW_S_ONLY) &&
        !CPubKey::CheckLowS(Value(sig.begin(), sig.end() - 1))) {
        return SCRIPT_ERR_HIGH_S;
    }
    // The extra bit is dropped before the range test, so 0x81 counts as 1 and passes, while 0x80
    // becomes 0 and is refused.
    const int hashType = sig.back() & ~SIGHASH_ANYONECANPAY;
    if ((flags & SCRIPT_VERIFY_STRICT_ENCODING) &&
        (hashType < SIGHASH_ALL || hashType > SIGHASH_SINGLE)) {
        return SCRIPT_ERR_BAD_HASH_TYPE;
    }
    return SCRIPT_ERR_NONE;
}

// One script on its way over a stack. Every step returns SCRIPT_ERR_NONE or why the script failed.
class Run
{
public:
    // Stack, script and checker are held by reference and must outlive the run. The stack is
    // changed in place and stays changed when the script fails.
    Run(Stack& stack, const CScript& script, unsigned int flags,
        const BaseSignatureChecker& checker)
        : stack(stack), script(script), flags(flags), checker(checker), codeStart(script.begin())
    {
    }

    // Good for one call, as nothing resets the operation count, the conditions or the second
    // stack.
    ScriptError_t All();

private:
    ScriptError_t Execute(opcodetype opcode, bool executing);
    ScriptError_t Conditional(opcodetype opcode, bool executing);
    void UnaryNumber(opcodetype opcode);
    ScriptError_t BinaryNumber(opcodetype opcode);
    void Digest(opcodetype opcode);
    ScriptError_t CheckSig(opcodetype opcode);
    ScriptError_t CheckMultiSig(opcodetype opcode);
    ScriptError_t CheckLock(opcodetype opcode);
    ScriptError_t EncodingError(const Value& sig, const Value& key) const;

    // Elements count from the top, which is 1.
    Value& Top(size_t depth = 1) { return stack[stack.size() - depth]; }
    Stack::iterator At(size_t depth) { return stack.end() - depth; }
    // Each copy makes the stack one longer, so calling this again with the same depth copies the
    // next element up.
    void Copy(size_t depth) { stack.push_back(Value(Top(depth))); }
    void Pop(size_t count = 1) { stack.resize(stack.size() - count); }
    // True is the single byte 1 and false is the empty element. A plain integer would convert to
    // bool and land here, so numbers have to be wrapped in CScriptNum.
    void Push(bool value) { stack.push_back(value ? Value{1} : Value()); }
    void Push(const CScriptNum& n) { stack.push_back(n.GetBytes()); }
    // Throws scriptnum_error when the element is longer than maxBytes or, under the flag, not in
    // its shortest form.
    CScriptNum Number(size_t depth, size_t maxBytes = CScriptNum::DEFAULT_MAX_NUM_BYTES)
    {
        return CScriptNum(Top(depth), flags & SCRIPT_VERIFY_MINIMAL_PUSHES, maxBytes);
    }
    // Ends the operations that leave true or fail.
    ScriptError_t PopTrue(ScriptError_t error)
    {
        // On failure the false element stays on the stack.
        if (!IsTrue(Top())) return error;
        Pop();
        return SCRIPT_ERR_NONE;
    }
    // What signatures sign: the script from the last separator on, without the signature itself.
    CScript Code() const { return CScript(codeStart, script.end()); }
    static void RemoveSignature(CScript& code, const Value& sig)
    {
        // A push of the signature takes at least one byte more than the signature, so shorter or
        // equally long code cannot contain it and the search is spared.
        if (sig.size() < code.size()) code.FindAndDelete(CScript() << sig);
    }

    Stack& stack;
    const CScript& script;
    const unsigned int flags;
    const BaseSignatureChecker& checker;

    Stack altStack;
    std::vector<bool> conditions;  // one for each open OP_IF: whether its branch runs
    // Counts opcodes above OP_16, in skipped branches too, and the keys of each multisignature
    // check.
    int opCount = 0;
    // Already behind the current operation while that is executed.
    CScript::const_iterator pc = nullptr;
    CScript::const_iterator codeStart;
};

ScriptError_t Run::All()
{
    if (script.size() > MAX_SCRIPT_BYTES) return SCRIPT_ERR_SCRIPT_TOO_BIG;

    opcodetype opcode;
    std::span<const unsigned char> data;
    for (pc = script.begin(); pc < script.end();) {
        // One false anywhere is enough. With an outer branch that is skipped and an inner one that
        // would run, the conditions are false, true and nothing is executed.
        const bool executing =
            std::find(conditions.begin(), conditions.end(), false) == conditions.end();
        // This check and the three after it come before the test for executing, so they bind
        // skipped branches as well.
        if (!script.ReadOp(pc, opcode, data)) return SCRIPT_ERR_BAD_OPCODE;
        if (data.size() > MAX_PUSH_BYTES) return SCRIPT_ERR_PUSH_TOO_BIG;
        if (opcode > OP_16 && ++opCount > MAX_SCRIPT_OPS) return SCRIPT_ERR_TOO_MANY_OPS;
        if (IsDisabled(opcode)) return SCRIPT_ERR_DISABLED_OPCODE;

        // A push in a skipped branch leaves no element and need not be minimal.
        if (executing && opcode <= OP_PUSHDATA4) {
            if ((flags & SCRIPT_VERIFY_MINIMAL_PUSHES) && !IsMinimalPush(data, opcode)) {
                return SCRIPT_ERR_NON_MINIMAL_PUSH;
            }
            stack.emplace_back(data.begin(), data.end());
        } else if (executing || (opcode >= OP_IF && opcode <= OP_ENDIF)) {
            // Conditionals get here even while skipping, as otherwise an inner OP_ENDIF would be
            // taken for the end of the outer branch.
            if (stack.size() < ElementsNeeded(opcode)) return SCRIPT_ERR_STACK_UNDERFLOW;
            if (const ScriptError_t error = Execute(opcode, executing)) return error;
        }
        // Tested after the step, so a single operation may go over the limit for a moment before
        // the script fails.
        if (stack.size() + altStack.size() > MAX_STACK_ELEMENTS) return SCRIPT_ERR_STACK_TOO_BIG;
    }
    // An OP_IF that was never closed fails the script even if all else went well.
    return conditions.empty() ? SCRIPT_ERR_NONE : SCRIPT_ERR_BAD_CONDITIONAL;
}

ScriptError_t Run::Execute(opcodetype opcode, bool executing)
{
    if (opcode == OP_1NEGATE || (opcode >= OP_1 && opcode <= OP_16)) {
        // OP_RESERVED sits just below OP_1, in the place of zero: OP_1NEGATE gives -1, OP_1 gives
        // 1 and OP_16 gives 16.
        Push(CScriptNum(opcode - OP_RESERVED));
        return SCRIPT_ERR_NONE;
    }
    switch (opcode) {
        case OP_NOP:
            break;

        case OP_IF:
        case OP_NOTIF:
        case OP_ELSE:
        case OP_ENDIF:
            return Conditional(opcode, executing);

        case OP_VERIFY:
            return PopTrue(SCRIPT_ERR_VERIFY_FAILED);
        case OP_RETURN:
            return SCRIPT_ERR_OP_RETURN_MET;

        case OP_TOALTSTACK:
            altStack.push_back(std::move(Top()));
            Pop();
            break;
        case OP_FROMALTSTACK:
            // ElementsNeeded speaks only of the main stack, so the second one is checked here.
            if (altStack.empty()) return SCRIPT_ERR_ALTSTACK_UNDERFLOW;
            stack.push_back(std::move(altStack.back()));
            altStack.pop_back();
            break;
        case OP_DROP:
            Pop();
            break;
        case OP_2DROP:
            Pop(2);
            break;
        case OP_DUP:
            Copy(1);
            break;
        case OP_OVER:
            Copy(2);
            break;
        case OP_2DUP:
            // From a b, the first copy gives a b a and the second, at the same depth, a b a b. The
            // loops below work alike.
            for (int i = 0; i < 2; ++i) Copy(2);
            break;
        case OP_3DUP:
            for (int i = 0; i < 3; ++i) Copy(3);
            break;
        case OP_2OVER:
            for (int i = 0; i < 2; ++i) Copy(4);
            break;
        case OP_IFDUP:
            if (IsTrue(Top())) Copy(1);
            break;
        case OP_SWAP:
            std::swap(Top(2), Top());
            break;
        case OP_ROT:
            // From a b c to b c a: the third element from the top becomes the top.
            std::rotate(At(3), At(2), stack.end());
            break;
        case OP_2SWAP:
            // From a b c d to c d a b.
            std::rotate(At(4), At(2), stack.end());
            break;
        case OP_2ROT:
            // From a b c d e f to c d e f a b.
            std::rotate(At(6), At(4), stack.end());
            break;
        case OP_NIP:
            stack.erase(At(2));
            break;
        case OP_TUCK:
            // From a b to b a b.
            stack.insert(At(2), Value(Top()));
            break;
        case OP_DEPTH:
            Push(CScriptNum(stack.size()));
            break;
        case OP_SIZE:
            Push(CScriptNum(Top().size()));
            break;
        case OP_PICK:
        case OP_ROLL: {
            const int n = Number(1).GetInt();
            Pop();
            // The count itself is gone by now, so 0 means the element that was below it, and n
            // must be less than what is left.
            if (n < 0 || size_t(n) >= stack.size()) return SCRIPT_ERR_STACK_UNDERFLOW;
            if (opcode == OP_PICK) {
                Copy(n + 1);
            } else {
                // With a b c and n = 2 the result is b c a. With n = 0 nothing moves.
                std::rotate(At(n + 1), At(n), stack.end());
            }
            break;
        }

        case OP_EQUAL:
        case OP_EQUALVERIFY: {
            // Compares bytes, not numbers: an empty element and a single zero byte differ here,
            // although both are false.
            const bool equal = Top(2) == Top();
            Pop(2);
            Push(equal);
            if (opcode == OP_EQUALVERIFY) return PopTrue(SCRIPT_ERR_EQUALVERIFY_FAILED);
            break;
        }

        case OP_1ADD:
        case OP_1SUB:
        case OP_NEGATE:
        case OP_ABS:
        case OP_NOT:
        case OP_0NOTEQUAL:
            UnaryNumber(opcode);
            break;
        case OP_ADD:
        case OP_SUB:
        case OP_BOOLAND:
        case OP_BOOLOR:
        case OP_NUMEQUAL:
        case OP_NUMEQUALVERIFY:
        case OP_NUMNOTEQUAL:
        case OP_LESSTHAN:
        case OP_GREATERTHAN:
        case OP_LESSTHANOREQUAL:
        case OP_GREATERTHANOREQUAL:
        case OP_MIN:
        case OP_MAX:
            return BinaryNumber(opcode);
        case OP_WITHIN: {
            const CScriptNum x = Number(3);
            const CScriptNum min = Number(2);
            const CScriptNum max = Number(1);
            Pop(3);
            // The lower bound belongs to the range and the upper one does not: for 5 to 10, 5 is
            // within and 10 is not.
            Push(min <= x && x < max);
            break;
        }

        case OP_RIPEMD160:
        case OP_SHA1:
        case OP_SHA256:
        case OP_HASH160:
        case OP_HASH256:
            Digest(opcode);
            break;

        case OP_CODESEPARATOR:
            // The position is already behind the separator, so the signed code starts with the
            // operation after it. A separator in a skipped branch changes nothing.
            codeStart = pc;
            break;
        case OP_CHECKSIG:
        case OP_CHECKSIGVERIFY:
            return CheckSig(opcode);
        case OP_CHECKMULTISIG:
        case OP_CHECKMULTISIGVERIFY:
            return CheckMultiSig(opcode);

        // OP_NOP is handled above and not here, so it passes even when the flag refuses the
        // opcodes kept for later.
        case OP_NOP1:
        case OP_CHECKLOCKTIMEVERIFY:
        case OP_CHECKSEQUENCEVERIFY:
        case OP_NOP4:
        case OP_NOP5:
        case OP_NOP6:
        case OP_NOP7:
        case OP_NOP8:
        case OP_NOP9:
        case OP_NOP10:
            return CheckLock(opcode);

        // Opcodes that lie between OP_NOTIF and OP_ELSE end up here even in a skipped branch, as
        // Run::All lets that whole range through.
        default:
            return SCRIPT_ERR_BAD_OPCODE;
    }
    return SCRIPT_ERR_NONE;
}

ScriptError_t Run::Conditional(opcodetype opcode, bool executing)
{
    if (opcode == OP_IF || opcode == OP_NOTIF) {
        bool branch = false;
        // Inside a skipped branch no condition was pushed on the stack, so none is taken. The
        // entry is still added, to pair with its OP_ENDIF.
        if (executing) {
            if (stack.empty()) return SCRIPT_ERR_BAD_CONDITIONAL;
            branch = IsTrue(Top()) == (opcode == OP_IF);
            Pop();
        }
        conditions.push_back(branch);
        return SCRIPT_ERR_NONE;
    }
    if (conditions.empty()) return SCRIPT_ERR_BAD_CONDITIONAL;
    if (opcode == OP_ELSE) {
        // Each OP_ELSE flips the branch again, so an OP_IF may have several and they take turns.
        conditions.back() = !conditions.back();
    } else {
        conditions.pop_back();
    }
    return SCRIPT_ERR_NONE;
}

void Run::UnaryNumber(opcodetype opcode)
{
    // Operands have at most four bytes but results may need five: 2147483647 plus 1 can be pushed
    // and compared as bytes, yet reading it as an operand again throws.
    const CScriptNum a = Number(1);
    Pop();
    switch (opcode) {
        case OP_1ADD:
            return Push(a + 1);
        case OP_1SUB:
            return Push(a - 1);
        case OP_NEGATE:
            return Push(-a);
        case OP_ABS:
            return Push(a < 0 ? -a : a);
        case OP_NOT:
            return Push(a == 0);
        default:
            return Push(a != 0);
    }
}

ScriptError_t Run::BinaryNumber(opcodetype opcode)
{
    // The first operand lies deeper, so 5 3 OP_SUB leaves 2. Both are read before anything is
    // popped.
    const CScriptNum a = Number(2);
    const CScriptNum b = Number(1);
    Pop(2);
    switch (opcode) {
        case OP_ADD:
            Push(a + b);
            break;
        case OP_SUB:
            Push(a - b);
            break;
        case OP_BOOLAND:
            Push(a != 0 && b != 0);
            break;
        case OP_BOOLOR:
            Push(a != 0 || b != 0);
            break;
        case OP_NUMEQUAL:
            Push(a == b);
            break;
        case OP_NUMEQUALVERIFY:
            Push(a == b);
            return PopTrue(SCRIPT_ERR_NUMEQUALVERIFY_FAILED);
        case OP_NUMNOTEQUAL:
            Push(a != b);
            break;
        case OP_LESSTHAN:
            Push(a < b);
            break;
        case OP_GREATERTHAN:
            Push(a > b);
            break;
        case OP_LESSTHANOREQUAL:
            Push(a <= b);
            break;
        case OP_GREATERTHANOREQUAL:
            Push(a >= b);
            break;
        case OP_MIN:
            Push(std::min(a, b));
            break;
        default:
            Push(std::max(a, b));
            break;
    }
    return SCRIPT_ERR_NONE;
}

void Run::Digest(opcodetype opcode)
{
    // The element stays in place and is overwritten with the digest. Its old bytes are moved out
    // first, since resizing the output would otherwise change the input.
    const Value input = std::move(Top());
    Value& output = Top();
    const auto hash = [&](auto hasher) {
        output.resize(hasher.OUTPUT_SIZE);
        hasher.Write(input.data(), input.size()).Finalize(output.data());
    };
    switch (opcode) {
        case OP_RIPEMD160:
            return hash(CRIPEMD160());
        case OP_SHA1:
            return hash(CSHA1());
        case OP_SHA256:
            return hash(CSHA256());
        case OP_HASH160:
            return hash(CHash160());
        default:
            return hash(CHash256());
    }
}

ScriptError_t Run::EncodingError(const Value& sig, const Value& key) const
{
    // The signature comes first, so its error is the one reported when the key is badly encoded
    // too.
    if (const ScriptError_t error = SignatureEncodingError(sig, flags)) return error;
    if ((flags & SCRIPT_VERIFY_STRICT_ENCODING) && !IsPlainPubKey(key)) {
        return SCRIPT_ERR_BAD_PUBKEY_ENCODING;
    }
    return SCRIPT_ERR_NONE;
}

ScriptError_t Run::CheckSig(opcodetype opcode)
{
    // Both refer to elements on the stack, so they are good only until the Pop below.
    const Value& sig = Top(2);
    const Value& key = Top();
    CScript code = Code();
    // A signature cannot sign itself, so any push of it is taken out of the code before the hash
    // is made.
    RemoveSignature(code, sig);
    if (const ScriptError_t error = EncodingError(sig, key)) return error;
    const bool ok = checker.CheckSig(sig, key, code);
    Pop(2);
    // A signature that does not fit leaves false and the script goes on. Only the VERIFY form
    // fails at once.
    Push(ok);
    return opcode == OP_CHECKSIG ? SCRIPT_ERR_NONE : PopTrue(SCRIPT_ERR_CHECKSIGVERIFY_FAILED);
}

// The stack from the top: number of keys, keys, number of signatures, signatures, and one element
// that is taken for nothing.
ScriptError_t Run::CheckMultiSig(opcodetype opcode)
{
    const int keys = Number(1).GetInt();
    // The range is checked before the count enters the operation count and the stack depths.
    if (keys < 0 || keys > MAX_MULTISIG_KEYS) return SCRIPT_ERR_BAD_KEY_COUNT;
    // All keys are charged for, whether or not they will be tried.
    opCount += keys;
    if (opCount > MAX_SCRIPT_OPS) return SCRIPT_ERR_TOO_MANY_OPS;
    // For 2 of 3, the keys are at depths 2 to 4, the number of signatures at 5, the signatures at
    // 6 and 7 and the spare element at 8, so the stack must hold 8.
    const size_t countDepth = keys + 2;
    if (stack.size() < countDepth) return SCRIPT_ERR_STACK_UNDERFLOW;
    const int sigs = Number(countDepth).GetInt();
    if (sigs < 0 || sigs > keys) return SCRIPT_ERR_BAD_SIG_COUNT;
    if (stack.size() < countDepth + sigs + 1) return SCRIPT_ERR_STACK_UNDERFLOW;

    CScript code = Code();
    // All signatures go before the first check, as each of them signs the same code.
    for (int i = 1; i <= sigs; ++i) RemoveSignature(code, Top(countDepth + i));

    // Both stand in the same order, so each key has one chance.
    int sig = 1;
    int key = 1;
    // Stops once fewer keys than signatures are left. For 2 of 3, when the first two keys fail,
    // two signatures face one key and the loop ends.
    while (sig <= sigs && sigs - sig <= keys - key) {
        const Value& signature = Top(countDepth + sig);
        const Value& pubkey = Top(1 + key);
        // Only pairs that are tried have their encoding checked, so a bad key that the loop never
        // reaches does no harm.
        if (const ScriptError_t error = EncodingError(signature, pubkey)) return error;
        if (checker.CheckSig(signature, pubkey, code)) ++sig;
        ++key;
    }
    // With no signatures asked for, the loop does not run and the result is true.
    const bool ok = sig > sigs;

    Pop(countDepth + sigs);
    // The check of the stack size above counted this element, so there is one to look at.
    if ((flags & SCRIPT_VERIFY_NULL_DUMMY) && !Top().empty()) return SCRIPT_ERR_NONZERO_DUMMY;
    Pop();
    Push(ok);
    return opcode == OP_CHECKMULTISIG ? SCRIPT_ERR_NONE
                                      : PopTrue(SCRIPT_ERR_CHECKMULTISIGVERIFY_FAILED);
}

// The lock-time checks, which without their flag do nothing, like the opcodes kept for later.
ScriptError_t Run::CheckLock(opcodetype opcode)
{
    const bool lockTime = opcode == OP_CHECKLOCKTIMEVERIFY && (flags & SCRIPT_VERIFY_LOCK_TIME);
    const bool sequence = opcode == OP_CHECKSEQUENCEVERIFY && (flags & SCRIPT_VERIFY_SEQUENCE);
    if (!lockTime && !sequence) {
        return flags & SCRIPT_VERIFY_REJECT_UPGRADABLE_NOPS ? SCRIPT_ERR_UPGRADABLE_NOP
                                                            : SCRIPT_ERR_NONE;
    }
    if (stack.empty()) return SCRIPT_ERR_STACK_UNDERFLOW;
    // The element is read but not popped, so the stack stays the same as when the opcode does
    // nothing. Scripts drop it themselves.
    const CScriptNum n = Number(1, LOCK_TIME_BYTES);
    if (n < 0) return SCRIPT_ERR_NEGATIVE_LOCK_TIME;
    // An operand with the disable bit asks for nothing, so it passes without a look at the
    // transaction.
    if (sequence && (n & SEQUENCE_DISABLE_BIT) != 0) return SCRIPT_ERR_NONE;
    const bool reached = lockTime ? checker.CheckLockTime(n) : checker.CheckSequence(n);
    return reached ? SCRIPT_ERR_NONE : SCRIPT_ERR_LOCK_TIME_NOT_MET;
}

ScriptError_t Eval(Stack& stack, const CScript& script, unsigned int flags,
                   const BaseSignatureChecker& checker)
{
    // Only a number that cannot be read is the script's fault. Running out of memory is not, and
    // must not turn a good block into a bad one.
    try {
        return Run(stack, script, flags, checker).All();
    } catch (const scriptnum_error&) {
        return SCRIPT_ERR_UNKNOWN;
    }
}

ScriptError_t EvalToTrue(Stack& stack, const CScript& script, unsigned int flags,
                         const BaseSignatureChecker& checker)
{
    if (const ScriptError_t error = Eval(stack, script, flags, checker)) return error;
    // An empty stack counts as false.
    return !stack.empty() && IsTrue(stack.back()) ? SCRIPT_ERR_NONE : SCRIPT_ERR_FALSE_RESULT;
}

ScriptError_t Verify(const CScript& scriptSig, const CScript& scriptPubKey, unsigned int flags,
                     const BaseSignatureChecker& checker)
{
    if ((flags & SCRIPT_VERIFY_SIG_PUSH_ONLY) && !scriptSig.IsPushOnly()) {
        return SCRIPT_ERR_SIG_NOT_PUSH_ONLY;
    }
    const bool scriptHash = (flags & SCRIPT_VERIFY_P2SH) && scriptPubKey.IsPayToScriptHash();

    Stack stack;
    if (const ScriptError_t error = Eval(stack, scriptSig, flags, checker)) return error;
    Stack redeemStack;
    // The output's script uses up the redeem script that the hash is compared with, so the stack
    // is copied before it runs.
    if (scriptHash) redeemStack = stack;
    if (const ScriptError_t error = EvalToTrue(stack, scriptPubKey, flags, checker)) return error;

    if (scriptHash) {
        // For a script hash this holds even without the flag that asks it of other inputs.
        if (!scriptSig.IsPushOnly()) return SCRIPT_ERR_SIG_NOT_PUSH_ONLY;
        stack = std::move(redeemStack);
        // On an empty stack the hash operation of the output's script would have failed already.
        assert(!stack.empty());
        // The script is built from the element's bytes, so this must come before the pop.
        const CScript redeemScript(stack.back().begin(), stack.back().end());
        stack.pop_back();
        if (const ScriptError_t error = EvalToTrue(stack, redeemScript, flags, checker)) {
            return error;
        }
    }
    if (flags & SCRIPT_VERIFY_CLEAN_STACK) {
        // Callers must set both flags. Without the script-hash step, the arguments of a redeem
        // script would still be on the stack and a good input would look unclean.
        assert((flags & SCRIPT_VERIFY_P2SH) != 0);
        if (stack.size() != 1) return SCRIPT_ERR_UNCLEAN_STACK;
    }
    return SCRIPT_ERR_NONE;
}

bool Report(ScriptError_t result, ScriptError_t* error)
{
    // The error may be null. When given, it is also written on success, with SCRIPT_ERR_NONE.
    if (error) *error = result;
    return result == SCRIPT_ERR_NONE;
}

}  // namespace

bool CheckSignatureEncoding(const Value& vchSig, unsigned int flags, ScriptError_t* error)
{
    const ScriptError_t result = SignatureEncodingError(vchSig, flags);
    // Unlike the two functions below, this leaves the error untouched on success.
    return result == SCRIPT_ERR_NONE || Report(result, error);
}

bool EvalScript(Stack& stack, const CScript& script, unsigned int flags,
                const BaseSignatureChecker& checker, ScriptError_t* error)
{
    // True means that the script ran to its end without an error, not that it left true on the
    // stack.
    return Report(Eval(stack, script, flags, checker), error);
}

bool VerifyScript(const CScript& scriptSig, const CScript& scriptPubKey, unsigned int flags,
                  const BaseSignatureChecker& checker, ScriptError_t* error)
{
    return Report(Verify(scriptSig, scriptPubKey, flags, checker), error);
}

bool HasMinimalPushes(const CScript& script)
{
    opcodetype opcode;
    std::span<const unsigned char> data;
    // Looks at the script without running it, so pushes in branches that would be skipped count
    // too. An empty script passes and a push that is cut short does not.
    for (auto pc = script.begin(); pc != script.end();) {
        if (!script.ReadOp(pc, opcode, data)) return false;
        if (opcode <= OP_PUSHDATA4 && !IsMinimalPush(data, opcode)) return false;
    }
    return true;
}
