#pragma once

#include "keys/hdchain.h"
#include "util/allocators.h"

#include <functional>
#include <map>
#include <string>
#include <utility>

// The parents of an HD chain's keys. Each is derived once, at its first child: that is most of the
// work. Everything here lies in secure memory.
class HDParentKeys
{
public:
    // The chain is in the clear.
    explicit HDParentKeys(const CHDChain& chain) : chain(chain) {}

    void Derive(uint32_t nAccountIndex, bool fInternal, uint32_t nChild, CExtKey& keyRet);

private:
    struct Parent {
        CExtKey key;
        CPubKey pubkey;
    };
    using Place = std::pair<uint32_t, bool>;

    CHDChain chain;
    std::map<Place, Parent, std::less<Place>, secure_allocator<std::pair<const Place, Parent>>>
        parents;
};

// Makes the chain of -hdseed or -mnemonic, and wipes these options. False for a random one, made
// because the user gave none. Throws std::runtime_error for words that are no mnemonic.
bool TakeHDChainFromOptions(CHDChain& chain);

// What the owner should read while the configuration file still holds words or a seed; else empty.
std::string WarningOfWordsInConfigFile();
