#include "wallet/wallet.h"

#include "crypto/hash.h"
#include "util/log.h"
#include "util/options.h"
#include "util/random.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/translation.h"
#include "wallet/keys/keepass.h"
#include "wallet/storage/backup.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <tuple>
#include <utility>
#include <vector>

static constexpr double MIN_ROUNDS = 25000;
static constexpr double ROUNDS_MAX = 2147483647;
static constexpr double TARGET_MILLISECONDS = 100;

// Chooses the rounds that make one derivation take about 100 ms on this machine.
static uint32_t CalibrateRounds(const SecureString& passphrase, const CMasterKey& masterKey)
{
    const auto milliseconds = [&](double rounds) {
        CCrypter crypter;
        const int64_t start = GetSteadyMillis();
        crypter.SetKeyFromPassphrase(passphrase, masterKey.vchSalt, static_cast<uint32_t>(rounds),
                                     masterKey.nDerivationMethod);
        return GetSteadyMillis() - start;
    };
    const auto scaled = [&](double rounds) {
        const int64_t ms = milliseconds(rounds);
        return ms > 0 ? std::min(rounds * TARGET_MILLISECONDS / ms, ROUNDS_MAX) : 0;
    };
    const double first = scaled(masterKey.nDeriveIterations);
    const double second = (first + scaled(first)) / 2;
    return static_cast<uint32_t>(std::max(second, MIN_ROUNDS));
}

// Puts the master key into the record, under a key made from the passphrase.
static bool SealMasterKey(const SecureVector& vMasterKey, const SecureString& passphrase,
                          CMasterKey& record)
{
    CCrypter crypter;
    return crypter.SetKeyFromPassphrase(passphrase, record.vchSalt, record.nDeriveIterations,
                                        record.nDerivationMethod) &&
           crypter.Encrypt(vMasterKey, record.vchCryptedKey);
}

// A line break that was pasted along can be part of a passphrase. Its owner does not know of it.
static std::vector<SecureString> ReadingsOf(const SecureString& passphrase)
{
    const SecureString lineBreak = "\n";
    return {passphrase,
            passphrase + lineBreak,
            passphrase + "\r\n",
            passphrase + lineBreak + lineBreak,
            lineBreak + passphrase,
            lineBreak + passphrase + lineBreak};
}

static bool OpenMasterKey(const CMasterKey& record, const SecureString& passphrase,
                          SecureVector& vMasterKey)
{
    return std::ranges::any_of(ReadingsOf(passphrase), [&](const SecureString& reading) {
        CCrypter crypter;
        return crypter.SetKeyFromPassphrase(reading, record.vchSalt, record.nDeriveIterations,
                                            record.nDerivationMethod) &&
               crypter.Decrypt(record.vchCryptedKey, vMasterKey) &&
               vMasterKey.size() == WALLET_CRYPTO_KEY_SIZE;
    });
}

using Records = std::vector<std::pair<CDataStream, CDataStream>>;

// The names and values of the keys in the clear that the wallet could not read.
static Records FindDamagedPlainKeys(const CWallet& wallet)
{
    Records records;
    if (wallet.damagedKeys.Get().empty()) return records;
    CWalletDB walletdb(wallet.strWalletFile, "r");
    walletdb.ForEachRecord([&](CDataStream& ssKey, CDataStream& ssValue) {
        const CDataStream name = ssKey;
        std::string type;
        ssKey >> type;
        if (type != "key" && type != "wkey") return;
        CPubKey pubkey;
        try {
            ssKey >> pubkey;
        } catch (const std::exception&) {  // then it is damaged, too
        }
        if (!pubkey.IsValid() || !wallet.HaveKey(pubkey.GetID())) {
            records.emplace_back(name, ssValue);
        }
    });
    return records;
}

