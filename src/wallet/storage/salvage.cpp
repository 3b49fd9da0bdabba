#include "keys/pubkey.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "wallet/storage/childreport.h"
#include "wallet/storage/db.h"
#include "wallet/storage/pages.h"
#include "wallet/storage/replacement.h"

#include <db_cxx.h>

#include <cassert>
#include <filesystem>
#include <ostream>
#include <set>
#include <string_view>

namespace fs = std::filesystem;

namespace
{

// Takes the records out of the database's dump. They are lines in hex behind a blank, key and value
// in turn; the lines between them only tell what the database believes it read.
class DumpReader
{
public:
    explicit DumpReader(std::vector<SalvagedRecord>& records) : records(records) {}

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

private:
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

    std::vector<SalvagedRecord>& records;
    CSerializeData key;
    CSerializeData bytes;
    int highDigit = -1;
    bool haveKey = false;
    bool isRecord = false;
    bool atLineStart = true;
};

// The name of a secret ends in its public key. Where it does not, newer records have run over it.
bool IsTornSecret(const CSerializeData& key)
{
    for (const std::string_view type : {"\3key", "\4wkey", "\4ckey"}) {
        if (!std::string_view(key.data(), key.size()).starts_with(type)) continue;
        const std::vector<unsigned char> rest(key.begin() + type.size(), key.end());
        return rest.empty() || rest[0] != rest.size() - 1 ||
               !CPubKey(rest.begin() + 1, rest.end()).IsFullyValid();
    }
    return false;
}

}  // namespace

bool CDBEnv::Salvage(const std::string& strFile, bool fAggressive,
                     std::vector<SalvagedRecord>& vResult)
{
    // A large file takes seconds, in which others use the environment.
    fs::path path;
    {
        LOCK(cs_env);
        assert(mapFileUseCount.count(strFile) == 0);
        path = fs::path(strEnvPath) / strFile;
    }
    const int result = Check(strFile, SurveyPages(path));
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

    // False when the database broke off: the records behind that place are missing.
    const auto dump = [&](const std::string& source, u_int32_t flags,
                          std::vector<SalvagedRecord>& records) {
        const CChildReport report(source, [&](std::ostream& text) {
            Db file(nullptr, DB_CXX_NO_EXCEPTIONS);
            file.set_errfile(errorFile);
            const int failure = file.verify(source.c_str(), nullptr, &text, DB_SALVAGE | flags);
            // Without memory or descriptors it reads nothing, and that is no empty file.
            if (failure != 0 && failure != DB_VERIFY_BAD) text.setstate(std::ios::failbit);
        });
        DumpReader reader(records);
        for (const char c : report.Text()) reader.Take(c);
        return report.IsComplete();
    };
    std::vector<SalvagedRecord> inForce, leftovers;
    const bool fSound = result == 0 && dump(path, 0, inForce);
    if (!fSound) {
        CSalvageCopy copy(path);
        const auto dumpAll = [&] {
            const bool fAllInForce = dump(copy.Path(), 0, inForce);
            return dump(copy.Path(), DB_AGGRESSIVE, leftovers) && fAllInForce;
        };
        bool fComplete = dumpAll();
        if (fComplete && inForce.empty() && leftovers.empty()) {
            copy.ReplaceStart(false);
            fComplete = dumpAll();
        }
        if (!fComplete) {
            copy.ReplaceStart(true);
            dumpAll();
        }
        if (!copy.IsComplete()) {
            return LogPrintError("CDBEnv::Salvage: There is no memory for a copy of %s", strFile);
        }
    }

    // Among the leftovers are the index of the file's databases, marks for what is missing, and
    // keys that stand where a value belongs. A torn secret would keep the new file from loading.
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
                is(value, "UNKNOWN_DATA") ||
                (records == &leftovers && (keys.count(value) > 0 || IsTornSecret(key)))) {
                continue;
            }
            vResult.emplace_back(key, value);
        }
    }
    return fSound;
}
