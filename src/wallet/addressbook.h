// The addresses that the user has a name for, his own and those of others. The name is also an
// account.
//
// The wallet owns it and guards it with cs_wallet. CWallet::SetAddressBook and DelAddressBook
// change a name: the wallet's keys and its listeners depend on it.
#pragma once

#include "keys/destination.h"
#include "wallet/types.h"

#include <cstddef>
#include <map>
#include <set>
#include <string>

class WalletFile;

class AddressBook
{
public:
    using Entries = std::map<CTxDestination, CAddressBookData>;

    explicit AddressBook(WalletFile& file) : file(file) {}

    Entries::const_iterator begin() const { return entries.begin(); }
    Entries::const_iterator end() const { return entries.end(); }
    size_t size() const { return entries.size(); }
    // Null for an address that is not in it.
    const CAddressBookData* Find(const CTxDestination& address) const;
    // Empty for an address that is not in it, and for some that are.
    std::string AccountOf(const CTxDestination& address) const;
    std::set<CTxDestination> GetAccountAddresses(const std::string& strAccount) const;

    // For a change that is in memory only, such as what the reader of the wallet's file finds. The
    // entry is made when there is none.
    CAddressBookData& operator[](const CTxDestination& address) { return entries[address]; }

    // These change the file as well. False when that fails: the change stands in memory.

    // An empty purpose keeps the one known.
    bool Set(const CTxDestination& address, const std::string& strName, const std::string& purpose);
    bool Erase(const CTxDestination& address);
    // What other parts of the program attach to an address. Memory keeps the first value of a key,
    // and the file has the last.
    bool AddDestData(const CTxDestination& dest, const std::string& key, const std::string& value);
    // False also when there is no such key.
    bool EraseDestData(const CTxDestination& dest, const std::string& key);

private:
    WalletFile& file;
    Entries entries;
};
