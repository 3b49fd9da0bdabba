#include "wallet/storage/replacement.h"

#include "util/log.h"
#include "util/paths.h"
#include "wallet/storage/filelock.h"

#include <db_cxx.h>

namespace fs = std::filesystem;

// Where the file really lies: a link to it stays a link.
static fs::path Target(const fs::path& file)
{
    std::error_code error;
    const fs::path target = fs::canonical(file, error);
    return error ? file : target;
}

CDBReplacement::CDBReplacement(const fs::path& file)
    : file(Target(file)), copy(NameFor(this->file.string()))
{
    std::error_code error;
    fs::remove(copy, error);
    const fs::file_status old = fs::status(file, error);
    const int mode = fs::exists(old) ? static_cast<int>(old.permissions() & fs::perms::all) : 0;
    db = std::make_unique<Db>(nullptr, DB_CXX_NO_EXCEPTIONS);
    db->set_errcall(
        [](const DbEnv*, const char*, const char* message) { LogPrintMessage("%s\n", message); });
    db->set_cachesize(0, 4 << 20, 1);
    if (db->open(nullptr, copy.c_str(), DATABASE, DB_BTREE, DB_CREATE | DB_EXCL, mode) != 0) {
        db->close(DB_NOSYNC);
        db.reset();
    }
}

CDBReplacement::~CDBReplacement()
{
    if (db) db->close(DB_NOSYNC);
    std::error_code ignored;
    fs::remove(copy, ignored);
}

bool CDBReplacement::Add(std::span<const char> key, std::span<const char> value)
{
    const auto bytes = [](std::span<const char> from) {
        return Dbt(const_cast<char*>(from.data()), static_cast<u_int32_t>(from.size()));
    };
    Dbt dbKey = bytes(key);
    Dbt dbValue = bytes(value);
    const int result = db->put(nullptr, &dbKey, &dbValue, DB_NOOVERWRITE);
    return result == 0 || result == DB_KEYEXIST;
}

bool CDBReplacement::Install()
{
    const std::unique_ptr<Db> finished = std::move(db);
    if (finished->close(0) != 0) return false;
    PassWalletLock(file, copy);
    if (!RenameOver(copy, file)) return false;
    CommitDirectory(file.parent_path());
    return true;
}
