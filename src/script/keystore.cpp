/*
 * Holds private keys and redeem scripts by their hash, and watched output scripts as they are, all
 * in memory. The methods of CBasicKeyStore take cs_KeyStore around their use of the maps and copy
 * results out, so no reference into a map outlives the lock. Watching a pay-to-public-key script
 * also files its public key in mapWatchKeys, which GetPubKey asks after the private keys.
 */
#include "script/keystore.h"

#include "util/log.h"

#include <vector>

namespace
{

// The public key that a plain pay-to-public-key script pays, if it is a real one.
bool ExtractPubKey(const CScript& dest, CPubKey& pubkeyRet)
{
    CScript::const_iterator pc = dest.begin();
    opcodetype opcode;
    std::vector<unsigned char> data;
    // A public key has 33 bytes when compressed and 65 when not. The range only screens the push;
    // IsFullyValid judges the key itself.
    if (!dest.GetOp(pc, opcode, data) || data.size() < 33 || data.size() > 65) return false;
    pubkeyRet = CPubKey(data);
    // GetOp advances pc, so these calls must stay in order: the first has to read OP_CHECKSIG, and
    // the second has to fail, which turns down a script with a further opcode.
    return pubkeyRet.IsFullyValid() && dest.GetOp(pc, opcode) && opcode == OP_CHECKSIG &&
           !dest.GetOp(pc, opcode);
}

template <typename Map, typename Value>
bool Find(const Map& map, const typename Map::key_type& key, Value& valueOut)
{
    const auto found = map.find(key);
    if (found == map.end()) return false;
    valueOut = found->second;
    return true;
}

}  // namespace

bool CKeyStore::AddKey(const CKey& key)
{
    return AddKeyPubKey(key, key.GetPubKey());
}

bool CBasicKeyStore::AddKeyPubKey(const CKey& key, const CPubKey& pubkey)
{
    LOCK(cs_KeyStore);
    // The two must belong together: the entry is filed under the given public key, but GetPubKey
    // derives its answer from the private one. An entry with the same ID is replaced.
    mapKeys[pubkey.GetID()] = {pubkey, key};
    return true;
}

bool CBasicKeyStore::HaveKey(const CKeyID& address) const
{
    LOCK(cs_KeyStore);
    return mapKeys.count(address) > 0;
}

bool CBasicKeyStore::GetKey(const CKeyID& address, CKey& keyOut) const
{
    LOCK(cs_KeyStore);
    const auto found = mapKeys.find(address);
    if (found == mapKeys.end()) return false;
    keyOut = found->second.second;
    return true;
}

void CBasicKeyStore::GetKeys(std::set<CKeyID>& setAddress) const
{
    LOCK(cs_KeyStore);
    setAddress.clear();
    // Map and set sort alike, so the hint at the end is right for each ID and spares a search.
    for (const auto& entry : mapKeys) setAddress.insert(setAddress.end(), entry.first);
}

bool CBasicKeyStore::GetPubKey(const CKeyID& address, CPubKey& vchPubKeyOut) const
{
    CKey key;
    // GetKey is virtual and takes the lock itself, so a derived store may supply the key in its
    // own way.
    if (GetKey(address, key)) {
        vchPubKeyOut = key.GetPubKey();
        return true;
    }
    LOCK(cs_KeyStore);
    return Find(mapWatchKeys, address, vchPubKeyOut);
}

bool CBasicKeyStore::AddCScript(const CScript& redeemScript)
{
    if (redeemScript.size() > MAX_PUSH_BYTES) {
        return LogPrintError("CBasicKeyStore::AddCScript(): redeemScripts > %i bytes are invalid",
                             MAX_PUSH_BYTES);
    }
    LOCK(cs_KeyStore);
    mapScripts[CScriptID(redeemScript)] = redeemScript;
    return true;
}

bool CBasicKeyStore::HaveCScript(const CScriptID& hash) const
{
    LOCK(cs_KeyStore);
    return mapScripts.count(hash) > 0;
}

bool CBasicKeyStore::GetCScript(const CScriptID& hash, CScript& redeemScriptOut) const
{
    LOCK(cs_KeyStore);
    return Find(mapScripts, hash, redeemScriptOut);
}

bool CBasicKeyStore::AddWatchOnly(const CScript& dest)
{
    CPubKey pubkey;
    // Parsing and checking the key touch no shared state and are done before the lock is taken.
    const bool fPubKey = ExtractPubKey(dest, pubkey);
    LOCK(cs_KeyStore);
    setWatchOnly.insert(dest);
    if (fPubKey) mapWatchKeys[pubkey.GetID()] = pubkey;
    return true;
}

bool CBasicKeyStore::RemoveWatchOnly(const CScript& dest)
{
    CPubKey pubkey;
    const bool fPubKey = ExtractPubKey(dest, pubkey);
    LOCK(cs_KeyStore);
    setWatchOnly.erase(dest);
    // The ID comes from the script again, as in AddWatchOnly. Erasing what is not there does
    // nothing, and the result is still true.
    if (fPubKey) mapWatchKeys.erase(pubkey.GetID());
    return true;
}

bool CBasicKeyStore::HaveWatchOnly(const CScript& dest) const
{
    LOCK(cs_KeyStore);
    return setWatchOnly.count(dest) > 0;
}

bool CBasicKeyStore::HaveWatchOnly() const
{
    LOCK(cs_KeyStore);
    return !setWatchOnly.empty();
}
