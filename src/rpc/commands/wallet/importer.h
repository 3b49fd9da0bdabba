// What the commands share that bring keys and scripts into the wallet. Callers hold cs_main and the
// wallet's lock, except where payments are looked for: others go on meanwhile.
#pragma once

#include "wallet/types.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string_view>

class KeyFileReader;

// Looks for payments from the block at that height on. When that breaks off the command fails, and
// the next start goes on there. The caller holds no lock.
void RescanFrom(int nHeight);

// Shows how far an import is, until it ends.
class ImportProgress
{
public:
    ImportProgress();
    ~ImportProgress();
    ImportProgress(const ImportProgress&) = delete;
    ImportProgress& operator=(const ImportProgress&) = delete;
    void Show(int percent) const;
};

// Goes through the file and shows the progress. A file that cannot be read to its end fails the
// command.
void ForEachLine(KeyFileReader& file, const std::function<void(std::string_view)>& function);

// What a file has for the wallet, before any of it is stored.
class FoundKeys
{
public:
    // Finishes the check of the wallet's own keys: a damaged one would pass for one that it has.
    // The caller holds no lock.
    FoundKeys();
    // The next key of the file; nothing when what stands there cannot be read.
    void Add(std::optional<CImportedKey> key);
    // The end of the file is missing.
    void NoteCut() { cut = true; }
    // Stores the keys, whose payments may lie from that height on. One that the wallet has stays as
    // it is, but takes a label if it has none, and leaves the pool if it was in use. The command
    // fails when there is no key at all.
    void Store(int nFirstHeight);
    // Looks for their payments. Then the command fails if one could not be read or stored. The
    // caller holds no lock.
    void FindPayments() const;
    // When the oldest key that the wallet lacks was made, if that was before the given time; 0 when
    // nobody knows.
    int64_t OldestTime(int64_t latest) const;

private:
    std::map<CKeyID, CImportedKey> keys;
    size_t unreadable = 0;
    bool cut = false;
    int firstHeight = 0;
    bool allStored = true;
};
