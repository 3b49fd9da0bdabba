// Single keys, addresses and scripts from outside.
#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/importer.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/standard.h"
#include "util/strencodings.h"
#include "validation/disk/blockfiles.h"
#include "wallet/wallet.h"

#include <stdexcept>

namespace
{
const char* const RESCAN_NOTE =
    "\nNote: This call can take minutes to complete if rescan is true.\n";

// The optional parameters that the three commands have in common.
struct ImportOptions {
    explicit ImportOptions(const UniValue& params)
        : label(params.size() > 1 ? params[1].get_str() : ""),
          rescan(params.size() <= 2 || params[2].get_bool())
    {
        if (rescan && fPruneMode) {
            throw JSONRPCError(RPC_WALLET_ERROR, "Rescan is disabled in pruned mode");
        }
    }

    std::string label;
    bool rescan;
};

void ImportAddress(const CQuenaryAddress& address, const ImportOptions& options);

// Watches the output script. A redeem script is stored as well, and its address watched.
void ImportScript(const CScript& script, const ImportOptions& options, bool isRedeemScript)
{
    if (!isRedeemScript && IsMine(*pwalletMain, script) == MINE_SPENDABLE) {
        throw JSONRPCError(
            RPC_WALLET_ERROR,
            "The wallet already contains the private key for this address or script");
    }
    if (options.rescan) pwalletMain->NoteUnscanned(0);
    // Also what is known already: it may be in memory only, after a write that failed.
    if (!pwalletMain->AddWatchOnly(script)) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Error adding address to wallet");
    }
    if (!isRedeemScript) return;
    if (!pwalletMain->AddCScript(script)) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Error adding p2sh redeemScript to wallet");
    }
    ImportAddress(CQuenaryAddress(CScriptID(script)), options);
}

void ImportAddress(const CQuenaryAddress& address, const ImportOptions& options)
{
    ImportScript(GetScriptForDestination(address.Get()), options, false);
    FileUnderAccount(address.Get(), AccountFor(address.Get(), options.label));
}

void ImportSecret(const std::string& text, const ImportOptions& options)
{
    CQuenarySecret secret;
    if (!secret.SetString(text)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid private key encoding");
    }
    const CKey key = secret.GetKey();
    if (!key.IsValid()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Private key outside allowed range");
    }

    const CKeyID id = key.GetPubKey().GetID();
    const std::string account = AccountFor(id, options.label);
    if (pwalletMain->HaveKey(id)) {
        FileUnderAccount(id, account);
    } else {
        if (options.rescan) pwalletMain->NoteUnscanned(0);
        constexpr int64_t BEFORE_ALL_BLOCKS = 1;
        if (!pwalletMain->ImportKeys({{key, BEFORE_ALL_BLOCKS, account}})) {
            throw JSONRPCError(RPC_WALLET_ERROR, "Error adding key to wallet");
        }
    }
}

void RescanForWatched(const ImportOptions& options)
{
    if (!options.rescan) return;
    RescanFrom(0);
    pwalletMain->ReacceptWalletTransactions();
}
}  // namespace

static UniValue importprivkey(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.empty() || params.size() > 3) {
        throw std::runtime_error(
            "importprivkey \"kovaprivkey\" ( \"label\" rescan )\n"
            "\nAdds a private key (as returned by dumpprivkey) to the wallet. The words of an HD "
            "wallet do not lead to it, so make a new copy of the wallet afterwards.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"kovaprivkey\"    (string, required) The private key\n"
            "2. \"label\"          (string, optional, default=\"\") A label for its address\n"
            "3. rescan           (boolean, optional, default=true) Look for its transactions in "
            "the "
            "whole chain\n" +
            RESCAN_NOTE + "\nExamples:\n" + HelpExampleCli("dumpprivkey", "\"myaddress\"") +
            HelpExampleCli("importprivkey", "\"mykey\"") +
            HelpExampleCli("importprivkey", "\"mykey\" \"testing\" false") +
            HelpExampleRpc("importprivkey", "\"mykey\", \"testing\", false"));
    }
    pwalletMain->CheckKeys();  // a damaged key would pass for one that the wallet has
    const ImportOptions options = [&] {
        LOCK2(cs_main, pwalletMain->cs_wallet);
        EnsureWalletIsUnlocked();
        const std::string& text = params[0].get_str();
        ImportOptions given(params);
        ImportSecret(text, given);
        return given;
    }();
    if (options.rescan) RescanFrom(0);
    return NullUniValue;
}

