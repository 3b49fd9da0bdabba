#include "wallet/wallet.h"

#include "util/log.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <span>
#include <stdexcept>

bool CWallet::ImportKeys(const std::vector<CImportedKey>& keys)
{
    static constexpr size_t KEYS_PER_TRANSACTION = 100;
    bool fAll = true;
    for (size_t i = 0; i < keys.size(); i += KEYS_PER_TRANSACTION) {
        const size_t count = std::min(KEYS_PER_TRANSACTION, keys.size() - i);
        const auto together = std::span(keys).subspan(i, count);
        if (ImportTogether(together)) continue;
        // A key that cannot be stored does not keep the other keys out.
        for (size_t k = 0; k < count; ++k) fAll &= ImportTogether(together.subspan(k, 1));
    }
    return fAll;
}

bool CWallet::ImportTogether(std::span<const CImportedKey> keys)
{
    std::vector<CKeyID> added;
    std::vector<CScript> watched;
    const bool ownershipChanged = fOwnershipChanged;
    try {
        FileTransaction transaction(*this);
        for (const CImportedKey& imported : keys) {
            const CPubKey pubkey = imported.key.GetPubKey();
            const CKeyID id = pubkey.GetID();
            if (HaveKey(id)) continue;
            for (const CScript& script : ScriptsOf(pubkey)) {
                if (HaveWatchOnly(script)) watched.push_back(script);
            }
            added.push_back(id);
            LoadKeyMetadata(pubkey, CKeyMetadata(imported.nCreateTime));
            if (!AddKeyPubKey(imported.key, pubkey) ||
                (imported.label && !SetAddressBook(id, *imported.label, "receive"))) {
                throw std::runtime_error("a record cannot be written");
            }
        }
        if (!transaction.Commit()) throw std::runtime_error("the keys cannot be written");
        for (const CKeyID& id : added) damagedKeys.Remove(id);
        fOwnershipChanged = ownershipChanged;
        UpdateOwnership(PayeesWith(added));
        return true;
    } catch (const std::exception& e) {
        {
            LOCK(cs_KeyStore);
            for (const CKeyID& id : added) {
                mapKeys.erase(id);
                mapCryptedKeys.erase(id);
                mapKeyMetadata.erase(id);
            }
        }
        for (const CScript& script : watched) LoadWatchOnly(script);
        return LogPrintError("CWallet::ImportKeys -- %s", e.what());
    }
}
