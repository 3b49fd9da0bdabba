// Transactions as hex: finding, reading, making and sending them.
#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/relay.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "messages/lockhooks.h"
#include "quicklock/quicklock.h"
#include "rpc/commands/node/connman.h"
#include "rpc/json/txjson.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "script/standard.h"
#include "storage/databases.h"
#include "util/tinyformat.h"
#include "validation/lookups.h"
#include "validation/pool/accept.h"
#include "validation/signals.h"
#include "wallet/servicehooks.h"

#include <limits>
#include <set>
#include <stdexcept>

static UniValue getrawtransaction(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "getrawtransaction \"txid\" ( verbose )\n"
            "\nReturns a transaction of the memory pool or of the chain. Without the option "
            "-txindex "
            "one of the chain is found only while some of its outputs are unspent.\n"
            "\nArguments:\n"
            "1. \"txid\"      (string, required) The transaction id\n"
            "2. verbose     (numeric, optional, default=0) 0 for a text, anything else for a json "
            "object\n"
            "\nResult (for verbose = 0):\n"
            "\"data\"    (string) The serialized transaction as hex\n"
            "\nResult (for verbose > 0):\n"
            "{\n"
            "  \"hex\" : \"data\",         (string) The serialized transaction as hex\n"
            "  ...                     The members of decoderawtransaction, and of a transaction "
            "in "
            "a block\n"
            "  \"blockhash\" : \"hash\",   (string) The block hash\n"
            "  \"height\" : n,           (numeric) The height of the block, -1 off the active "
            "chain\n"
            "  \"confirmations\" : n,    (numeric) The confirmations\n"
            "  \"time\" : ttt,           (numeric) The block time in seconds since 1970\n"
            "  \"blocktime\" : ttt       (numeric) The same\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getrawtransaction", "\"mytxid\" 1") +
            HelpExampleRpc("getrawtransaction", "\"mytxid\", 1"));
    }
    const uint256 txid = ParseHashV(params[0], "parameter 1");
    const bool verbose = params.size() > 1 && params[1].get_int() != 0;

    CTransaction tx;
    uint256 blockHash;
    if (!GetTransaction(txid, tx, Params().GetConsensus(), blockHash, true)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY,
                           "No information available about transaction");
    }
    const std::string hex = EncodeHexTx(tx);
    if (!verbose) return hex;
    UniValue result(UniValue::VOBJ);
    PushKey(result, "hex", hex);
    TxToJSON(tx, blockHash, result);
    return result;
}

