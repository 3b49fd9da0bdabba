// The file of a wallet, as the wallet and its parts write to it; the bodies are in storage/store.h.
//
// A wallet without one is in memory only. The wallet guards it with cs_wallet.
#pragma once

#include <memory>
#include <string>

class CWalletDB;

class WalletFile
{
public:
    WalletFile();
    explicit WalletFile(const std::string& name);
    ~WalletFile();
    WalletFile(const WalletFile&) = delete;
    WalletFile& operator=(const WalletFile&) = delete;

    bool fFileBacked = false;
    std::string strWalletFile;

    // Runs a write on the handle of the file transaction, else on the given one, else on one of its
    // own. True without a file.
    template <typename Write>
    bool Store(Write write, CWalletDB* pwalletdb = nullptr, bool durable = true) const;

    class FileTransaction;

private:
    std::unique_ptr<CWalletDB> transaction;
};
