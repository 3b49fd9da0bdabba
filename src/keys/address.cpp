#include "keys/address.h"

#include "keys/base58.h"
#include "keys/networkhooks.h"
#include "util/cleanse.h"

#include <algorithm>
#include <cassert>

namespace
{

// No text of ours is longer, and longer ones would only cost time.
constexpr int MAX_TEXT_LENGTH = 128;

constexpr size_t HASH_SIZE = uint160::WIDTH;

template <typename Id>
Id IdFrom(const unsigned char* bytes)
{
    Id id;
    std::copy(bytes, bytes + HASH_SIZE, id.begin());
    return id;
}

}  // namespace

void CBase58Data::SetData(const std::vector<unsigned char>& vchVersionIn,
                          const unsigned char* pbegin, const unsigned char* pend)
{
    vchVersion = vchVersionIn;
    vchData.assign(pbegin, pend);
}

bool CBase58Data::SetString(std::string_view text, unsigned int nVersionBytes)
{
    vchVersion.clear();
    vchData.clear();
    const auto length = std::count_if(text.begin(), text.end(), [](char c) { return c > ' '; });
    if (length > MAX_TEXT_LENGTH) return false;
    std::vector<unsigned char> bytes;
    const bool fOk = DecodeBase58Check(text, bytes) && bytes.size() >= nVersionBytes;
    if (fOk) {
        vchVersion.assign(bytes.begin(), bytes.begin() + nVersionBytes);
        vchData.assign(bytes.begin() + nVersionBytes, bytes.end());
    }
    memory_cleanse(bytes.data(), bytes.size());
    return fOk;
}

std::string CBase58Data::ToString() const
{
    std::vector<unsigned char> bytes;
    bytes.reserve(vchVersion.size() + vchData.size());
    bytes.assign(vchVersion.begin(), vchVersion.end());
    bytes.insert(bytes.end(), vchData.begin(), vchData.end());
    std::string text = EncodeBase58Check(bytes);
    memory_cleanse(bytes.data(), bytes.size());
    return text;
}

int CBase58Data::CompareTo(const CBase58Data& other) const
{
    auto order = vchVersion <=> other.vchVersion;
    if (order == 0) order = vchData <=> other.vchData;
    return order < 0 ? -1 : order > 0;
}

bool CQuenaryAddress::Set(const CKeyID& id)
{
    SetData(GetBase58Prefix(Base58Kind::PUBKEY_HASH), id.begin(), id.end());
    return true;
}

bool CQuenaryAddress::Set(const CScriptID& id)
{
    SetData(GetBase58Prefix(Base58Kind::SCRIPT_HASH), id.begin(), id.end());
    return true;
}

bool CQuenaryAddress::Set(const CTxDestination& dest)
{
    if (const auto* keyID = std::get_if<CKeyID>(&dest)) return Set(*keyID);
    if (const auto* scriptID = std::get_if<CScriptID>(&dest)) return Set(*scriptID);
    return false;
}

bool CQuenaryAddress::IsValid(const CChainParams* network) const
{
    return vchData.size() == HASH_SIZE &&
           (vchVersion == GetBase58Prefix(Base58Kind::PUBKEY_HASH, network) ||
            vchVersion == GetBase58Prefix(Base58Kind::SCRIPT_HASH, network));
}

CTxDestination CQuenaryAddress::Get() const
{
    if (!IsValid()) return CNoDestination();
    if (vchVersion == GetBase58Prefix(Base58Kind::PUBKEY_HASH)) {
        return IdFrom<CKeyID>(vchData.data());
    }
    return IdFrom<CScriptID>(vchData.data());
}

bool CQuenaryAddress::GetKeyID(CKeyID& keyID) const
{
    const CTxDestination dest = Get();
    const auto* found = std::get_if<CKeyID>(&dest);
    if (found) keyID = *found;
    return found != nullptr;
}

bool CQuenaryAddress::GetIndexKey(uint160& hashBytes, int& type) const
{
    const CTxDestination dest = Get();
    if (std::holds_alternative<CNoDestination>(dest)) return false;
    hashBytes = IdFrom<uint160>(vchData.data());
    type = std::holds_alternative<CKeyID>(dest) ? 1 : 2;
    return true;
}

void CQuenarySecret::SetKey(const CKey& vchSecret)
{
    assert(vchSecret.IsValid());
    SetData(GetBase58Prefix(Base58Kind::SECRET), vchSecret.begin(), vchSecret.end());
    if (vchSecret.IsCompressed()) vchData.push_back(1);
}

bool CQuenarySecret::SetString(std::string_view text)
{
    return CBase58Data::SetString(text) && IsValid();
}

bool CQuenarySecret::IsValid() const
{
    const bool fPayload =
        vchData.size() == CKey::SIZE || (vchData.size() == CKey::SIZE + 1 && vchData.back() == 1);
    return fPayload && vchVersion == GetBase58Prefix(Base58Kind::SECRET);
}

CKey CQuenarySecret::GetKey() const
{
    assert(vchData.size() >= CKey::SIZE);
    CKey key;
    key.Set(vchData.begin(), vchData.begin() + CKey::SIZE,
            vchData.size() > CKey::SIZE && vchData[CKey::SIZE] == 1);
    return key;
}