static UniValue importaddress(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.empty() || params.size() > 4) {
        throw std::runtime_error(
            "importaddress \"address\" ( \"label\" rescan p2sh )\n"
            "\nAdds a script (in hex) or address that can be watched as if it were in the wallet "
            "but cannot be used to spend.\n"
            "\nArguments:\n"
            "1. \"script\"    (string, required) The address or the hex-encoded output script\n"
            "2. \"label\"     (string, optional, default=\"\") A label for the address\n"
            "3. rescan      (boolean, optional, default=true) Look for its transactions in the "
            "whole chain\n"
            "4. p2sh        (boolean, optional, default=false) Add the P2SH version of the script "
            "as well\n" +
            std::string(RESCAN_NOTE) +
            "If you have the full public key, you should call importpubkey instead of this.\n"
            "\nExamples:\n" +
            HelpExampleCli("importaddress", "\"myscript\"") +
            HelpExampleCli("importaddress", "\"myscript\" \"testing\" false") +
            HelpExampleRpc("importaddress", "\"myscript\", \"testing\", false"));
    }
    const ImportOptions options(params);
    const bool p2sh = FlagFromParams(params, 3);
    const std::string& text = params[0].get_str();

    const CQuenaryAddress address(text);
    if (address.IsValid() && p2sh) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY,
                           "Cannot use the p2sh flag with an address - use a script instead");
    }
    if (!address.IsValid() && !IsHex(text)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid Kova address or script");
    }
    {
        LOCK2(cs_main, pwalletMain->cs_wallet);
        if (address.IsValid()) {
            ImportAddress(address, options);
        } else {
            const std::vector<unsigned char> bytes = ParseHex(text);
            ImportScript(CScript(bytes.begin(), bytes.end()), options, p2sh);
        }
    }
    RescanForWatched(options);
    return NullUniValue;
}

static UniValue importpubkey(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.empty() || params.size() > 4) {
        throw std::runtime_error(
            "importpubkey \"pubkey\" ( \"label\" rescan )\n"
            "\nAdds a public key (in hex) that can be watched as if it were in the wallet but "
            "cannot be used to spend.\n"
            "\nArguments:\n"
            "1. \"pubkey\"    (string, required) The hex-encoded public key\n"
            "2. \"label\"     (string, optional, default=\"\") A label for its address\n"
            "3. rescan      (boolean, optional, default=true) Look for its transactions in the "
            "whole chain\n" +
            std::string(RESCAN_NOTE) + "\nExamples:\n" +
            HelpExampleCli("importpubkey", "\"mypubkey\"") +
            HelpExampleCli("importpubkey", "\"mypubkey\" \"testing\" false") +
            HelpExampleRpc("importpubkey", "\"mypubkey\", \"testing\", false"));
    }
    const ImportOptions options(params);
    const std::string& text = params[0].get_str();
    if (!IsHex(text)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Pubkey must be a hex string");
    }
    const CPubKey pubkey(ParseHex(text));
    if (!pubkey.IsFullyValid()) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Pubkey is not a valid public key");
    }

    {
        LOCK2(cs_main, pwalletMain->cs_wallet);
        ImportAddress(CQuenaryAddress(pubkey.GetID()), options);
        ImportScript(GetScriptForRawPubKey(pubkey), options, false);
    }
    RescanForWatched(options);
    return NullUniValue;
}

static const CRPCCommand commands[] = {
    {"wallet", "importaddress", importaddress, true, {.json = At(2, 3)}},
    {"wallet", "importprivkey", importprivkey, true, {.json = At(2), .secret = 0}},
    {"wallet", "importpubkey", importpubkey, true, {.json = At(2)}},
};
static const RPCCommandRegistration registration(commands);
