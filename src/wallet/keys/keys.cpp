#include "wallet/wallet.h"

#include "keys/address.h"
#include "script/standard.h"
#include "util/args.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/secretarguments.h"
#include "util/strencodings.h"
#include "util/translation.h"
#include "wallet/keys/hdkeys.h"
#include "wallet/storage/store.h"

#include <algorithm>
#include <stdexcept>

void HDParentKeys::Derive(uint32_t nAccountIndex, bool fInternal, uint32_t nChild, CExtKey& keyRet)
{
    const auto [found, added] = parents.try_emplace(Place(nAccountIndex, fInternal));
    Parent& parent = found->second;
    if (added) {
        chain.DeriveChangeExtKey(nAccountIndex, fInternal, parent.key);
        parent.pubkey = parent.key.key.GetPubKey();
    }
    parent.key.Derive(keyRet, nChild, parent.pubkey);
}

CKey CWallet::DeriveHDKey(HDParentKeys& parents, const CHDPubKey& place)
{
    std::vector<CExtKey, secure_allocator<CExtKey>> child(1);
    parents.Derive(place.nAccountIndex, place.nChangeIndex != 0, place.extPubKey.nChild, child[0]);
    const bool fits = child[0].key.GetPubKey() == place.extPubKey.pubkey;
    return fits ? child[0].key : CKey();
}

CWallet::SigningRun::SigningRun(const CWallet& wallet) : wallet(wallet)
{
    ++wallet.nSigningRuns;
}

CWallet::SigningRun::~SigningRun()
{
    if (--wallet.nSigningRuns == 0) wallet.pHDParents.reset();
}

bool CWallet::GetPubKey(const CKeyID& address, CPubKey& vchPubKeyOut) const
{
    LOCK(cs_wallet);
    const auto found = mapHdPubKeys.find(address);
    if (found == mapHdPubKeys.end()) return CCryptoKeyStore::GetPubKey(address, vchPubKeyOut);
    vchPubKeyOut = found->second.extPubKey.pubkey;
    return true;
}

bool CWallet::GetKey(const CKeyID& address, CKey& keyOut) const
{
    LOCK(cs_wallet);
    const auto found = mapHdPubKeys.find(address);
    if (found == mapHdPubKeys.end()) return CCryptoKeyStore::GetKey(address, keyOut);

    std::unique_ptr<HDParentKeys> parents = std::move(pHDParents);
    if (!parents) parents = std::make_unique<HDParentKeys>(PlainHDChain("GetKey"));
    keyOut = DeriveHDKey(*parents, found->second);
    if (nSigningRuns > 0) pHDParents = std::move(parents);
    return keyOut.IsValid();
}

bool CWallet::HaveKey(const CKeyID& address) const
{
    LOCK(cs_wallet);
    return mapHdPubKeys.count(address) > 0 || CCryptoKeyStore::HaveKey(address);
}

void CWallet::GetKeys(std::set<CKeyID>& setAddress) const
{
    LOCK(cs_wallet);
    CCryptoKeyStore::GetKeys(setAddress);
    for (const auto& [id, place] : mapHdPubKeys) setAddress.insert(id);
}

void CWallet::NoteKeyTime(int64_t nCreateTime)
{
    if (nTimeFirstKey == 0 || nCreateTime < nTimeFirstKey) nTimeFirstKey = nCreateTime;
}

std::vector<CScript> CWallet::ScriptsOf(const CPubKey& pubkey)
{
    return {GetScriptForDestination(pubkey.GetID()), GetScriptForRawPubKey(pubkey)};
}

// Outputs of a key that the wallet now has are no longer only watched.
void CWallet::StopWatching(const CPubKey& pubkey)
{
    for (const CScript& script : ScriptsOf(pubkey)) {
        if (HaveWatchOnly(script)) RemoveWatchOnly(script);
    }
}

bool CWallet::AddKeyPubKey(const CKey& key, const CPubKey& pubkey)
{
    LOCK(cs_wallet);
    const CKeyID id = pubkey.GetID();
    const bool fKnown = HaveKey(id);
    if (!CCryptoKeyStore::AddKeyPubKey(key, pubkey)) return false;
    if (!IsCrypted() && !Store([&](CWalletDB& walletdb) {
            if (damagedKeys.Contains(id)) {
                walletdb.Erase(std::pair(std::string("key"), pubkey));
                walletdb.Erase(std::pair(std::string("keymeta"), pubkey));
            }
            return walletdb.WriteKey(pubkey, key.GetPrivKey(), mapKeyMetadata[id]);
        })) {
        LOCK(cs_KeyStore);
        if (!fKnown) mapKeys.erase(id);
        return false;
    }
    fOwnershipChanged = true;
    StopWatching(pubkey);
    return true;
}

