// The rules for registering applications, for their authorities and for the data posted under them.

#include "assets/permissions.h"
#include "assets/queries.h"
#include "assets/rules.h"
#include "consensus/sporkhooks.h"
#include "keys/address.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "storage/blocktreedb.h"
#include "storage/outputs.h"

namespace
{
// Whether a name can be registered at all.
bool IsGoodName(const std::string& name, size_t longest)
{
    // The length counts bytes and `longest` itself still passes; an empty name and one that
    // IsKeyWord knows do not.
    return !name.empty() && name.size() <= longest && !IsKeyWord(name);
}

// The limits that sporks raise are for what this node relays: nodes may know different sporks, so a
// block is not judged by them, nor the peer that sent the transaction.
bool IsWithinLimit(const PayloadCheck& check, uint32_t value, SporkId limit)
{
    // With fWithMempool false this is true for every value, so callers have to test the lower end,
    // such as a type of 0, on their own.
    return !check.fWithMempool || value <= GetSporkValue(limit);
}

// One table carries both wordings for the three links, so a single loop serves both kinds of
// developer: a company must give every link, anyone else must leave them all empty. The first link
// that fails settles the reason.
bool CheckUrls(const PayloadCheck& check, const CAppData& app)
{
    const struct {
        const std::string& url;
        const char* badCompany;
        const char* badPerson;
    } fields[] = {
        {app.webUrl, "invalid web url", "personal web url must be empty"},
        {app.logoUrl, "invalid app logo url", "personal app logo url"},
        {app.coverUrl, "invalid app cover url", "personal app cover url"},
    };
    for (const auto& field : fields) {
        // Every type but DEVELOPER_COMPANY takes the personal branch, so a further type that the
        // spork limit lets through must leave its links empty too.
        const bool isCompany = app.devType == DEVELOPER_COMPANY;
        // The order matters: IsValidUrl sees a text only after it was found neither empty nor
        // longer than MAX_URL_BYTES.
        const bool isGood = isCompany ? !field.url.empty() && field.url.size() <= MAX_URL_BYTES &&
                                            IsValidUrl(field.url)
                                      : field.url.empty();
        if (!isGood) {
            return check.Reject(10, std::string("register_app: ") +
                                        (isCompany ? field.badCompany : field.badPerson) + ", " +
                                        field.url);
        }
    }
    return true;
}

// Runs from the id through the names to the links, and the first failure settles reason and score.
// CheckRegisterApp has by then shown that `appId` is the id of this very data.
bool CheckAppData(PayloadCheck& check, const uint256& appId, const CAppData& app)
{
    if (ExistAppId(appId, check.fWithMempool)) {
        return check.Reject(10, "register_app: existent app, " + appId.GetHex());
    }
    if (!IsGoodName(app.appName, MAX_APP_NAME_BYTES)) {
        return check.Reject(10,
                            "register_app: invalid app name or contain keyword, " + app.appName);
    }
    // The lowered text is the key in soFar.appNames, so "Shop" and "shop" in two transactions
    // collide. ExistAppName gets the name as written because it ignores case itself.
    const std::string name = ToLower(app.appName);
    if (check.soFar.appNames.count(name) || ExistAppName(app.appName, check.fWithMempool)) {
        return check.Reject(10, "register_app: existent app name, " + app.appName);
    }
    // `added` joins soFar only when the whole transaction passes, so the name may be noted before
    // the remaining tests have run.
    check.added.appNames.insert(name);
    if (app.appDesc.empty() || app.appDesc.size() > MAX_APP_DESC_BYTES) {
        return check.Reject(10, "register_app: invalid app desc");
    }
    const bool knownType = IsWithinLimit(check, app.devType, SPORK_101_DEV_TYPE_MAX_VALUE);
    // The score tells the two failures apart: a type above this node's limit costs the sender
    // nothing, a type of 0 within it costs 10.
    if (app.devType == 0 || !knownType) {
        return check.Reject(knownType ? 10 : 0,
                            "register_app: invalid developer type, " + std::to_string(app.devType));
    }
    if (!IsGoodName(app.devName, MAX_DEVELOPER_BYTES)) {
        return check.Reject(
            10, "register_app: invalid developer name or contain keyword, " + app.devName);
    }
    return CheckUrls(check, app);
}

// The record of the application that the payload is about, from the chain only.
bool FindApp(const PayloadCheck& check, const std::string& prefix, const uint256& appId,
             CAppId_AppInfo_IndexValue& app)
{
    // An application whose registration still waits in the pool is therefore refused, whatever
    // fWithMempool says. `app` may be read only after true.
    return GetAppInfoByAppId(appId, app, false) || check.Reject(10, prefix + ": non-existent app");
}

// Only the exact text counts: a decoder also takes blanks around it.
bool IsAddress(const std::string& text)
{
    const CQuenaryAddress address(text);
    return address.IsValid() && address.ToString() == text;
}

// CheckAuthority compares a change with the authorities in the chain only, so a change that still
// waits would go unnoticed there; this closes that gap for the same application, user and code.
// The wording depends on whether the code lies above EVERY_PERMISSION.
bool CheckWaitingAuthorities(const PayloadCheck& check, const uint256& appId,
                             const CAuthData& change)
{
    return !IsChangeWaiting(appId, change.userAddress, change.auth) ||
           check.Reject(
               10, change.auth > EVERY_PERMISSION
                       ? "set_auth: don't set auth repeatedlly util next block is comming"
                       : "set_auth: don't set auth(0 or 1) repeatedlly util next block is comming");
}

// Decides for a poster who is not the admin. What waits in the pool is asked first and can only
// refuse; without a reason from there, GetPermission still has to say GRANTED.
bool CheckPermission(const PayloadCheck& check, const uint256& appId, const std::string& user,
                     uint32_t auth)
{
    if (check.fWithMempool) {
        // The reason is handed on as it comes; no prefix is added here.
        if (const auto reason = FindWaitingPermission(appId, user, auth))
            return check.Reject(10, *reason);
    }
    const Permission permission = GetPermission(appId, user, auth);
    // The two bars are told apart just to give each its own reason. Whatever else is not GRANTED
    // ends in the last refusal.
    if (permission == Permission::ALL_USERS_BARRED) {
        return check.Reject(10, "extenddata: all users's all permissions are denied");
    }
    if (permission == Permission::USER_BARRED) {
        return check.Reject(10, "extenddata: current user's all permissions are denied");
    }
    return permission == Permission::GRANTED ||
           check.Reject(10, "extenddata: current user's permission is denied");
}
}  // namespace

