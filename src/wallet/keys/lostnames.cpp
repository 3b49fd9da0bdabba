// Keys whose records are damaged in their names alone, the public keys. The date of each key is
// filed under the same name, and tells the right one.
#include "wallet/wallet.h"

#include "chain/chain.h"
#include "keys/address.h"
#include "util/log.h"
#include "wallet/storage/walletdb.h"

#include <algorithm>
#include <exception>
#include <functional>
#include <utility>

void CWallet::NoteDamagedKeys(std::set<CKeyID> ids)
{
    const auto isDated = [this](const CKeyID& id) { return mapKeyMetadata.contains(id); };
    if (!std::ranges::all_of(ids, isDated)) {
        for (const auto& [id, meta] : mapKeyMetadata) {
            if (!HaveKey(id)) ids.insert(id);
        }
        if (std::ranges::any_of(ids, isDated)) std::erase_if(ids, std::not_fn(isDated));
    }
    damagedKeys.Add(ids);
}

// The key of that name, if the record holds it.
static CKey ReadSecret(CDataStream record, bool fCrypted, const SecureVector& vMasterKey,
                       const CPubKey& pubkey)
{
    CKey key;
    if (!fCrypted) {
        CPrivKey secret;
        record >> secret;
        return key.Load(secret, pubkey, false) ? key : CKey();
    }
    std::vector<unsigned char> secret;
    record >> secret;
    CCryptoKeyStore opened;
    opened.AddCryptedKey(pubkey, secret);
    if (opened.Unlock(vMasterKey)) opened.GetKey(pubkey.GetID(), key);
    return key;
}

void CWallet::NameDamagedKeys()
{
    LOCK2(cs_main, cs_wallet);
    if (!fFileBacked || damagedKeys.Get().empty() || IsLocked(true)) return;
    SecureVector vMasterKey;
    {
        LOCK(cs_KeyStore);
        vMasterKey = MasterKey();
    }
    std::vector<CPubKey> names;
    std::vector<std::pair<CDataStream, CDataStream>> nameless;
    CWalletDB(strWalletFile, "r").ForEachRecord([&](CDataStream& ssKey, CDataStream& ssValue) {
        const CDataStream name = ssKey;
        std::string type;
        CPubKey pubkey;
        try {
            ssKey >> type >> pubkey;
        } catch (const std::exception&) {  // damaged
        }
        if (pubkey.IsValid() && HaveKey(pubkey.GetID())) return;
        if (type == "keymeta" && pubkey.IsFullyValid()) names.push_back(pubkey);
        if (type == (IsCrypted() ? "ckey" : "key")) nameless.emplace_back(name, ssValue);
    });
    for (const auto& [name, record] : nameless) {
        for (const CPubKey& pubkey : names) {
            const CKeyID id = pubkey.GetID();
            try {
                const CKey key = ReadSecret(record, IsCrypted(), vMasterKey, pubkey);
                if (!key.IsValid()) continue;
                if (!ImportKeys({{key, mapKeyMetadata[id].nCreateTime, std::nullopt}})) continue;
                CWalletDB(strWalletFile).Erase(name);
                LogPrintMessage("The key of %s was found again\n", CQuenaryAddress(id).ToString());
            } catch (const std::exception& e) {
                LogPrintError("CWallet::NameDamagedKeys -- %s", e.what());
            }
        }
    }
}
