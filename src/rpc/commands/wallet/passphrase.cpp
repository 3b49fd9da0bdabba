// The wallet's passphrase: encryption, unlocking for a time, and the copy in KeePass.
#include "chain/chain.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/timer.h"
#include "rpc/util.h"
#include "util/log.h"
#include "util/options.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "wallet/keys/hdkeys.h"
#include "wallet/keys/keepass.h"
#include "wallet/storage/backup.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <stdexcept>

namespace
{
constexpr int64_t NEVER = std::numeric_limits<int64_t>::max();

// Held while an unlock begins or ends. Taken after the wallet's lock.
CCriticalSection cs_unlockDeadline;
// When the wallet's unlock ends, by the clock on the wall.
int64_t nWalletUnlockTime = 0;

// The text up to its first zero byte, in secure memory.
SecureString PassphraseFromValue(const UniValue& value)
{
    return value.get_str().c_str();
}

void EnsureCrypted(const std::string& method)
{
    if (pwalletMain->IsCrypted()) return;
    throw JSONRPCError(RPC_WALLET_WRONG_ENC_STATE,
                       "Error: running with an unencrypted wallet, but " + method + " was called.");
}

[[noreturn]] void FailForWrongPassphrase()
{
    LOCK(pwalletMain->cs_wallet);
    const bool fDamaged = !pwalletMain->damagedKeys.Get().empty();
    throw JSONRPCError(RPC_WALLET_PASSPHRASE_INCORRECT,
                       std::string("Error: The wallet passphrase entered was incorrect.") +
                           (fDamaged ? " Or the wallet's keys are damaged: see getinfo." : ""));
}

// The passphrase, fetched when the text only stands for the one in KeePass. The caller holds no
// lock: KeePass may wait for its user.
SecureString Resolve(const SecureString& passphrase)
{
    if (!MeansKeePass(passphrase)) return passphrase;
    try {
        return keePassInt.retrievePassphrase();
    } catch (const std::exception& e) {
        LogPrintError("The passphrase could not be fetched from KeePass: %s", e.what());
        FailForWrongPassphrase();
    }
}

bool IsInKeePass(const SecureString& passphrase)
{
    try {
        return keePassInt.retrievePassphrase() == passphrase;
    } catch (const std::exception&) {
        return false;
    }
}

void EnsureNotCrypted()
{
    if (!pwalletMain->IsCrypted()) return;
    throw JSONRPCError(RPC_WALLET_WRONG_ENC_STATE,
                       "Error: running with an encrypted wallet, but encryptwallet was called.");
}

void EnsureMayBeSet(const SecureString& newPassphrase)
{
    if (!MeansKeePass(newPassphrase)) return;
    throw JSONRPCError(RPC_INVALID_PARAMETER,
                       "With -keepass, \"keepass\" stands for the passphrase in KeePass. Choose "
                       "another new passphrase: it is stored there.");
}

void EnsureMayUnlock(bool mixingOnly)
{
    if (!pwalletMain->IsLocked(false)) {
        throw JSONRPCError(RPC_WALLET_ALREADY_UNLOCKED, "Error: Wallet is already fully unlocked.");
    }
    if (mixingOnly && !pwalletMain->IsLocked(true)) {
        throw JSONRPCError(RPC_WALLET_ALREADY_UNLOCKED,
                           "Error: Wallet is already unlocked for mixing only.");
    }
}

// These two need cs_unlockDeadline.

void Relock(CWallet& wallet)
{
    wallet.Lock();
    wallet.SetUnlockEnd(BootClock::time_point::max());
}

// Without a pending relock the wallet does not stay unlocked.
void RelockAfter(int64_t seconds)
{
    const int64_t now = GetTime();
    nWalletUnlockTime = seconds > NEVER - now ? NEVER : now + seconds;
    const auto end = BootClock::in(
        std::chrono::milliseconds(std::clamp<int64_t>(seconds, 0, NEVER / 1000) * 1000));
    pwalletMain->SetUnlockEnd(end);
    const auto relock = [wallet = pwalletMain, end] {
        LOCK(cs_unlockDeadline);
        // Another unlock may have taken the place of this one.
        if (wallet->GetUnlockEnd() == end) Relock(*wallet);
    };
    try {
        RPCRunLater("lockwallet", relock, seconds);
    } catch (...) {
        Relock(*pwalletMain);
        throw;
    }
}
}  // namespace

int64_t UnlockedUntil()
{
    LOCK(cs_unlockDeadline);
    if (pwalletMain->IsLocked(true)) return 0;
    return pwalletMain->GetUnlockEnd() == BootClock::time_point::max() ? NEVER : nWalletUnlockTime;
}

