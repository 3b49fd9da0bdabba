// The compact form in which unspent outputs are stored, in the coin database and in undo data.
//
// The wrappers hold a reference and go into a record's field list like any other field:
// READ_WRITE(CTxOutCompressor(self.txout)).
#pragma once

#include <cstdint>
#include <vector>

#include "primitives/script.h"
#include "primitives/transaction.h"
#include "serialize/serialize.h"

class CKeyID;
class CPubKey;

// A script. The common shapes shrink to a kind byte and a hash or the x coordinate of a key; any
// other is its length plus the number of kinds, and its bytes.
class CScriptCompressor
{
public:
    explicit CScriptCompressor(CScript& script) : script(script) {}
    // Only for writing.
    explicit CScriptCompressor(const CScript& script) : script(const_cast<CScript&>(script)) {}

    bool IsToKeyID(CKeyID& hash) const;
    // An uncompressed key counts only when it is a point of the curve, since its other half must be
    // computed again.
    bool IsToPubKey(CPubKey& pubkey) const;

    // False when the script has none of the common shapes.
    bool Compress(std::vector<unsigned char>& out) const;
    // How many bytes follow a kind; 0 for what is no kind.
    static unsigned int GetSpecialSize(unsigned int nKind);
    // False, with the script unchanged, for an unknown kind or a key that is not on the curve.
    bool Decompress(unsigned int nKind, const std::vector<unsigned char>& in);

    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const
    {
        std::vector<unsigned char> special;
        if (Compress(special)) {
            s.write(special.data(), special.size());
            return;
        }
        const uint32_t nCode = script.size() + SPECIAL_KINDS;
        ::Serialize(s, CVarInt(nCode), nType, nVersion);
        s.write(script.data(), script.size());
    }

    // A key that is not on the curve is damage: an empty script in its place could be spent by
    // anyone.
    template <typename Stream>
    void Unserialize(Stream& s, int nType, int nVersion)
    {
        uint32_t nCode;
        ::Unserialize(s, CVarInt(nCode), nType, nVersion);
        if (nCode < SPECIAL_KINDS) {
            std::vector<unsigned char> special(GetSpecialSize(nCode));
            s.read(special.data(), special.size());
            if (!Decompress(nCode, special)) ThrowStreamFailure("damaged key in a stored script");
            return;
        }
        ReadBytes(s, script, nCode - SPECIAL_KINDS);
    }

private:
    static constexpr uint32_t SPECIAL_KINDS = 6;

    CScript& script;
};

// An output: its amount without trailing zeros, the compressed script, the unlock height and the
// payload. The last two are always there, whatever the version of the stream or the transaction.
class CTxOutCompressor
{
public:
    explicit CTxOutCompressor(CTxOut& txout) : txout(txout) {}
    // Only for writing.
    explicit CTxOutCompressor(const CTxOut& txout) : txout(const_cast<CTxOut&>(txout)) {}

    static uint64_t CompressAmount(uint64_t n);
    static uint64_t DecompressAmount(uint64_t x);

    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const
    {
        const uint64_t nAmount = CompressAmount(txout.nValue);
        SerializeMany(s, nType, nVersion, CVarInt(nAmount), CScriptCompressor(txout.scriptPubKey),
                      txout.nUnlockedHeight, txout.vReserve);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int nType, int nVersion)
    {
        uint64_t nAmount;
        ::Unserialize(s, CVarInt(nAmount), nType, nVersion);
        txout.nValue = DecompressAmount(nAmount);
        ::Unserialize(s, CScriptCompressor(txout.scriptPubKey), nType, nVersion);
        ::Unserialize(s, txout.nUnlockedHeight, nType, nVersion);
        ::Unserialize(s, txout.vReserve, nType, nVersion);
    }

private:
    CTxOut& txout;
};
