// The objects that travel over JSON-RPC: requests, replies and errors.
#pragma once

#include <univalue.h>

#include <string>

// The "code" of an error object. Callers rely on the numbers.
enum JSONRPCErrorCode : int {
    // The request itself.
    RPC_PARSE_ERROR = -32700,
    RPC_INVALID_REQUEST = -32600,
    RPC_METHOD_NOT_FOUND = -32601,  // also: not available here
    RPC_INVALID_PARAMS = -32602,    // a group of parameters is incomplete
    RPC_INTERNAL_ERROR = -32603,

    // Commands of the node.
    RPC_MISC_ERROR = -1,  // also every plain exception, so also a wrong number of parameters
    RPC_FORBIDDEN_BY_SAFE_MODE = -2,
    RPC_TYPE_ERROR = -3,              // wrong JSON type, or no valid amount
    RPC_INVALID_ADDRESS_OR_KEY = -5,  // also: the object asked for does not exist
    RPC_OUT_OF_MEMORY = -7,
    RPC_INVALID_PARAMETER = -8,
    RPC_CLIENT_NOT_CONNECTED = -9,  // also: shutting down
    RPC_CLIENT_IN_INITIAL_DOWNLOAD = -10,
    RPC_DATABASE_ERROR = -20,
    RPC_DESERIALIZATION_ERROR = -22,
    RPC_CLIENT_NODE_ALREADY_ADDED = -23,  // also: already banned, or no valid subnet
    RPC_CLIENT_NODE_NOT_ADDED = -24,
    RPC_VERIFY_ERROR = -25,
    RPC_VERIFY_REJECTED = -26,
    RPC_VERIFY_ALREADY_IN_CHAIN = -27,
    RPC_IN_WARMUP = -28,
    RPC_CLIENT_NODE_NOT_CONNECTED = -29,
    RPC_CLIENT_P2P_DISABLED = -31,
    RPC_NO_PROOF_OF_WORK = -32,  // blocks are produced by JPOS now

    // Commands of the wallet.
    RPC_WALLET_ERROR = -4,
    RPC_WALLET_INSUFFICIENT_FUNDS = -6,
    RPC_WALLET_INVALID_ACCOUNT_NAME = -11,
    RPC_WALLET_KEYPOOL_RAN_OUT = -12,
    RPC_WALLET_UNLOCK_NEEDED = -13,
    RPC_WALLET_PASSPHRASE_INCORRECT = -14,
    RPC_WALLET_WRONG_ENC_STATE = -15,
    RPC_WALLET_ENCRYPTION_FAILED = -16,
    RPC_WALLET_ALREADY_UNLOCKED = -17,

    // Commands of applications; those of assets share some.
    RPC_NONEXISTENT_APPID = -500,
    RPC_EXISTENT_APPID = -501,
    RPC_INSUFFICIENT_KOVA_FUNDS = -502,
    RPC_INVALID_CANCELLED_AMOUNT = -503,
    RPC_INVALID_APPNAME = -504,
    RPC_EXISTENT_APPNAME = -505,
    RPC_INVALID_APPDESC = -506,
    RPC_INVALID_DEVTYPE = -507,
    RPC_INVALID_DEVNAME = -508,
    RPC_INVALID_WEBURL = -509,
    RPC_INVALID_LOGOURL = -510,
    RPC_INVALID_COVERURL = -511,
    RPC_GET_ADMIN_FAILED = -512,
    RPC_INVALID_AUTHTYPE = -513,
    RPC_INVALID_USER_ADDRESS = -514,
    RPC_NO_USER_ADDRESS = -515,
    RPC_INVALID_APPCMD = -516,
    RPC_REPEATED_APPCMD = -517,
    RPC_EXISTENT_AUTH = -518,
    RPC_NONEXISTENT_AUTH = -519,
    RPC_NOT_ADMIN = -520,
    RPC_PERMISSION_DENIED = -521,
    RPC_INVALID_APPTX_TYPE = -522,
    RPC_INVALID_EXTENDDATA = -523,
    RPC_NO_EXTENDDATA = -524,
    RPC_NO_TRANSACTION = -525,
    RPC_NO_APP = -526,
    RPC_SYNCING_BLOCKS = -527,
    RPC_COLLECTING_CANDY = -528,

    // Commands of assets and candy.
    RPC_INVALID_ASSET_SHORTNAME = -600,
    RPC_EXISTENT_ASSET_SHORTNAME = -601,
    RPC_INVALID_ASSET_NAME = -602,
    RPC_EXISTENT_ASSET_NAME = -603,
    RPC_INVALID_ASSET_DESC = -604,
    RPC_INVALID_ASSET_UNIT = -605,
    RPC_INVALID_TOTAL_AMOUNT = -606,
    RPC_INVALID_FIRST_ISSUE_AMOUNT = -607,
    RPC_FIRST_ISSUE_EXCEEDS_TOTAL = -608,
    RPC_INVALID_FIRST_ACTUAL_AMOUNT = -609,
    RPC_INVALID_ASSET_DECIMALS = -610,
    RPC_CANDY_AMOUNT_OUT_OF_RANGE = -611,
    RPC_CANDY_EXCEEDS_FIRST_ISSUE = -612,
    RPC_INVALID_CANDY_EXPIRED = -613,
    RPC_INVALID_REMARKS = -614,
    RPC_EXISTENT_ASSET = -615,
    RPC_NONEXISTENT_ASSETID = -616,
    RPC_INVALID_ASSET_AMOUNT = -617,
    RPC_ADDED_AMOUNT_EXCEEDS_TOTAL = -618,
    RPC_ASSET_NOT_DESTROYABLE = -619,
    RPC_INSUFFICIENT_ASSET_FUNDS = -620,
    RPC_INVALID_LOCKED_MONTH = -621,
    RPC_NONEXISTENT_ASSET_CANDY = -622,
    RPC_GET_ALL_ADDRESS_AMOUNT_FAILED = -623,
    RPC_GET_TOTAL_AMOUNT_FAILED = -624,
    RPC_NO_ASSET = -625,
    RPC_NOT_OWN_ASSET = -627,
    RPC_CANDY_PICKED_UP = -628,
    RPC_GET_CANDY_RECEIVED_FAILED = -629,
};

// An error object. Commands report a failure by throwing one: throw JSONRPCError(code, "text").
UniValue JSONRPCError(int code, const std::string& message);

// The reply object as JSON.
std::string JSONRPCReply(const UniValue& result, const UniValue& error, const UniValue& id);
