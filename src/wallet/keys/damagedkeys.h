#pragma once

#include "keys/pubkey.h"

#include <set>
#include <string>

// What a wallet without its seed cannot do, and how its owner gets a sound one.
std::string DescribeLostSeed();

// Keys in the wallet's file that cannot be used: the record cannot be decrypted, or its key belongs
// to another address. The wallet counts them as not held, and leaves their records alone, since
// another program may still recover them. It guards the list with its lock.
class DamagedKeys
{
public:
    // Their owner reads the addresses in a warning, in the log and among the node's errors.
    void Add(const std::set<CKeyID>& ids);
    // They follow from a seed that is damaged as well. The warning about them says so.
    void AddSeed() { seedLost = true; }
    // The user has brought the key again.
    void Remove(const CKeyID& id);
    bool Contains(const CKeyID& id) const { return damaged.count(id) > 0; }
    const std::set<CKeyID>& Get() const { return damaged; }

private:
    std::set<CKeyID> damaged;
    bool seedLost = false;
    std::string warning;
};
