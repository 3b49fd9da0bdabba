/*
 * Runs small assembled scripts through the interpreter and compares the final stack or the error
 * code. Most cases go through Eval, which supplies a fresh TextChecker, so that signatures are
 * short words rather than real cryptography. Tests that need to know what the checker was asked
 * call EvalScript with a checker of their own and read its recorded calls and code. The later
 * tests cover signature encoding on its own, then VerifyScript with its input script, output
 * script and redeem script.
 */
#include "script/interpreter.h"

#include "assemble.h"
#include "primitives/script.h"
#include "util/strencodings.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<unsigned char>;
using Stack = std::vector<Bytes>;

// Accepts a signature "sN..." for the key "kN...", and lock times up to 1000.
class TextChecker : public BaseSignatureChecker
{
public:
    // Mutable because the checking methods are const, yet have to record what they were asked.
    mutable int calls = 0;
    mutable CScript lastCode;

    // Compares the second characters, so 's1' fits 'k1' and not 'k2'. The size tests come first
    // because empty and one-byte elements, such as the key 'k', do reach this method. The call is
    // recorded even when the answer is false.
    bool CheckSig(const Bytes& sig, const Bytes& key, const CScript& code) const override
    {
        ++calls;
        lastCode = code;
        return sig.size() > 1 && key.size() > 1 && sig[0] == 's' && key[0] == 'k' &&
               sig[1] == key[1];
    }
    // Refuses 1001 and above, which lets a case tell a lock that was checked from one that was
    // skipped.
    bool CheckLockTime(const CScriptNum& n) const override { return n <= 1000; }
    bool CheckSequence(const CScriptNum& n) const override { return n <= 1000; }
};

// Starts from SCRIPT_ERR_COUNT, a value no case expects, so EvalScript has to set the error on
// success as well. It also checks that the returned bool and the error agree, which covers each
// caller.
ScriptError_t Eval(const CScript& script, unsigned int flags, Stack& stack)
{
    ScriptError_t error = SCRIPT_ERR_COUNT;
    const bool ok = EvalScript(stack, script, flags, TextChecker(), &error);
    EXPECT_EQ(ok, error == SCRIPT_ERR_NONE);
    return error;
}

// Leaves a space after the last word, so results can be joined directly with more script text.
std::string Repeat(int count, const std::string& word)
{
    std::string result;
    for (int i = 0; i < count; ++i) result += word + " ";
    return result;
}

