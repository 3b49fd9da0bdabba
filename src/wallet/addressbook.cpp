#include "wallet/wallet.h"

#include "keys/address.h"
#include "wallet/storage/store.h"

bool CWallet::SetAddressBook(const CTxDestination& address, const std::string& strName,
                             const std::string& purpose)
{
    bool fUpdated;
    {
        LOCK(cs_wallet);
        const auto [entry, added] = mapAddressBook.try_emplace(address);
        fUpdated = !added;
        entry->second.name = strName;
        if (!purpose.empty()) entry->second.purpose = purpose;
        if (const auto* id = std::get_if<CKeyID>(&address)) TakeFromPool(*id);
    }
    NotifyAddressBookChanged(this, address, strName, ::IsMine(*this, address) != MINE_NO, purpose,
                             fUpdated ? CHANGE_UPDATED : CHANGE_NEW);
    if (!fFileBacked) return false;
    LOCK(cs_wallet);
    return Store([&](CWalletDB& walletdb) {
        const std::string text = CQuenaryAddress(address).ToString();
        return (purpose.empty() || walletdb.WritePurpose(text, purpose)) &&
               walletdb.WriteName(text, strName);
    });
}

bool CWallet::DelAddressBook(const CTxDestination& address)
{
    std::map<std::string, std::string> destdata;
    {
        LOCK(cs_wallet);
        const auto found = mapAddressBook.find(address);
        if (found != mapAddressBook.end()) {
            destdata = std::move(found->second.destdata);
            mapAddressBook.erase(found);
        }
    }
    NotifyAddressBookChanged(this, address, "", ::IsMine(*this, address) != MINE_NO, "",
                             CHANGE_DELETED);
    if (!fFileBacked) return false;
    LOCK(cs_wallet);
    return Store([&](CWalletDB& walletdb) {
        const std::string text = CQuenaryAddress(address).ToString();
        for (const auto& [key, value] : destdata) walletdb.EraseDestData(text, key);
        walletdb.ErasePurpose(text);
        return walletdb.EraseName(text);
    });
}

bool CWallet::SetDefaultKey(const CPubKey& vchPubKey)
{
    LOCK(cs_wallet);
    if (!Store([&](CWalletDB& walletdb) { return walletdb.WriteDefaultKey(vchPubKey); })) {
        return false;
    }
    vchDefaultKey = vchPubKey;
    return true;
}

bool CWallet::AddDestData(const CTxDestination& dest, const std::string& key,
                          const std::string& value)
{
    if (std::holds_alternative<CNoDestination>(dest)) return false;
    LOCK(cs_wallet);
    mapAddressBook[dest].destdata.emplace(key, value);
    return Store([&](CWalletDB& walletdb) {
        return walletdb.WriteDestData(CQuenaryAddress(dest).ToString(), key, value);
    });
}

bool CWallet::EraseDestData(const CTxDestination& dest, const std::string& key)
{
    LOCK(cs_wallet);
    const auto entry = mapAddressBook.find(dest);
    if (entry == mapAddressBook.end() || entry->second.destdata.erase(key) == 0) return false;
    return Store([&](CWalletDB& walletdb) {
        return walletdb.EraseDestData(CQuenaryAddress(dest).ToString(), key);
    });
}

bool CWallet::LoadDestData(const CTxDestination& dest, const std::string& key,
                           const std::string& value)
{
    mapAddressBook[dest].destdata.emplace(key, value);
    return true;
}

std::set<CTxDestination> CWallet::GetAccountAddresses(const std::string& strAccount) const
{
    LOCK(cs_wallet);
    std::set<CTxDestination> addresses;
    for (const auto& [address, data] : mapAddressBook) {
        if (data.name == strAccount) addresses.insert(address);
    }
    return addresses;
}
