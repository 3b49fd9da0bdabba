// How the databases read and write their files of records, and when they merge them.
#pragma once

#include <leveldb/env.h>

#include <atomic>
#include <mutex>
#include <string>

// LevelDB by itself maps whole files into memory. Whatever was ever read then counts as memory of
// the program, and it takes long to map one in place of another. This one reads only what is asked
// for, so that a database can have a thousand files at hand. The first of them stay open; as
// descriptors are few, the others are opened for each read.
//
// LevelDB also merges a file after some hundred searches that went on from it to another one. With
// filters for the keys such a search costs next to nothing, but a synchronisation makes thousands
// for each block, and the merges cost more than all the rest. Here they wait until the next records
// are written to a file; by then the engine has forgotten most of them. CompactRange would never
// end.
//
// For one database, which it outlives.
class TableFileEnv : public leveldb::EnvWrapper
{
public:
    TableFileEnv();

    leveldb::Status NewRandomAccessFile(const std::string& path,
                                        leveldb::RandomAccessFile** result) override;
    leveldb::Status NewWritableFile(const std::string& path,
                                    leveldb::WritableFile** result) override;
    void Schedule(void (*function)(void*), void* data) override;
    // From now on nothing waits: a database that closes needs the end of all that it has scheduled.
    void PrepareToClose();

private:
    struct Work {
        void (*function)(void*) = nullptr;
        void* data = nullptr;
    };
    // False when there is nothing. The caller holds the mutex.
    bool StartWaiting();

    std::atomic<int> keptOpen = 0;
    std::mutex mutex;    // guards the rest
    Work waiting;        // the engine schedules nothing else before its end
    bool isDue = false;  // the next work is there to write records
    bool isClosing = false;
};
