#pragma once

#include "util/uint256.h"

#include <variant>

class CScript;

// Names a public key: the Hash160 of its bytes.
class CKeyID : public uint160
{
public:
    CKeyID() = default;
    explicit CKeyID(const uint160& id) : uint160(id) {}
};

// Names a script: the Hash160 of its bytes.
class CScriptID : public uint160
{
public:
    CScriptID() = default;
    explicit CScriptID(const uint160& id) : uint160(id) {}
    // Defined in script/, which knows what a script is.
    explicit CScriptID(const CScript& script);
};

// The script pays nobody that has an address.
class CNoDestination
{
public:
    friend bool operator==(const CNoDestination&, const CNoDestination&) { return true; }
    friend bool operator<(const CNoDestination&, const CNoDestination&) { return false; }
};

// Whom a standard script pays. Ordered by kind, then by the bytes of the id; sets and maps of
// destinations rely on that order.
using CTxDestination = std::variant<CNoDestination, CKeyID, CScriptID>;
