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
#include <map>
#include <set>
#include <utility>
#include <vector>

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

// Some bytes of a name, with their place in it. Damage leaves most of them as they were, so that a
// record is tried only with names that have one of its pieces.
using Piece = std::pair<size_t, std::string>;

static std::vector<Piece> PiecesOf(const CDataStream& name)
{
    static constexpr size_t LENGTH = 4;
    std::vector<Piece> pieces;
    for (size_t at = 0; at + LENGTH <= name.size(); at += LENGTH) {
        pieces.emplace_back(at, std::string(name.data() + at, LENGTH));
    }
    return pieces;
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
    std::vector<std::pair<CDataStream, CDataStream>> nameless;
    std::multimap<Piece, size_t> pieces;  // of their names
    std::vector<CImportedKey> found;
    std::vector<CDataStream> useless;
    const auto tryName = [&](const CPubKey& pubkey, const std::vector<Piece>& itsPieces) {
        std::set<size_t> alike;
        for (const Piece& piece : itsPieces) {
            const auto [begin, end] = pieces.equal_range(piece);
            for (auto it = begin; it != end; ++it) alike.insert(it->second);
        }
        for (const size_t i : alike) {
            const auto& [name, record] = nameless[i];
            try {
                const CKey key = ReadSecret(record, IsCrypted(), vMasterKey, pubkey);
                if (!key.IsValid()) continue;
                found.push_back({key, mapKeyMetadata[pubkey.GetID()].nCreateTime, std::nullopt});
                useless.push_back(name);
            } catch (const std::exception& e) {
                LogPrintError("CWallet::NameDamagedKeys -- %s", e.what());
            }
        }
    };
    // In the order of their types: the keys come before the dates.
    CWalletDB(strWalletFile, "r").ForEachRecord([&](CDataStream& ssKey, CDataStream& ssValue) {
        const CDataStream name = ssKey;
        std::string type;
        std::vector<Piece> itsPieces;
        CPubKey pubkey;
        try {
            ssKey >> type;
            itsPieces = PiecesOf(ssKey);
            ssKey >> pubkey;
        } catch (const std::exception&) {  // damaged
        }
        if (pubkey.IsValid() && HaveKey(pubkey.GetID())) return;
        if (type == (IsCrypted() ? "ckey" : "key")) {
            for (const Piece& piece : itsPieces) pieces.emplace(piece, nameless.size());
            nameless.emplace_back(name, ssValue);
        } else if (type == "keymeta" && pubkey.IsFullyValid()) {
            tryName(pubkey, itsPieces);
        }
    });
    if (found.empty()) return;
    ImportKeys(found);
    CWalletDB walletdb(strWalletFile);
    for (size_t i = 0; i < found.size(); ++i) {
        const CKeyID id = found[i].key.GetPubKey().GetID();
        if (!HaveKey(id)) continue;  // it could not be stored
        walletdb.Erase(useless[i]);
        LogPrintMessage("The key of %s was found again\n", CQuenaryAddress(id).ToString());
    }
}