// The right column is a script too: running it gives the expected stack, bottom element first.
// Words in quotes are pushed as text, and words with 0x go in as raw script bytes, so 0x0181
// pushes the single byte 81, which is -1.
TEST(EvalScript, LeavesTheExpectedStack)
{
    // Arithmetic takes four-byte operands but may give a longer result, as 2147483647 1ADD does.
    // WITHIN includes its lower bound and excludes the upper: 1 lies in 1 to 3, and 3 does not.
    // Each ELSE flips the branch again, so 1 and 3 are left of three parts. The bytes 0080 and 80
    // are negative zero and count as false, but 8000 is 128 and true. Multisig signatures must
    // follow the order of the keys, so s3 before s1 gives 0. Without flags the lock opcodes do
    // nothing, and 2000 passes.
    const std::pair<const char*, const char*> cases[] = {
        {"-1 16 NOP", "0x0181 0x0110"},
        {"1 TOALTSTACK 2 FROMALTSTACK", "2 1"},
        {"1 2 3 2DROP", "1"},
        {"1 2 2DUP", "1 2 1 2"},
        {"1 2 3 3DUP", "1 2 3 1 2 3"},
        {"1 2 3 4 2OVER", "1 2 3 4 1 2"},
        {"1 2 3 4 5 6 2ROT", "3 4 5 6 1 2"},
        {"1 2 3 4 2SWAP", "3 4 1 2"},
        {"0 IFDUP 1 IFDUP", "0 1 1"},
        {"7 7 DEPTH", "7 7 2"},
        {"1 2 DROP DUP", "1 1"},
        {"1 2 3 NIP", "1 3"},
        {"1 2 OVER", "1 2 1"},
        {"1 2 3 2 PICK", "1 2 3 1"},
        {"1 2 3 2 ROLL", "2 3 1"},
        {"1 2 3 0 ROLL", "1 2 3"},
        {"1 2 3 ROT", "2 3 1"},
        {"1 2 SWAP", "2 1"},
        {"1 2 TUCK", "2 1 2"},
        {"'abc' SIZE", "'abc' 3"},
        {"'a' 'a' EQUAL 'a' 'b' EQUAL", "1 0"},

        {"2147483647 1ADD -2147483647 1SUB", "2147483648 -2147483648"},
        {"5 NEGATE -5 ABS 5 ABS", "-5 5 5"},
        {"0 NOT 2 NOT 0 0NOTEQUAL 2 0NOTEQUAL", "1 0 0 1"},
        {"5 3 ADD 3 5 SUB", "8 -2"},
        {"1 2 BOOLAND 1 0 BOOLAND 0 2 BOOLOR 0 0 BOOLOR", "1 0 1 0"},
        {"2 2 NUMEQUAL 2 3 NUMEQUAL 2 3 NUMNOTEQUAL", "1 0 1"},
        {"1 2 LESSTHAN 2 2 LESSTHAN 2 1 GREATERTHAN 2 2 GREATERTHAN", "1 0 1 0"},
        {"2 2 LESSTHANOREQUAL 3 2 LESSTHANOREQUAL 2 2 GREATERTHANOREQUAL", "1 0 1"},
        {"-1 2 MIN -1 2 MAX", "-1 2"},
        {"1 1 3 WITHIN 3 1 3 WITHIN 0 1 3 WITHIN", "1 0 0"},

        {"0 IF 1 ELSE 2 ENDIF", "2"},
        {"1 IF 1 ELSE 2 ELSE 3 ENDIF", "1 3"},
        {"0 NOTIF 1 IF 5 ENDIF ENDIF", "5"},
        {"0 IF ENDIF", ""},
        {"0x020080 IF 1 ENDIF 0x028000 IF 2 ENDIF 0x0180 IF 3 ENDIF", "2"},
        // Operations that are not executed may be invalid in these ways.
        {"0 IF RETURN 0xba VER RESERVED 1ADD IF ELSE ENDIF ENDIF 4", "4"},

        {"'' RIPEMD160", "0x149c1185a5c5e9fc54612808977ee8f548b2258d31"},
        {"'abc' SHA1", "0x14a9993e364706816aba3e25717850c26c9cd0d89d"},
        {"'abc' SHA256", "0x20ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
        {"'abc' HASH160 'abc' SHA256 RIPEMD160 EQUAL", "1"},
        {"'abc' HASH256 'abc' SHA256 SHA256 EQUAL", "1"},

        {"'s1' 'k1' CHECKSIG 's1' 'k2' CHECKSIG", "1 0"},
        {"0 0 0 CHECKMULTISIG", "1"},
        {"0 's1' 's3' 2 'k1' 'k2' 'k3' 3 CHECKMULTISIG", "1"},
        {"0 's3' 's1' 2 'k1' 'k2' 'k3' 3 CHECKMULTISIG", "0"},
        {"'junk' 's2' 1 'k1' 'k2' 2 CHECKMULTISIG", "1"},
        {"2000 CHECKLOCKTIMEVERIFY CHECKSEQUENCEVERIFY NOP1 NOP10", "2000"},
    };
    for (const auto& [text, expected] : cases) {
        Stack stack;
        Stack expectedStack;
        EXPECT_EQ(Eval(Assemble(text), SCRIPT_VERIFY_NONE, stack), SCRIPT_ERR_NONE) << text;
        // An empty expected text leaves expectedStack empty. Both sides start from new stacks, so
        // nothing carries over between cases.
        Eval(Assemble(expected), SCRIPT_VERIFY_NONE, expectedStack);
        EXPECT_EQ(stack, expectedStack) << text;
    }
}

TEST(EvalScript, FailsWithTheRightError)
{
    // 4d is the push with a two-byte length, low byte first: 0802 is 0x0208, or 520, and 1040
    // digits are 520 bytes. The next line is one byte over the limit for an element.
    const std::string push520 = "0x4d0802" + std::string(1040, '1');
    const std::string push521 = "0x4d0902" + std::string(1042, '1');
    // Under this flag a push must use its shortest form. 0x0105 should be the opcode for 5, 0x0181
    // the one for -1, 0x4c00 the one for an empty element, and two bytes need no length prefix of
    // their own. 0x0100 passes, since no single opcode pushes a zero byte. Numbers must be short
    // as well, so 1 written as 0100 fails in 1ADD.
    const unsigned int MINIMAL = SCRIPT_VERIFY_MINIMAL_PUSHES;
    // Without its own flag a lock opcode counts as an upgradable NOP. Lock operands may have five
    // bytes but not six.
    const unsigned int LOCK = SCRIPT_VERIFY_LOCK_TIME;
    // 2147483649 has bit 31 set, which switches the sequence lock off, so it passes although
    // TextChecker would refuse the number.
    const unsigned int SEQUENCE = SCRIPT_VERIFY_SEQUENCE;
    const unsigned int NOPS = SCRIPT_VERIFY_REJECT_UPGRADABLE_NOPS;
    // 10000 zero bytes pass the size limit and then overflow the stack as empty pushes, whereas
    // 10001 bytes fail on size. Pushes are not counted as operations, but a multisig adds its
    // number of keys: 20 keys, the opcode and 180 NOPs make 201, the most allowed. The two stacks
    // share a limit of 1000 elements, so moving one aside makes no room: 998 + 1 + 2 is 1001. An
    // oversized push, VERIF and CAT fail even in a branch that is not taken, unlike RESERVED.
    const struct {
        std::string script;
        ScriptError_t error;
        unsigned int flags = SCRIPT_VERIFY_NONE;
    } cases[] = {
        {"0x" + std::string(20000, '0'), SCRIPT_ERR_STACK_TOO_BIG},
        {"0x" + std::string(20002, '0'), SCRIPT_ERR_SCRIPT_TOO_BIG},
        {push520, SCRIPT_ERR_NONE},
        {push521, SCRIPT_ERR_PUSH_TOO_BIG},
        {"0 IF " + push521 + " ENDIF", SCRIPT_ERR_PUSH_TOO_BIG},
        {Repeat(201, "NOP"), SCRIPT_ERR_NONE},
        {Repeat(202, "NOP"), SCRIPT_ERR_TOO_MANY_OPS},
        {"0 0 " + Repeat(20, "'k'") + "20 CHECKMULTISIG " + Repeat(180, "NOP"), SCRIPT_ERR_NONE},
        {"0 0 " + Repeat(20, "'k'") + "20 CHECKMULTISIG " + Repeat(181, "NOP"),
         SCRIPT_ERR_TOO_MANY_OPS},
        {Repeat(1000, "1"), SCRIPT_ERR_NONE},
        {Repeat(999, "1") + "TOALTSTACK 1 1", SCRIPT_ERR_STACK_TOO_BIG},

        {"0x02aa", SCRIPT_ERR_BAD_OPCODE},
        {"RESERVED", SCRIPT_ERR_BAD_OPCODE},
        {"0xba", SCRIPT_ERR_BAD_OPCODE},
        {"0 IF VERIF ENDIF", SCRIPT_ERR_BAD_OPCODE},
        {"0 IF VERNOTIF ENDIF", SCRIPT_ERR_BAD_OPCODE},
        {"0 IF CAT ENDIF", SCRIPT_ERR_DISABLED_OPCODE},
        {"1 2 RSHIFT", SCRIPT_ERR_DISABLED_OPCODE},
        {"1 2MUL", SCRIPT_ERR_DISABLED_OPCODE},
        {"1 INVERT", SCRIPT_ERR_DISABLED_OPCODE},

        {"IF ENDIF", SCRIPT_ERR_BAD_CONDITIONAL},
        {"1 IF", SCRIPT_ERR_BAD_CONDITIONAL},
        {"ELSE", SCRIPT_ERR_BAD_CONDITIONAL},
        {"ENDIF", SCRIPT_ERR_BAD_CONDITIONAL},
        {"1 RETURN", SCRIPT_ERR_OP_RETURN_MET},
        {"0 VERIFY", SCRIPT_ERR_VERIFY_FAILED},
        {"1 2 EQUALVERIFY", SCRIPT_ERR_EQUALVERIFY_FAILED},
        {"1 2 NUMEQUALVERIFY", SCRIPT_ERR_NUMEQUALVERIFY_FAILED},
        {"'s1' 'k2' CHECKSIGVERIFY", SCRIPT_ERR_CHECKSIGVERIFY_FAILED},
        {"0 's1' 1 'k2' 1 CHECKMULTISIGVERIFY", SCRIPT_ERR_CHECKMULTISIGVERIFY_FAILED},

        {"DUP", SCRIPT_ERR_STACK_UNDERFLOW},
        {"1 SWAP", SCRIPT_ERR_STACK_UNDERFLOW},
        {"1 2 ROT", SCRIPT_ERR_STACK_UNDERFLOW},
        {"1 2 3 4 5 2ROT", SCRIPT_ERR_STACK_UNDERFLOW},
        {"1 2 2 ROLL", SCRIPT_ERR_STACK_UNDERFLOW},
        {"1 2 -1 PICK", SCRIPT_ERR_STACK_UNDERFLOW},
        {"FROMALTSTACK", SCRIPT_ERR_ALTSTACK_UNDERFLOW},
        {"'k1' CHECKSIG", SCRIPT_ERR_STACK_UNDERFLOW},
        {"CHECKMULTISIG", SCRIPT_ERR_STACK_UNDERFLOW},
        {"0 0 CHECKMULTISIG", SCRIPT_ERR_STACK_UNDERFLOW},
        {"1 'k1' 1 CHECKMULTISIG", SCRIPT_ERR_STACK_UNDERFLOW},
        {"0 0 -1 CHECKMULTISIG", SCRIPT_ERR_BAD_KEY_COUNT},
        {"0 0 21 CHECKMULTISIG", SCRIPT_ERR_BAD_KEY_COUNT},
        {"0 0 2 'k1' 1 CHECKMULTISIG", SCRIPT_ERR_BAD_SIG_COUNT},
        {"0 0 -1 'k1' 1 CHECKMULTISIG", SCRIPT_ERR_BAD_SIG_COUNT},
        {"'junk' 0 0 CHECKMULTISIG", SCRIPT_ERR_NONZERO_DUMMY, SCRIPT_VERIFY_NULL_DUMMY},

        {"0x050000000001 1ADD", SCRIPT_ERR_UNKNOWN},
        {"0x020100 1ADD", SCRIPT_ERR_NONE},
        {"0x020100 1ADD", SCRIPT_ERR_UNKNOWN, MINIMAL},
        {"0x0105", SCRIPT_ERR_NON_MINIMAL_PUSH, MINIMAL},
        {"0x0181", SCRIPT_ERR_NON_MINIMAL_PUSH, MINIMAL},
        {"0x4c00", SCRIPT_ERR_NON_MINIMAL_PUSH, MINIMAL},
        {"0x4c021111", SCRIPT_ERR_NON_MINIMAL_PUSH, MINIMAL},
        {"0x4d0200 0x1111", SCRIPT_ERR_NON_MINIMAL_PUSH, MINIMAL},
        {"0 1 16 -1 0x0100 0x0111 " + push520, SCRIPT_ERR_NONE, MINIMAL},

        {"NOP1", SCRIPT_ERR_UPGRADABLE_NOP, NOPS},
        {"NOP10", SCRIPT_ERR_UPGRADABLE_NOP, NOPS},
        {"NOP", SCRIPT_ERR_NONE, NOPS},
        {"1 CHECKLOCKTIMEVERIFY", SCRIPT_ERR_UPGRADABLE_NOP, NOPS | SEQUENCE},
        {"1 CHECKSEQUENCEVERIFY", SCRIPT_ERR_UPGRADABLE_NOP, NOPS | LOCK},
        {"1 CHECKLOCKTIMEVERIFY CHECKSEQUENCEVERIFY", SCRIPT_ERR_NONE, NOPS | LOCK | SEQUENCE},
        {"CHECKLOCKTIMEVERIFY", SCRIPT_ERR_STACK_UNDERFLOW, LOCK},
        {"-1 CHECKLOCKTIMEVERIFY", SCRIPT_ERR_NEGATIVE_LOCK_TIME, LOCK},
        {"1001 CHECKLOCKTIMEVERIFY", SCRIPT_ERR_LOCK_TIME_NOT_MET, LOCK},
        {"0x06000000000001 CHECKLOCKTIMEVERIFY", SCRIPT_ERR_UNKNOWN, LOCK},
        {"-1 CHECKSEQUENCEVERIFY", SCRIPT_ERR_NEGATIVE_LOCK_TIME, SEQUENCE},
        {"1001 CHECKSEQUENCEVERIFY", SCRIPT_ERR_LOCK_TIME_NOT_MET, SEQUENCE},
        {"2147483649 CHECKSEQUENCEVERIFY", SCRIPT_ERR_NONE, SEQUENCE},
    };
    for (const auto& c : cases) {
        Stack stack;
        // The message is cut to 80 characters because some scripts here are thousands of digits
        // long.
        EXPECT_EQ(Eval(Assemble(c.script), c.flags, stack), c.error) << c.script.substr(0, 80);
    }
}

TEST(EvalScript, SignsTheCodeFromTheLastSeparatorWithoutTheSignature)
{
    TextChecker checker;
    Stack stack;
    // The signed code begins after CODESEPARATOR, which drops the leading 1. Both pushes of 's1'
    // are then taken out, including the one behind CHECKSIG that has not run yet.
    EXPECT_TRUE(
        EvalScript(stack, Assemble("1 CODESEPARATOR 's1' 'k1' CHECKSIG 's1' DROP"), 0, checker));
    EXPECT_EQ(checker.lastCode, Assemble("'k1' CHECKSIG DROP"));

    // EvalScript works on the stack it is given, so the first script's results must go.
    stack.clear();
    // There is no separator here, so the code starts at the beginning, and the pushes of both
    // signatures are removed before the first check.
    EXPECT_TRUE(EvalScript(stack, Assemble("0 's1' 's2' 2 'k1' 'k2' 2 CHECKMULTISIG"), 0, checker));
    EXPECT_EQ(checker.lastCode, Assemble("0 2 'k1' 'k2' 2 CHECKMULTISIG"));
}

TEST(EvalScript, StopsTryingKeysWhenTooFewAreLeft)
{
    TextChecker checker;
    Stack stack;
    // Matching starts from the last signature and the last key. s9 fails with k3, which leaves two
    // keys for two signatures, then fails with k2, which leaves one. Two signatures cannot fit one
    // key, so k1 is not tried and s8 is not looked at.
    EXPECT_TRUE(
        EvalScript(stack, Assemble("0 's8' 's9' 2 'k1' 'k2' 'k3' 3 CHECKMULTISIG"), 0, checker));
    EXPECT_EQ(checker.calls, 2);
}

TEST(EvalScript, ChecksEncodingsOfThePairsItTries)
{
    // A strict signature of the smallest size, then its hash type.
    const std::string sig = "0x09300602010102010101";
    // 33 bytes beginning with 02, the form of a compressed key.
    const std::string key = "0x2102" + std::string(64, '1');
    // 65 bytes, the length of an uncompressed key, but beginning with 06 instead of 04, which
    // strict encoding rejects.
    const std::string oddKey = "0x4106" + std::string(128, '1');
    const unsigned int STRICT = SCRIPT_VERIFY_STRICT_ENCODING;
    // SCRIPT_ERR_NONE here means that no encoding was refused. The signature check itself fails,
    // since these bytes do not begin with 's' and 'k', and the script just leaves a false value.
    // In the fifth row the odd key comes last and is therefore tried first.
    const struct {
        std::string script;
        ScriptError_t error;
    } cases[] = {
        {sig + " " + key + " CHECKSIG", SCRIPT_ERR_NONE},
        {sig + " " + oddKey + " CHECKSIG", SCRIPT_ERR_BAD_PUBKEY_ENCODING},
        {"0x0131 " + key + " CHECKSIG", SCRIPT_ERR_NON_STRICT_DER},
        {"0 " + sig + " 1 " + key + " " + key + " 2 CHECKMULTISIG", SCRIPT_ERR_NONE},
        {"0 " + sig + " 1 " + key + " " + oddKey + " 2 CHECKMULTISIG",
         SCRIPT_ERR_BAD_PUBKEY_ENCODING},
        // One signature of three for three keys: the first failure ends it.
        {"0 0x0131 0x0131 " + sig + " 3 " + oddKey + " " + oddKey + " " + key + " 3 CHECKMULTISIG",
         SCRIPT_ERR_NONE},
    };
    for (const auto& c : cases) {
        Stack stack;
        EXPECT_EQ(Eval(Assemble(c.script), STRICT, stack), c.error) << c.script;
    }
}

TEST(CheckSignatureEncoding, DemandsWhatTheFlagsSay)
{
    const unsigned int DER = SCRIPT_VERIFY_STRICT_DER;
    const unsigned int STRICT = SCRIPT_VERIFY_STRICT_ENCODING;
    // An empty signature passes under these flags, as a deliberate failed check. Otherwise the
    // bytes are 30, the length, 02 with R, 02 with S, then the hash type outside the length. The
    // bad rows each break one part: a tag, a length, an empty, negative or padded number. A
    // leading 00 is allowed just where the next byte has its top bit set: 0081 passes and 0001
    // does not. Hash type 00 is a matter for STRICT, not for DER.
    const struct {
        const char* hex;
        unsigned int flags;
        ScriptError_t error;
    } cases[] = {
        {"", DER | STRICT | SCRIPT_VERIFY_LOW_S_ONLY, SCRIPT_ERR_NONE},
        {"ffff", SCRIPT_VERIFY_NONE, SCRIPT_ERR_NONE},
        {"300602010102010101", DER | STRICT, SCRIPT_ERR_NONE},
        {"300602010102010183", STRICT, SCRIPT_ERR_NONE},
        {"300602010102010100", DER, SCRIPT_ERR_NONE},
        {"300602010102010100", STRICT, SCRIPT_ERR_BAD_HASH_TYPE},
        {"300602010102010104", STRICT, SCRIPT_ERR_BAD_HASH_TYPE},
        {"30060201010201", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"310602010102010101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"300702010102010101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"300603010102010101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"300602018102010101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"300602010103010101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"300602010102018101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"300602000202010101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"300602020101020001", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"30070202000102010101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"30070202008102010101", DER, SCRIPT_ERR_NONE},
        {"30070201010202000101", DER, SCRIPT_ERR_NON_STRICT_DER},
        {"300602400102010101", DER, SCRIPT_ERR_NON_STRICT_DER},
    };
    for (const auto& c : cases) {
        // Begins as success, so the rows without an error hold whether or not the function writes
        // to it.
        ScriptError_t error = SCRIPT_ERR_NONE;
        EXPECT_EQ(CheckSignatureEncoding(ParseHex(c.hex), c.flags, &error),
                  c.error == SCRIPT_ERR_NONE);
        EXPECT_EQ(error, c.error) << c.hex;
    }
}

TEST(VerifyScript, JoinsBothScripts)
{
    const unsigned int CLEAN = SCRIPT_VERIFY_CLEAN_STACK | SCRIPT_VERIFY_P2SH;
    // The scripts run one after the other and share the main stack, but are not glued together.
    // Joined, 02aa and 51 would form a valid two-byte push; run separately, the first script
    // fails. An empty final stack counts as false, and CLEAN allows just one element, so 2 1
    // fails.
    const struct {
        const char* scriptSig;
        const char* scriptPubKey;
        unsigned int flags;
        ScriptError_t error;
    } cases[] = {
        {"1 2", "ADD 3 EQUAL", 0, SCRIPT_ERR_NONE},
        {"1 2", "ADD 4 EQUAL", 0, SCRIPT_ERR_FALSE_RESULT},
        {"1", "DROP", 0, SCRIPT_ERR_FALSE_RESULT},
        {"0x02aa", "1", 0, SCRIPT_ERR_BAD_OPCODE},
        {"1", "RETURN", 0, SCRIPT_ERR_OP_RETURN_MET},
        // Neither an open branch nor the second stack reaches the other script.
        {"1 IF", "1 ENDIF", 0, SCRIPT_ERR_BAD_CONDITIONAL},
        {"1 TOALTSTACK", "FROMALTSTACK", 0, SCRIPT_ERR_ALTSTACK_UNDERFLOW},
        {"1 NOP", "", SCRIPT_VERIFY_SIG_PUSH_ONLY, SCRIPT_ERR_SIG_NOT_PUSH_ONLY},
        {"1 NOP", "", 0, SCRIPT_ERR_NONE},
        {"2 1", "", CLEAN, SCRIPT_ERR_UNCLEAN_STACK},
        {"1", "", CLEAN, SCRIPT_ERR_NONE},
    };
    for (const auto& c : cases) {
        // A value that no row expects, so VerifyScript must report success too.
        ScriptError_t error = SCRIPT_ERR_COUNT;
        EXPECT_EQ(VerifyScript(Assemble(c.scriptSig), Assemble(c.scriptPubKey), c.flags,
                               TextChecker(), &error),
                  c.error == SCRIPT_ERR_NONE);
        EXPECT_EQ(error, c.error) << c.scriptSig << " | " << c.scriptPubKey;
    }
}

TEST(VerifyScript, RunsTheRedeemScript)
{
    const unsigned int P2SH = SCRIPT_VERIFY_P2SH;
    const unsigned int CLEAN = SCRIPT_VERIFY_CLEAN_STACK | SCRIPT_VERIFY_P2SH;
    // The input script is before, the pushed redeem script, then after. An extra 1 behind the
    // redeem script is hashed in its place, so the hash comparison fails. Without the P2SH flag a
    // matching hash is enough, and 2 passes although the redeem script wants 3. With it, the input
    // script must be pushes alone, even without SCRIPT_VERIFY_SIG_PUSH_ONLY. 9 3 leaves the 9
    // below the result, which matters just under CLEAN.
    const struct {
        const char* before;
        const char* redeem;
        const char* after;
        unsigned int flags;
        ScriptError_t error;
    } cases[] = {
        {"3", "3 EQUAL", "", P2SH, SCRIPT_ERR_NONE},
        {"2", "3 EQUAL", "", P2SH, SCRIPT_ERR_FALSE_RESULT},
        {"2", "3 EQUAL", "", 0, SCRIPT_ERR_NONE},
        {"", "3 EQUAL", "", P2SH, SCRIPT_ERR_STACK_UNDERFLOW},
        {"3 NOP", "3 EQUAL", "", P2SH, SCRIPT_ERR_SIG_NOT_PUSH_ONLY},
        {"3", "3 EQUAL", "1", P2SH, SCRIPT_ERR_FALSE_RESULT},
        {"9 3", "3 EQUAL", "", P2SH, SCRIPT_ERR_NONE},
        {"9 3", "3 EQUAL", "", CLEAN, SCRIPT_ERR_UNCLEAN_STACK},
        {"3", "3 EQUAL", "", CLEAN, SCRIPT_ERR_NONE},
        {"1", "DROP", "", P2SH, SCRIPT_ERR_FALSE_RESULT},
    };
    for (const auto& c : cases) {
        const CScript redeem = Assemble(c.redeem);
        Stack stack;
        // Lets the interpreter compute the hash, which ends up as the one element of the stack.
        // The span makes the redeem script a single push of data instead of a run of opcodes.
        Eval(CScript() << std::span<const unsigned char>(redeem) << OP_HASH160, 0, stack);
        const CScript scriptPubKey = CScript() << OP_HASH160 << stack[0] << OP_EQUAL;
        CScript scriptSig = Assemble(c.before);
        scriptSig << std::span<const unsigned char>(redeem);
        const CScript after = Assemble(c.after);
        // Inserted as raw bytes so that it runs as script; with << and a span it would become one
        // more push.
        scriptSig.insert(scriptSig.end(), after.begin(), after.end());

        ScriptError_t error = SCRIPT_ERR_COUNT;
        VerifyScript(scriptSig, scriptPubKey, c.flags, TextChecker(), &error);
        EXPECT_EQ(error, c.error) << c.before << " | " << c.redeem << " | " << c.flags;
    }
}

}  // namespace