// The damaged records stay for a later recovery, which must need the passphrase as well.
static bool EncryptDamagedKeys(const Records& records, const SecureVector& vMasterKey,
                               CWalletDB& walletdb)
{
    return std::ranges::all_of(records, [&](const auto& record) {
        const auto& [name, value] = record;
        std::string type;
        CDataStream pubkey = name;
        pubkey >> type;
        CDataStream newName(SER_DISK, CLIENT_VERSION);
        newName << std::string("ckey") << pubkey;
        const uint256 iv = Hash(pubkey.begin(), pubkey.end());
        CCrypter crypter;
        std::vector<unsigned char> secret;
        return crypter.SetKey(vMasterKey, std::vector<unsigned char>(iv.begin(), iv.end())) &&
               crypter.Encrypt(SecureVector(value.begin(), value.end()), secret) &&
               walletdb.Write(newName, secret) && walletdb.Erase(name);
    });
}

// The encrypted keys for the file. The wallet itself changes only once the file has all of them.
class CWallet::EncryptedCopy : public CCryptoKeyStore
{
public:
    explicit EncryptedCopy(const CWallet& wallet)
    {
        for (const auto& [id, pair] : wallet.mapKeys) AddKeyPubKey(pair.second, pair.first);
        if (CHDChain chain; wallet.GetHDChain(chain)) SetHDChain(chain);
    }

    bool Encrypt(const SecureVector& vMasterKeyIn)
    {
        const bool fHDChain = !hdChain.IsNull();
        return EncryptKeys(vMasterKeyIn) && (!fHDChain || EncryptHDChain(vMasterKeyIn));
    }
    const CryptedKeyMap& Keys() const { return mapCryptedKeys; }
};

// The wallet has the new passphrase already.
static void UpdateKeePass(const SecureString& passphrase)
{
    LogPrintMessage("Updating KeePass with the new passphrase of the wallet\n");
    try {
        keePassInt.updatePassphrase(passphrase);
    } catch (const std::exception& e) {
        QueueMessageBox(_("The wallet has its new passphrase, but KeePass could not store it. Keep "
                          "the new one yourself: the one in KeePass does not open this wallet.") +
                            "\n\n" + e.what(),
                        "", CClientUIInterface::STYLE_WARNING);
    }
}

static bool TellOfFailedEncryption(const char* reason)
{
    QueueMessageBox(
        _("The wallet could not be encrypted: its file cannot be written. Make sure that "
          "there is room on the disk, and start the program again."),
        "", CClientUIInterface::STYLE_ERROR);
    return LogPrintError("CWallet::EncryptWallet -- %s", reason);
}

// A random key for the wallet's secrets, and the record that keeps it under the passphrase.
static bool MakeMasterKey(const SecureString& passphrase, SecureVector& vMasterKey,
                          CMasterKey& record)
{
    vMasterKey.resize(WALLET_CRYPTO_KEY_SIZE);
    RandAddSeedPerfmon();
    GetRandBytes(vMasterKey.data(), vMasterKey.size());
    record.vchSalt.resize(WALLET_CRYPTO_SALT_SIZE);
    RandAddSeedPerfmon();
    GetRandBytes(record.vchSalt.data(), record.vchSalt.size());
    record.nDeriveIterations = CalibrateRounds(passphrase, record);
    LogPrintMessage("Encrypting Wallet with an nDeriveIterations of %i\n",
                    record.nDeriveIterations);
    return SealMasterKey(vMasterKey, passphrase, record);
}

bool CWallet::EncryptWallet(const SecureString& strWalletPassphrase)
{
    if (IsCrypted() || MeansKeePass(strWalletPassphrase)) return false;
    SecureVector vMasterKey;
    CMasterKey record;
    if (!MakeMasterKey(strWalletPassphrase, vMasterKey, record)) return false;
    {
        LOCK(cs_wallet);
        if (IsCrypted()) return false;
        CheckPlainKeys();
        if (IsSeedLost()) {
            QueueMessageBox(DescribeLostSeed(), "", CClientUIInterface::STYLE_ERROR);
            return LogPrintError("CWallet::EncryptWallet -- the seed is damaged");
        }
        EncryptedCopy copy(*this);
        if (!copy.Encrypt(vMasterKey)) {
            return LogPrintError("CWallet::EncryptWallet -- the keys could not be encrypted");
        }
        if (!StoreEncrypted(copy, vMasterKey, record)) return false;
        TakeOver(copy);
        mapMasterKeys[++nMasterKeyMaxID] = record;

        uncheckedKeys.reset();  // the encrypted ones are others
        Lock();
        if (Unlock(strWalletPassphrase)) RenewPool();
        Lock();
        FinishEncryption();
    }

    if (GetBoolOption("-keepass")) UpdateKeePass(strWalletPassphrase);
    NotifyStatusChanged(this);
    return true;
}

