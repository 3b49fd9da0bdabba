// Signing transactions that were made elsewhere.
#include "chain/chain.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "script/interpreter.h"
#include "script/keystore.h"
#include "script/sign.h"
#include "serialize/streams.h"
#include "storage/databases.h"
#include "util/strencodings.h"
#include "wallet/wallet.h"

#include <optional>
#include <stdexcept>

namespace
{
// The scripts of the outputs that a transaction spends: those that the node knows, and those that
// the caller describes.
class SpentScripts
{
public:
    explicit SpentScripts(const CMutableTransaction& tx)
    {
        LOCK(mempool.cs_pool);
        const CCoinsViewMemPool view(pcoinsTip.get(), mempool);
        for (const CTxIn& in : tx.vin) {
            CCoins record;
            if (!records.contains(in.prevout.hash) && view.GetCoins(in.prevout.hash, record)) {
                records.emplace(in.prevout.hash, std::move(record));
            }
        }
    }

    // Null when the output is spent or unknown.
    const CScript* Find(const COutPoint& outpoint) const
    {
        const auto described = given.find(outpoint);
        if (described != given.end()) return &described->second;
        const auto record = records.find(outpoint.hash);
        if (record == records.end() || !record->second.IsAvailable(outpoint.n)) return nullptr;
        return &record->second.vout[outpoint.n].scriptPubKey;
    }

    void Add(const COutPoint& outpoint, const CScript& script) { given[outpoint] = script; }

private:
    std::map<uint256, CCoins> records;
    std::map<COutPoint, CScript> given;
};

std::vector<CMutableTransaction> ReadCopies(const std::vector<unsigned char>& bytes)
{
    CDataStream stream(bytes.begin(), bytes.end(), SER_NETWORK, PROTOCOL_VERSION);
    std::vector<CMutableTransaction> copies;
    while (!stream.empty()) {
        try {
            stream >> copies.emplace_back();
        } catch (const std::exception&) {
            throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "TX decode failed");
        }
    }
    return copies;
}

void AddKeys(const UniValue& secrets, CBasicKeyStore& keys)
{
    for (const UniValue& value : secrets.getValues()) {
        CQuenarySecret secret;
        if (!secret.SetString(value.get_str())) {
            throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid private key");
        }
        const CKey key = secret.GetKey();
        if (!key.IsValid()) {
            throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Private key outside allowed range");
        }
        keys.AddKey(key);
    }
}

// With a key store the redeem script of the output goes there.
void AddSpentOutput(const UniValue& value, SpentScripts& scripts, CBasicKeyStore* keys)
{
    if (!value.isObject()) {
        throw JSONRPCError(RPC_DESERIALIZATION_ERROR,
                           "expected object with {\"txid'\",\"vout\",\"scriptPubKey\"}");
    }
    std::map<std::string, UniValue::VType> members = {
        {"txid", UniValue::VSTR}, {"vout", UniValue::VNUM}, {"scriptPubKey", UniValue::VSTR}};
    RPCTypeCheckObj(value, members);
    const uint256 txid = ParseHashO(value, "txid");
    const int n = find_value(value, "vout").get_int();
    if (n < 0) throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "vout must be positive");
    const std::vector<unsigned char> bytes = ParseHexO(value, "scriptPubKey");
    const CScript script(bytes.begin(), bytes.end());

    const COutPoint outpoint(txid, n);
    const CScript* known = scripts.Find(outpoint);
    if (known && *known != script) {
        throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "Previous output scriptPubKey mismatch:\n" +
                                                          ScriptToAsmStr(*known) + "\nvs:\n" +
                                                          ScriptToAsmStr(script));
    }
    scripts.Add(outpoint, script);

    if (keys && script.IsPayToScriptHash()) {
        members["redeemScript"] = UniValue::VSTR;
        RPCTypeCheckObj(value, members);
        const auto redeemScript = ParseHexV(find_value(value, "redeemScript"), "redeemScript");
        keys->AddCScript(CScript(redeemScript.begin(), redeemScript.end()));
    }
}

int GetHashType(const UniValue& name)
{
    for (const auto& [type, typeName] : mapSigHashTypeNames) {
        if (typeName == name.get_str()) return type;
    }
    throw JSONRPCError(RPC_INVALID_PARAMETER, "Invalid sighash param");
}

UniValue InputErrorToJSON(const CTxIn& in, const std::string& message)
{
    UniValue error(UniValue::VOBJ);
    PushKey(error, "txid", in.prevout.hash.GetHex());
    PushKey(error, "vout", in.prevout.n);
    PushKey(error, "scriptSig", HexStr(in.scriptSig));
    PushKey(error, "sequence", in.nSequence);
    PushKey(error, "error", message);
    return error;
}

