// The coins that the wallet can spend, and paying for raw transactions with them.
#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/json/rows.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "script/standard.h"
#include "util/strencodings.h"
#include "wallet/mixing/pledged.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <functional>
#include <set>
#include <stdexcept>

static UniValue CoinToJSON(const COutput& coin, const CTxDestination& destination)
{
    const CTxOut& out = coin.tx->vout[coin.i];
    UniValue entry(UniValue::VOBJ);
    PushKey(entry, "txid", coin.tx->GetHash().GetHex());
    PushKey(entry, "vout", coin.i);
    CQuenaryAddress address;
    if (address.Set(destination)) {
        PushKey(entry, "address", address.ToString());
        if (const CAddressBookData* known = pwalletMain->addressBook.Find(destination)) {
            PushKey(entry, "account", known->name);
        }
    }
    PushKey(entry, "scriptPubKey", HexStr(out.scriptPubKey));
    CScript redeemScript;
    const auto* scriptId = std::get_if<CScriptID>(&destination);
    if (scriptId && pwalletMain->GetCScript(*scriptId, redeemScript)) {
        PushKey(entry, "redeemScript", HexStr(redeemScript));
    }
    PushKey(entry, "amount", ValueFromAmount(out.nValue));
    PushKey(entry, "confirmations", coin.nDepth);
    PushKey(
        entry, "mw_rounds",
        pwalletMain->mixingRounds.GetOutpointMixwellRounds(COutPoint(coin.tx->GetHash(), coin.i)));
    PushKey(entry, "spendable", coin.fSpendable && !IsPledged(*coin.tx, coin.i));
    PushKey(entry, "solvable", coin.fSolvable);
    return entry;
}

static UniValue listunspent(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 3) {
        throw std::runtime_error(
            "listunspent ( minconf maxconf [\"address\",...] )\n"
            "\nLists the unspent outputs of the wallet with between minconf and maxconf "
            "confirmations, if wanted only those paid to some addresses.\n"
            "\nArguments:\n"
            "1. minconf          (numeric, optional, default=1) The least confirmations\n"
            "2. maxconf          (numeric, optional, default=9999999) The most confirmations\n"
            "3. \"addresses\"      (array, optional) The addresses\n"
            "    [\n"
            "      \"address\"     (string) An address\n"
            "      ,...\n"
            "    ]\n"
            "\nResult:\n"
            "[\n"
            "  {\n"
            "    \"txid\" : \"id\",             (string) The transaction id\n"
            "    \"vout\" : n,                (numeric) The index of the output\n"
            "    \"address\" : \"address\",     (string) The address, if it has one\n"
            "    \"account\" : \"account\",     (string) DEPRECATED. The account of the address\n"
            "    \"scriptPubKey\" : \"hex\",    (string) The output script\n"
            "    \"redeemScript\" : \"hex\",    (string) The script behind the address, if the "
            "wallet "
            "has it\n"
            "    \"amount\" : x.xxx,          (numeric) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "    \"confirmations\" : n,       (numeric) The confirmations\n"
            "    \"mw_rounds\" : n,           (numeric) The number of MW rounds\n"
            "    \"spendable\" : xx,          (boolean) Whether the wallet has the private keys, "
            "and "
            "no mixing session has just taken the coin\n"
            "    \"solvable\" : xx            (boolean) Whether it knows how to spend the output, "
            "keys "
            "aside\n"
            "  }\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("listunspent", "") +
            HelpExampleCli("listunspent", "6 9999999 \"[\\\"address1\\\",\\\"address2\\\"]\"") +
            HelpExampleRpc("listunspent", "6, 9999999, [\"address1\",\"address2\"]"));
    }
    RPCTypeCheck(params, {UniValue::VNUM, UniValue::VNUM, UniValue::VARR});
    const int minDepth = params.size() > 0 ? params[0].get_int() : 1;
    const int maxDepth = params.size() > 1 ? params[1].get_int() : 9999999;
    std::set<CTxDestination> filter;
    if (params.size() > 2) {
        for (const UniValue& address : params[2].getValues()) {
            AddDistinctAddress(address.get_str(), filter);
        }
    }

    LOCK2(cs_main, pwalletMain->cs_wallet);
    std::vector<COutput> coins;
    const CoinListing all{.unconfirmed = true, .zeroValue = true};
    if (filter.empty()) pwalletMain->AvailableCoins(coins, {}, all);
    for (const CTxDestination& wanted : filter) {
        const CQuenaryAddress address(wanted);
        std::vector<COutput> paid;
        pwalletMain->AvailableCoins(paid, {.from = &address}, all);
        coins.insert(coins.end(), paid.begin(), paid.end());
    }
    std::ranges::sort(coins, std::less(),
                      [](const COutput& coin) { return COutPoint(coin.tx->GetHash(), coin.i); });
    JSONRows result(UniValue::VARR);
    for (const COutput& coin : coins) {
        if (coin.nDepth < minDepth || coin.nDepth > maxDepth) continue;
        CTxDestination destination;
        ExtractDestination(coin.tx->vout[coin.i].scriptPubKey, destination);
        result.Add(CoinToJSON(coin, destination));
    }
    return result.Finish();
}

