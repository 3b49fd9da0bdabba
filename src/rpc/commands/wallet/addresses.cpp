// The wallet's addresses: new ones, the accounts that they are filed under, and messages signed
// with their keys.
#include "chain/chain.h"
#include "keys/address.h"
#include "keys/message_signer.h"
#include "keys/networktexts.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/standard.h"
#include "util/strencodings.h"
#include "wallet/groupings.h"
#include "wallet/storage/walletdb.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <stdexcept>

namespace
{
[[noreturn]] void FailForLackOfKeys()
{
    throw JSONRPCError(RPC_WALLET_KEYPOOL_RAN_OUT,
                       "Error: Keypool ran out, please call keypoolrefill first");
}

CPubKey TakeReceivingKey(const std::string& account)
{
    CPubKey key;
    if (!pwalletMain->GetKeyFromPool(key, false)) FailForLackOfKeys();
    FileUnderAccount(key.GetID(), account);
    return key;
}

bool WasPaid(const CPubKey& key)
{
    const CScript script = GetScriptForDestination(key.GetID());
    return std::any_of(
        pwalletMain->mapWallet.begin(), pwalletMain->mapWallet.end(), [&](const auto& item) {
            const std::vector<CTxOut>& outputs = item.second.vout;
            return std::any_of(outputs.begin(), outputs.end(),
                               [&](const CTxOut& out) { return out.scriptPubKey == script; });
        });
}

// The address that an account shows at present. It changes once it was paid, or when forced.
CQuenaryAddress GetAccountAddress(const std::string& account, bool forceNew)
{
    CWalletDB walletdb(pwalletMain->strWalletFile);
    CAccount record;
    walletdb.ReadAccount(account, record);
    if (forceNew || !record.vchPubKey.IsValid() || WasPaid(record.vchPubKey) ||
        !pwalletMain->HaveKey(record.vchPubKey.GetID())) {
        record.vchPubKey = TakeReceivingKey(account);
        if (!walletdb.WriteAccount(account, record)) {
            throw JSONRPCError(RPC_WALLET_ERROR,
                               "Error: The account could not be stored in the wallet");
        }
    }
    return CQuenaryAddress(record.vchPubKey.GetID());
}
}  // namespace

