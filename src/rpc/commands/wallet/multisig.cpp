// Addresses of the wallet whose coins only several keys together can spend.
#include "rpc/commands/transactions/multisig.h"
#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "wallet/wallet.h"

#include <stdexcept>

static UniValue addmultisigaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 2 || params.size() > 3) {
        throw std::runtime_error(
            "addmultisigaddress nrequired [\"key\",...] ( \"account\" )\n"
            "\nAdds an address to the wallet whose coins only several keys together can spend.\n"
            "The wallet shows payments to it only when it has all of the keys. With some of them, "
            "call importaddress with the address as well.\n"
            "\nArguments:\n"
            "1. nrequired       (numeric, required) The number of signatures that it takes\n"
            "2. \"keysobject\"    (array, required) The keys\n"
            "     [\n"
            "       \"key\"        (string) A public key as hex, or an address of the wallet\n"
            "       ,...\n"
            "     ]\n"
            "3. \"account\"       (string, optional, default=\"\") DEPRECATED. The account to file "
            "it under\n"
            "\nResult:\n"
            "\"kovaaddress\"    (string) The address\n"
            "\nExamples:\n" +
            HelpExampleCli("addmultisigaddress", "2 \"[\\\"key1\\\",\\\"key2\\\"]\"") +
            HelpExampleRpc("addmultisigaddress", "2, [\"key1\",\"key2\"]"));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const std::string given = params.size() > 2 ? AccountFromValue(params[2]) : "";
    const CScript script = _createmultisig_redeemScript(params);
    const CScriptID id(script);
    const std::string account = AccountFor(id, given);
    // Without the stored script, coins sent there could not be spent after a restart.
    if (!pwalletMain->AddCScript(script) || !pwalletMain->SetAddressBook(id, account, "send")) {
        throw JSONRPCError(RPC_WALLET_ERROR,
                           "Error: The address could not be stored in the wallet");
    }
    pwalletMain->MarkDirty();  // it may have been paid before
    return CQuenaryAddress(id).ToString();
}

static const CRPCCommand commands[] = {
    {"wallet", "addmultisigaddress", addmultisigaddress, true, {.json = At(0, 1)}},
};
static const RPCCommandRegistration registration(commands);