static UniValue fundrawtransaction(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "fundrawtransaction \"hexstring\" includeWatching\n"
            "\nAdds inputs to a transaction until they pay for its outputs and the fee, and one "
            "output for the change.\n"
            "The inputs that it has stay as they are, but may have to be signed again; those added "
            "are not signed. The wallet must know the transactions that its inputs spend.\n"
            "The wallet takes only standard outputs, and of addresses that stand for a script only "
            "those whose script it knows (\"solvable\" in listunspent). Of watched coins it takes "
            "those paid to public keys, to several keys together and to such scripts' addresses.\n"
            "The change goes to a new key of this wallet, also when the coins are only watched. "
            "Whoever wants it back where they came from replaces the address of that output before "
            "signing.\n"
            "A payment to one of the wallet's own addresses passes for change if it spends coins "
            "of that address, and no list shows it. Make such a payment with sendtoaddress.\n"
            "\nArguments:\n"
            "1. \"hexstring\"        (string, required) The transaction as hex\n"
            "2. includeWatching    (boolean, optional, default=false) Take watched coins, too\n"
            "\nResult:\n"
            "{\n"
            "  \"hex\" : \"data\",    (string) The transaction with its inputs as hex\n"
            "  \"changepos\" : n,   (numeric) The index of the change output, or -1\n"
            "  \"fee\" : x.xxx      (numeric) The fee in " +
            CURRENCY_UNIT +
            "\n"
            "}\n"
            "\nExamples:\n"
            "\nMake a transaction without inputs\n" +
            HelpExampleCli("createrawtransaction", "\"[]\" \"{\\\"myaddress\\\":0.01}\"") +
            "\nAdd inputs that pay for it\n" +
            HelpExampleCli("fundrawtransaction", "\"rawtransactionhex\"") + "\nSign it\n" +
            HelpExampleCli("signrawtransaction", "\"fundedtransactionhex\"") + "\nSend it\n" +
            HelpExampleCli("sendrawtransaction", "\"signedtransactionhex\""));
    }
    RPCTypeCheck(params, {UniValue::VSTR, UniValue::VBOOL});
    CTransaction original;
    if (!DecodeHexTx(original, params[0].get_str())) {
        throw JSONRPCError(RPC_DESERIALIZATION_ERROR, "TX decode failed");
    }
    if (original.vout.empty()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "TX must have at least one output");
    }
    CMutableTransaction tx(original);
    CAmount fee = 0;
    int changePosition = -1;
    std::string error;
    if (!pwalletMain->FundTransaction(tx, fee, changePosition, error, FlagFromParams(params, 1))) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, error);
    }
    UniValue result(UniValue::VOBJ);
    PushKey(result, "hex", EncodeHexTx(CTransaction(tx)));
    PushKey(result, "changepos", changePosition);
    PushKey(result, "fee", ValueFromAmount(fee));
    return result;
}

static const CRPCCommand commands[] = {
    {"rawtransactions", "fundrawtransaction", fundrawtransaction, false, {.json = At(1)}},
    {"wallet", "listunspent", listunspent, false, {.json = At(0, 1, 2)}},
};
static const RPCCommandRegistration registration(commands);
