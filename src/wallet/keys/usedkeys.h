// No copy of a wallet gives an address to a second customer.
//
// The data directory has a list of all keys that left a pool there, of whichever wallet. A key is
// in it, on the disk, before anybody is told of it, and one that cannot be listed is not given out.
// So whatever old file is put back, the list tells what left since.
//
// A wallet's file names the list that it was last used with. One that names another or none comes
// from elsewhere, where keys may have left that this list lacks: a tenth of those that it holds
// ready is passed over, at most 100. So is one that is made from its words. With a seed it is 100
// in all behind the last key that was paid, however often the wallet moves: more would take the
// next payment out of reach of the words.
//
// Beyond that only the chain tells. A payment to a key that the list lacks shows that another copy
// gave it out, and with it those around it. In a wallet from elsewhere all before it count as well.
#pragma once

#include "keys/pubkey.h"
#include "util/uint256.h"

#include <filesystem>
#include <set>
#include <vector>

// Where a key stands among those of the seed, or a random one in the pool. -1 for others.
struct KeyPlace {
    bool fInternal;
    int64_t nNumber;
};

// The list. The pool owns it, and cs_wallet guards it. Until it is opened it is in memory only.
class UsedKeys
{
public:
    // Throws std::runtime_error when the file cannot be written. What can be read of a damaged one
    // is taken over, and the owner is told when it cannot be read.
    void Open(const std::filesystem::path& path);
    // Another one after the file was copied, restored or damaged.
    const uint256& Name() const { return name; }

    bool Contains(const CKeyID& id) const { return ids.contains(id); }
    // Throws std::runtime_error, with a text for the user, when they cannot be written.
    void Add(const std::vector<CKeyID>& used);

private:
    std::filesystem::path path;
    std::set<CKeyID> ids;
    uint256 name;
};