static UniValue decoderawtransaction(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "decoderawtransaction \"hexstring\"\n"
            "\nReturns a serialized transaction as a json object.\n"
            "\nArguments:\n"
            "1. \"hexstring\"    (string, required) The transaction as hex\n"
            "\nResult:\n"
            "{\n"
            "  \"txid\" : \"id\",        (string) The transaction id\n"
            "  \"size\" : n,           (numeric) The size in bytes\n"
            "  \"version\" : n,        (numeric) The version\n"
            "  \"locktime\" : ttt,     (numeric) The lock time\n"
            "  \"vin\" : [             (array) The inputs\n"
            "     {\n"
            "       \"txid\" : \"id\",     (string) The transaction that is spent\n"
            "       \"vout\" : n,        (numeric) The number of its output\n"
            "       \"scriptSig\" : {    (object) The script\n"
            "         \"asm\" : \"asm\",   (string) as text\n"
            "         \"hex\" : \"hex\"    (string) as hex\n"
            "       },\n"
            "       \"is_asset\" : xx,   (boolean) Whether it spends units of an asset\n"
            "       \"value\" : x.xxx,   (numeric, or string for an asset) What it spends; this "
            "and "
            "the next two only with spentindex\n"
            "       \"valueSat\" : n,    (numeric) The same in the smallest units\n"
            "       \"address\" : \"xx\",  (string) The address that it spends from\n"
            "       \"sequence\" : n     (numeric) The sequence number\n"
            "     }\n"
            "     ,...\n"
            "  ],\n"
            "  \"vout\" : [            (array) The outputs\n"
            "     {\n"
            "       \"value\" : x.xxx,   (numeric, or string for an asset) The amount\n"
            "       \"valueSat\" : n,    (numeric) The same in the smallest units\n"
            "       \"n\" : n,           (numeric) The number of the output\n"
            "       \"scriptPubKey\" : { (object) The script\n"
            "         \"asm\" : \"asm\",   (string) as text\n"
            "         \"hex\" : \"hex\",   (string) as hex\n"
            "         \"reqSigs\" : n,   (numeric) The required signatures\n"
            "         \"type\" : \"xxx\",  (string) The kind, as in pubkeyhash\n"
            "         \"addresses\" : [ \"kovaaddress\", ... ]\n"
            "       },\n"
            "       \"unlockedHeight\" : n,  (numeric) It cannot be spent below this height\n"
            "       \"reserve\" : \"hex\",     (string) The payload\n"
            "       \"txType\" : n,          (numeric) 1 for coins, 2 for an asset, 3 for an "
            "application\n"
            "       \"appId\" : \"id\",        (string) The application, or\n"
            "       \"assetId\" : \"id\",      (string) the asset\n"
            "       \"unspendable\" : x.xxx,  (numeric) Coins that nobody can ever spend; they are "
            "no part of the value\n"
            "       \"spentTxId\" : \"id\",    (string) The transaction that spends it; this and "
            "the "
            "next two only with spentindex\n"
            "       \"spentIndex\" : n,      (numeric) The number of its input\n"
            "       \"spentHeight\" : n      (numeric) The height of its block\n"
            "     }\n"
            "     ,...\n"
            "  ]\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("decoderawtransaction", "\"hexstring\"") +
            HelpExampleRpc("decoderawtransaction", "\"hexstring\""));
    }
    RPCTypeCheck(params, {UniValue::VSTR});
    CTransaction tx;
    if (!DecodeHexTx(tx, params[0].get_str())) {
        throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "TX decode failed");
    }
    UniValue result(UniValue::VOBJ);
    TxToJSON(tx, uint256(), result);
    return result;
}

static UniValue decodescript(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "decodescript \"hex\"\n"
            "\nDescribes a script.\n"
            "\nArguments:\n"
            "1. \"hex\"    (string, required) The script as hex; may be empty\n"
            "\nResult:\n"
            "{\n"
            "  \"asm\" : \"asm\",     (string) The script as text\n"
            "  \"reqSigs\" : n,     (numeric) The required signatures\n"
            "  \"type\" : \"type\",   (string) The kind of the output\n"
            "  \"addresses\" : [    (array) Whom it pays\n"
            "     \"address\"\n"
            "     ,...\n"
            "  ],\n"
            "  \"p2sh\" : \"address\" (string) The address of a payment to this script\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("decodescript", "\"hexstring\"") +
            HelpExampleRpc("decodescript", "\"hexstring\""));
    }
    RPCTypeCheck(params, {UniValue::VSTR});
    CScript script;
    if (!params[0].get_str().empty()) {
        const std::vector<unsigned char> bytes = ParseHexV(params[0], "argument");
        script = CScript(bytes.begin(), bytes.end());
    }
    UniValue result(UniValue::VOBJ);
    ScriptPubKeyToJSON(script, result, false);
    if (find_value(result, "type").getValStr() != GetTxnOutputType(TXOUT_SCRIPTHASH)) {
        PushKey(result, "p2sh", CQuenaryAddress(CScriptID(script)).ToString());
    }
    return result;
}

