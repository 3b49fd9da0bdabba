#include "wallet/storage/db.h"

#include "util/fatalerror.h"
#include "util/log.h"
#include "util/options.h"
#include "util/paths.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "util/translation.h"
#include "wallet/storage/childreport.h"
#include "wallet/storage/filelock.h"
#include "wallet/storage/pages.h"
#include "wallet/storage/refusals.h"
#include "wallet/storage/replacement.h"

#include <db_cxx.h>
#include <sys/stat.h>
#include <unistd.h>
#include <boost/thread/thread.hpp>

#include <cassert>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <stdexcept>
#include <string_view>

namespace fs = std::filesystem;

CDBEnv bitdb;

namespace
{

// Bytes that the database allocated; wiped, since they may be a key.
class FoundBytes : public Dbt
{
public:
    FoundBytes() { set_flags(DB_DBT_MALLOC); }
    // The bytes from which a search starts; the database replaces them by those that it found.
    explicit FoundBytes(CDataStream& start) : Dbt(start.data(), start.size()), start(start.data())
    {
        set_flags(DB_DBT_MALLOC);
    }
    ~FoundBytes()
    {
        if (!Found()) return;
        memory_cleanse(get_data(), get_size());
        std::free(get_data());
    }
    FoundBytes(const FoundBytes&) = delete;
    FoundBytes& operator=(const FoundBytes&) = delete;

    bool Found() const { return get_data() != start; }
    void CopyTo(CDataStream& stream) const
    {
        stream.clear();
        stream.write(get_data(), get_size());
    }

private:
    const void* start = nullptr;
};

Dbt Bytes(const CDataStream& stream)
{
    return {const_cast<char*>(stream.data()), static_cast<u_int32_t>(stream.size())};
}

// The folder itself stays while other files are in it, or when it is a link.
void RemoveLogs(const fs::path& folder)
{
    std::error_code ignored;
    for (const fs::path& file : fs::directory_iterator(folder, ignored)) {
        if (IsDatabaseLog(file)) fs::remove(file, ignored);
    }
    rmdir(folder.c_str());
}

// After some errors the database refuses everything until it is opened anew, and the node would run
// on without its wallet. It tells of that again at each call.
void EndNodeOnPanic(DbEnv*, u_int32_t event, void* error)
{
    if (event != DB_EVENT_PANIC || ShutdownRequested()) return;
    const std::string reason = DbEnv::strerror(*static_cast<const int*>(error));
    AbortWithFatalError("The wallet's database has failed: " + reason,
                        tinyformat::format(_("Error: The wallet's database has failed: %s. The "
                                             "next start restores what it has stored."),
                                           reason));
}

}  // namespace

bool IsDatabaseLog(const fs::path& file)
{
    // Each has room for a megabyte, so their ten digits begin with zeros.
    static constexpr std::string_view START = "log.0";
    static constexpr size_t DIGITS = 9;
    const std::string name = file.filename();
    return name.starts_with(START) && name.size() == START.size() + DIGITS &&
           name.find_first_not_of("0123456789", START.size()) == std::string::npos;
}

CDBEnv::CDBEnv()
{
    // New pages of a file are written with whatever their memory held before, such as keys from
    // before the encryption.
    db_env_set_func_malloc(AllocateCleared);
}

CDBEnv::~CDBEnv()
{
    EnvShutdown();
}