bool CWallet::AddCryptedKey(const CPubKey& vchPubKey,
                            const std::vector<unsigned char>& vchCryptedSecret)
{
    LOCK(cs_wallet);
    const CKeyID id = vchPubKey.GetID();
    const bool fKnown = HaveKey(id);
    if (!CCryptoKeyStore::AddCryptedKey(vchPubKey, vchCryptedSecret)) return false;
    if (Store([&](CWalletDB& walletdb) {
            return walletdb.WriteCryptedKey(vchPubKey, vchCryptedSecret, mapKeyMetadata[id],
                                            damagedKeys.Contains(id));
        })) {
        return true;
    }
    LOCK(cs_KeyStore);
    if (!fKnown) mapCryptedKeys.erase(id);
    return false;
}

bool CWallet::LoadKeyMetadata(const CPubKey& pubkey, const CKeyMetadata& meta)
{
    NoteKeyTime(std::max<int64_t>(meta.nCreateTime, 1));
    mapKeyMetadata[pubkey.GetID()] = meta;
    return true;
}

bool CWallet::LoadHDPubKey(const CHDPubKey& hdPubKey)
{
    mapHdPubKeys[hdPubKey.extPubKey.pubkey.GetID()] = hdPubKey;
    return true;
}

bool CWallet::AddCScript(const CScript& redeemScript)
{
    if (!CCryptoKeyStore::AddCScript(redeemScript)) return false;
    LOCK(cs_wallet);
    UpdateOwnership(GetScriptForDestination(CScriptID(redeemScript)));
    return Store([&](CWalletDB& walletdb) {
        return walletdb.WriteCScript(CScriptID(redeemScript), redeemScript);
    });
}

bool CWallet::LoadCScript(const CScript& redeemScript)
{
    if (redeemScript.size() <= MAX_PUSH_BYTES) {
        return CCryptoKeyStore::AddCScript(redeemScript);
    }
    // Without this script the rest of the wallet is as good as before.
    LogPrintMessage(
        "%s: Warning: This wallet contains a redeemScript of size %i which exceeds maximum size %i "
        "thus can never be redeemed. Do not use address %s.\n",
        "LoadCScript", redeemScript.size(), MAX_PUSH_BYTES,
        CQuenaryAddress(CScriptID(redeemScript)).ToString());
    return true;
}

bool CWallet::AddWatchOnly(const CScript& dest)
{
    LOCK(cs_wallet);
    if (!CCryptoKeyStore::AddWatchOnly(dest)) return false;
    nTimeFirstKey = 1;  // the script may be older than any key
    UpdateOwnership(dest);
    NotifyWatchonlyChanged(true);
    return Store([&](CWalletDB& walletdb) { return walletdb.WriteWatchOnly(dest); });
}

bool CWallet::RemoveWatchOnly(const CScript& dest)
{
    LOCK(cs_wallet);
    if (!CCryptoKeyStore::RemoveWatchOnly(dest)) return false;
    UpdateOwnership(dest);
    if (!HaveWatchOnly()) NotifyWatchonlyChanged(false);
    return Store([&](CWalletDB& walletdb) { return walletdb.EraseWatchOnly(dest); });
}

bool CWallet::SetDefaultKey(const CPubKey& vchPubKey)
{
    LOCK(cs_wallet);
    if (!Store([&](CWalletDB& walletdb) { return walletdb.WriteDefaultKey(vchPubKey); })) {
        return false;
    }
    vchDefaultKey = vchPubKey;
    return true;
}

bool CWallet::IsHDEnabled() const
{
    LOCK(cs_wallet);
    CHDChain chain;
    return GetHDChain(chain);
}

bool CWallet::IsSeedLost() const
{
    CHDChain chain;
    return IsHDEnabled() && !IsLocked(true) && !GetDecryptedHDChain(chain);
}

