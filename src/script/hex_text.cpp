/*
 * Turns transactions and blocks into hex text and back through a stream in network format, and
 * prints scripts as text. The decoders report bad input by returning false, while ParseHashStr
 * throws. ScriptToAsmStr walks a script opcode by opcode and uses the interpreter's encoding check
 * to tell which pushes look like signatures.
 */
#include "script/hex_text.h"

#include <exception>
#include <stdexcept>
#include <vector>

#include "primitives/block.h"
#include "primitives/script.h"
#include "script/interpreter.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

const std::map<unsigned char, std::string> mapSigHashTypeNames = {
    {1, "ALL"},
    {2, "NONE"},
    {3, "SINGLE"},
    {129, "ALL|ANYONECANPAY"},
    {130, "NONE|ANYONECANPAY"},
    {131, "SINGLE|ANYONECANPAY"},
};

namespace
{
template <typename Record>
bool DecodeHex(Record& record, const std::string& text)
{
    if (!IsHex(text)) return false;
    const std::vector<unsigned char> bytes = ParseHex(text);
    CDataStream stream(bytes.begin(), bytes.end(), SER_NETWORK, PROTOCOL_VERSION);
    try {
        stream >> record;
    } catch (const std::exception&) {
        // Reading past the end of the bytes throws, so a record that is cut short ends here.
        return false;
    }
    return true;
}
}  // namespace

bool DecodeHexTx(CTransaction& tx, const std::string& strHexTx)
{
    return DecodeHex(tx, strHexTx);
}

bool DecodeHexBlk(CBlock& block, const std::string& strHexBlk)
{
    return DecodeHex(block, strHexBlk);
}

std::string EncodeHexTx(const CTransaction& tx)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << tx;
    return HexStr(stream.begin(), stream.end());
}

uint256 ParseHashStr(const std::string& strHex, const std::string& strName)
{
    if (!IsHex(strHex)) {
        throw std::runtime_error(strName + " must be hexadecimal string (not '" + strHex + "')");
    }
    return uint256S(strHex);
}

std::string ScriptToAsmStr(const CScript& script, bool fAttemptSighashDecode)
{
    // A script that can never be spent holds no signature to spell out, so its data stays plain
    // hex.
    const bool decodeHashTypes = fAttemptSighashDecode && !script.IsProvablyUnspendable();
    std::string text;
    std::vector<unsigned char> data;
    for (auto pc = script.begin(); pc < script.end();) {
        if (!text.empty()) text += ' ';
        opcodetype opcode;
        // What was read before the broken push is kept in front of the marker.
        if (!script.GetOp(pc, opcode, data)) return text + "[error]";
        if (opcode > OP_PUSHDATA4) {
            text += GetOpName(opcode);
        } else if (data.size() <= CScriptNum::DEFAULT_MAX_NUM_BYTES) {
            // Short data prints as a decimal number: the bytes e8 03 give 1000 and an empty push
            // gives 0.
            text += std::to_string(CScriptNum(data, false).GetInt());
        } else {
            std::string hashType;
            // Data that has the form of a signature and ends in 01 prints without that byte and
            // with [ALL] behind it.
            if (decodeHashTypes && CheckSignatureEncoding(data, SCRIPT_VERIFY_STRICT_ENCODING)) {
                const auto name = mapSigHashTypeNames.find(data.back());
                if (name != mapSigHashTypeNames.end()) {
                    hashType = "[" + name->second + "]";
                    data.pop_back();
                }
            }
            text += HexStr(data) + hashType;
        }
    }
    return text;
}