bool CDBEnv::Open(const fs::path& dataDir)
{
    LOCK(cs_env);
    if (fEnvOpen) return true;
    boost::this_thread::interruption_point();

    strEnvPath = dataDir.string();
    const std::string logDir = (dataDir / "database").string();
    const std::string errorPath = (dataDir / "db.log").string();
    TryCreateDirectory(logDir);
    LogPrintMessage("CDBEnv::Open: LogDir=%s ErrorFile=%s\n", logDir, errorPath);

    pEnv = std::make_unique<DbEnv>(DB_CXX_NO_EXCEPTIONS);
    errorFile = std::fopen(errorPath.c_str(), "a");
    pEnv->set_lg_dir(logDir.c_str());
    // A start reads each page of a large wallet once: to keep more of them takes it longer.
    pEnv->set_cachesize(0, 8 << 20, 1);
    pEnv->set_lg_bsize(1 << 16);
    pEnv->set_lg_max(1 << 20);
    // A transaction locks each page that it changes. They take memory only then.
    pEnv->set_lk_max_locks(1000000);
    pEnv->set_errfile(errorFile);
    pEnv->set_flags(DB_AUTO_COMMIT, 1);
    pEnv->set_flags(DB_TXN_WRITE_NOSYNC, 1);
    pEnv->log_set_config(DB_LOG_AUTO_REMOVE, 1);
    CRefusalWatch watch;
    int result =
        pEnv->open(strEnvPath.c_str(),
                   DB_CREATE | DB_INIT_LOCK | DB_INIT_LOG | DB_INIT_MPOOL | DB_INIT_TXN |
                       DB_THREAD | DB_RECOVER | (GetBoolOption("-privdb") ? DB_PRIVATE : 0),
                   S_IRUSR | S_IWUSR);
    fEnvOpen = true;
    if (result != 0) watch.Explain(result, logDir);
    nRefusal = watch.Error();
    if (nRefusal != 0) result = nRefusal;
    if (result == 0) {
        pEnv->set_event_notify(EndNodeOnPanic);
        return true;
    }
    EnvShutdown();
    return LogPrintError("CDBEnv::Open: Error %d opening database environment: %s", result,
                         DbEnv::strerror(result));
}

void CDBEnv::EnvShutdown()
{
    if (!fEnvOpen) return;
    fEnvOpen = false;
    for (const auto& [file, db] : mapOpenDb) CloseDb(file);
    mapOpenDb.clear();
    const int result = pEnv->close(0);
    if (result != 0) {
        LogPrintMessage("CDBEnv::EnvShutdown: Error %d shutting down database environment: %s\n",
                        result, DbEnv::strerror(result));
    }
    pEnv.reset();
    DbEnv(DB_CXX_NO_EXCEPTIONS).remove(strEnvPath.c_str(), 0);
    // A child that starts at this moment must not find it closed.
    if (FILE* const file = std::exchange(errorFile, nullptr)) std::fclose(file);
}

CDBEnv::VerifyOutcome CDBEnv::Verify(const std::string& strFile,
                                     bool (*recoverFunc)(CDBEnv& dbenv, const std::string& strFile))
{
    LOCK(cs_env);
    assert(mapFileUseCount.count(strFile) == 0);
    const PageSurvey pages = SurveyPages(fs::path(strEnvPath) / strFile);
    if (Check(strFile, pages) == 0) {
        if (pages.fLogged) ForgetForeignLogs(strFile);  // most starts follow an orderly end
        return VERIFY_PASSED;
    }
    return recoverFunc && recoverFunc(*this, strFile) ? RECOVERY_SUCCEEDED : RECOVERY_FAILED;
}

int CDBEnv::Check(const std::string& strFile, const PageSurvey& pages)
{
    if (!pages.fKnown) return DB_VERIFY_BAD;
    fs::path file;
    {
        LOCK(cs_env);
        file = fs::path(strEnvPath) / strFile;
    }
    const CChildReport report(file, [&](std::ostream& result) {
        // Outside of the environment: a file that was copied or left behind without its logs still
        // refers to them, and would pass for damaged only because of that.
        Db db(nullptr, DB_CXX_NO_EXCEPTIONS);
        db.set_errfile(errorFile);
        // Room for the check's notes on the pages of a large wallet.
        db.set_cachesize(0, 8 << 20, 1);
        // The check reads each page at least twice, so the file is mapped into memory. Not one with
        // unreadable pages: they would kill the process.
        if (pages.fReadable) db.get_env()->set_mp_mmapsize(std::numeric_limits<size_t>::max());
        result << db.verify(file.c_str(), nullptr, nullptr, 0);
    });
    if (report.IsComplete()) return std::stoi(std::string(report.Text()));
    LogPrintMessage("The check of %s broke off, so it counts as damaged\n", strFile);
    return DB_VERIFY_BAD;
}

void CDBEnv::ForgetForeignLogs(const std::string& strFile)
{
    // The changes in its own logs are in the file since the environment opened.
    if (!CheckpointLSN(strFile)) return;
    // The open environment remembers pages as they were, and would refuse to write them.
    EnvShutdown();
    Open(strEnvPath);
}

