#include "assets/permissions.h"

#include "assets/queries.h"
#include "payload/limits.h"
#include "payload/payload.h"
#include "payload/records.h"
#include "primitives/payload_class.h"
#include "primitives/transaction.h"
#include "storage/indexrecords.h"
#include "storage/outputs.h"
#include "util/tinyformat.h"

#include <algorithm>

namespace
{
// The first of the codes that a transaction in the pool grants to the user or revokes.
std::optional<uint32_t> FindWaiting(const uint256& appId, const std::string& user,
                                    std::initializer_list<uint32_t> codes)
{
    std::vector<uint32_t> waiting;
    GetAuthByAppIdAddressFromMempool(appId, user, waiting);
    const auto found = std::ranges::find_first_of(codes, waiting);
    return found == codes.end() ? std::nullopt : std::optional(*found);
}
}  // namespace

Permission GetPermission(const uint256& appId, const std::string& user, uint32_t authority)
{
    std::map<uint32_t, int32_t> all;
    GetAuthByAppIdAddress(appId, ALL_USERS, all);
    if (all.contains(NO_PERMISSION)) return Permission::ALL_USERS_BARRED;
    if (all.contains(EVERY_PERMISSION)) return Permission::GRANTED;
    std::map<uint32_t, int32_t> own;
    GetAuthByAppIdAddress(appId, user, own);
    if (own.contains(NO_PERMISSION)) return Permission::USER_BARRED;
    return own.contains(EVERY_PERMISSION) || all.contains(authority) || own.contains(authority)
               ? Permission::GRANTED
               : Permission::NOT_GRANTED;
}

std::optional<std::string> FindWaitingPermission(const uint256& appId, const std::string& user,
                                                 uint32_t authority)
{
    const std::pair<std::string, const char*> holders[] = {{ALL_USERS, "all users's"},
                                                           {user, "current user's"}};
    for (const auto& [holder, name] : holders) {
        if (const auto code =
                FindWaiting(appId, holder, {NO_PERMISSION, EVERY_PERMISSION, authority})) {
            return tinyformat::format(
                "extenddata: %s permission (%u) are unconfirmed in memory pool", name, *code);
        }
    }
    return std::nullopt;
}

bool DependsOnPermission(const CTransaction& tx)
{
    return std::ranges::any_of(tx.vout, [](const CTxOut& out) {
        if (GetPayloadClass(out) != PAYLOAD_EXTEND_DATA) return false;
        const std::optional<Payload> payload = ReadPayload(out.vReserve);
        CAppId_AppInfo_IndexValue app;
        std::string user;
        return !payload || !GetTxOutAddress(out, &user) ||
               !GetAppInfoByAppId(payload->header.appId, app, false) || user != app.adminAddress;
    });
}

bool IsChangeWaiting(const uint256& appId, const std::string& user, uint32_t authority)
{
    if (authority > EVERY_PERMISSION) return FindWaiting(appId, user, {authority}).has_value();
    return FindWaiting(appId, user, {NO_PERMISSION, EVERY_PERMISSION}).has_value();
}
