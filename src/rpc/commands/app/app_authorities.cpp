// Granting and revoking the authorities of an application, and posting data under them.
#include "assets/permissions.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/sporkhooks.h"
#include "keys/address.h"
#include "payload/limits.h"
#include "payload/payload.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/commands/app/wallet_payload.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/ismine.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <limits>
#include <map>
#include <stdexcept>

namespace
{
constexpr int QUICKLOCK_TX = 2;

CAppId_AppInfo_IndexValue FindApp(const uint256& appId)
{
    CAppId_AppInfo_IndexValue app;
    if (appId.IsNull() || !GetAppInfoByAppId(appId, app, false)) {
        throw JSONRPCError(RPC_NONEXISTENT_APPID, "Non-existent app id");
    }
    return app;
}

uint32_t AuthorityFromValue(const UniValue& value)
{
    const int64_t authority = value.get_int64();
    const int64_t mostGeneral = GetSporkValue(SPORK_103_AUTH_CMD_MAX_VALUE);
    if (authority < 0 || authority > std::numeric_limits<uint32_t>::max() ||
        (authority > mostGeneral && authority < FIRST_NAMED_PERMISSION)) {
        throw JSONRPCError(RPC_INVALID_APPCMD, "Invalid app authority command");
    }
    return authority;
}

// Until the next block nobody knows what a change that waits will leave.
void EnsureNoChangeWaits(const uint256& appId, const CAuthData& change)
{
    if (!IsChangeWaiting(appId, change.userAddress, change.auth)) return;
    throw JSONRPCError(RPC_REPEATED_APPCMD,
                       change.auth > EVERY_PERMISSION
                           ? "Disable set app authority command repeatedlly"
                           : "Disable set app authority(0 or 1) command repeatedlly");
}

void EnsureChangesSomething(const uint256& appId, const CAuthData& change)
{
    std::map<uint32_t, int32_t> granted;
    GetAuthByAppIdAddress(appId, change.userAddress, granted);
    const bool held = granted.count(change.auth) > 0;
    if (change.setType == AUTHORITY_REVOKE) {
        if (!held) throw JSONRPCError(RPC_NONEXISTENT_AUTH, "Non-existent authority");
    } else if (held) {
        throw JSONRPCError(RPC_EXISTENT_AUTH, "Existent authority");
    }
}

void EnsurePermitted(const uint256& appId, const std::string& user, uint32_t authority)
{
    if (const auto reason = FindWaitingPermission(appId, user, authority)) {
        throw JSONRPCError(RPC_INVALID_APPCMD, *reason);
    }
    switch (GetPermission(appId, user, authority)) {
        case Permission::GRANTED:
            return;
        case Permission::ALL_USERS_BARRED:
            throw JSONRPCError(RPC_PERMISSION_DENIED, "All user's permissions are denied");
        case Permission::USER_BARRED:
            throw JSONRPCError(RPC_PERMISSION_DENIED, "Current User's permissions are denied");
        case Permission::NOT_GRANTED:
            throw JSONRPCError(RPC_PERMISSION_DENIED, "Current User's permission is denied");
    }
}

// Both commands spend the coins of one address and send the payload back to it.
UniValue SendFrom(const std::string& address, const char* action, const CAppHeader& header,
                  const AppRecord& record, bool quicklock = false)
{
    EnsureWalletCanSend();
    EnsureCoins(APP_OUT_VALUE);
    const CQuenaryAddress holder(address);
    CRecipient recipient;
    recipient.scriptPubKey = GetScriptForDestination(holder.Get());
    recipient.nAmount = APP_OUT_VALUE;
    return TxIdToJSON(SendOrFail(action, {.header = header,
                                          .record = record,
                                          .recipients = {recipient},
                                          .coinsFrom = holder,
                                          .quicklock = quicklock}));
}
}  // namespace

