#include "rpc/wallet_common.h"

#include "rpc/protocol.h"
#include "wallet/wallet.h"

CCriticalSection cs_unlockDeadline;
int64_t nWalletUnlockTime = 0;

bool EnsureWalletIsAvailable(bool avoidException)
{
    if (pwalletMain) return true;
    if (avoidException) return false;
    throw JSONRPCError(RPC_METHOD_NOT_FOUND, "Method not found (disabled)");
}

void EnsureWalletIsUnlocked()
{
    if (!pwalletMain->IsLocked(false)) return;
    throw JSONRPCError(RPC_WALLET_UNLOCK_NEEDED,
                       "Error: Please enter the wallet passphrase with walletpassphrase first.");
}

std::string HelpRequiringPassphrase()
{
    return pwalletMain && pwalletMain->IsCrypted()
               ? "\nRequires wallet passphrase to be set with walletpassphrase call."
               : "";
}

std::string AccountFromValue(const UniValue& value)
{
    const std::string& account = value.get_str();
    if (account == "*") {
        throw JSONRPCError(RPC_WALLET_INVALID_ACCOUNT_NAME, "Invalid account name");
    }
    return account;
}

std::unique_lock<CCriticalSection> LockWallet()
{
    return pwalletMain ? std::unique_lock(pwalletMain->cs_wallet)
                       : std::unique_lock<CCriticalSection>();
}