bool CWallet::StoreEncrypted(const EncryptedCopy& copy, const SecureVector& vMasterKey,
                             const CMasterKey& record)
{
    CHDChain chain;
    const bool fHDChain = copy.GetHDChain(chain);
    const auto versions = std::pair(nWalletVersion, nWalletMaxVersion);
    bool fCommitting = false;
    try {
        const Records damaged = FindDamagedPlainKeys(*this);
        FileTransaction transaction(*this);
        const auto writeKey = [&](CWalletDB& walletdb, const auto& entry) {
            const auto& [id, keys] = entry;
            return walletdb.WriteCryptedKey(keys.first, keys.second, mapKeyMetadata[id],
                                            damagedKeys.Contains(id));
        };
        const bool stored = Store([&](CWalletDB& walletdb) {
            return walletdb.WriteMasterKey(nMasterKeyMaxID + 1, record) &&
                   walletdb.Write(REWRITE_PENDING, true) &&
                   EncryptDamagedKeys(damaged, vMasterKey, walletdb) &&
                   std::ranges::all_of(
                       copy.Keys(), [&](const auto& entry) { return writeKey(walletdb, entry); }) &&
                   (!fHDChain || walletdb.WriteCryptedHDChain(chain));
        });
        if (!stored) throw std::runtime_error("the encrypted keys could not be written");
        SetMinVersion(FEATURE_ENCRYPTION, nullptr, true);
        fCommitting = true;
        if (!transaction.Commit()) throw std::runtime_error("the file could not be changed");
        return true;
    } catch (const std::exception& e) {
        std::tie(nWalletVersion, nWalletMaxVersion) = versions;
        // Only the next start shows what the file holds then.
        if (fCommitting) StartShutdown();
        return TellOfFailedEncryption(e.what());
    }
}

void CWallet::TakeOver(const EncryptedCopy& copy)
{
    LOCK(cs_KeyStore);
    mapKeys.clear();
    SetCrypted();
    mapCryptedKeys = copy.Keys();
    hdChain.SetNull();
    if (CHDChain chain; copy.GetHDChain(chain)) CCryptoKeyStore::SetCryptedHDChain(chain);
}

// The old keys of a pool without an HD chain are in backups that are not encrypted.
void CWallet::RenewPool()
{
    try {
        IsHDEnabled() ? TopUpKeyPool() : NewKeyPool();
    } catch (const std::exception& e) {
        LogPrintError("CWallet::EncryptWallet -- %s", e.what());
    }
}

void CWallet::FinishEncryption()
{
    bool pending = false;
    Store([&](CWalletDB& walletdb) { return pending = walletdb.Exists(REWRITE_PENDING); });
    if (!pending || CDB::Rewrite(strWalletFile, REWRITE_PENDING_RECORD)) return;
    QueueMessageBox(_("The wallet is encrypted, but its file may still hold old copies of the keys "
                      "that are not: it could not be rewritten. This will be tried again at the "
                      "next start. Make sure that there is room on the disk."),
                    "", CClientUIInterface::STYLE_WARNING);
}

// They were suspended because the key pool of a locked wallet could not be filled.
void CWallet::ResumeBackups()
{
    try {
        if (!TopUpKeyPool()) return;
    } catch (const std::exception& e) {
        LogPrintError("CWallet::Unlock -- %s", e.what());
        return;
    }
    LogPrintMessage("Keypool replenished, re-initializing automatic backups.\n");
    nWalletBackups = GetNumberOption("-createwalletbackups");
}

