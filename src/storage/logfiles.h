// What a power failure may do to the databases' logs, and how they are read after it.
#pragma once

#include <leveldb/env.h>

#include <memory>

class RecordLogEnv : public leveldb::EnvWrapper
{
public:
    using EnvWrapper::EnvWrapper;
    // Has all records on the disk that were written before. The engine would let nobody else write
    // until the end.
    virtual leveldb::Status SyncRecords() = 0;
};

// Of what was written to a log and not synced, a power failure takes any pages. LevelDB by itself
// refuses to open such a database, or skips the gap and keeps what came after it. With this
// environment a log ends at its first gap, so that the database is as it was at some moment after
// its last sync. Damage that no power failure can do still counts as damage. For one database,
// which it outlives, as the environment does that does the rest.
std::unique_ptr<RecordLogEnv> MakeLogFileEnv(leveldb::Env& rest);
