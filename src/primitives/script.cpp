/*
 * Builds, reads and classifies scripts, and converts the numbers they hold. The << operators
 * append bytes in the form that ReadOp takes apart again. ReadOp is the one parser: GetOp2 copies
 * its result out, while the push-only test, the signature count and the deletion of a pattern step
 * through a script with it. The tests for standard outputs skip parsing and compare bytes at fixed
 * positions. CScriptNum turns stack bytes into an int64_t and back, and push_int64 uses its
 * encoding for numbers without an opcode of their own.
 */
#include "primitives/script.h"

#include "util/endian.h"

#include <algorithm>
#include <cassert>

namespace
{

// Names of the opcodes from OP_PUSHDATA1 on.
// clang-format off
constexpr const char* OP_NAMES[] = {
    "OP_PUSHDATA1", "OP_PUSHDATA2", "OP_PUSHDATA4", "-1", "OP_RESERVED", "1", "2", "3", "4", "5",
    "6", "7", "8", "9", "10", "11", "12", "13", "14", "15", "16", "OP_NOP", "OP_VER", "OP_IF",
    "OP_NOTIF", "OP_VERIF", "OP_VERNOTIF", "OP_ELSE", "OP_ENDIF", "OP_VERIFY", "OP_RETURN",
    "OP_TOALTSTACK", "OP_FROMALTSTACK", "OP_2DROP", "OP_2DUP", "OP_3DUP", "OP_2OVER", "OP_2ROT",
    "OP_2SWAP", "OP_IFDUP", "OP_DEPTH", "OP_DROP", "OP_DUP", "OP_NIP", "OP_OVER", "OP_PICK",
    "OP_ROLL", "OP_ROT", "OP_SWAP", "OP_TUCK", "OP_CAT", "OP_SUBSTR", "OP_LEFT", "OP_RIGHT",
    "OP_SIZE", "OP_INVERT", "OP_AND", "OP_OR", "OP_XOR", "OP_EQUAL", "OP_EQUALVERIFY",
    "OP_RESERVED1", "OP_RESERVED2", "OP_1ADD", "OP_1SUB", "OP_2MUL", "OP_2DIV", "OP_NEGATE",
    "OP_ABS", "OP_NOT", "OP_0NOTEQUAL", "OP_ADD", "OP_SUB", "OP_MUL", "OP_DIV", "OP_MOD",
    "OP_LSHIFT", "OP_RSHIFT", "OP_BOOLAND", "OP_BOOLOR", "OP_NUMEQUAL", "OP_NUMEQUALVERIFY",
    "OP_NUMNOTEQUAL", "OP_LESSTHAN", "OP_GREATERTHAN", "OP_LESSTHANOREQUAL",
    "OP_GREATERTHANOREQUAL", "OP_MIN", "OP_MAX", "OP_WITHIN", "OP_RIPEMD160", "OP_SHA1",
    "OP_SHA256", "OP_HASH160", "OP_HASH256", "OP_CODESEPARATOR", "OP_CHECKSIG",
    "OP_CHECKSIGVERIFY", "OP_CHECKMULTISIG", "OP_CHECKMULTISIGVERIFY", "OP_NOP1",
    "OP_CHECKLOCKTIMEVERIFY", "OP_CHECKSEQUENCEVERIFY", "OP_NOP4", "OP_NOP5", "OP_NOP6",
    "OP_NOP7", "OP_NOP8", "OP_NOP9", "OP_NOP10"
};
// clang-format on
static_assert(std::size(OP_NAMES) == OP_NOP10 - OP_PUSHDATA1 + 1);

}  // namespace

const char* GetOpName(opcodetype opcode)
{
    if (opcode == OP_0) return "0";
    // Its value lies above OP_NOP10, so the range test below would call it unknown.
    if (opcode == OP_INVALIDOPCODE) return "OP_INVALIDOPCODE";
    if (opcode < OP_PUSHDATA1 || opcode > OP_NOP10) return "OP_UNKNOWN";
    // The table begins at OP_PUSHDATA1: OP_1NEGATE is three opcodes on and finds "-1" at index 3.
    return OP_NAMES[opcode - OP_PUSHDATA1];
}

CScriptNum::CScriptNum(std::span<const unsigned char> vch, bool fRequireMinimal, size_t nMaxNumSize)
    : value(0)
{
    if (vch.size() > nMaxNumSize) throw scriptnum_error("script number overflow");
    if (vch.empty()) return;
    // The last byte is needed for its value, or for the sign when the byte before uses the top bit.
    if (fRequireMinimal && (vch.back() & 0x7f) == 0 &&
        (vch.size() == 1 || (vch[vch.size() - 2] & 0x80) == 0)) {
        // 7f 00 is refused because 7f alone says the same, but ff 00 passes: without the 00, the
        // top bit of ff would read as a minus. A lone 00 or 80 is refused too, since zero is the
        // empty string.
        throw scriptnum_error("non-minimally encoded script number");
    }
    uint64_t magnitude = 0;
    // Widened before the shift, as an int could not hold the higher bytes.
    for (size_t i = 0; i < vch.size(); ++i) magnitude |= uint64_t(vch[i]) << 8 * i;
    const uint64_t sign = uint64_t(0x80) << 8 * (vch.size() - 1);
    // For ff 80 the magnitude is 0x80ff and the sign bit 0x8000; clearing it leaves 0xff, so the
    // value is -255. Without the minimal rule, 80 reads as 0.
    value = magnitude & sign ? -int64_t(magnitude & ~sign) : int64_t(magnitude);
}

