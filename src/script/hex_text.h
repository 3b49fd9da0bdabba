// Transactions, blocks and hashes as hex text, and scripts as readable text.
#pragma once

#include <map>
#include <string>

class CBlock;
class CScript;
class CTransaction;
class uint256;

// The signature hash types by the byte that ends a signature.
extern const std::map<unsigned char, std::string> mapSigHashTypeNames;

// False for text that is not hex or holds no whole record, which may then be partly filled. Bytes
// after the record are ignored.
bool DecodeHexTx(CTransaction& tx, const std::string& strHexTx);
bool DecodeHexBlk(CBlock& block, const std::string& strHexBlk);

std::string EncodeHexTx(const CTransaction& tx);

// Throws std::runtime_error with the name when the text is not hex. Any length is accepted.
uint256 ParseHashStr(const std::string& strHex, const std::string& strName);

// With fAttemptSighashDecode the hash type of a signature is spelled out after it.
std::string ScriptToAsmStr(const CScript& script, bool fAttemptSighashDecode = false);