// Ties three addresses together: that of the registering output, the admin named in the payload
// and the owner of the first input must be one and the same. After that come the data, the other
// outputs with the burnt coins, and at last the inputs.
bool CheckRegisterApp(PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "register_app";
    if (!check.CheckUnlocked(prefix, payload)) return false;
    if (check.OutputOf(payload).nValue != APP_OUT_VALUE) {
        return check.Reject(50, "register_app: invalid txout value");
    }
    const CAppData* const app = payload.Get<CAppData>();
    if (!app) return check.Reject(50, "register_app: parse reserve failed");
    const std::string& admin = payload.adminAddress;
    const std::string address = check.AddressOf(payload);
    if (address != admin) {
        return check.Reject(50, "register_app: txout address is different from admin address, " +
                                    address + " != " + admin);
    }
    std::string payer;
    // Only the first input is compared with the admin. The others merely have to hold coins, which
    // CheckCoinInputs asks at the end, so they may belong to somebody else.
    if (!GetTxOutAddress(*check.spent[0].out, &payer)) {
        return check.Reject(50,
                            "register_app: invalid txin address: " + check.tx.vin[0].ToString());
    }
    if (payer != admin) {
        return check.Reject(50, "register_app: txin address is different from admin address, " +
                                    payer + " != " + admin);
    }
    const uint256& appId = payload.header.appId;
    // GetId derives the id from the data, so a header cannot claim an id that belongs to other
    // data.
    if (app->GetId() != appId) {
        return check.Reject(50, "register_app: app id is conflicted with app data");
    }
    if (!CheckAppData(check, appId, *app)) return false;

    BurnCheck burn(check, prefix, payload);
    for (uint32_t n = 0; n < check.tx.vout.size(); ++n) {
        const CTxOut& out = check.tx.vout[n];
        if (n == payload.n) continue;
        if (GetPayloadClass(out)) {
            return check.Reject(
                10, "register_app: tx can contain register txout and simple kova txout only, " +
                        check.OutputOf(payload).ToString());
        }
        // Add has already filled the state when it returns false. Finish can judge only after the
        // loop, once every plain output was added.
        if (!burn.Add(out)) return false;
    }
    return burn.Finish() && check.CheckCoinInputs(prefix);
}

