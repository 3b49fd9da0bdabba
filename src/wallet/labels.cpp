/*
 * Writes and erases address book entries under cs_wallet, then, once that lock scope has ended,
 * tells listeners what changed, whether or not the store succeeded.
 */
#include "wallet/wallet.h"

#include "script/ismine.h"

bool CWallet::SetAddressBook(const CTxDestination& address, const std::string& strName,
                             const std::string& purpose)
{
    bool fKnown, fStored;
    {
        LOCK(cs_wallet);
        // Must be asked before Set, which would make the address known and turn a new entry's
        // notice into CHANGE_UPDATED.
        fKnown = addressBook.Find(address) != nullptr;
        fStored = addressBook.Set(address, strName, purpose);
        if (const auto* id = std::get_if<CKeyID>(&address)) keyPool.TakeFromPool(*id);
    }
    NotifyAddressBookChanged(this, address, strName, ::IsMine(*this, address) == MINE_SPENDABLE,
                             purpose, fKnown ? CHANGE_UPDATED : CHANGE_NEW);
    return fStored;
}

bool CWallet::DelAddressBook(const CTxDestination& address)
{
    bool fStored;
    {
        LOCK(cs_wallet);
        fStored = addressBook.Erase(address);
    }
    NotifyAddressBookChanged(this, address, "", ::IsMine(*this, address) == MINE_SPENDABLE, "",
                             CHANGE_DELETED);
    return fStored;
}
