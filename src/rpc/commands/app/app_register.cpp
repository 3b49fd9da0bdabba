// Registering applications.
#include "assets/queries.h"
#include "chain/chain.h"
#include "consensus/sporkhooks.h"
#include "keys/address.h"
#include "payload/limits.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "rpc/commands/app/app_common.h"
#include "rpc/commands/app/wallet_payload.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/standard.h"
#include "wallet/wallet.h"

#include <stdexcept>

namespace
{
constexpr std::size_t COMPANY_PARAMS = 7;

std::string UrlFromValue(const UniValue& value, int code, const char* message)
{
    const std::string url = TextFromValue(value);
    if (url.size() > MAX_URL_BYTES || !IsValidUrl(url)) throw JSONRPCError(code, message);
    return url;
}

CAppData AppFromParams(const UniValue& params)
{
    CAppData app;
    app.appName = TextFromValue(params[0]);
    if (!IsAppName(app.appName)) throw JSONRPCError(RPC_INVALID_APPNAME, "Invalid app name");
    if (IsKeyWord(app.appName)) {
        throw JSONRPCError(RPC_INVALID_APPNAME,
                           "Application name is internal reserved words, not allowed to use");
    }
    if (ExistAppName(app.appName, true)) {
        throw JSONRPCError(RPC_EXISTENT_APPNAME, "Existent app name");
    }
    app.appDesc = TextFromValue(params[1]);
    if (app.appDesc.empty() || app.appDesc.size() > MAX_APP_DESC_BYTES) {
        throw JSONRPCError(RPC_INVALID_APPDESC, "Invalid app description");
    }
    app.devType = KindFromValue(params[2], SPORK_101_DEV_TYPE_MAX_VALUE);
    if (app.devType == 0) throw JSONRPCError(RPC_INVALID_DEVTYPE, "Invalid developer type");
    app.devName = TextFromValue(params[3]);
    if (app.devName.empty() || app.devName.size() > MAX_DEVELOPER_BYTES || IsKeyWord(app.devName)) {
        throw JSONRPCError(RPC_INVALID_DEVNAME, "Invalid developer name");
    }
    if (app.devType != DEVELOPER_COMPANY) return app;

    if (params.size() != COMPANY_PARAMS) {
        throw JSONRPCError(RPC_INVALID_PARAMS, "Need more company information");
    }
    app.webUrl = UrlFromValue(params[4], RPC_INVALID_WEBURL, "Invalid web url");
    app.logoUrl = UrlFromValue(params[5], RPC_INVALID_LOGOURL, "Invalid app logo url");
    app.coverUrl = UrlFromValue(params[6], RPC_INVALID_COVERURL, "Invalid app cover url");
    return app;
}
}  // namespace

static UniValue registerapp(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 4 || params.size() > COMPANY_PARAMS) {
        throw std::runtime_error(
            "registerapp \"appName\" \"appDesc\" devType \"devName\" \"webUrl\" \"appLogoUrl\" "
            "\"appCoverUrl\"\n"
            "\nRegister app.\n" +
            WarnOfBurn() + HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"appName\"        (string, required) The name, 2 to 50 bytes\n"
            "2. \"appDesc\"        (string, required) The description, at most 600 bytes\n"
            "3. devType          (numeric, required) The developer: 1 is a company, 2 a person\n"
            "4. \"devName\"        (string, required) The developer's name, at most 100 bytes\n"
            "5. \"webUrl\"         (string, optional) The company's web address\n"
            "6. \"appLogoUrl\"     (string, optional) The web address of the company's logo\n"
            "7. \"appCoverUrl\"    (string, optional) The web address of the company's cover\n"
            "\nResult:\n"
            "{\n"
            "  \"adminKovaAddress\" : \"address\",    (string) The address that administers it\n"
            "  \"appId\" : \"id\",                   (string) The application id\n"
            "  \"txId\" : \"hash\"                   (string) The transaction id\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("registerapp", "\"Notes\" \"Keeps notes\" 2 \"Grace\"") +
            HelpExamples(
                "registerapp",
                {"\"Notes\"", "\"Keeps notes\"", "1", "\"Example Ltd\"", "\"https://example.org\"",
                 "\"https://example.org/logo.png\"", "\"https://example.org/cover.png\""}));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureSynchronized();
    const CAppData app = AppFromParams(params);
    const uint256 appId = app.GetId();
    if (ExistAppId(appId, true)) throw JSONRPCError(RPC_EXISTENT_APPID, "Existent app id");

    EnsureWalletCanSend();
    const CAmount burn = GetBurnOrFail();
    EnsureCoins(burn + APP_OUT_VALUE);
    const CWalletTx wtx = SendOrFail("Register application", MakeRegistration(app, burn));

    CTxDestination admin;
    ExtractDestination(wtx.vin[0].scriptPrevOut, admin);
    UniValue result(UniValue::VOBJ);
    PushKey(result, "adminKovaAddress", CQuenaryAddress(admin).ToString());
    PushKey(result, "appId", appId.GetHex());
    PushKey(result, "txId", wtx.GetHash().GetHex());
    return result;
}

static const CRPCCommand commands[] = {
    {"app", "registerapp", registerapp, true, {.json = At(2)}},
};
static const RPCCommandRegistration registration(commands);
