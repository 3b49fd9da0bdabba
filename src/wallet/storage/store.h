// How the wallet's source files write to the wallet file.
#pragma once

#include "util/log.h"
#include "wallet/storage/walletdb.h"
#include "wallet/storage/walletfile.h"

#include <stdexcept>

template <typename Write>
bool WalletFile::Store(Write write, CWalletDB* pwalletdb, bool durable) const
{
    if (!fFileBacked) return true;
    // Beside an open transaction another handle would wait for ever.
    if (transaction) pwalletdb = transaction.get();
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
class WalletFile::FileTransaction
{
public:
    // durable: the disk has it when the object is gone. Otherwise the caller sees to that.
    explicit FileTransaction(WalletFile& file, bool durable = true) : file(file)
    {
        if (!file.fFileBacked) return;
        file.transaction = std::make_unique<CWalletDB>(file.strWalletFile, "r+", durable);
        if (file.transaction->BeginTxn()) return;
        file.transaction.reset();
        throw std::runtime_error("Cannot begin a transaction of the wallet file");
    }
    ~FileTransaction() { file.transaction.reset(); }
    FileTransaction(const FileTransaction&) = delete;
    FileTransaction& operator=(const FileTransaction&) = delete;

    bool Commit()
    {
        const bool committed = !file.fFileBacked || file.transaction->CommitTxn();
        file.transaction.reset();
        return committed;
    }

private:
    WalletFile& file;
};
