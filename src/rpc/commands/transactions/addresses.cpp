// Addresses, and who signed a message.
#include "chain/chain.h"
#include "keys/address.h"
#include "keys/message_signer.h"
#include "rpc/commands/transactions/multisig.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/ismine.h"
#include "script/standard.h"
#include "util/strencodings.h"
#include "wallet/wallet.h"

#include <stdexcept>

namespace
{
// Appends what is known of a destination; most of it comes from the wallet.
class DescribeAddressVisitor
{
public:
    explicit DescribeAddressVisitor(UniValue& result) : result(result) {}

    void operator()(const CNoDestination&) const {}

    void operator()(const CKeyID& id) const
    {
        PushKey(result, "isscript", false);
        CPubKey key;
        if (!pwalletMain || !pwalletMain->GetPubKey(id, key)) return;
        PushKey(result, "pubkey", HexStr(key));
        PushKey(result, "iscompressed", key.IsCompressed());
    }

    void operator()(const CScriptID& id) const
    {
        PushKey(result, "isscript", true);
        CScript script;
        if (!pwalletMain || !pwalletMain->GetCScript(id, script)) return;
        txnouttype type;
        std::vector<CTxDestination> destinations;
        int required = 0;
        if (!ExtractDestinations(script, type, destinations, required)) destinations.clear();
        PushKey(result, "script", GetTxnOutputType(type));
        PushKey(result, "hex", HexStr(script));
        UniValue addresses(UniValue::VARR);
        for (const CTxDestination& destination : destinations) {
            addresses.push_back(CQuenaryAddress(destination).ToString());
        }
        PushKey(result, "addresses", addresses);
        if (type == TXOUT_MULTISIG) PushKey(result, "sigsrequired", required);
    }

private:
    UniValue& result;
};

void PushHDPath(const CTxDestination& destination, UniValue& result)
{
    const auto* id = std::get_if<CKeyID>(&destination);
    if (!id) return;
    const auto key = pwalletMain->mapHdPubKeys.find(*id);
    CHDChain chain;
    if (key == pwalletMain->mapHdPubKeys.end() || !pwalletMain->GetHDChain(chain)) return;
    PushKey(result, "hdkeypath", key->second.GetKeyPath());
    PushKey(result, "hdchainid", chain.GetID().GetHex());
}
}  // namespace

static UniValue validateaddress(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "validateaddress \"kovaaddress\"\n"
            "\nReturns whether an address is valid, and what the wallet knows of it.\n"
            "\nArguments:\n"
            "1. \"kovaaddress\"    (string, required) The address\n"
            "\nResult:\n"
            "{\n"
            "  \"isvalid\" : xx,            (boolean) Whether it is valid; if not, nothing "
            "follows\n"
            "  \"address\" : \"address\",     (string) The address\n"
            "  \"scriptPubKey\" : \"hex\",    (string) The script that pays it\n"
            "  \"ismine\" : xx,             (boolean) Whether the wallet can spend from it\n"
            "  \"iswatchonly\" : xx,        (boolean) Whether the wallet only watches it\n"
            "  \"isscript\" : xx,           (boolean) Whether it stands for a script\n"
            "  \"pubkey\" : \"hex\",          (string) The public key\n"
            "  \"iscompressed\" : xx,       (boolean) Whether that is compressed\n"
            "  \"script\" : \"type\",         (string) The kind of the script behind the address\n"
            "  \"hex\" : \"hex\",             (string) That script\n"
            "  \"addresses\" : [ ... ],     (array) The addresses in it\n"
            "  \"sigsrequired\" : n,        (numeric) The signatures that it requires\n"
            "  \"account\" : \"account\",     (string) The label\n"
            "  \"hdkeypath\" : \"path\",      (string) The place of the key in the wallet's tree\n"
            "  \"hdchainid\" : \"hash\"       (string) The id of that tree\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("validateaddress", "\"address\"") +
            HelpExampleRpc("validateaddress", "\"address\""));
    }
    LOCK(cs_main);
    const auto walletLock = LockWallet();
    const CQuenaryAddress address(params[0].get_str());
    UniValue result(UniValue::VOBJ);
    PushKey(result, "isvalid", address.IsValid());
    if (!address.IsValid()) return result;

    const CTxDestination destination = address.Get();
    const isminetype mine = pwalletMain ? IsMine(*pwalletMain, destination) : MINE_NO;
    PushKey(result, "address", address.ToString());
    PushKey(result, "scriptPubKey", HexStr(GetScriptForDestination(destination)));
    PushKey(result, "ismine", (mine & MINE_SPENDABLE) != 0);
    PushKey(result, "iswatchonly", (mine & MINE_WATCH_ONLY) != 0);
    std::visit(DescribeAddressVisitor(result), destination);
    if (!pwalletMain) return result;
    if (const CAddressBookData* entry = pwalletMain->addressBook.Find(destination)) {
        PushKey(result, "account", entry->name);
    }
    PushHDPath(destination, result);
    return result;
}