bool CDBEnv::CheckpointLSN(const std::string& strFile)
{
    // Forced: it does nothing otherwise if another one ended while the last change was written.
    if (const int result = pEnv->txn_checkpoint(0, 0, DB_FORCE); result != 0) {
        return LogPrintError("CDBEnv::CheckpointLSN: %s still needs its logs: %s", strFile,
                             DbEnv::strerror(result));
    }
    return ForgetLogs(fs::path(strEnvPath) / strFile) ||
           LogPrintError("CDBEnv::CheckpointLSN: %s still needs its logs", strFile);
}

void CDBEnv::CloseDb(const std::string& strFile)
{
    LOCK(cs_env);
    const auto found = mapOpenDb.find(strFile);
    if (found == mapOpenDb.end() || !found->second) return;
    found->second->close(0);
    delete found->second;
    found->second = nullptr;
}

bool CDBEnv::Detach(const std::string& strFile)
{
    CloseDb(strFile);
    if (!CheckpointLSN(strFile)) return false;
    mapFileUseCount.erase(strFile);
    return true;
}

bool CDBEnv::WithIdleFile(const std::string& strFile, const std::function<bool()>& work)
{
    for (;; MilliSleep(100)) {
        LOCK(cs_env);
        const auto users = mapFileUseCount.find(strFile);
        if (users != mapFileUseCount.end() && users->second > 0) continue;
        return Open(GetDataDir()) && Detach(strFile) && work();
    }
}

void CDBEnv::Flush(bool fShutdown)
{
    LOCK(cs_env);
    const char* const shutdown = fShutdown ? "true" : "false";
    LogPrintCategory("db", "CDBEnv::Flush: Flush(%s)%s\n", shutdown,
                     fEnvOpen ? "" : " database not started");
    if (!fEnvOpen) return;

    const int64_t start = GetSteadyMillis();
    for (auto next = mapFileUseCount.begin(); next != mapFileUseCount.end();) {
        const auto [file, users] = *next++;  // its entry goes
        LogPrintCategory("db", "CDBEnv::Flush: Flushing %s (refcount = %d)...\n", file, users);
        if (users > 0) continue;
        LogPrintCategory("db", "CDBEnv::Flush: %s checkpoint\n", file);
        LogPrintCategory("db", "CDBEnv::Flush: %s detach\n", file);
        if (!Detach(file)) continue;
        LogPrintCategory("db", "CDBEnv::Flush: %s closed\n", file);
    }
    LogPrintCategory("db", "CDBEnv::Flush: Flush(%s) took %15dms\n", shutdown,
                     GetSteadyMillis() - start);
    if (!fShutdown || !mapFileUseCount.empty()) return;

    char** removed;
    pEnv->log_archive(&removed, DB_ARCH_REMOVE);
    EnvShutdown();
    RemoveLogs(fs::path(strEnvPath) / "database");
}

DbTxn* CDBEnv::BeginTxn()
{
    DbTxn* txn = nullptr;
    return pEnv->txn_begin(nullptr, &txn, DB_TXN_WRITE_NOSYNC) == 0 ? txn : nullptr;
}

// Makes an empty file where there is none. The logs know nothing of that: they would repeat it over
// a file that was put there since.
static void CreateFile(const fs::path& file)
{
    std::error_code error;
    const uintmax_t size = fs::file_size(file, error);
    if ((error || size == 0) && CDBReplacement(file).Install()) LockWalletFile(file);
}

