// The wallet's database files and the one environment that they share.
#pragma once

#include "serialize/serialize.h"
#include "serialize/streams.h"
#include "util/allocators.h"
#include "util/sync.h"
#include "util/version.h"

#include <cstdio>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CDBReplacement;
class Db;
class DbEnv;
class DbTxn;
class Dbc;
struct PageSurvey;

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
    std::unique_ptr<DbEnv> pEnv;  // null while it is not open
    // The open handles of each file. A file without an entry depends on no log and can be copied.
    std::map<std::string, int> mapFileUseCount;
    std::map<std::string, Db*> mapOpenDb;

    // True when it is open afterwards. What a crash left in the logs is then in the files.
    bool Open(const std::filesystem::path& dataDir);
    bool IsOpen() const { return fEnvOpen; }
    // What the system refused when it last opened, such as ENOSPC; 0 for nothing. Then a failure
    // means that the logs are damaged.
    int Refusal() const { return nRefusal; }

    // These two look at a file that nobody has open.
    VerifyOutcome Verify(const std::string& strFile,
                         bool (*recoverFunc)(CDBEnv& dbenv, const std::string& strFile));
    // Adds what can be read, the records in force first; true only when the file was sound. Without
    // fAggressive a damaged file gives nothing. With it, old copies of records follow, which stand
    // in for those that are lost.
    bool Salvage(const std::string& strFile, bool fAggressive,
                 std::vector<SalvagedRecord>& vResult);

    // Makes a closed file independent of the logs. The caller holds cs_env. False leaves it in need
    // of them, as when the disk is full.
    bool CheckpointLSN(const std::string& strFile);
    void CloseDb(const std::string& strFile);
    // Does both for an idle file, and forgets it. The caller holds cs_env.
    bool Detach(const std::string& strFile);
    // Waits until nobody uses the file, detaches it, and runs the work while nobody can open it.
    // Gives what the work gives, or false when the file is not complete without the logs.
    bool WithIdleFile(const std::string& strFile, const std::function<bool()>& work);
    // Detaches every idle file. At shutdown the environment closes as well and its logs go, once no
    // file needs them; the next handle would open it again.
    void Flush(bool fShutdown);
    // Null when there is none to be had.
    DbTxn* BeginTxn();

private:
    // Gives 0 for a sound file, else the database's error. Changes nothing.
    int Check(const std::string& strFile, const PageSurvey& pages);
    // A sound file can refer to logs that are gone, or that belong to another one.
    void ForgetForeignLogs(const std::string& strFile);
    void EnvShutdown();

    bool fEnvOpen = false;
    int nRefusal = 0;
    std::string strEnvPath;
    FILE* errorFile = nullptr;
};

extern CDBEnv bitdb;

// Whether the database gives its logs such names. Other programs may keep files beside them.
bool IsDatabaseLog(const std::filesystem::path& file);

// A short-lived handle on one file, used by the thread that made it. Operations on records give
// false when they fail.
class CDB
{
public:
    // The mode has "c" to create the file, "+" or "w" to write. Throws std::runtime_error when the
    // file cannot be opened. Without a file name the handle stays closed. Closing makes what was
    // written durable unless fCheckpointOnClose is off.
    explicit CDB(const std::string& strFilename, const char* pszMode = "r+",
                 bool fCheckpointOnClose = true);
    ~CDB() { Close(); }
    CDB(const CDB&) = delete;
    CDB& operator=(const CDB&) = delete;

    // Aborts an open transaction. False when what was written was to be made durable and is not.
    bool Close();
    // Makes durable what was written.
    bool Flush();

    // From BeginTxn to the end of the transaction all writes belong to it: all of them last, or
    // none does.
    bool BeginTxn();
    bool CommitTxn();
    bool AbortTxn();

    // Copies the file without the records whose keys begin with the prefix (in serialized form),
    // and puts the copy in its place in one step. The old file stays when anything fails. Deleted
    // and overwritten records are gone afterwards, from the file and, unless another file is in
    // use, from the logs. Waits until nobody uses the file.
    static bool Rewrite(const std::string& strFile, const char* pszSkip = nullptr);
    // Does the first part of that. False when a record could not be read or stored.
    static bool CopyRecords(const std::string& strFile, std::string_view skip,
                            CDBReplacement& copy);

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

    // Calls the function for every record, in the order of the keys. False when the file cannot be
    // read to its end.
    bool ForEachRecord(const std::function<void(CDataStream& ssKey, CDataStream& ssValue)>& use);
    // Over all records in the order of their keys. Null on failure; the caller closes it.
    Dbc* OpenCursor();
    // The next record, or with a flag that searches the one that ssKey asks for. Gives 0 or the
    // database's error.
    static int ReadAtCursor(Dbc* pcursor, CDataStream& ssKey, CDataStream& ssValue);
    static int ReadAtCursor(Dbc* pcursor, CDataStream& ssKey, CDataStream& ssValue,
                            unsigned int fFlags);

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

    Db* pDb = nullptr;  // the environment's
    std::string strFileName;
    DbTxn* pActiveTxn = nullptr;
    bool fReadOnlyMode;
    bool fCheckpointOnClose;
};