static CTxIn ReadInput(const UniValue& value, bool fHasLockTime)
{
    const UniValue& object = value.get_obj();
    const uint256 txid = ParseHashO(object, "txid");
    const UniValue vout = find_value(object, "vout");
    if (!vout.isNum()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, missing vout key");
    }
    const int n = vout.get_int();
    if (n < 0)
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, vout must be positive");
    // A final input would switch the lock time off.
    return CTxIn(txid, n, CScript(), CTxIn::SEQUENCE_FINAL_VALUE - (fHasLockTime ? 1 : 0));
}

static UniValue createrawtransaction(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 2 || params.size() > 3) {
        throw std::runtime_error(
            "createrawtransaction [{\"txid\":\"id\",\"vout\":n},...] "
            "{\"address\":amount,\"data\":\"hex\",...} ( locktime )\n"
            "\nMakes an unsigned transaction and returns it as hex. It is neither stored nor "
            "sent.\n"
            "\nArguments:\n"
            "1. \"transactions\"    (array, required) What to spend\n"
            "     [\n"
            "       {\n"
            "         \"txid\" : \"id\",    (string, required) The transaction id\n"
            "         \"vout\" : n        (numeric, required) The output number\n"
            "       }\n"
            "       ,...\n"
            "     ]\n"
            "2. \"outputs\"         (object, required) Whom to pay\n"
            "    {\n"
            "      \"address\" : x.xxx,  (numeric or string) An address, and the amount in " +
            CURRENCY_UNIT +
            "\n"
            "      \"data\" : \"hex\"      (string) An output that carries data\n"
            "      ,...\n"
            "    }\n"
            "3. locktime          (numeric, optional, default=0) The lock time; when not 0 the "
            "inputs "
            "let it take effect\n"
            "\nResult:\n"
            "\"transaction\"    (string) The transaction as hex\n"
            "\nExamples:\n" +
            HelpExampleCli("createrawtransaction",
                           "\"[{\\\"txid\\\":\\\"myid\\\",\\\"vout\\\":0}]\" "
                           "\"{\\\"address\\\":0.01}\"") +
            HelpExampleRpc("createrawtransaction",
                           "[{\"txid\":\"myid\",\"vout\":0}], {\"address\":0.01}"));
    }
    LOCK(cs_main);
    RPCTypeCheck(params, {UniValue::VARR, UniValue::VOBJ, UniValue::VNUM}, true);
    if (params[0].isNull() || params[1].isNull()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "Invalid parameter, arguments 1 and 2 must be non-null");
    }
    CMutableTransaction tx;
    if (params.size() > 2 && !params[2].isNull()) {
        const int64_t lockTime = params[2].get_int64();
        if (lockTime < 0 || lockTime > std::numeric_limits<uint32_t>::max()) {
            throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid parameter, locktime out of range");
        }
        tx.nLockTime = lockTime;
    }
    for (const UniValue& input : params[0].getValues()) {
        tx.vin.push_back(ReadInput(input, tx.nLockTime != 0));
    }

    std::set<CQuenaryAddress> addresses;
    const std::vector<std::string>& names = params[1].getKeys();
    for (size_t i = 0; i < names.size(); ++i) {
        const UniValue& value = params[1].getValues()[i];
        if (names[i] == "data") {
            const auto data = ParseHexV(value.getValStr(), "Data");
            tx.vout.emplace_back(0, CScript() << OP_RETURN << data);
            continue;
        }
        const CQuenaryAddress address(names[i]);
        if (!address.IsValid()) {
            throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid Kova address: " + names[i]);
        }
        if (!addresses.insert(address).second) {
            throw JSONRPCError(RPC_INVALID_PARAMETER,
                               "Invalid parameter, duplicated address: " + names[i]);
        }
        tx.vout.emplace_back(AmountFromValue(value), GetScriptForDestination(address.Get()));
    }
    return EncodeHexTx(tx);
}

// Whether a block holds the transaction, as far as its unspent outputs tell.
static bool IsInChain(const uint256& txid)
{
    // A block that was disconnected leaves empty records without a height in the cache.
    const CCoins* coins = pcoinsTip->AccessCoins(txid);
    return coins && coins->nHeight > 0;
}

