// Recovery from a crash without enough room, memory, descriptors or rights.
#pragma once

#include <cstddef>
#include <filesystem>

// The database takes a file that it may not open for one that was removed: it leaves out what the
// logs have for it, and forgets the logs. So while this object lives, the database changes nothing
// on the disk once the system has refused it something. One at a time.
class CRefusalWatch
{
public:
    CRefusalWatch();
    ~CRefusalWatch();
    CRefusalWatch(const CRefusalWatch&) = delete;
    CRefusalWatch& operator=(const CRefusalWatch&) = delete;

    // The first such error of the system; 0 for none.
    int Error() const;
    // Looks for the system's part in a failure of the database, which takes errors of the disk for
    // damage of the logs in this directory.
    void Explain(int result, const std::filesystem::path& directory);
};

// The database's memory, at all times.
void* AllocateCleared(size_t size);
