// What the commands share that bring keys and scripts into the wallet. Callers hold cs_main and the
// wallet's lock.
#pragma once

#include "wallet/types.h"

#include <functional>
#include <map>
#include <string_view>

class CBlockIndex;
class KeyFileReader;

// Looks for payments from that block on. When that breaks off the command fails, and the next start
// goes on there.
void RescanFrom(const CBlockIndex* start);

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

// The keys of a file that the wallet lacks, before any of them is stored.
class FoundKeys
{
public:
    // A key that the wallet has stays as it is, label included.
    void Add(const CImportedKey& key);
    // Stores them and looks for their payments from that block on. The command fails when one of
    // them could not be stored, once the others have had their scan.
    void Import(const CBlockIndex* start) const;
    // When the oldest one was made, if that was before the given time.
    int64_t OldestTime(int64_t latest) const;

private:
    std::map<CKeyID, CImportedKey> keys;
};
