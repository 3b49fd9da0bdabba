// How the wallet's source files write to the wallet file.
#pragma once

#include "wallet/wallet.h"
#include "wallet/walletdb.h"

#include <stdexcept>

template <typename Write>
bool CWallet::Store(Write write) const
{
    if (!fFileBacked) return true;
    // A second handle would wait for the transaction for ever.
    if (pwalletdbEncryption) return write(*pwalletdbEncryption);
    CWalletDB walletdb(strWalletFile);
    return write(walletdb);
}

// Everything that is stored while it exists lasts together from Commit on, or not at all. The
// caller holds cs_wallet. Without a wallet file it does nothing.
class CWallet::FileTransaction
{
public:
    // durable: the disk has it when the object is gone. Otherwise the caller sees to that.
    explicit FileTransaction(CWallet& wallet, bool durable = true) : wallet(wallet)
    {
        if (!wallet.fFileBacked) return;
        wallet.pwalletdbEncryption =
            std::make_unique<CWalletDB>(wallet.strWalletFile, "r+", durable);
        if (wallet.pwalletdbEncryption->BeginTxn()) return;
        wallet.pwalletdbEncryption.reset();
        throw std::runtime_error("Cannot begin a transaction of the wallet file");
    }
    ~FileTransaction() { wallet.pwalletdbEncryption.reset(); }
    FileTransaction(const FileTransaction&) = delete;
    FileTransaction& operator=(const FileTransaction&) = delete;

    bool Commit()
    {
        const bool committed = !wallet.fFileBacked || wallet.pwalletdbEncryption->CommitTxn();
        wallet.pwalletdbEncryption.reset();
        return committed;
    }

private:
    CWallet& wallet;
};
