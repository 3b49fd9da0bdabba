/*
 * Sorts output scripts into a few standard shapes, extracts their variable parts, and builds such
 * scripts from destinations or keys. Solver first tries the fixed byte layouts, then the matchers,
 * which walk the script with a Reader and append parts as they go. A matcher that fails may leave
 * parts behind, so Solver clears the vector before trying the next one. The Extract functions turn
 * the parts into key or script ids and test there whether a key is valid.
 */
#include "script/standard.h"

#include "crypto/hash.h"
#include "keys/pubkey.h"

#include <algorithm>
#include <span>

namespace
{

using Solutions = std::vector<std::vector<unsigned char>>;
using Bytes = std::span<const unsigned char>;

// Whether the bytes are a key is not asked here.
bool HasKeyLength(Bytes data)
{
    // 33 and 65 are the sizes of a compressed and an uncompressed key. The lengths between them
    // pass too, so a caller that needs a real key must ask CPubKey::IsValid.
    return data.size() >= 33 && data.size() <= 65;
}

bool IsCount(opcodetype opcode)
{
    // OP_0 needs its own test because its opcode does not adjoin the run from OP_1 to OP_16.
    return opcode == OP_0 || (opcode >= OP_1 && opcode <= OP_16);
}

// Reads operations one after the other; a failed read gives an operation that matches nothing.
struct Reader {
    const CScript& script;
    // Must stay declared after script: members are initialised in order of declaration, and this
    // one reads script.
    CScript::const_iterator pc = script.begin();
    opcodetype opcode = OP_INVALIDOPCODE;
    Bytes data = {};

    bool Next() { return script.ReadOp(pc, opcode, data); }
    // The operation is consumed even when it is not the wanted one, so a matcher cannot try an
    // alternative at the same place.
    bool NextIs(opcodetype wanted) { return Next() && opcode == wanted; }
    bool AtEnd() const { return pc == script.end(); }
    void AddTo(Solutions& solutions) const { solutions.emplace_back(data.begin(), data.end()); }
};

// <key> OP_CHECKSIG
bool MatchPubKey(const CScript& script, Solutions& solutions)
{
    Reader op{script};
    if (!op.Next() || !HasKeyLength(op.data)) return false;
    op.AddTo(solutions);
    return op.NextIs(OP_CHECKSIG) && op.AtEnd();
}

// OP_DUP OP_HASH160 <key id> OP_EQUALVERIFY OP_CHECKSIG, whichever way the id is pushed
bool MatchPubKeyHash(const CScript& script, Solutions& solutions)
{
    Reader op{script};
    if (!op.NextIs(OP_DUP) || !op.NextIs(OP_HASH160)) return false;
    // Only the length of the pushed data counts, so an id pushed with OP_PUSHDATA1 matches here,
    // though it does not fit the fixed layout that Solver tries first.
    if (!op.Next() || op.data.size() != uint160::size()) return false;
    op.AddTo(solutions);
    return op.NextIs(OP_EQUALVERIFY) && op.NextIs(OP_CHECKSIG) && op.AtEnd();
}

// m <key>... n OP_CHECKMULTISIG, where the counts need not make sense
bool MatchMultisig(const CScript& script, Solutions& solutions)
{
    Reader op{script};
    const auto addCount = [&] {
        solutions.push_back({static_cast<unsigned char>(CScript::DecodeOP_N(op.opcode))});
    };
    if (!op.Next() || !IsCount(op.opcode)) return false;
    addCount();
    while (op.Next() && HasKeyLength(op.data)) op.AddTo(solutions);
    // The operation that ended the loop has already been read and must itself be the count;
    // another Next would skip it. A script of 2 <A> <B> <C> 3 OP_CHECKMULTISIG leaves the parts
    // {2}, A, B, C, {3}.
    if (!IsCount(op.opcode)) return false;
    addCount();
    return op.NextIs(OP_CHECKMULTISIG) && op.AtEnd();
}

}  // namespace

// The hash covers every byte of the script, so two scripts that differ only in the order of their
// keys have different ids.
CScriptID::CScriptID(const CScript& script) : uint160(Hash160(script.begin(), script.end())) {}

const char* GetTxnOutputType(txnouttype type)
{
    switch (type) {
        case TXOUT_NONSTANDARD:
            return "nonstandard";
        case TXOUT_PUBKEY:
            return "pubkey";
        case TXOUT_PUBKEYHASH:
            return "pubkeyhash";
        case TXOUT_SCRIPTHASH:
            return "scripthash";
        case TXOUT_MULTISIG:
            return "multisig";
        case TXOUT_NULLDATA:
            return "nulldata";
    }
    // Reached only by a value outside the enum. Without a default label the compiler can warn when
    // a new kind has no case.
    return nullptr;
}