CDB::CDB(const std::string& strFilename, const char* pszMode, bool fCheckpointOnClose)
    : fReadOnlyMode(!std::strpbrk(pszMode, "+w")), fCheckpointOnClose(fCheckpointOnClose)
{
    if (strFilename.empty()) return;
    const bool fCreate = std::strchr(pszMode, 'c');
    LOCK(bitdb.cs_env);
    if (!bitdb.Open(GetDataDir())) {
        throw std::runtime_error("CDB: Failed to open database environment.");
    }
    Db*& shared = bitdb.mapOpenDb[strFilename];
    if (!shared) {
        if (fCreate) CreateFile(GetDataDir() / strFilename);
        int result = 0;
        // From here on the logs belong to the file under a new identity. They are not repeated over
        // a copy from before, should it lie here after a crash.
        if (bitdb.mapFileUseCount.count(strFilename) == 0) {
            result = bitdb.pEnv->fileid_reset(strFilename.c_str(), 0);
        }
        auto opened = std::make_unique<Db>(bitdb.pEnv.get(), 0);
        if (result == 0) {
            result = opened->open(nullptr, strFilename.c_str(), CDBReplacement::DATABASE, DB_BTREE,
                                  DB_THREAD, 0);
        }
        if (result != 0) {
            opened->close(0);
            throw std::runtime_error(
                tinyformat::format("CDB: Error %d, can't open database %s", result, strFilename));
        }
        shared = opened.release();
    }
    pDb = shared;
    strFileName = strFilename;
    ++bitdb.mapFileUseCount[strFileName];

    const std::string version = "version";
    if (fCreate && !Exists(version)) {
        const bool readOnly = std::exchange(fReadOnlyMode, false);
        Write(version, CLIENT_VERSION);
        fReadOnlyMode = readOnly;
    }
}

bool CDB::Close()
{
    if (!pDb) return true;
    if (pActiveTxn) AbortTxn();
    const bool fDurable = !fCheckpointOnClose || Flush();
    pDb = nullptr;
    LOCK(bitdb.cs_env);
    --bitdb.mapFileUseCount[strFileName];
    return fDurable;
}

bool CDB::Flush()
{
    if (!pDb || pActiveTxn) return false;
    // A reader has nothing of its own to save: it only keeps the logs short.
    const int64_t kilobytes = fReadOnlyMode ? GetNumberOption("-dblogsize") * 1024 : 0;
    const int result =
        bitdb.pEnv->txn_checkpoint(static_cast<u_int32_t>(kilobytes), fReadOnlyMode ? 1 : 0, 0);
    if (result != 0) {
        LogPrintError("CDB::Flush: %s still needs its logs: %s", strFileName,
                      DbEnv::strerror(result));
    }
    // The logs are enough. And it does nothing if another one ended while this handle wrote.
    return fReadOnlyMode || bitdb.pEnv->log_flush(nullptr) == 0;
}

bool CDB::BeginTxn()
{
    if (!pDb || pActiveTxn) return false;
    pActiveTxn = bitdb.BeginTxn();
    return pActiveTxn != nullptr;
}

bool CDB::CommitTxn()
{
    if (!pDb || !pActiveTxn) return false;
    // Synced here rather than at the end, so that the caller hears of a failure.
    const u_int32_t flags = fCheckpointOnClose ? DB_TXN_SYNC : 0;
    return std::exchange(pActiveTxn, nullptr)->commit(flags) == 0;
}

bool CDB::AbortTxn()
{
    if (!pDb || !pActiveTxn) return false;
    return std::exchange(pActiveTxn, nullptr)->abort() == 0;
}

bool CDB::ReadRecord(const CDataStream& ssKey, CDataStream& ssValue)
{
    if (!pDb) return false;
    Dbt key = Bytes(ssKey);
    FoundBytes value;
    if (pDb->get(pActiveTxn, &key, &value, 0) != 0 || !value.Found()) return false;
    value.CopyTo(ssValue);
    return true;
}

bool CDB::WriteRecord(const CDataStream& ssKey, const CDataStream& ssValue, bool fOverwrite)
{
    if (!pDb) return false;
    assert(!fReadOnlyMode && "Write called on database in read-only mode");
    Dbt key = Bytes(ssKey);
    Dbt value = Bytes(ssValue);
    return pDb->put(pActiveTxn, &key, &value, fOverwrite ? 0 : DB_NOOVERWRITE) == 0;
}

bool CDB::EraseRecord(const CDataStream& ssKey)
{
    if (!pDb) return false;
    assert(!fReadOnlyMode && "Erase called on database in read-only mode");
    Dbt key = Bytes(ssKey);
    const int result = pDb->del(pActiveTxn, &key, 0);
    return result == 0 || result == DB_NOTFOUND;
}

bool CDB::HasRecord(const CDataStream& ssKey)
{
    if (!pDb) return false;
    Dbt key = Bytes(ssKey);
    return pDb->exists(pActiveTxn, &key, 0) == 0;
}

