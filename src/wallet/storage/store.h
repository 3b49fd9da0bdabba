// How the wallet's source files write to the wallet file.
#pragma once

#include "util/log.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <stdexcept>

template <typename Write>
bool CWallet::Store(Write write, CWalletDB* pwalletdb, bool durable) const
{
    if (!fFileBacked) return true;
    // Beside an open transaction another handle would wait for ever.
    if (pwalletdbTransaction) pwalletdb = pwalletdbTransaction.get();
    if (pwalletdb) return write(*pwalletdb);
    try {
        CWalletDB walletdb(strWalletFile, "r+", durable);
        return write(walletdb) && walletdb.Close();
    } catch (const std::exception& e) {
        return LogPrintError("The wallet file cannot be written: %s", e.what());
    }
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
        wallet.pwalletdbTransaction =
            std::make_unique<CWalletDB>(wallet.strWalletFile, "r+", durable);
        if (wallet.pwalletdbTransaction->BeginTxn()) return;
        wallet.pwalletdbTransaction.reset();
        throw std::runtime_error("Cannot begin a transaction of the wallet file");
    }
    ~FileTransaction() { wallet.pwalletdbTransaction.reset(); }
    FileTransaction(const FileTransaction&) = delete;
    FileTransaction& operator=(const FileTransaction&) = delete;

    bool Commit()
    {
        const bool committed = !wallet.fFileBacked || wallet.pwalletdbTransaction->CommitTxn();
        wallet.pwalletdbTransaction.reset();
        return committed;
    }

private:
    CWallet& wallet;
};
