#include "wallet/storage/walletfile.h"

#include "wallet/storage/walletdb.h"

WalletFile::WalletFile() = default;

WalletFile::WalletFile(const std::string& name) : fFileBacked(true), strWalletFile(name) {}

WalletFile::~WalletFile() = default;
