// How the databases read their files of records.
#pragma once

#include <leveldb/env.h>

#include <atomic>
#include <string>

// LevelDB by itself maps whole files into memory. Whatever was ever read then counts as memory of
// the program, and it takes long to map one in place of another. This one reads only what is asked
// for, so that a database can have a thousand files at hand. The first of them stay open; as
// descriptors are few, the others are opened for each read.
//
// For one database, which it outlives.
class TableFileEnv : public leveldb::EnvWrapper
{
public:
    TableFileEnv();

    leveldb::Status NewRandomAccessFile(const std::string& path,
                                        leveldb::RandomAccessFile** result) override;

private:
    std::atomic<int> keptOpen = 0;
};