// Signs the first copy and joins the signatures of all. Gives what is still missing.
UniValue SignInputs(std::vector<CMutableTransaction>& copies, const SpentScripts& scripts,
                    const CKeyStore& keys, int hashType)
{
    UniValue errors(UniValue::VARR);
    CMutableTransaction& tx = copies[0];
    // Signatures do not cover the input scripts, so one copy and one hasher serve all inputs.
    const CTransaction signedTx(tx);
    const SignatureHasher hasher(signedTx);
    for (unsigned int i = 0; i < tx.vin.size(); ++i) {
        CTxIn& in = tx.vin[i];
        const CScript* spent = scripts.Find(in.prevout);
        if (!spent) {
            errors.push_back(InputErrorToJSON(in, "Input not found or already spent"));
            continue;
        }
        const TransactionSignatureCreator creator(&keys, &signedTx, i, hashType, &hasher);
        CScript script;
        const bool single = (hashType & ~SIGHASH_ANYONECANPAY) == SIGHASH_SINGLE;
        // Without an output of its own such an input would sign a constant.
        if (!single || i < tx.vout.size()) ProduceSignature(creator, *spent, script);
        for (const CMutableTransaction& copy : copies) {
            if (i >= copy.vin.size()) continue;
            script = CombineSignatures(*spent, creator.Checker(), script, copy.vin[i].scriptSig);
        }
        in.scriptSig = script;
        ScriptError_t error = SCRIPT_ERR_NONE;
        if (!VerifyScript(script, *spent, STANDARD_VERIFY_FLAGS, creator.Checker(), &error)) {
            errors.push_back(InputErrorToJSON(in, ScriptErrorString(error)));
        }
    }
    return errors;
}
}  // namespace

static UniValue signrawtransaction(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 4) {
        throw std::runtime_error(
            "signrawtransaction \"hexstring\" ( "
            "[{\"txid\":\"id\",\"vout\":n,\"scriptPubKey\":\"hex\",\"redeemScript\":\"hex\"},...] "
            "[\"privatekey1\",...] sighashtype )\n"
            "\nSigns the inputs of a transaction, with the wallet's keys or with the given "
            "ones.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"hexstring\"       (string, required) The transaction as hex. Copies of it with "
            "other "
            "signatures may follow; all signatures are joined\n"
            "2. \"prevtxs\"         (array, optional) Outputs that it spends and that the node "
            "does "
            "not know yet\n"
            "     [\n"
            "       {\n"
            "         \"txid\" : \"id\",             (string, required) The transaction id\n"
            "         \"vout\" : n,                (numeric, required) The output number\n"
            "         \"scriptPubKey\" : \"hex\",    (string, required) The output's script\n"
            "         \"redeemScript\" : \"hex\"     (string) The script behind a script address; "
            "required when keys are given\n"
            "       }\n"
            "       ,...\n"
            "    ]\n"
            "3. \"privatekeys\"     (array, optional) The private keys; when given, no others are "
            "used\n"
            "    [ \"privatekey\", ... ]\n"
            "4. \"sighashtype\"     (string, optional, default=ALL) What the signatures cover: "
            "ALL, "
            "NONE, SINGLE, ALL|ANYONECANPAY, NONE|ANYONECANPAY or SINGLE|ANYONECANPAY\n"
            "\nResult:\n"
            "{\n"
            "  \"hex\" : \"value\",       (string) The transaction with its signatures as hex\n"
            "  \"complete\" : xx,       (boolean) Whether every input is signed\n"
            "  \"errors\" : [           (array) The inputs that are not\n"
            "    {\n"
            "      \"txid\" : \"hash\",       (string) The transaction that is spent\n"
            "      \"vout\" : n,            (numeric) The output number\n"
            "      \"scriptSig\" : \"hex\",   (string) The script so far\n"
            "      \"sequence\" : n,        (numeric) The sequence number\n"
            "      \"error\" : \"text\"       (string) What is wrong\n"
            "    }\n"
            "    ,...\n"
            "  ]\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("signrawtransaction", "\"myhex\"") +
            HelpExampleRpc("signrawtransaction", "\"myhex\""));
    }
    LOCK(cs_main);
    const auto walletLock = LockWallet();
    RPCTypeCheck(params, {UniValue::VSTR, UniValue::VARR, UniValue::VARR, UniValue::VSTR}, true);
    const auto isGiven = [&params](size_t i) { return params.size() > i && !params[i].isNull(); };

    std::vector<CMutableTransaction> copies = ReadCopies(ParseHexV(params[0], "argument 1"));
    SpentScripts scripts(copies[0]);

    CBasicKeyStore givenKeys;
    const bool hasKeys = isGiven(2);
    if (hasKeys) {
        AddKeys(params[2], givenKeys);
    } else if (pwalletMain) {
        EnsureWalletIsUnlocked();
    }
    if (isGiven(1)) {
        for (const UniValue& output : params[1].getValues()) {
            AddSpentOutput(output, scripts, hasKeys ? &givenKeys : nullptr);
        }
    }
    const int hashType = isGiven(3) ? GetHashType(params[3]) : SIGHASH_ALL;

    const bool useWallet = !hasKeys && pwalletMain;
    std::optional<CWallet::SigningRun> run;
    if (useWallet) run.emplace(*pwalletMain);
    const UniValue errors =
        SignInputs(copies, scripts,
                   useWallet ? static_cast<const CKeyStore&>(*pwalletMain) : givenKeys, hashType);

    UniValue result(UniValue::VOBJ);
    PushKey(result, "hex", EncodeHexTx(copies[0]));
    PushKey(result, "complete", errors.empty());
    if (!errors.empty()) PushKey(result, "errors", errors);
    return result;
}

static const CRPCCommand commands[] = {
    {"rawtransactions",
     "signrawtransaction",
     signrawtransaction,
     false,
     {.json = At(1, 2), .secret = 2}},
};
static const RPCCommandRegistration registration(commands);