static UniValue walletpassphrase(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (pwalletMain->IsCrypted() && (fHelp || params.size() < 2 || params.size() > 3)) {
        throw std::runtime_error(
            "walletpassphrase \"passphrase\" timeout ( mixingonly )\n"
            "\nKeeps the wallet's key in memory for 'timeout' seconds, so that it can pay and "
            "sign.\n"
            "\nArguments:\n"
            "1. \"passphrase\"    (string, required) The passphrase\n"
            "2. timeout         (numeric, required) The seconds until the wallet locks itself\n"
            "3. mixingonly      (boolean, optional, default=false) Unlock it for mixing only: it "
            "sends nothing else\n"
            "\nA wallet that is unlocked must be locked before it can be unlocked for another "
            "time.\n"
            "\nExamples:\n"
            "\nUnlock the wallet for 60 seconds\n" +
            HelpExampleCli("walletpassphrase", "\"my pass phrase\" 60") +
            "\nUnlock it for 60 seconds, for Mixwell mixing only\n" +
            HelpExampleCli("walletpassphrase", "\"my pass phrase\" 60 true") + "\nLock it again\n" +
            HelpExampleCli("walletlock", "") +
            HelpExampleRpc("walletpassphrase", "\"my pass phrase\", 60"));
    }
    if (fHelp) return true;
    EnsureCrypted("walletpassphrase");
    SecureString passphrase = PassphraseFromValue(params[0]);
    const int64_t seconds = params[1].get_int64();
    const bool mixingOnly = FlagFromParams(params, 2);
    EnsureMayUnlock(mixingOnly);
    passphrase = Resolve(passphrase);

    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureMayUnlock(mixingOnly);  // another call may have been faster
    // The relock of an earlier unlock waits, and then finds itself replaced.
    LOCK(cs_unlockDeadline);
    if (!pwalletMain->Unlock(passphrase, mixingOnly)) FailForWrongPassphrase();
    try {
        pwalletMain->TopUpKeyPool();
    } catch (const std::exception& e) {
        LogPrintError("walletpassphrase -- %s", e.what());
    }
    RelockAfter(seconds);
    return NullUniValue;
}

static UniValue walletpassphrasechange(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (pwalletMain->IsCrypted() && (fHelp || params.size() != 2)) {
        throw std::runtime_error(
            "walletpassphrasechange \"oldpassphrase\" \"newpassphrase\"\n"
            "\nChanges the wallet's passphrase from 'oldpassphrase' to 'newpassphrase'. Backups "
            "that were made before still open with the old one.\n"
            "\nArguments:\n"
            "1. \"oldpassphrase\"    (string, required) The present passphrase\n"
            "2. \"newpassphrase\"    (string, required) The new one\n"
            "\nExamples:\n" +
            HelpExampleCli("walletpassphrasechange", "\"old one\" \"new one\"") +
            HelpExampleRpc("walletpassphrasechange", "\"old one\", \"new one\""));
    }
    if (fHelp) return true;
    EnsureCrypted("walletpassphrasechange");
    const SecureString oldPassphrase = PassphraseFromValue(params[0]);
    const SecureString newPassphrase = PassphraseFromValue(params[1]);
    if (oldPassphrase.empty() || newPassphrase.empty()) {
        throw std::runtime_error(
            "walletpassphrasechange <oldpassphrase> <newpassphrase>\n"
            "Changes the wallet passphrase from <oldpassphrase> to <newpassphrase>.");
    }
    EnsureMayBeSet(newPassphrase);
    const SecureString present = Resolve(oldPassphrase);
    {
        LOCK2(cs_main, pwalletMain->cs_wallet);
        // The change locks and unlocks the wallet. A relock in between would be undone.
        LOCK(cs_unlockDeadline);
        if (!pwalletMain->ChangeWalletPassphrase(present, newPassphrase)) FailForWrongPassphrase();
    }
    if (MeansKeePass(oldPassphrase)) {
        try {
            keePassInt.updatePassphrase(newPassphrase);
        } catch (const std::exception& e) {
            throw JSONRPCError(RPC_WALLET_ERROR,
                               std::string("Error: The passphrase was changed, but the new one "
                                           "could not be stored in KeePass: ") +
                                   e.what());
        }
    }
    return NullUniValue;
}