static UniValue setappauth(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 4) {
        throw std::runtime_error(
            "setappauth setType \"appId\" \"userKovaAddress\" appAuthCmd\n"
            "\nSet app authority.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. setType              (numeric, required) 1 grants the authority, 2 revokes it\n"
            "2. \"appId\"              (string, required) The application id\n"
            "3. \"userKovaAddress\"    (string, required) The user's address, or \"ALL_USER\"\n"
            "4. appAuthCmd           (numeric, required) The authority: 0 forbids everything, 1 "
            "allows everything, from 1000 on the application says what it means\n" +
            TX_ID_RESULT + HelpExampleCli("setappauth", "1 \"appid\" \"ALL_USER\" 1") +
            HelpExamples("setappauth", {"2", "\"appid\"", "\"address\"", "1000"}));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    CAuthData change;
    change.setType = KindFromValue(params[0], SPORK_102_SET_TYPE_MAX_VALUE);
    if (change.setType == 0) throw JSONRPCError(RPC_INVALID_AUTHTYPE, "Invalid set type");
    const uint256 appId = IdFromValue(params[1]);
    const std::string admin = FindApp(appId).adminAddress;
    EnsureAdmin(admin);
    change.userAddress = TextFromValue(params[2]);
    if (change.userAddress != ALL_USERS) {
        change.userAddress =
            AddressFromValue(params[2], RPC_INVALID_USER_ADDRESS, "Invalid user's address");
    }
    if (change.userAddress == admin) {
        throw JSONRPCError(RPC_INVALID_USER_ADDRESS,
                           "Invalid user's address: user address is app owner");
    }
    change.auth = AuthorityFromValue(params[3]);
    EnsureNoChangeWaits(appId, change);
    EnsureChangesSomething(appId, change);

    const bool revokes = change.setType == AUTHORITY_REVOKE;
    return SendFrom(admin, "Set application auth",
                    {g_nAppHeaderVersion, appId, revokes ? PAYLOAD_DELETE_AUTH : PAYLOAD_ADD_AUTH},
                    change);
}

static UniValue createextenddatatx(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 5) {
        throw std::runtime_error(
            "createextenddatatx appTxType \"userKovaAddress\" \"appId\" appAuthCmd \"extendData\"\n"
            "\nCreate transaction which contain extend data.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. appTxType            (numeric, required) 1 is an ordinary transaction, 2 asks for "
            "a Quicklock, which only the application's administrator can have\n"
            "2. \"userKovaAddress\"    (string, required) The address that posts the data\n"
            "3. \"appId\"              (string, required) The application id\n"
            "4. appAuthCmd           (numeric, required) The authority under which it is posted, "
            "from 1000 on\n"
            "5. \"extendata\"          (string, required) The data, at most 2945 bytes\n" +
            TX_ID_RESULT +
            HelpExampleCli("createextenddatatx", "1 \"address\" \"appid\" 1000 \"a note\"") +
            HelpExampleRpc("createextenddatatx", "2, \"address\", \"appid\", 1002, \"a note\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    const int txType = KindFromValue(params[0], SPORK_104_APP_TX_TYPE_MAX_VALUE);
    if (txType == 0) throw JSONRPCError(RPC_INVALID_APPTX_TYPE, "Invalid app transaction type");
    const std::string user =
        AddressFromValue(params[1], RPC_INVALID_USER_ADDRESS, "Invalid user's address");
    if (IsMine(*pwalletMain, CQuenaryAddress(user).Get()) == MINE_NO) {
        throw JSONRPCError(RPC_NO_USER_ADDRESS, "You don't have user address");
    }
    const uint256 appId = IdFromValue(params[2]);
    const CAppId_AppInfo_IndexValue app = FindApp(appId);
    CExtendData data;
    data.auth = AuthorityFromValue(params[3]);
    if (data.auth < FIRST_NAMED_PERMISSION) {
        throw JSONRPCError(RPC_INVALID_APPCMD, "Invalid app authority command");
    }
    if (user != app.adminAddress) EnsurePermitted(appId, user, data.auth);
    data.extendData = TextFromValue(params[4]);
    if (data.extendData.empty() || data.extendData.size() > MAX_EXTEND_DATA_BYTES) {
        throw JSONRPCError(RPC_INVALID_EXTENDDATA, "Invalid extend data");
    }
    return SendFrom(user, "Create extenddata transaction",
                    {g_nAppHeaderVersion, appId, PAYLOAD_EXTEND_DATA}, data,
                    txType == QUICKLOCK_TX);
}

static const CRPCCommand commands[] = {
    {"app", "createextenddatatx", createextenddatatx, true, {.json = At(0, 3)}},
    {"app", "setappauth", setappauth, true, {.json = At(0, 3)}},
};
static const RPCCommandRegistration registration(commands);
