#include "util/log.h"
#include "util/strencodings.h"
#include "wallet/db.h"
#include "wallet/replacement.h"

#include <db_cxx.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cassert>
#include <filesystem>
#include <fstream>
#include <ostream>
#include <set>
#include <streambuf>
#include <string_view>

namespace fs = std::filesystem;

namespace
{

// Takes the records out of the database's dump while it is written. They are lines in hex behind a
// blank, key and value in turn; the lines between them only tell what the database believes it
// read. The text itself is not kept: it holds keys.
class DumpReader : public std::streambuf
{
public:
    std::vector<SalvagedRecord> records;

protected:
    std::streamsize xsputn(const char* text, std::streamsize length) override
    {
        for (std::streamsize i = 0; i < length; ++i) Take(text[i]);
        return length;
    }
    int_type overflow(int_type c) override
    {
        if (c != traits_type::eof()) Take(traits_type::to_char_type(c));
        return traits_type::not_eof(c);
    }

private:
    void Take(char c)
    {
        if (c == '\n') {
            EndLine();
        } else if (atLineStart) {
            isRecord = c == ' ';
            atLineStart = false;
        } else if (const signed char digit = HexDigit(c); isRecord && digit >= 0) {
            if (highDigit < 0) {
                highDigit = digit;
            } else {
                bytes.push_back(static_cast<char>(highDigit * 16 + digit));
                highDigit = -1;
            }
        }
    }

    void EndLine()
    {
        if (!isRecord) {
            haveKey = false;
        } else if (!haveKey) {
            key.swap(bytes);
            haveKey = true;
        } else {
            records.emplace_back(key, bytes);
            haveKey = false;
        }
        bytes.clear();
        highDigit = -1;
        atLineStart = true;
    }

    CSerializeData key;
    CSerializeData bytes;
    int highDigit = -1;
    bool haveKey = false;
    bool isRecord = false;
    bool atLineStart = true;
};

// A copy of a file under the first page of an empty one. That page says how the others are to be
// read, and without it nothing is found. The copy is in memory only: it holds keys.
class CopyWithNewStart
{
public:
    explicit CopyWithNewStart(const fs::path& file)
        : descriptor(memfd_create("salvage", MFD_CLOEXEC))
    {
        const fs::path empty = file.string() + ".empty";
        Db db(nullptr, DB_CXX_NO_EXCEPTIONS);
        u_int32_t pageSize = 0;
        db.open(nullptr, empty.c_str(), CDBReplacement::DATABASE, DB_BTREE, DB_CREATE, 0);
        db.get_pagesize(&pageSize);
        db.close(0);
        std::string page(pageSize, '\0');
        std::ifstream(empty, std::ios::binary).read(page.data(), page.size());

        std::error_code error;
        fs::remove(empty, error);
        fs::copy_file(file, Path(), fs::copy_options::overwrite_existing, error);
        std::fstream(Path(), std::ios::binary | std::ios::in | std::ios::out) << page;
    }
    ~CopyWithNewStart() { close(descriptor); }
    CopyWithNewStart(const CopyWithNewStart&) = delete;
    CopyWithNewStart& operator=(const CopyWithNewStart&) = delete;

    std::string Path() const { return "/proc/self/fd/" + std::to_string(descriptor); }

private:
    const int descriptor;
};

}  // namespace

bool CDBEnv::Salvage(const std::string& strFile, bool fAggressive,
                     std::vector<SalvagedRecord>& vResult)
{
    LOCK(cs_env);
    assert(mapFileUseCount.count(strFile) == 0);
    const int result = Check(strFile);
    if (result != 0 && result != DB_VERIFY_BAD) {
        LogPrintMessage("CDBEnv::Salvage: Database salvage failed with result %d.\n", result);
        return false;
    }
    if (result == DB_VERIFY_BAD) {
        LogPrintMessage(
            "CDBEnv::Salvage: Database salvage found errors, all data may not be recoverable.\n");
        if (!fAggressive) {
            LogPrintMessage(
                "CDBEnv::Salvage: Rerun with aggressive mode to ignore errors and continue.\n");
            return false;
        }
    }

    const auto dump = [&](const std::string& path, u_int32_t flags) {
        DumpReader reader;
        std::ostream text(&reader);
        Db file(nullptr, DB_CXX_NO_EXCEPTIONS);
        file.set_errfile(errorFile);
        file.verify(path.c_str(), nullptr, &text, DB_SALVAGE | flags);
        return std::move(reader.records);
    };
    const std::string path = fs::path(strEnvPath) / strFile;
    std::vector<SalvagedRecord> inForce = dump(path, 0);
    std::vector<SalvagedRecord> leftovers;
    if (result != 0) leftovers = dump(path, DB_AGGRESSIVE);
    if (inForce.empty() && leftovers.empty()) {
        const CopyWithNewStart copy(path);
        inForce = dump(copy.Path(), 0);
        leftovers = dump(copy.Path(), DB_AGGRESSIVE);
    }

    // Among the leftovers are the index of the file's databases, marks for what is missing, and
    // keys that stand where a value belongs.
    std::set<CSerializeData> keys;
    for (const auto* records : {&inForce, &leftovers}) {
        for (const auto& [key, value] : *records) keys.insert(key);
    }
    const auto is = [](const CSerializeData& bytes, std::string_view text) {
        return std::string_view(bytes.data(), bytes.size()) == text;
    };
    for (const auto* records : {&inForce, &leftovers}) {
        for (const auto& [key, value] : *records) {
            if (is(key, CDBReplacement::DATABASE) || is(key, "UNKNOWN_KEY") ||
                is(value, "UNKNOWN_DATA") || (records == &leftovers && keys.count(value) > 0)) {
                continue;
            }
            vResult.emplace_back(key, value);
        }
    }
    return result == 0;
}
