#include "wallet/types.h"

#include "serialize/streams.h"
#include "util/strencodings.h"

namespace
{
// The map's key of the order position.
const char* const ORDER_POS = "n";
}  // namespace

std::string CAccountingEntry::StoredComment(int nType, int nVersion) const
{
    // A zero byte in the text would be taken for the separator.
    std::string stored = strComment.substr(0, strComment.find('\0'));
    std::map<std::string, std::string> values = mapValue;
    values.erase(ORDER_POS);
    if (nOrderPos != -1) values[ORDER_POS] = i64tostr(nOrderPos);
    if (values.empty() && vchExtra.empty()) return stored;

    CDataStream ss(nType, nVersion);
    ss << values;
    stored += '\0';
    stored.append(ss.begin(), ss.end());
    stored.append(vchExtra.begin(), vchExtra.end());
    return stored;
}

void CAccountingEntry::ReadStoredComment(const std::string& stored, int nType, int nVersion)
{
    mapValue.clear();
    vchExtra.clear();
    const size_t separator = stored.find('\0');
    strComment = stored.substr(0, separator);
    if (separator != std::string::npos) {
        CDataStream ss(stored.begin() + separator + 1, stored.end(), nType, nVersion);
        ss >> mapValue;
        vchExtra.assign(ss.begin(), ss.end());
    }
    const auto found = mapValue.find(ORDER_POS);
    nOrderPos = found == mapValue.end() ? -1 : atoi64(found->second);
    mapValue.erase(ORDER_POS);
}