bool Solver(const CScript& scriptPubKey, txnouttype& typeRet,
            std::vector<std::vector<unsigned char>>& vSolutionsRet)
{
    vSolutionsRet.clear();
    const CScript::const_iterator bytes = scriptPubKey.begin();

    // Nearly every output has one of these two shapes.
    if (scriptPubKey.IsPayToPublicKeyHash()) {
        typeRet = TXOUT_PUBKEYHASH;
        // OP_DUP, OP_HASH160 and the length byte take bytes 0 to 2, so the 20 bytes of the id are
        // bytes 3 to 22.
        vSolutionsRet.emplace_back(bytes + 3, bytes + 23);
        return true;
    }
    if (scriptPubKey.IsPayToScriptHash()) {
        typeRet = TXOUT_SCRIPTHASH;
        vSolutionsRet.emplace_back(bytes + 2, bytes + 22);
        return true;
    }

    // The first byte is skipped, and only what follows it must be pushes. The carried data is not
    // returned: the parts stay empty.
    if (scriptPubKey.IsProvablyUnspendable() && scriptPubKey.IsPushOnly(bytes + 1)) {
        typeRet = TXOUT_NULLDATA;
        return true;
    }
    if (MatchPubKey(scriptPubKey, vSolutionsRet)) {
        typeRet = TXOUT_PUBKEY;
        return true;
    }
    vSolutionsRet.clear();
    if (MatchPubKeyHash(scriptPubKey, vSolutionsRet)) {
        typeRet = TXOUT_PUBKEYHASH;
        return true;
    }
    vSolutionsRet.clear();
    if (MatchMultisig(scriptPubKey, vSolutionsRet)) {
        typeRet = TXOUT_MULTISIG;
        const unsigned int required = vSolutionsRet.front()[0];
        const unsigned int keys = vSolutionsRet.back()[0];
        // The matcher has added both counts, so the subtraction cannot wrap. For 2 of 3 there are
        // 5 parts, and 5 - 2 equals the 3 that the script states; 0 of 3 and 4 of 3 fail.
        return required >= 1 && required <= keys && vSolutionsRet.size() - 2 == keys;
    }
    vSolutionsRet.clear();
    typeRet = TXOUT_NONSTANDARD;
    return false;
}

bool ExtractDestination(const CScript& scriptPubKey, CTxDestination& addressRet)
{
    const CScript::const_iterator bytes = scriptPubKey.begin();
    if (scriptPubKey.IsPayToPublicKeyHash()) {
        // The id is created inside the variant and filled in place, which spares the common shapes
        // the vectors that Solver needs.
        std::copy_n(bytes + 3, CKeyID::size(), addressRet.emplace<CKeyID>().begin());
        return true;
    }
    if (scriptPubKey.IsPayToScriptHash()) {
        std::copy_n(bytes + 2, CScriptID::size(), addressRet.emplace<CScriptID>().begin());
        return true;
    }
    txnouttype type;
    Solutions solutions;
    if (!Solver(scriptPubKey, type, solutions)) return false;
    if (type == TXOUT_PUBKEY) {
        const CPubKey key(solutions[0]);
        // Solver tested only the length. Returning before the assignment keeps addressRet
        // unchanged for 33 bytes that are no key.
        if (!key.IsValid()) return false;
        addressRet = key.GetID();
    } else if (type == TXOUT_PUBKEYHASH) {
        addressRet = CKeyID(uint160(solutions[0]));
    } else {
        return false;
    }
    return true;
}

bool ExtractDestinations(const CScript& scriptPubKey, txnouttype& typeRet,
                         std::vector<CTxDestination>& addressRet, int& nRequiredRet)
{
    addressRet.clear();
    Solutions solutions;
    if (!Solver(scriptPubKey, typeRet, solutions) || typeRet == TXOUT_NULLDATA) return false;

    if (typeRet == TXOUT_MULTISIG) {
        nRequiredRet = solutions.front()[0];
        // The first and last parts are the counts, so the keys run from 1 to size - 2.
        for (size_t i = 1; i + 1 < solutions.size(); ++i) {
            const CPubKey key(solutions[i]);
            // Invalid keys are left out, so the list can be shorter than the number of keys in the
            // script.
            if (key.IsValid()) addressRet.push_back(key.GetID());
        }
    } else {
        nRequiredRet = 1;
        CTxDestination address;
        if (ExtractDestination(scriptPubKey, address)) addressRet.push_back(address);
    }
    return !addressRet.empty();
}

CScript GetScriptForDestination(const CTxDestination& dest)
{
    CScript script;
    if (const auto* key = std::get_if<CKeyID>(&dest)) {
        script << OP_DUP << OP_HASH160 << *key << OP_EQUALVERIFY << OP_CHECKSIG;
    } else if (const auto* hash = std::get_if<CScriptID>(&dest)) {
        script << OP_HASH160 << *hash << OP_EQUAL;
    }
    return script;
}

CScript GetScriptForRawPubKey(const CPubKey& pubKey)
{
    return CScript() << pubKey << OP_CHECKSIG;
}

CScript GetScriptForMultisig(int nRequired, const std::vector<CPubKey>& keys)
{
    CScript script;
    script << CScript::EncodeOP_N(nRequired);
    for (const CPubKey& key : keys) script << key;
    // Two of three keys give OP_2 <A> <B> <C> OP_3 OP_CHECKMULTISIG. The keys keep the order of
    // the vector, and another order is another script.
    return script << CScript::EncodeOP_N(keys.size()) << OP_CHECKMULTISIG;
}