static void SubmitToPool(const CTransaction& tx, bool fAllowHighFees)
{
    CValidationState state;
    bool missingInputs = false;
    if (AcceptToMemoryPool(mempool, state, tx, false, &missingInputs, false, !fAllowHighFees)) {
        return;
    }
    if (state.IsInvalid()) {
        throw JSONRPCError(RPC_VERIFY_REJECTED, tinyformat::format("%i: %s", state.GetRejectCode(),
                                                                   state.GetRejectReason()));
    }
    throw JSONRPCError(RPC_VERIFY_ERROR,
                       missingInputs ? "Missing inputs" : state.GetRejectReason());
}

static void SubmitLockRequest(const CTransaction& tx, bool fAllowHighFees, CConnman& connman)
{
    if (!CanRequestLock(tx) || !ProcessLockRequest(tx, connman)) {
        throw JSONRPCError(RPC_VERIFY_ERROR,
                           "Not a valid Quicklock transaction, see debug.log for more info");
    }
    try {
        SubmitToPool(tx, fAllowHighFees);
    } catch (...) {
        ForgetLockRequest(tx);
        throw;
    }
    AcceptLockRequest(tx, connman);
}

static UniValue sendrawtransaction(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 3) {
        throw std::runtime_error(
            "sendrawtransaction \"hexstring\" ( allowhighfees quicklock )\n"
            "\nSends a signed transaction to the network.\n"
            "\nArguments:\n"
            "1. \"hexstring\"      (string, required) The transaction as hex\n"
            "2. allowhighfees    (boolean, optional, default=false) Send it even with a fee that "
            "looks like a mistake\n"
            "3. quicklock        (boolean, optional, default=false) Ask the masternodes to lock it "
            "at once, unless it waits in the memory pool already or locks are switched off\n"
            "\nResult:\n"
            "\"hex\"    (string) The transaction id\n"
            "\nExamples:\n" +
            HelpExampleCli("sendrawtransaction", "\"signedhex\"") +
            HelpExampleRpc("sendrawtransaction", "\"signedhex\""));
    }
    LOCK(cs_main);
    RPCTypeCheck(params, {UniValue::VSTR, UniValue::VBOOL, UniValue::VBOOL});
    CTransaction tx;
    if (!DecodeHexTx(tx, params[0].get_str())) {
        throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "TX decode failed");
    }
    const uint256& txid = tx.GetHash();
    const bool allowHighFees = params.size() > 1 && params[1].get_bool();
    const bool lock = params.size() > 2 && params[2].get_bool();

    if (IsInChain(txid)) {
        throw JSONRPCError(RPC_VERIFY_ALREADY_IN_CHAIN, "transaction already in block chain");
    }
    CConnman& connman = EnsureConnman();
    // Sent again, a transaction that waits in the pool only goes out once more.
    if (!mempool.exists(txid)) {
        if (lock && quicklock.IsAvailable()) {
            SubmitLockRequest(tx, allowHighFees, connman);
        } else {
            SubmitToPool(tx, allowHighFees);
        }
        GetMainSignals().ResetRequestCount(txid);
        OfferTransaction(txid);
    }
    connman.RelayTransaction(tx);
    return txid.GetHex();
}

static const CRPCCommand commands[] = {
    {"rawtransactions", "createrawtransaction", createrawtransaction, true, {.json = At(0, 1, 2)}},
    {"rawtransactions", "decoderawtransaction", decoderawtransaction, true},
    {"rawtransactions", "decodescript", decodescript, true},
    {"rawtransactions", "getrawtransaction", getrawtransaction, true, {.json = At(1)}},
    {"rawtransactions", "sendrawtransaction", sendrawtransaction, false, {.json = At(1, 2)}},
};
static const RPCCommandRegistration registration(commands);