static UniValue walletlock(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (pwalletMain->IsCrypted() && (fHelp || params.size() != 0)) {
        throw std::runtime_error(
            "walletlock\n"
            "\nRemoves the wallet's key from memory. Whatever needs it calls for walletpassphrase "
            "first.\n"
            "\nExamples:\n"
            "\nUnlock the wallet for 2 minutes\n" +
            HelpExampleCli("walletpassphrase", "\"my pass phrase\" 120") + "\nPay\n" +
            HelpExampleCli("sendtoaddress", "\"address\" 1.0") +
            "\nLock it before the 2 minutes are up\n" + HelpExampleCli("walletlock", "") +
            HelpExampleRpc("walletlock", ""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    if (fHelp) return true;
    EnsureCrypted("walletlock");
    LOCK(cs_unlockDeadline);
    Relock(*pwalletMain);
    return NullUniValue;
}

static UniValue encryptwallet(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (!pwalletMain->IsCrypted() && (fHelp || params.size() != 1)) {
        throw std::runtime_error(
            "encryptwallet \"passphrase\"\n"
            "\nEncrypts the wallet for the first time, and stops the server.\n"
            "From then on, whatever needs private keys calls for walletpassphrase first, and for "
            "walletlock afterwards.\n"
            "The passphrase of an encrypted wallet is changed with walletpassphrasechange.\n"
            "\nArguments:\n"
            "1. \"passphrase\"    (string, required) The passphrase, at least one character. "
            "Without it the coins are lost.\n"
            "\nExamples:\n"
            "\nEncrypt the wallet\n" +
            HelpExampleCli("encryptwallet", "\"my pass phrase\"") +
            "\nUnlock it after the restart\n" +
            HelpExampleCli("walletpassphrase", "\"my pass phrase\" 60") + "\nLock it again\n" +
            HelpExampleCli("walletlock", "") +
            HelpExampleRpc("encryptwallet", "\"my pass phrase\""));
    }
    if (fHelp) return true;
    // No lock: KeePass may wait for its user.
    EnsureNotCrypted();
    const SecureString passphrase = PassphraseFromValue(params[0]);
    if (passphrase.empty()) {
        throw std::runtime_error(
            "encryptwallet <passphrase>\nEncrypts the wallet with <passphrase>.");
    }
    EnsureMayBeSet(passphrase);
    if (!pwalletMain->EncryptWallet(passphrase)) {
        EnsureNotCrypted();  // another call may have been faster
        throw JSONRPCError(RPC_WALLET_ENCRYPTION_FAILED,
                           "Error: Failed to encrypt the wallet. " +
                               (pwalletMain->IsSeedLost()
                                    ? DescribeLostSeed()
                                    : "Its file cannot be written: make sure that there is room on "
                                      "the disk, and start the program again."));
    }
    std::string reply =
        "Wallet encrypted; Kova Core server stopping, restart to run with encrypted wallet. ";
    if (!pwalletMain->IsHDEnabled()) reply += "The keypool has been flushed. ";
    reply += "You need to make a new backup.\n" + AdviceOnClearCopies();
    if (GetBoolOption("-keepass") && !IsInKeePass(passphrase)) {
        reply += "\nKeePass does not have the passphrase: keep it yourself.";
    }
    if (MayShowOldKeys(pwalletMain->strWalletFile)) {
        reply +=
            "\nThe wallet's own file may still show unencrypted keys, since it could not be "
            "rewritten. The next start tries it again: make sure that there is room on the disk.";
    }
    if (const std::string warning = WarningOfWordsInConfigFile(); !warning.empty()) {
        reply += '\n' + warning;
    }
    StartShutdown();
    return reply;
}

static UniValue keepass(const UniValue& params, bool fHelp)
{
    const std::string command = params.size() > 0 ? params[0].get_str() : "";
    if (!fHelp && command == "genkey") {
        return std::string(
            (SecureString("Generated Key: ") + CKeePassIntegrator::generateKeePassKey()).view());
    }
    if (!fHelp && command == "init") {
        std::string id;
        SecureString key;
        keePassInt.rpcAssociate(id, key);
        return std::string(
            (SecureString("Association successful. Id: ") + id + " - Key: " + key).view());
    }
    if (!fHelp && command == "setpassphrase") {
        if (params.size() != 2) {
            return "setlogin: invalid number of parameters. Requires a passphrase";
        }
        keePassInt.updatePassphrase(PassphraseFromValue(params[1]));
        return "setlogin: Updated credentials.";
    }
    throw std::runtime_error("keepass <genkey|init|setpassphrase>\n");
}

static const CRPCCommand commands[] = {
    {"wallet", "encryptwallet", encryptwallet, true, {.secret = 0}},
    {"wallet", "keepass", keepass, true, {.secret = 1}, {"genkey", "init"}},
    // It takes no secret, but who guesses "walletunlock" types one.
    {"wallet", "walletlock", walletlock, true, {.secret = 0}},
    {"wallet", "walletpassphrase", walletpassphrase, true, {.json = At(1, 2), .secret = 0}},
    {"wallet", "walletpassphrasechange", walletpassphrasechange, true, {.secret = 0}},
};
static const RPCCommandRegistration registration(commands);
