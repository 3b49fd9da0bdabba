// Keys that another wallet program has exported.
#include "chain/chain.h"
#include "keys/address.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/importer.h"
#include "rpc/commands/wallet/keyfile.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "validation/disk/blockfiles.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

namespace
{
std::optional<CImportedKey> ParseSecret(std::string_view text)
{
    CQuenarySecret secret;
    if (!secret.SetString(text) || !secret.GetKey().IsValid()) return std::nullopt;
    return CImportedKey{secret.GetKey()};
}

// Lines of an address, a comma and the key, behind one that names these columns.
void ReadCSV(KeyFileReader& file, FoundKeys& keys)
{
    ForEachLine(file, [&](std::string_view line) {
        if (line.empty() || line == "address,private_key") return;
        line.remove_prefix(std::min(line.find(','), line.size() - 1) + 1);
        keys.Add(ParseSecret(line.substr(0, line.find(','))));
    });
}

// An object whose members have the addresses as names and the keys as values.
void ReadJSON(KeyFileReader& file, FoundKeys& keys)
{
    static constexpr size_t MAX_SIZE = 64 << 20;
    const ImportProgress progress;
    SecureString text;
    UniValue exported;
    if (!file.ReadAll(text, MAX_SIZE) || !exported.read(text.data(), text.size()) ||
        !exported.isObject()) {
        throw JSONRPCError(RPC_TYPE_ERROR, "Cannot parse Electrum wallet export file");
    }
    const std::vector<UniValue>& values = exported.getValues();
    for (size_t i = 0; i < values.size(); ++i) {
        progress.Show(static_cast<int>(i * 100 / values.size()));
        if (!values[i].isStr()) {
            keys.Add(std::nullopt);
            continue;
        }
        const std::string& secret = values[i].get_str();
        keys.Add(ParseSecret(secret));
        memory_cleanse(const_cast<char*>(secret.data()), secret.size());
    }
}

// Reads what the command is given, and stores the keys of the file.
void StoreKeysOf(const UniValue& params, FoundKeys& keys)
{
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureWalletIsUnlocked();
    const std::string& name = params[0].get_str();
    // Read first: a mistake here must not leave keys behind whose payments nobody looked for.
    const int index = params.size() > 1 ? params[1].get_int() : 0;
    if (index < 0) throw JSONRPCError(RPC_INVALID_PARAMETER, "Block height out of range");
    const size_t dot = name.rfind('.');
    if (dot == std::string::npos) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "File has no extension, should be .json or .csv");
    }
    const std::string extension = name.substr(dot + 1);
    if (extension != "json" && extension != "csv") {
        throw JSONRPCError(RPC_INVALID_PARAMETER,
                           "File has wrong extension, should be .json or .csv");
    }
    KeyFileReader file(name);
    if (!file.IsOpen()) {
        throw JSONRPCError(RPC_INVALID_PARAMETER, "Cannot open Electrum wallet export file");
    }

    extension == "csv" ? ReadCSV(file, keys) : ReadJSON(file, keys);
    const int tip = chainActive.Height();
    const int start = std::min(index, tip);
    LogPrintMessage("Rescanning %i blocks\n", tip - start + 1);
    keys.Store(start);
}
}  // namespace

static UniValue importelectrumwallet(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.empty() || params.size() > 2) {
        throw std::runtime_error(
            "importelectrumwallet \"filename\" ( index )\n"
            "\nImports the keys of an Electrum wallet export file (.csv or .json) and looks for "
            "their transactions.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"filename\"    (string, required) The export file, in csv or json format\n"
            "2. index         (numeric, optional, default=0) The height of the block from which on "
            "to look for transactions\n"
            "\nExamples:\n" +
            HelpExampleCli("importelectrumwallet", "\"test.csv\"") +
            HelpExampleCli("importelectrumwallet", "\"test.json\" 1000") +
            HelpExampleRpc("importelectrumwallet", "\"test.csv\"") +
            HelpExampleRpc("importelectrumwallet", "\"test.json\", 1000"));
    }
    if (fPruneMode) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Importing wallets is disabled in pruned mode");
    }
    FoundKeys keys;
    StoreKeysOf(params, keys);
    keys.FindPayments();
    return NullUniValue;
}

static const CRPCCommand commands[] = {
    {"wallet", "importelectrumwallet", importelectrumwallet, true, {.json = At(1)}},
};
static const RPCCommandRegistration registration(commands);