// Serves granting and revoking alike; the class of the output tells which it is. The admin's
// address must hold the output and also own all inputs, so nobody else can change the authorities
// of the application.
bool CheckAuthority(const PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "set_auth";
    if (!check.CheckUnlocked(prefix, payload)) return false;
    if (check.OutputOf(payload).nValue != APP_OUT_VALUE) {
        return check.Reject(50, "set_auth: invalid kova amount");
    }
    const uint256& appId = payload.header.appId;
    CAppId_AppInfo_IndexValue app;
    if (!FindApp(check, prefix, appId, app)) return false;
    const std::string address = check.AddressOf(payload);
    // The admin comes from the record in the chain, not from this payload, which could name
    // anyone.
    if (address != app.adminAddress) {
        return check.Reject(50, "set_auth: txout address is different from admin address" +
                                    address + " != " + app.adminAddress);
    }
    const CAuthData* const read = payload.Get<CAuthData>();
    if (!read) return check.Reject(50, "set_auth: parse reserve failed");
    const CAuthData& change = *read;
    const bool knownType = IsWithinLimit(check, change.setType, SPORK_102_SET_TYPE_MAX_VALUE);
    if (change.setType == 0 || !knownType) {
        return check.Reject(knownType ? 10 : 0, "set_auth: invalid set type");
    }
    const bool grants = payload.GetClass() == PAYLOAD_ADD_AUTH;
    // The direction is stated twice, by the class and by setType, and the two must not contradict
    // each other: a grant with AUTHORITY_REVOKE fails, and so does a revocation with
    // AUTHORITY_GRANT. Any other type passes this line.
    if (change.setType == (grants ? AUTHORITY_REVOKE : AUTHORITY_GRANT)) {
        return check.Reject(10, "set_auth: set type is conflicted with app cmd");
    }
    // ALL_USERS is a word and not an address, so it has to be let through before IsAddress is
    // asked.
    if (change.userAddress != ALL_USERS && !IsAddress(change.userAddress)) {
        return check.Reject(10, "set_auth: invalid user address");
    }
    // CheckExtendData lets the admin post without looking at permissions, so an authority for the
    // admin would change nothing there.
    if (change.userAddress == app.adminAddress) {
        return check.Reject(10, "set_auth: admin don't need to set auth");
    }
    if (check.fWithMempool && !CheckWaitingAuthorities(check, appId, change)) return false;

    // Having no authority is a normal case, so the result of the query is not used: with an empty
    // map a grant goes on and a revocation is refused.
    std::map<uint32_t, int32_t> held;
    GetAuthByAppIdAddress(appId, change.userAddress, held);
    if (grants && held.count(change.auth)) {
        return check.Reject(10, "set_auth: existent auth, don't need to add it");
    }
    if (!grants && !held.count(change.auth)) {
        return check.Reject(10, "set_auth: non-existent auth, cann't delete it");
    }
    return check.CheckAlone(prefix, "set_auth", payload) &&
           check.CheckCoinInputsOf(prefix, "admin", app.adminAddress);
}

// The address of the output counts as the poster. The admin may post under any valid code;
// everyone else needs a permission for the code that the data names.
bool CheckExtendData(const PayloadCheck& check, const PayloadOutput& payload)
{
    const std::string prefix = "extenddata";
    if (!check.CheckUnlocked(prefix, payload)) return false;
    if (check.OutputOf(payload).nValue != APP_OUT_VALUE) {
        return check.Reject(50, "extenddata: invalid kova amount");
    }
    const uint256& appId = payload.header.appId;
    CAppId_AppInfo_IndexValue app;
    if (!FindApp(check, prefix, appId, app)) return false;
    const CExtendData* const data = payload.Get<CExtendData>();
    if (!data) return check.Reject(50, "extenddata: parse reserve failed");
    // This stands before the exception for the admin, so the codes below FIRST_NAMED_PERMISSION
    // are closed to the admin as well.
    if (data->auth < FIRST_NAMED_PERMISSION) return check.Reject(10, "extenddata: invalid auth");
    const std::string address = check.AddressOf(payload);
    if (address != app.adminAddress && !CheckPermission(check, appId, address, data->auth)) {
        return false;
    }
    if (data->extendData.empty() || data->extendData.size() > MAX_EXTEND_DATA_BYTES) {
        return check.Reject(10, "extenddata: invalid extend data");
    }
    // The permission was judged for the address of the output. Without the same demand on the
    // inputs, anyone could post in the name of a permitted user just by sending the output there.
    return check.CheckAlone(prefix, "extenddata", payload) &&
           check.CheckCoinInputsOf(prefix, "txout", address);
}