CHDChain CWallet::PlainHDChain(const char* caller) const
{
    const auto fail = [&](const char* reason) {
        const std::string more = IsSeedLost() ? "\n" + DescribeLostSeed() : "";
        throw std::runtime_error(caller + std::string(reason) + more);
    };
    CHDChain chain;
    if (!GetHDChain(chain)) fail(": GetHDChain failed");
    if (!DecryptHDChain(chain)) fail(": DecryptHDChainSeed failed");
    if (chain.GetID() != chain.GetSeedHash()) fail(": Wrong HD chain!");
    return chain;
}

bool CWallet::GetDecryptedHDChain(CHDChain& hdChainRet) const
{
    LOCK(cs_wallet);
    CHDChain chain;
    if (!GetHDChain(chain) || !DecryptHDChain(chain) || chain.GetID() != chain.GetSeedHash()) {
        return false;
    }
    SecureVector words, passphrase;
    if (chain.GetMnemonic(words, passphrase) &&
        CHDChain::FromMnemonic(words, passphrase).GetID() != chain.GetID()) {
        chain.SetMnemonic(SecureVector(), SecureVector(), false);
    }
    hdChainRet = chain;
    return true;
}

bool CWallet::SetHDChain(const CHDChain& chain, bool memonly)
{
    LOCK(cs_wallet);
    if (!CCryptoKeyStore::SetHDChain(chain)) return false;
    if (!memonly && !Store([&](CWalletDB& walletdb) { return walletdb.WriteHDChain(chain); })) {
        throw std::runtime_error("SetHDChain: WriteHDChain failed");
    }
    return true;
}

bool CWallet::SetCryptedHDChain(const CHDChain& chain, bool memonly)
{
    LOCK(cs_wallet);
    if (!CCryptoKeyStore::SetCryptedHDChain(chain)) return false;
    if (!memonly &&
        !Store([&](CWalletDB& walletdb) { return walletdb.WriteCryptedHDChain(chain); })) {
        throw std::runtime_error("SetCryptedHDChain: WriteCryptedHDChain failed");
    }
    return true;
}

// The option's value, without leaving a copy behind.
static SecureString TakeSecretArg(const std::string& name)
{
    std::string value = GetArg(name, "");
    const SecureString secret(value.begin(), value.end());
    memory_cleanse(value.data(), value.size());
    EraseArg(name);
    return secret;
}

bool TakeHDChainFromOptions(CHDChain& chain)
{
    const bool seedGiven = IsArgSet("-hdseed");
    const SecureString hex = TakeSecretArg("-hdseed");
    const SecureString mnemonic = TakeSecretArg("-mnemonic");
    const SecureString passphrase = TakeSecretArg("-mnemonicpassphrase");

    bool fromUser = true;
    if (IsHex(hex)) {
        std::vector<unsigned char> bytes = ParseHex(hex);
        const SecureVector seed(bytes.begin(), bytes.end());
        memory_cleanse(bytes.data(), bytes.size());
        if (!chain.SetSeed(seed, true)) {
            throw std::runtime_error("GenerateNewHDChain: SetSeed failed");
        }
    } else {
        if (seedGiven) {
            LogPrintMessage(
                "CWallet::GenerateNewHDChain -- Incorrect seed, generating random one instead\n");
        }
        fromUser = !mnemonic.empty();
        if (!chain.SetMnemonic(mnemonic, passphrase, true)) {
            throw std::runtime_error("GenerateNewHDChain: SetMnemonic failed");
        }
    }
    return fromUser;
}

std::string WarningOfWordsInConfigFile()
{
    const std::set<std::string> secrets = SecretsInConfigFile();
    if (!secrets.contains("mnemonic") && !secrets.contains("hdseed")) return {};
    return tinyformat::format(
        _("%s still holds the words or the seed of the wallet. Whoever reads them can take all its "
          "coins, encrypted or not: keep them in a safe place and remove them from the file."),
        GetConfigFile().string());
}

bool CWallet::GenerateNewHDChain()
{
    CHDChain chain;
    const bool fromUser = TakeHDChainFromOptions(chain);
    LOCK(cs_wallet);
    if (!SetHDChain(chain, false)) {
        throw std::runtime_error("GenerateNewHDChain: SetHDChain failed");
    }
    fHDChainIsNew = !fromUser;
    return fromUser;
}