static UniValue createmultisig(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "createmultisig nrequired [\"key\",...]\n"
            "\nMakes an address whose coins only several keys together can spend.\n"
            "\nArguments:\n"
            "1. nrequired    (numeric, required) The number of signatures that it takes\n"
            "2. \"keys\"       (array, required) The keys\n"
            "     [\n"
            "       \"key\"     (string) A public key as hex, or an address of the wallet\n"
            "       ,...\n"
            "     ]\n"
            "\nResult:\n"
            "{\n"
            "  \"address\" : \"address\",       (string) The address\n"
            "  \"redeemScript\" : \"script\"    (string) The script that spending takes, as hex\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("createmultisig", "2 \"[\\\"key1\\\",\\\"key2\\\"]\"") +
            HelpExampleRpc("createmultisig", "2, [\"key1\",\"key2\"]"));
    }
    const CScript script = _createmultisig_redeemScript(params);
    UniValue result(UniValue::VOBJ);
    PushKey(result, "address", CQuenaryAddress(CScriptID(script)).ToString());
    PushKey(result, "redeemScript", HexStr(script));
    return result;
}

static UniValue verifymessage(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 3) {
        throw std::runtime_error(
            "verifymessage \"kovaaddress\" \"signature\" \"message\"\n"
            "\nChecks who signed a message.\n"
            "\nArguments:\n"
            "1. \"kovaaddress\"    (string, required) The address that is said to have signed\n"
            "2. \"signature\"      (string, required) The answer of signmessage\n"
            "3. \"message\"        (string, required) The message\n"
            "\nResult:\n"
            "true|false    (boolean) Whether the signature is the address's\n"
            "\nExamples:\n" +
            HelpExampleCli("verifymessage", "\"address\" \"signature\" \"my message\"") +
            HelpExampleRpc("verifymessage", "\"address\", \"signature\", \"my message\""));
    }
    LOCK(cs_main);
    const CQuenaryAddress address(params[0].get_str());
    const std::string& signatureText = params[1].get_str();
    const std::string& message = params[2].get_str();
    if (!address.IsValid()) throw JSONRPCError(RPC_TYPE_ERROR, "Invalid address");
    CKeyID id;
    if (!address.GetKeyID(id)) {
        throw JSONRPCError(RPC_TYPE_ERROR, "Address does not refer to key");
    }
    bool malformed = false;
    const auto signature = DecodeBase64(signatureText.c_str(), &malformed);
    // Text behind a zero byte would go unread.
    if (malformed || signatureText.find('\0') != std::string::npos) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Malformed base64 encoding");
    }
    std::string error;
    return CMessageSigner::VerifyMessage(id, signature, message, error);
}

static const CRPCCommand commands[] = {
    {"util", "createmultisig", createmultisig, true, {.json = At(0, 1)}},
    {"util", "validateaddress", validateaddress, true},
    {"util", "verifymessage", verifymessage, true},
};
static const RPCCommandRegistration registration(commands);