std::vector<unsigned char> CScriptNum::serialize(int64_t n)
{
    std::vector<unsigned char> result;
    const bool negative = n < 0;
    // Negated as unsigned, because the lowest int64_t has no positive counterpart. Zero never
    // enters the loop and gives the empty string.
    for (uint64_t rest = negative ? -uint64_t(n) : n; rest != 0; rest >>= 8) {
        result.push_back(rest & 0xff);
    }
    if (result.empty()) return result;
    // The top bit of the last byte belongs to the sign. When the magnitude already uses it, a
    // further byte carries the sign: 255 becomes ff 00 and -255 becomes ff 80, while -5 is just
    // 85.
    if (result.back() & 0x80) {
        result.push_back(negative ? 0x80 : 0);
    } else if (negative) {
        result.back() |= 0x80;
    }
    return result;
}

int CScriptNum::GetInt() const
{
    return std::clamp<int64_t>(value, std::numeric_limits<int>::min(),
                               std::numeric_limits<int>::max());
}

CScript& CScript::operator<<(opcodetype opcode)
{
    // The enum is as wide as an int, and push_back would silently cut a larger value down to a
    // byte.
    if (opcode < 0 || opcode > 0xff) {
        throw std::runtime_error("CScript::operator<<(): invalid opcode");
    }
    push_back(opcode);
    return *this;
}

CScript& CScript::push_int64(int64_t n)
{
    // 16 becomes the single byte OP_16, while 17 becomes a push of one byte, 01 11.
    if (n == -1) return *this << OP_1NEGATE;
    if (n >= 0 && n <= 16) return *this << EncodeOP_N(n);
    return *this << CScriptNum::serialize(n);
}

// Picks the shortest header by length: 75 bytes take one header byte, 76 take OP_PUSHDATA1 and a
// length byte, 256 take OP_PUSHDATA2 and 00 01. Empty data gives a lone 0, which is OP_0. The data
// must not be a view into this script, since inserting the header may move the buffer.
CScript& CScript::operator<<(std::span<const unsigned char> data)
{
    unsigned char head[5];
    size_t headSize = 1;
    if (data.size() < OP_PUSHDATA1) {
        head[0] = data.size();
    } else if (data.size() <= 0xff) {
        head[0] = OP_PUSHDATA1;
        head[1] = data.size();
        headSize = 2;
    } else if (data.size() <= 0xffff) {
        head[0] = OP_PUSHDATA2;
        WriteLE(head + 1, uint16_t(data.size()));
        headSize = 3;
    } else {
        head[0] = OP_PUSHDATA4;
        WriteLE(head + 1, uint32_t(data.size()));
        headSize = 5;
    }
    insert(end(), head, head + headSize);
    insert(end(), data.begin(), data.end());
    return *this;
}

// The result, not the opcode, tells success: a byte 0xff in the script also reads as
// OP_INVALIDOPCODE, but returns true. The view in dataRet lasts only until the script changes.
bool CScript::ReadOp(const_iterator& pc, opcodetype& opcodeRet,
                     std::span<const unsigned char>& dataRet) const
{
    opcodeRet = OP_INVALIDOPCODE;
    dataRet = {};
    const const_iterator last = end();
    if (pc >= last) return false;

    const unsigned char opcode = *pc++;
    if (opcode <= OP_PUSHDATA4) {
        size_t size = opcode;
        if (opcode >= OP_PUSHDATA1) {
            // One, two or four length bytes, little-endian: 4d 00 01 announces 256 bytes of data.
            const size_t width = size_t(1) << (opcode - OP_PUSHDATA1);
            if (size_t(last - pc) < width) return false;
            size = 0;
            for (size_t i = 0; i < width; ++i) size |= size_t(pc[i]) << 8 * i;
            pc += width;
        }
        // Compares with what is left instead of adding size to pc, which could point far past the
        // buffer.
        if (size_t(last - pc) < size) return false;
        dataRet = {pc, size};
        pc += size;
    }
    opcodeRet = opcodetype(opcode);
    return true;
}

bool CScript::GetOp2(const_iterator& pc, opcodetype& opcodeRet,
                     std::vector<unsigned char>* pvchRet) const
{
    std::span<const unsigned char> data;
    const bool ok = ReadOp(pc, opcodeRet, data);
    // After a failed read the view is empty, so the caller's vector is emptied as well.
    if (pvchRet) pvchRet->assign(data.begin(), data.end());
    return ok;
}

