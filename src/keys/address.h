#pragma once

#include "keys/destination.h"
#include "keys/key.h"
#include "util/allocators.h"

#include <compare>
#include <string>
#include <string_view>
#include <vector>

class CChainParams;

// Checksummed text of version bytes and a payload. The version bytes tell the kind and the network.
class CBase58Data
{
public:
    void SetData(const std::vector<unsigned char>& vchVersionIn, const unsigned char* pbegin,
                 const unsigned char* pend);
    // A text that does not decode leaves the value empty.
    bool SetString(std::string_view text, unsigned int nVersionBytes = 1);
    std::string ToString() const;

    // -1, 0 or 1: by version bytes, then by payload.
    int CompareTo(const CBase58Data& b58) const;
    friend bool operator==(const CBase58Data& a, const CBase58Data& b)
    {
        return a.CompareTo(b) == 0;
    }
    friend auto operator<=>(const CBase58Data& a, const CBase58Data& b)
    {
        return a.CompareTo(b) <=> 0;
    }

protected:
    std::vector<unsigned char> vchVersion;
    std::vector<unsigned char, zero_after_free_allocator<unsigned char>> vchData;
};

// The text form of a destination on the selected network.
class CQuenaryAddress : public CBase58Data
{
public:
    CQuenaryAddress() = default;
    explicit CQuenaryAddress(const CTxDestination& dest) { Set(dest); }
    // Any text is taken; ask IsValid.
    explicit CQuenaryAddress(std::string_view text) { SetString(text); }

    bool Set(const CKeyID& id);
    bool Set(const CScriptID& id);
    // False, changing nothing, when there is no destination.
    bool Set(const CTxDestination& dest);

    // For the selected network, unless another one is given.
    bool IsValid(const CChainParams* network = nullptr) const;

    // CNoDestination when not valid.
    CTxDestination Get() const;
    bool GetKeyID(CKeyID& keyID) const;
    // The key under which the address index files this address: type 1 for a key, 2 for a script.
    bool GetIndexKey(uint160& hashBytes, int& type) const;
};

// The text form of a private key on the selected network.
class CQuenarySecret : public CBase58Data
{
public:
    CQuenarySecret() = default;
    explicit CQuenarySecret(const CKey& vchSecret) { SetKey(vchSecret); }

    // Requires a valid key.
    void SetKey(const CKey& vchSecret);
    bool SetString(std::string_view text);
    // The shape and the version bytes fit; the key itself may still be invalid.
    bool IsValid() const;
    // Requires IsValid. Test the result's IsValid before use.
    CKey GetKey() const;
};