static UniValue getnewaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 1) {
        throw std::runtime_error(
            "getnewaddress ( \"account\" )\n"
            "\nReturns a new address for receiving payments.\n"
            "\nArguments:\n"
            "1. \"account\"    (string, optional, default=\"\") DEPRECATED. The account to file it "
            "under, which need not exist yet\n"
            "\nResult:\n"
            "\"kovaaddress\"    (string) The new address\n"
            "\nExamples:\n" +
            HelpExampleCli("getnewaddress", "") + HelpExampleRpc("getnewaddress", ""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const std::string account = params.empty() ? "" : AccountFromValue(params[0]);
    if (!pwalletMain->IsLocked(true)) pwalletMain->TopUpKeyPool();
    return CQuenaryAddress(TakeReceivingKey(account).GetID()).ToString();
}

static UniValue getaccountaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getaccountaddress \"account\"\n"
            "\nDEPRECATED. Returns the address at which an account receives payments at present. "
            "Once it was paid, the next call returns another.\n"
            "\nArguments:\n"
            "1. \"account\"    (string, required) The account, \"\" for the default account; it is "
            "created when it does not exist\n"
            "\nResult:\n"
            "\"kovaaddress\"    (string) The address\n"
            "\nExamples:\n" +
            HelpExampleCli("getaccountaddress", "\"myaccount\"") +
            HelpExampleRpc("getaccountaddress", "\"myaccount\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    return GetAccountAddress(AccountFromValue(params[0]), false).ToString();
}

static UniValue getrawchangeaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() > 1) {
        throw std::runtime_error(
            "getrawchangeaddress\n"
            "\nReturns a new address for the change of a raw transaction, not for payments.\n"
            "\nResult:\n"
            "\"address\"    (string) The address\n"
            "\nExamples:\n" +
            HelpExampleCli("getrawchangeaddress", "") + HelpExampleRpc("getrawchangeaddress", ""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    if (!pwalletMain->IsLocked(true)) pwalletMain->TopUpKeyPool();
    CReserveKey reserved(pwalletMain);
    CPubKey key;
    if (!reserved.GetReservedKey(key, true)) FailForLackOfKeys();
    reserved.KeepKey();
    return CQuenaryAddress(key.GetID()).ToString();
}

static UniValue setaccount(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "setaccount \"kovaaddress\" \"account\"\n"
            "\nDEPRECATED. Files an address of the wallet under an account.\n"
            "\nArguments:\n"
            "1. \"kovaaddress\"    (string, required) The address\n"
            "2. \"account\"        (string, optional, default=\"\") The account\n"
            "\nExamples:\n" +
            HelpExampleCli("setaccount", "\"address\" \"tabby\"") +
            HelpExampleRpc("setaccount", "\"address\", \"tabby\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const CTxDestination destination = DestinationFromValue(params[0]);
    const std::string account = params.size() > 1 ? AccountFromValue(params[1]) : "";
    if (IsMine(*pwalletMain, destination) == MINE_NO) {
        throw JSONRPCError(RPC_MISC_ERROR, "setaccount can only be used with own address");
    }
    if (const CAddressBookData* entry = pwalletMain->addressBook.Find(destination)) {
        // The account that loses its current address gets a new one.
        const std::string oldAccount = entry->name;
        if (GetAccountAddress(oldAccount, false) == CQuenaryAddress(destination)) {
            GetAccountAddress(oldAccount, true);
        }
    }
    FileUnderAccount(destination, account);
    return NullUniValue;
}

static UniValue getaccount(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getaccount \"kovaaddress\"\n"
            "\nDEPRECATED. Returns the account that an address is filed under.\n"
            "\nArguments:\n"
            "1. \"kovaaddress\"    (string, required) The address\n"
            "\nResult:\n"
            "\"accountname\"    (string) The account\n"
            "\nExamples:\n" +
            HelpExampleCli("getaccount", "\"address\"") +
            HelpExampleRpc("getaccount", "\"address\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    return pwalletMain->addressBook.AccountOf(DestinationFromValue(params[0]));
}

static UniValue getaddressesbyaccount(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "getaddressesbyaccount \"account\"\n"
            "\nDEPRECATED. Returns the addresses that are filed under an account, also those of "
            "others: validateaddress tells which are the wallet's own.\n"
            "\nArguments:\n"
            "1. \"account\"    (string, required) The account\n"
            "\nResult:\n"
            "[\n"
            "  \"kovaaddress\"    (string) An address\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("getaddressesbyaccount", "\"tabby\"") +
            HelpExampleRpc("getaddressesbyaccount", "\"tabby\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const std::string account = AccountFromValue(params[0]);
    UniValue addresses(UniValue::VARR);
    for (const CTxDestination& destination :
         pwalletMain->addressBook.GetAccountAddresses(account)) {
        addresses.push_back(CQuenaryAddress(destination).ToString());
    }
    return addresses;
}

static UniValue listaddressgroupings(const UniValue&, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp) {
        throw std::runtime_error(
            "listaddressgroupings\n"
            "\nLists the wallet's addresses in groups. Anybody can see that those of one group "
            "have "
            "one owner, since they were inputs or change of the same transactions.\n"
            "\nResult:\n"
            "[\n"
            "  [\n"
            "    [\n"
            "      \"kovaaddress\",    (string) The address\n"
            "      amount,           (numeric) The amount in " +
            CURRENCY_UNIT +
            "\n"
            "      \"account\"         (string, optional) DEPRECATED. The account\n"
            "    ]\n"
            "    ,...\n"
            "  ]\n"
            "  ,...\n"
            "]\n"
            "\nExamples:\n" +
            HelpExampleCli("listaddressgroupings", "") +
            HelpExampleRpc("listaddressgroupings", ""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    const std::map<CTxDestination, CAmount> balances = GetAddressBalances(*pwalletMain);
    UniValue groups(UniValue::VARR);
    for (const std::set<CTxDestination>& grouping : GetAddressGroupings(*pwalletMain)) {
        UniValue group(UniValue::VARR);
        for (const CTxDestination& destination : grouping) {
            UniValue address(UniValue::VARR);
            address.push_back(CQuenaryAddress(destination).ToString());
            const auto balance = balances.find(destination);
            address.push_back(ValueFromAmount(balance == balances.end() ? 0 : balance->second));
            const CAddressBookData* entry = pwalletMain->addressBook.Find(destination);
            if (entry) address.push_back(entry->name);
            group.push_back(address);
        }
        groups.push_back(group);
    }
    return groups;
}

static UniValue signmessage(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 2) {
        throw std::runtime_error(
            "signmessage \"kovaaddress\" \"message\"\n"
            "\nSigns a message with the private key of an address. Texts that the network would "
            "read as records of a masternode are refused.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"kovaaddress\"    (string, required) The address\n"
            "2. \"message\"        (string, required) The message\n"
            "\nResult:\n"
            "\"signature\"    (string) The signature in base 64\n"
            "\nExamples:\n" +
            HelpExampleCli("signmessage", "\"address\" \"my message\"") +
            HelpExampleCli("verifymessage", "\"address\" \"signature\" \"my message\"") +
            HelpExampleRpc("signmessage", "\"address\", \"my message\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureWalletIsUnlocked();
    const CQuenaryAddress address(params[0].get_str());
    const std::string& message = params[1].get_str();
    if (!address.IsValid()) throw JSONRPCError(RPC_TYPE_ERROR, "Invalid address");
    CKeyID id;
    if (!address.GetKeyID(id)) {
        throw JSONRPCError(RPC_TYPE_ERROR, "Address does not refer to key");
    }
    if (IsNetworkText(message)) {
        throw JSONRPCError(
            RPC_INVALID_PARAMETER,
            "This text is not signed: the network would read it as a record of a "
            "masternode, and whoever wrote it could take over yours and its rewards");
    }
    CKey key;
    if (!pwalletMain->GetKey(id, key)) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Private key not available");
    }
    std::vector<unsigned char> signature;
    if (!CMessageSigner::SignMessage(message, signature, key)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Sign failed");
    }
    return EncodeBase64(signature.data(), signature.size());
}

static const CRPCCommand commands[] = {
    {"wallet", "getaccount", getaccount, true},
    {"wallet", "getaccountaddress", getaccountaddress, true},
    {"wallet", "getaddressesbyaccount", getaddressesbyaccount, true},
    {"wallet", "getnewaddress", getnewaddress, true},
    {"wallet", "getrawchangeaddress", getrawchangeaddress, true},
    {"wallet", "listaddressgroupings", listaddressgroupings, false},
    {"wallet", "setaccount", setaccount, true},
    {"wallet", "signmessage", signmessage, true},
};
static const RPCCommandRegistration registration(commands);