bool CDB::ForEachRecord(const std::function<void(CDataStream& ssKey, CDataStream& ssValue)>& use)
{
    Dbc* const pcursor = OpenCursor();
    if (!pcursor) {
        LogPrintMessage("Error getting wallet database cursor\n");
        return false;
    }
    const std::unique_ptr<Dbc, void (*)(Dbc*)> closer(pcursor, [](Dbc* open) { open->close(); });

    // Many at a time, which takes a third of the time. Their size is a multiple of 1024.
    CSerializeData records(1 << 20);
    CDataStream ssKey(SER_DISK, CLIENT_VERSION);
    CDataStream ssValue(SER_DISK, CLIENT_VERSION);
    while (true) {
        Dbt first;
        Dbt many(records.data(), static_cast<u_int32_t>(records.size()));
        many.set_ulen(static_cast<u_int32_t>(records.size()));
        many.set_flags(DB_DBT_USERMEM);
        const int result = pcursor->get(&first, &many, DB_NEXT | DB_MULTIPLE_KEY);
        if (result == DB_NOTFOUND) return true;
        if (result == DB_BUFFER_SMALL && many.get_size() > records.size()) {
            records.resize((many.get_size() / 1024 + 1) * 1024);
            continue;
        }
        if (result != 0) {
            LogPrintMessage("Error reading next record from wallet database\n");
            return false;
        }
        DbMultipleKeyDataIterator next(many);
        for (Dbt key, value; next.next(key, value);) {
            ssKey.clear();
            ssKey.write(key.get_data(), key.get_size());
            ssValue.clear();
            ssValue.write(value.get_data(), value.get_size());
            use(ssKey, ssValue);
        }
    }
}

Dbc* CDB::OpenCursor()
{
    Dbc* pcursor = nullptr;
    return pDb && pDb->cursor(nullptr, &pcursor, 0) == 0 ? pcursor : nullptr;
}

int CDB::ReadAtCursor(Dbc* pcursor, CDataStream& ssKey, CDataStream& ssValue)
{
    return ReadAtCursor(pcursor, ssKey, ssValue, DB_NEXT);
}

int CDB::ReadAtCursor(Dbc* pcursor, CDataStream& ssKey, CDataStream& ssValue, unsigned int fFlags)
{
    static constexpr int NOTHING_FOUND = 99999;
    FoundBytes key(ssKey);
    FoundBytes value(ssValue);
    const int result = pcursor->get(&key, &value, fFlags);
    if (result != 0) return result;
    if (!key.get_data() || !value.get_data()) return NOTHING_FOUND;
    key.CopyTo(ssKey);
    value.CopyTo(ssValue);
    return 0;
}

bool CDB::CopyRecords(const std::string& strFile, std::string_view skip, CDBReplacement& copy)
{
    static constexpr std::string_view VERSION_KEY = "\x07version";
    CDB source(strFile, "r");
    bool fStored = true;
    const bool fRead = source.ForEachRecord([&](CDataStream& ssKey, CDataStream& ssValue) {
        const std::string_view key(ssKey.data(), ssKey.size());
        if (!fStored || (!skip.empty() && key.starts_with(skip))) return;
        if (key.starts_with(VERSION_KEY)) {
            ssValue.clear();
            ssValue << CLIENT_VERSION;
        }
        fStored = copy.Add(ssKey, ssValue);
    });
    return fRead && fStored;
}

bool CDB::Rewrite(const std::string& strFile, const char* pszSkip)
{
    const std::string copyName = CDBReplacement::NameFor(strFile);
    const bool success = bitdb.WithIdleFile(strFile, [&] {
        LogPrintMessage("CDB::Rewrite: Rewriting %s...\n", strFile);
        CDBReplacement copy(GetDataDir() / strFile);
        if (!copy.IsOpen()) {
            LogPrintMessage("CDB::Rewrite: Can't create database file %s\n", copyName);
            return false;
        }
        if (!CopyRecords(strFile, pszSkip ? pszSkip : "", copy)) return false;
        // The logs go first: they belong to the old file and hold what it held.
        bitdb.Flush(true);
        return copy.Install();
    });
    if (!success) {
        LogPrintMessage("CDB::Rewrite: Failed to rewrite database file %s\n", copyName);
    }
    return success;
}
