#include "wallet/addressbook.h"

#include "keys/address.h"
#include "wallet/storage/store.h"

#include <utility>
#include <variant>

const CAddressBookData* AddressBook::Find(const CTxDestination& address) const
{
    const auto found = entries.find(address);
    return found == entries.end() ? nullptr : &found->second;
}

std::string AddressBook::AccountOf(const CTxDestination& address) const
{
    const CAddressBookData* entry = Find(address);
    return entry ? entry->name : "";
}

std::set<CTxDestination> AddressBook::GetAccountAddresses(const std::string& strAccount) const
{
    std::set<CTxDestination> addresses;
    for (const auto& [address, entry] : entries) {
        if (entry.name == strAccount) addresses.insert(address);
    }
    return addresses;
}

bool AddressBook::Set(const CTxDestination& address, const std::string& strName,
                      const std::string& purpose)
{
    CAddressBookData& entry = entries[address];
    entry.name = strName;
    if (!purpose.empty()) entry.purpose = purpose;
    return file.Store([&](CWalletDB& walletdb) {
        const std::string text = CQuenaryAddress(address).ToString();
        return (purpose.empty() || walletdb.WritePurpose(text, purpose)) &&
               walletdb.WriteName(text, strName);
    });
}

bool AddressBook::Erase(const CTxDestination& address)
{
    const auto entry = entries.extract(address);
    return file.Store([&](CWalletDB& walletdb) {
        const std::string text = CQuenaryAddress(address).ToString();
        if (entry) {
            for (const auto& [key, value] : entry.mapped().destdata) {
                walletdb.EraseDestData(text, key);
            }
        }
        walletdb.ErasePurpose(text);
        return walletdb.EraseName(text);
    });
}

bool AddressBook::AddDestData(const CTxDestination& dest, const std::string& key,
                              const std::string& value)
{
    if (std::holds_alternative<CNoDestination>(dest)) return false;
    entries[dest].destdata.emplace(key, value);
    return file.Store([&](CWalletDB& walletdb) {
        return walletdb.WriteDestData(CQuenaryAddress(dest).ToString(), key, value);
    });
}

bool AddressBook::EraseDestData(const CTxDestination& dest, const std::string& key)
{
    const auto entry = entries.find(dest);
    if (entry == entries.end() || entry->second.destdata.erase(key) == 0) return false;
    return file.Store([&](CWalletDB& walletdb) {
        return walletdb.EraseDestData(CQuenaryAddress(dest).ToString(), key);
    });
}
