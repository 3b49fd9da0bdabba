#include "keys/hdchain.h"

#include "crypto/hash.h"
#include "keys/mnemonic.h"
#include "keys/networkhooks.h"

#include <algorithm>
#include <stdexcept>
#include <utility>
#include <vector>

CHDChain::CHDChain(const CHDChain& other)
    : nVersion(other.nVersion),
      id(other.id),
      fCrypted(other.fCrypted),
      vchSeed(other.vchSeed),
      vchMnemonic(other.vchMnemonic),
      vchMnemonicPassphrase(other.vchMnemonicPassphrase),
      mapAccounts(other.mapAccounts)
{
}

CHDChain& CHDChain::operator=(CHDChain other)
{
    swap(*this, other);
    return *this;
}

void swap(CHDChain& first, CHDChain& second) noexcept
{
    using std::swap;
    swap(first.nVersion, second.nVersion);
    swap(first.id, second.id);
    swap(first.fCrypted, second.fCrypted);
    swap(first.vchSeed, second.vchSeed);
    swap(first.vchMnemonic, second.vchMnemonic);
    swap(first.vchMnemonicPassphrase, second.vchMnemonicPassphrase);
    swap(first.mapAccounts, second.mapAccounts);
}

void CHDChain::SetNull()
{
    LOCK(cs_accounts);
    nVersion = 1;
    id.SetNull();
    fCrypted = false;
    vchSeed.clear();
    vchMnemonic.clear();
    vchMnemonicPassphrase.clear();
    mapAccounts = {{0, CHDAccount()}};
}

bool CHDChain::SetMnemonic(const SecureString& ssMnemonic, const SecureString& ssMnemonicPassphrase,
                           bool fUpdateID)
{
    SecureString words = ssMnemonic;
    if (fUpdateID) {
        if (!IsNull()) return false;
        if (words.empty()) words = CMnemonic::Generate(256);
        if (!CMnemonic::Check(words)) throw std::runtime_error("SetMnemonic: invalid mnemonic");
        CMnemonic::ToSeed(words, ssMnemonicPassphrase, vchSeed);
        id = GetSeedHash();
    }
    vchMnemonic.assign(words.begin(), words.end());
    vchMnemonicPassphrase.assign(ssMnemonicPassphrase.begin(), ssMnemonicPassphrase.end());
    return !IsNull();
}

bool CHDChain::SetMnemonic(const SecureVector& vchMnemonicIn, const SecureVector& vchPassphraseIn,
                           bool fUpdateID)
{
    return SetMnemonic(SecureString(vchMnemonicIn.begin(), vchMnemonicIn.end()),
                       SecureString(vchPassphraseIn.begin(), vchPassphraseIn.end()), fUpdateID);
}

bool CHDChain::GetMnemonic(SecureVector& vchMnemonicRet, SecureVector& vchPassphraseRet) const
{
    if (vchMnemonic.empty()) return false;
    vchMnemonicRet = vchMnemonic;
    vchPassphraseRet = vchMnemonicPassphrase;
    return true;
}

bool CHDChain::GetMnemonic(SecureString& ssMnemonicRet, SecureString& ssPassphraseRet) const
{
    if (vchMnemonic.empty()) return false;
    ssMnemonicRet = SecureString(vchMnemonic.begin(), vchMnemonic.end());
    ssPassphraseRet = SecureString(vchMnemonicPassphrase.begin(), vchMnemonicPassphrase.end());
    return true;
}

CHDChain CHDChain::FromMnemonic(const SecureVector& vchMnemonic, const SecureVector& vchPassphrase)
{
    CHDChain chain;
    const SecureString words(vchMnemonic.begin(), vchMnemonic.end());
    if (!words.empty() && CMnemonic::Check(words)) {
        chain.SetMnemonic(vchMnemonic, vchPassphrase, true);
    }
    return chain;
}

bool CHDChain::SetSeed(const SecureVector& vchSeedIn, bool fUpdateID)
{
    vchSeed = vchSeedIn;
    if (fUpdateID) id = GetSeedHash();
    return !IsNull();
}

uint256 CHDChain::GetSeedHash() const
{
    return Hash(vchSeed.begin(), vchSeed.end());
}

void CHDChain::DeriveChangeExtKey(uint32_t nAccountIndex, bool fInternal, CExtKey& extKeyRet) const
{
    const uint32_t path[] = {44 | BIP32_HARDENED, GetExtCoinType() | BIP32_HARDENED,
                             nAccountIndex | BIP32_HARDENED, fInternal ? 1u : 0u};
    // In secure memory as a whole: a chain code helps to find the keys above it.
    std::vector<CExtKey, secure_allocator<CExtKey>> key(1);
    key[0].SetMaster(vchSeed.data(), vchSeed.size());
    for (uint32_t nChild : path) key[0].Derive(key[0], nChild);
    extKeyRet = key[0];
}

void CHDChain::DeriveChildExtKey(uint32_t nAccountIndex, bool fInternal, uint32_t nChildIndex,
                                 CExtKey& extKeyRet) const
{
    std::vector<CExtKey, secure_allocator<CExtKey>> parent(1);
    DeriveChangeExtKey(nAccountIndex, fInternal, parent[0]);
    parent[0].Derive(extKeyRet, nChildIndex);
}

bool CHDChain::GetAccount(uint32_t nAccountIndex, CHDAccount& account) const
{
    LOCK(cs_accounts);
    if (nAccountIndex >= std::max<size_t>(mapAccounts.size(), 1)) return false;
    const auto found = mapAccounts.find(nAccountIndex);
    account = found == mapAccounts.end() ? CHDAccount() : found->second;
    return true;
}

bool CHDChain::SetAccount(uint32_t nAccountIndex, const CHDAccount& account)
{
    LOCK(cs_accounts);
    if (nAccountIndex >= std::max<size_t>(mapAccounts.size(), 1)) return false;
    mapAccounts[nAccountIndex] = account;
    return true;
}

size_t CHDChain::CountAccounts() const
{
    LOCK(cs_accounts);
    return mapAccounts.size();
}

std::string CHDPubKey::GetKeyPath() const
{
    return "m/44'/" + std::to_string(GetExtCoinType()) + "'/" + std::to_string(nAccountIndex) +
           "'/" + std::to_string(nChangeIndex) + "/" + std::to_string(extPubKey.nChild);
}
