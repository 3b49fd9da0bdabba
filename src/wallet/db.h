// The wallet's database files and the one environment that they share.
#pragma once

#include "serialize/serialize.h"
#include "serialize/streams.h"
#include "support/allocators.h"
#include "util/sync.h"
#include "util/version.h"

#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class Db;
class DbEnv;
class DbTxn;
class Dbc;

// The key and the value of one record that a salvage found. Wiped when freed: it may be a key.
using SalvagedRecord = std::pair<CSerializeData, CSerializeData>;

// The database environment of the data directory. It opens when it is first needed, keeps one
// handle for each file and counts who uses it, so that a file is closed, copied or replaced only
// while nobody does.
//
// cs_env guards the members and is the innermost lock of a wallet operation. The database itself
// takes calls from any thread.
class CDBEnv
{
public:
    enum VerifyOutcome { VERIFY_PASSED = 0, RECOVERY_SUCCEEDED = 1, RECOVERY_FAILED = 2 };

    CDBEnv();
    ~CDBEnv();
    CDBEnv(const CDBEnv&) = delete;
    CDBEnv& operator=(const CDBEnv&) = delete;

    mutable CCriticalSection cs_env;
    std::unique_ptr<DbEnv> pEnv;
    // The open handles of each file. A file without an entry depends on no log and can be copied.
    std::map<std::string, int> mapFileUseCount;
    std::map<std::string, Db*> mapOpenDb;

    // True when it is open afterwards.
    bool Open(const std::filesystem::path& dataDir);
    bool IsOpen() const { return fEnvOpen; }

    // These two look at a file that nobody has open.
    VerifyOutcome Verify(const std::string& strFile,
                         bool (*recoverFunc)(CDBEnv& dbenv, const std::string& strFile));
    // Adds what can be read; true only when the file was sound.
    bool Salvage(const std::string& strFile, bool fAggressive,
                 std::vector<SalvagedRecord>& vResult);

    // Makes a closed file independent of the logs. The caller holds cs_env.
    void CheckpointLSN(const std::string& strFile);
    void CloseDb(const std::string& strFile);
    // Does both for every idle file. At shutdown the environment closes as well, once no file is in
    // use.
    void Flush(bool fShutdown);
    // Null when there is none to be had.
    DbTxn* BeginTxn();

private:
    void EnvShutdown();

    bool fEnvOpen = false;
    std::string strEnvPath;
};

extern CDBEnv bitdb;

// A short-lived handle on one file, used by the thread that made it. Operations on records give
// false when they fail.
class CDB
{
public:
    // The mode has "c" to create the file, "+" or "w" to write. Throws std::runtime_error when the
    // file cannot be opened. Without a file name the handle stays closed. Closing makes what was
    // written durable unless fFlushOnClose is off.
    explicit CDB(const std::string& strFilename, const char* pszMode = "r+",
                 bool fFlushOnClose = true);
    ~CDB() { Close(); }
    CDB(const CDB&) = delete;
    CDB& operator=(const CDB&) = delete;

    // Aborts an open transaction.
    void Close();
    void Flush();

    // From BeginTxn to the end of the transaction all writes belong to it: all of them last, or
    // none does.
    bool BeginTxn();
    bool CommitTxn();
    bool AbortTxn();

    // Copies the file without the records whose keys begin with the prefix (in serialized form),
    // and puts the copy in its place. The old file stays when anything fails. Waits until nobody
    // uses the file.
    static bool Rewrite(const std::string& strFile, const char* pszSkip = nullptr);

    template <typename K, typename T>
    bool Read(const K& key, T& value)
    {
        CDataStream ssValue(SER_DISK, CLIENT_VERSION);
        if (!ReadRecord(KeyStream(key), ssValue)) return false;
        try {
            ssValue >> value;
        } catch (const std::exception&) {
            return false;
        }
        return true;
    }

    // Without fOverwrite it fails when the key exists.
    template <typename K, typename T>
    bool Write(const K& key, const T& value, bool fOverwrite = true)
    {
        CDataStream ssValue(SER_DISK, CLIENT_VERSION);
        ssValue.reserve(10000);
        ssValue << value;
        return WriteRecord(KeyStream(key), ssValue, fOverwrite);
    }

    // True also when there was no such record.
    template <typename K>
    bool Erase(const K& key)
    {
        return EraseRecord(KeyStream(key));
    }

    template <typename K>
    bool Exists(const K& key)
    {
        return HasRecord(KeyStream(key));
    }

    // Over all records in the order of their keys. Null on failure; the caller closes it.
    Dbc* OpenCursor();
    // Gives 0 or the database's error. The flags that search take the key from ssKey.
    int ReadAtCursor(Dbc* pcursor, CDataStream& ssKey, CDataStream& ssValue);
    int ReadAtCursor(Dbc* pcursor, CDataStream& ssKey, CDataStream& ssValue, unsigned int fFlags);

private:
    template <typename K>
    static CDataStream KeyStream(const K& key)
    {
        CDataStream ssKey(SER_DISK, CLIENT_VERSION);
        ssKey.reserve(1000);
        ssKey << key;
        return ssKey;
    }
    bool ReadRecord(const CDataStream& ssKey, CDataStream& ssValue);
    bool WriteRecord(const CDataStream& ssKey, const CDataStream& ssValue, bool fOverwrite);
    bool EraseRecord(const CDataStream& ssKey);
    bool HasRecord(const CDataStream& ssKey);

    Db* pdb = nullptr;
    std::string strFile;
    DbTxn* activeTxn = nullptr;
    bool fReadOnly = false;
    bool fFlushOnClose = true;
};