opcodetype CScript::EncodeOP_N(int n)
{
    assert(n >= 0 && n <= 16);
    // OP_0 stands apart from the run OP_1 to OP_16, so zero needs its own case here and in
    // DecodeOP_N.
    return n == 0 ? OP_0 : opcodetype(OP_1 + n - 1);
}

int CScript::DecodeOP_N(opcodetype opcode)
{
    if (opcode == OP_0) return 0;
    assert(opcode >= OP_1 && opcode <= OP_16);
    return opcode - OP_1 + 1;
}

bool CScript::IsPayToScriptHash() const
{
    const unsigned char* p = data();
    // The size is tested first, which keeps the indexed reads inside the script. 23 bytes are the
    // opcode, the length byte, 20 bytes of hash and OP_EQUAL.
    return size() == 23 && p[0] == OP_HASH160 && p[1] == 20 && p[22] == OP_EQUAL;
}

bool CScript::IsPayToPublicKeyHash() const
{
    const unsigned char* p = data();
    return size() == 25 && p[0] == OP_DUP && p[1] == OP_HASH160 && p[2] == 20 &&
           p[23] == OP_EQUALVERIFY && p[24] == OP_CHECKSIG;
}

bool CScript::IsPayToPublicKey() const
{
    // The length byte in front plays no part.
    const unsigned char* p = data();
    return (size() == 35 && (p[1] == 2 || p[1] == 3) && p[34] == OP_CHECKSIG) ||
           (size() == 67 && p[1] == 4 && p[66] == OP_CHECKSIG);
}

bool CScript::IsPushOnly(const_iterator pc) const
{
    opcodetype opcode;
    std::span<const unsigned char> data;
    while (pc < end()) {
        // OP_RESERVED lies below OP_16 and so counts as a push. An empty script passes.
        if (!ReadOp(pc, opcode, data) || opcode > OP_16) return false;
    }
    return true;
}

unsigned int CScript::GetSigOpCount(bool accurate) const
{
    unsigned int count = 0;
    opcodetype opcode;
    opcodetype previous = OP_INVALIDOPCODE;
    std::span<const unsigned char> data;
    // Counting ends at the first operation that does not parse; what was counted before it stands.
    for (const_iterator pc = begin(); ReadOp(pc, opcode, data); previous = opcode) {
        if (opcode == OP_CHECKSIG || opcode == OP_CHECKSIGVERIFY) {
            ++count;
        } else if (opcode == OP_CHECKMULTISIG || opcode == OP_CHECKMULTISIGVERIFY) {
            // In OP_2, three keys, OP_3, OP_CHECKMULTISIG the count rises by 3 when accurate, else
            // by 20. OP_0 in front also gives 20.
            const bool known = accurate && previous >= OP_1 && previous <= OP_16;
            count += known ? DecodeOP_N(previous) : MAX_MULTISIG_KEYS;
        }
    }
    return count;
}

unsigned int CScript::GetSigOpCount(const CScript& scriptSig) const
{
    if (!IsPayToScriptHash()) return GetSigOpCount(true);
    if (!scriptSig.IsPushOnly()) return 0;
    opcodetype opcode;
    std::span<const unsigned char> data;
    // IsPushOnly has shown that every operation parses, so the results go unchecked. Afterwards
    // data views the last push, the redeem script; it is empty, and the count 0, if the last
    // operation pushes no bytes.
    for (const_iterator pc = scriptSig.begin(); pc < scriptSig.end();) {
        scriptSig.ReadOp(pc, opcode, data);
    }
    return CScript(data.begin(), data.end()).GetSigOpCount(true);
}

// Matches raw bytes, but only where reading stands, so a pattern inside pushed data stays.
// Removing 51 from 51 52 51 returns 2 and leaves 52. The remains gather in a second script, which
// keeps the iterators into this one valid.
int CScript::FindAndDelete(const CScript& pattern)
{
    if (pattern.empty() || pattern.size() > size()) return 0;

    int found = 0;
    CScript kept;
    const_iterator pc = begin();
    const_iterator copied = pc;  // what lies before it was kept or removed
    opcodetype opcode;
    std::span<const unsigned char> data;
    do {
        if (size_t(end() - pc) < pattern.size()) break;
        // Here continue jumps to the loop's condition, which steps over one operation.
        if (!std::equal(pattern.begin(), pattern.end(), pc)) continue;
        kept.insert(kept.end(), copied, pc);
        do {
            pc += pattern.size();
            ++found;
        } while (size_t(end() - pc) >= pattern.size() &&
                 std::equal(pattern.begin(), pattern.end(), pc));
        copied = pc;
    } while (ReadOp(pc, opcode, data));

    if (found > 0) {
        // If reading stopped at a truncated push, the unparsed tail is kept too. The cast gives
        // both iterators the same type, as the insert template demands.
        kept.insert(kept.end(), copied, const_iterator(end()));
        *this = std::move(kept);
    }
    return found;
}