bool CWallet::UnlockKeys(const SecureVector& vMasterKeyIn, bool fForMixingOnly)
{
    RestoreSeed(vMasterKeyIn);
    if (!CCryptoKeyStore::Unlock(vMasterKeyIn, fForMixingOnly)) {
        // The passphrase is right, since it opens the master key.
        if (IsHDEnabled()) damagedKeys.AddSeed();
        std::set<CKeyID> keys;
        GetKeys(keys);
        NoteDamagedKeys(keys);
        return false;
    }
    BeginKeyCheck(vMasterKeyIn);
    return true;
}

bool CWallet::Unlock(const SecureString& strWalletPassphrase, bool fForMixingOnly)
{
    if (!IsLocked()) return true;
    SecureString passphrase = strWalletPassphrase;
    if (MeansKeePass(passphrase)) {
        try {
            passphrase = keePassInt.retrievePassphrase();
        } catch (const std::exception& e) {
            LogPrintMessage(
                "CWallet::Unlock could not retrieve passphrase from KeePass: Error: %s\n",
                e.what());
            return false;
        }
    }

    LOCK(cs_wallet);
    if (GetUnlockEnd() <= BootClock::now()) Lock();  // no thread did when the last unlock ended
    if (IsLocked(true)) SetUnlockEnd(BootClock::time_point::max());
    for (const auto& [nID, record] : mapMasterKeys) {
        SecureVector vMasterKey;
        if (!OpenMasterKey(record, passphrase, vMasterKey) ||
            !UnlockKeys(vMasterKey, fForMixingOnly)) {
            continue;
        }
        if (nWalletBackups == -2) ResumeBackups();
        RestoreMissingKeys();
        return true;
    }
    return false;
}

bool CWallet::ChangeWalletPassphrase(const SecureString& strOldWalletPassphrase,
                                     const SecureString& strNewWalletPassphrase)
{
    if (!IsCrypted() || MeansKeePass(strNewWalletPassphrase)) return false;
    const bool fKeePass = MeansKeePass(strOldWalletPassphrase);
    SecureString oldPassphrase = strOldWalletPassphrase;
    if (fKeePass) {
        try {
            oldPassphrase = keePassInt.retrievePassphrase();
        } catch (const std::exception& e) {
            LogPrintMessage(
                "CWallet::ChangeWalletPassphrase -- could not retrieve passphrase from "
                "KeePass: Error: %s\n",
                e.what());
            return false;
        }
    }

    {
        LOCK(cs_wallet);
        const bool fWasLocked = IsLocked(true);
        const bool fMixingOnly = IsLocked();
        const auto unlockEnd = GetUnlockEnd();
        SecureVector vMasterKey;
        const auto fits = [&](const auto& entry) {
            return OpenMasterKey(entry.second, oldPassphrase, vMasterKey) &&
                   UnlockKeys(vMasterKey, fMixingOnly);
        };
        const auto found = std::find_if(mapMasterKeys.begin(), mapMasterKeys.end(), fits);
        if (found == mapMasterKeys.end()) return false;

        CMasterKey record = found->second;
        record.nDeriveIterations = CalibrateRounds(strNewWalletPassphrase, record);
        const bool changed =
            SealMasterKey(vMasterKey, strNewWalletPassphrase, record) &&
            Store([&](CWalletDB& db) { return db.WriteMasterKey(found->first, record); });
        if (changed) {
            found->second = record;
            LogPrintMessage("Wallet passphrase changed to an nDeriveIterations of %i\n",
                            record.nDeriveIterations);
        }
        // The unlock may have ended meanwhile.
        if (fWasLocked || GetUnlockEnd() != unlockEnd) Lock();
        if (!changed) return false;
    }

    if (fKeePass) UpdateKeePass(strNewWalletPassphrase);
    return true;
}
