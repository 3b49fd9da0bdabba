// The script language: spending conditions as bytes, and everything that works on the bytes without
// running them. script/interpreter.h runs them.
//
// Opcodes, encodings and limits are rules that every node must apply alike.
#pragma once

#include "primitives/prevector.h"

#include <compare>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

// Longest byte string that may lie on the stack.
inline constexpr unsigned int MAX_PUSH_BYTES = 520;
// Most operations above OP_16 in a script; the keys of a multisignature check count too.
inline constexpr int MAX_SCRIPT_OPS = 201;
inline constexpr int MAX_MULTISIG_KEYS = 20;
// Longest script that is run at all.
inline constexpr unsigned int MAX_SCRIPT_BYTES = 10000;
// Most elements on both stacks together.
inline constexpr unsigned int MAX_STACK_ELEMENTS = 1000;
// Lock times below it are block heights, the others Unix times.
inline constexpr unsigned int LOCK_TIME_THRESHOLD = 500000000;

// One byte of a script that is no data. 0x01 to 0x4b push as many bytes as their value says.
enum opcodetype : int {
    OP_0 = 0x00,
    OP_PUSHDATA1 = 0x4c,
    OP_PUSHDATA2,
    OP_PUSHDATA4,
    OP_1NEGATE,
    OP_RESERVED,
    OP_1,
    OP_2,
    OP_3,
    OP_4,
    OP_5,
    OP_6,
    OP_7,
    OP_8,
    OP_9,
    OP_10,
    OP_11,
    OP_12,
    OP_13,
    OP_14,
    OP_15,
    OP_16,

    // flow control
    OP_NOP,
    OP_VER,
    OP_IF,
    OP_NOTIF,
    OP_VERIF,
    OP_VERNOTIF,
    OP_ELSE,
    OP_ENDIF,
    OP_VERIFY,
    OP_RETURN,

    // stack
    OP_TOALTSTACK,
    OP_FROMALTSTACK,
    OP_2DROP,
    OP_2DUP,
    OP_3DUP,
    OP_2OVER,
    OP_2ROT,
    OP_2SWAP,
    OP_IFDUP,
    OP_DEPTH,
    OP_DROP,
    OP_DUP,
    OP_NIP,
    OP_OVER,
    OP_PICK,
    OP_ROLL,
    OP_ROT,
    OP_SWAP,
    OP_TUCK,

    // byte strings and bits; only OP_SIZE and the comparisons are enabled
    OP_CAT,
    OP_SUBSTR,
    OP_LEFT,
    OP_RIGHT,
    OP_SIZE,
    OP_INVERT,
    OP_AND,
    OP_OR,
    OP_XOR,
    OP_EQUAL,
    OP_EQUALVERIFY,
    OP_RESERVED1,
    OP_RESERVED2,

    // numbers
    OP_1ADD,
    OP_1SUB,
    OP_2MUL,
    OP_2DIV,
    OP_NEGATE,
    OP_ABS,
    OP_NOT,
    OP_0NOTEQUAL,
    OP_ADD,
    OP_SUB,
    OP_MUL,
    OP_DIV,
    OP_MOD,
    OP_LSHIFT,
    OP_RSHIFT,
    OP_BOOLAND,
    OP_BOOLOR,
    OP_NUMEQUAL,
    OP_NUMEQUALVERIFY,
    OP_NUMNOTEQUAL,
    OP_LESSTHAN,
    OP_GREATERTHAN,
    OP_LESSTHANOREQUAL,
    OP_GREATERTHANOREQUAL,
    OP_MIN,
    OP_MAX,
    OP_WITHIN,

    // hashes and signatures
    OP_RIPEMD160,
    OP_SHA1,
    OP_SHA256,
    OP_HASH160,
    OP_HASH256,
    OP_CODESEPARATOR,
    OP_CHECKSIG,
    OP_CHECKSIGVERIFY,
    OP_CHECKMULTISIG,
    OP_CHECKMULTISIGVERIFY,

    // lock times, and operations kept free for later rules
    OP_NOP1,
    OP_CHECKLOCKTIMEVERIFY,
    OP_CHECKSEQUENCEVERIFY,
    OP_NOP4,
    OP_NOP5,
    OP_NOP6,
    OP_NOP7,
    OP_NOP8,
    OP_NOP9,
    OP_NOP10,

    // What a failed read reports.
    OP_INVALIDOPCODE = 0xff,
};

// "OP_DUP", "-1" to "16" for the small numbers, "OP_UNKNOWN" for direct pushes and undefined
// values.
const char* GetOpName(opcodetype opcode);

// A number on the stack cannot be read.
class scriptnum_error : public std::runtime_error
{
public:
    using std::runtime_error::runtime_error;
};

// A number of the script language: on the stack a little-endian magnitude whose last byte carries
// the sign in its top bit, and the empty string for 0. Operands are short, so the sums of two never
// overflow, though they may be too long to be read as operands again.
class CScriptNum
{
public:
    static constexpr size_t DEFAULT_MAX_NUM_BYTES = 4;

    explicit CScriptNum(int64_t n) : value(n) {}
    // Throws scriptnum_error for more than nMaxNumSize bytes and, with fRequireMinimal, for a
    // longer encoding than needed.
    CScriptNum(std::span<const unsigned char> vch, bool fRequireMinimal,
               size_t nMaxNumSize = DEFAULT_MAX_NUM_BYTES);

    static std::vector<unsigned char> serialize(int64_t n);
    std::vector<unsigned char> GetBytes() const { return serialize(value); }
    // Clamped to the range of an int.
    int GetInt() const;

    std::strong_ordering operator<=>(const CScriptNum& other) const = default;
    std::strong_ordering operator<=>(int64_t n) const { return value <=> n; }
    bool operator==(const CScriptNum& other) const = default;
    bool operator==(int64_t n) const { return value == n; }

    CScriptNum operator-() const { return CScriptNum(-value); }
    CScriptNum operator+(const CScriptNum& other) const { return CScriptNum(value + other.value); }
    CScriptNum operator-(const CScriptNum& other) const { return CScriptNum(value - other.value); }
    CScriptNum operator+(int64_t n) const { return CScriptNum(value + n); }
    CScriptNum operator-(int64_t n) const { return CScriptNum(value - n); }
    CScriptNum operator&(int64_t n) const { return CScriptNum(value & n); }

private:
    int64_t value;
};

// A script. It is only bytes, which need not parse, and is serialized like a vector of them.
class CScript : public prevector<28>
{
public:
    CScript() = default;
    template <typename Iterator>
    CScript(Iterator first, Iterator last) : prevector(first, last)
    {
    }

    // Appends one opcode. Throws std::runtime_error outside 0 to 255.
    CScript& operator<<(opcodetype opcode);
    // Appends the shortest push of a number; -1 and 0 to 16 have opcodes of their own.
    CScript& operator<<(int64_t n) { return push_int64(n); }
    CScript& push_int64(int64_t n);
    CScript& operator<<(const CScriptNum& n) { return *this << n.GetBytes(); }
    // Appends a push of a byte string: a vector, a hash, a key.
    CScript& operator<<(std::span<const unsigned char> data);
    // Pushing a script and appending one look alike, so neither is offered.
    CScript& operator<<(const CScript&) = delete;

    // Read the next operation and, for a push, its data. False at the end and on a truncated push,
    // with the opcode OP_INVALIDOPCODE; pc may then have moved.
    bool GetOp2(const_iterator& pc, opcodetype& opcodeRet,
                std::vector<unsigned char>* pvchRet) const;
    bool GetOp(const_iterator& pc, opcodetype& opcodeRet, std::vector<unsigned char>& vchRet) const
    {
        return GetOp2(pc, opcodeRet, &vchRet);
    }
    bool GetOp(const_iterator& pc, opcodetype& opcodeRet) const
    {
        return GetOp2(pc, opcodeRet, nullptr);
    }
    // The same without a copy: the data is a view into the script.
    bool ReadOp(const_iterator& pc, opcodetype& opcodeRet,
                std::span<const unsigned char>& dataRet) const;

    static opcodetype EncodeOP_N(int n);
    static int DecodeOP_N(opcodetype opcode);

    bool IsPayToScriptHash() const;
    bool IsPayToPublicKeyHash() const;
    bool IsPayToPublicKey() const;
    // Every operation, from pc on, parses and is at most OP_16.
    bool IsPushOnly(const_iterator pc) const;
    bool IsPushOnly() const { return IsPushOnly(begin()); }
    // Nobody can ever spend the output. Other scripts may be unspendable too.
    bool IsProvablyUnspendable() const { return !empty() && front() == OP_RETURN; }

    // Signature checks in this script. A multisignature check counts its keys when accurate and
    // preceded by their number, and 20 otherwise.
    unsigned int GetSigOpCount(bool accurate) const;
    // The accurate count, which for a script-hash output is that of the redeem script in scriptSig.
    unsigned int GetSigOpCount(const CScript& scriptSig) const;

    // Removes every occurrence of a byte sequence that begins where an operation begins, and
    // returns how many there were.
    int FindAndDelete(const CScript& pattern);
};
