// The wallet's secrets in the clear: files that hold all keys, single keys, and the HD seed.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "keys/address.h"
#include "rpc/commands/wallet/common.h"
#include "rpc/commands/wallet/dumpformat.h"
#include "rpc/commands/wallet/importer.h"
#include "rpc/commands/wallet/keyfile.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "util/version.h"
#include "validation/disk/blockfiles.h"
#include "wallet/keys/birthtimes.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <stdexcept>

namespace fs = std::filesystem;

namespace
{
const char* const CANNOT_OPEN = "Cannot open wallet dump file";
const char* const PROGRAM = "Kova Core";
constexpr std::string_view SEED = "# HD seed: ";

void WriteSecret(KeyFileWriter& file, std::string text)
{
    file.Write(text);
    memory_cleanse(text.data(), text.size());
}

// Where the links lead now. Others may change them before the dump is written, in /tmp for one.
std::string Resolve(const std::string& name)
{
    std::error_code error;
    const fs::path file = fs::canonical(name, error);
    return error || name.find('\0') != std::string::npos ? name : file.string();
}

// An empty file, as mktemp makes it, or a dump of this program. What the wallet lacks, or cannot
// read any more, may have no other copy.
bool MayReplace(const std::string& name, const std::string& seed)
{
    std::error_code error;
    if (fs::is_regular_file(name, error) && fs::is_empty(name, error)) return true;
    const CWallet::SigningRun parentKeys(*pwalletMain);
    KeyFileReader file(name);
    SecureString line;
    if (!file.IsOpen() || !file.ReadLine(line) ||
        !line.view().starts_with(std::string(DUMP_START).append(PROGRAM))) {
        return false;
    }
    while (file.ReadLine(line)) {
        ThrowIfShuttingDown();
        if (line.view().starts_with(SEED) && line.view().substr(SEED.size()) != seed) return false;
        if (IsDumpComment(line)) continue;
        const std::optional<CImportedKey> found = ParseDumpLine(line);
        CKey key;
        if (!found || !pwalletMain->GetKey(found->key.GetPubKey().GetID(), key)) return false;
    }
    return !file.HasFailed();
}

void WriteHeader(KeyFileWriter& file)
{
    const CBlockIndex* tip = chainActive.Tip();
    file.Write(DUMP_START);
    file.Write(tinyformat::format("%s %s (%s)\n", PROGRAM, CLIENT_BUILD, CLIENT_DATE));
    file.Write(tinyformat::format("# * Created on %s\n", EncodeDumpTime(GetTime())));
    file.Write(tinyformat::format("# * Best block at time of backup was %i (%s),\n", tip->nHeight,
                                  tip->GetBlockHash().ToString()));
    file.Write(tinyformat::format("#   mined on %s\n\n", EncodeDumpTime(tip->GetBlockTime())));
}

std::string ExtendedKeyText(Base58Kind kind, const SecureVector& code)
{
    CBase58Data data;
    data.SetData(Params().Base58Prefix(kind), code.data(), code.data() + code.size());
    return data.ToString();
}

void WriteHDChain(KeyFileWriter& file, const CHDChain& chain)
{
    SecureString mnemonic;
    SecureString passphrase;
    chain.GetMnemonic(mnemonic, passphrase);
    file.Write("# mnemonic: ");
    file.Write(mnemonic);
    file.Write("\n# mnemonic passphrase: ");
    file.Write(passphrase);
    const SecureVector seed = chain.GetSeed();
    file.Write("\n\n");
    file.Write(SEED);
    WriteSecret(file, HexStr(seed));

    std::vector<CExtKey, secure_allocator<CExtKey>> master(1);
    master[0].SetMaster(seed.data(), seed.size());
    SecureVector code(BIP32_EXTKEY_SIZE);
    master[0].Encode(code.data());
    file.Write("\n\n# extended private masterkey: ");
    WriteSecret(file, ExtendedKeyText(Base58Kind::EXT_SECRET, code));
    master[0].Neuter().Encode(code.data());
    file.Write("\n# extended public masterkey: ");
    file.Write(ExtendedKeyText(Base58Kind::EXT_PUBLIC, code) + "\n\n");

    for (size_t i = 0; i < chain.CountAccounts(); ++i) {
        CHDAccount account;
        if (!chain.GetAccount(i, account)) continue;
        file.Write(
            tinyformat::format("# external chain counter: %d\n", account.nExternalChainCounter));
        file.Write(
            tinyformat::format("# internal chain counter: %d\n\n", account.nInternalChainCounter));
    }
}

// Gives the addresses of the keys that are lost or cannot be read.
std::string WriteKeys(KeyFileWriter& file)
{
    std::string lost;
    const auto miss = [&lost](const CKeyID& id) {
        lost += (lost.empty() ? "" : ", ") + CQuenaryAddress(id).ToString();
    };
    for (const auto& [id, meta] : pwalletMain->mapKeyMetadata) {
        if (!pwalletMain->HaveKey(id)) miss(id);
    }
    std::set<CKeyID> reserve;
    pwalletMain->keyPool.GetAllReserveKeys(reserve);
    std::vector<std::pair<int64_t, CKeyID>> sorted;
    for (const auto& [id, time] : GetKeyBirthTimes(*pwalletMain)) sorted.emplace_back(time, id);
    std::sort(sorted.begin(), sorted.end());

    const CWallet::SigningRun parentKeys(*pwalletMain);
    for (const auto& [time, id] : sorted) {
        ThrowIfShuttingDown();
        CKey key;
        if (!pwalletMain->GetKey(id, key)) {
            // The time of walletpassphrase may have run out meanwhile.
            EnsureWalletIsUnlocked();
            miss(id);
            continue;
        }
        const CAddressBookData* entry = pwalletMain->addressBook.Find(id);
        const std::string flag = entry                  ? "label=" + EncodeDumpLabel(entry->name)
                                 : reserve.contains(id) ? "reserve=1"
                                                        : "change=1";
        const auto place = pwalletMain->mapHdPubKeys.find(id);
        const std::string path = place != pwalletMain->mapHdPubKeys.end()
                                     ? " hdkeypath=" + place->second.GetKeyPath()
                                     : "";
        WriteSecret(file, CQuenarySecret(key).ToString());
        file.Write(tinyformat::format(" %s %s # addr=%s%s\n", EncodeDumpTime(time), flag,
                                      CQuenaryAddress(id).ToString(), path));
    }
    return lost;
}

// The last block that was made before the time, as far as the clocks of their producers are right.
const CBlockIndex* BlockBefore(int64_t time)
{
    static constexpr int64_t TIME_MARGIN = 7200;
    const CBlockIndex* block = chainActive.Tip();
    while (block && block->pprev && block->GetBlockTime() > time - TIME_MARGIN) {
        block = block->pprev;
    }
    return block;
}
}  // namespace

static UniValue dumpwallet(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "dumpwallet \"filename\"\n"
            "\nWrites all private keys of the wallet to a text file that only you can read. "
            "Whoever gets hold of it can spend your coins. Addresses from addmultisigaddress are "
            "not in it: to see and spend their coins, another wallet has to add them again.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"filename\"    (string, required) The file. It replaces an empty file or an older "
            "dump of the same wallet, and no other file\n"
            "\nResult:\n"
            "null, or the addresses whose keys are damaged or lost and not in the file (string)\n"
            "\nExamples:\n" +
            HelpExampleCli("dumpwallet", "\"/media/stick/keys.txt\"") +
            HelpExampleRpc("dumpwallet", "\"/media/stick/keys.txt\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureWalletIsUnlocked();
    CHDChain chain;
    const bool seedLost = pwalletMain->IsHDEnabled() && !pwalletMain->GetDecryptedHDChain(chain);
    std::string seed = HexStr(chain.GetSeed());
    const std::string name = Resolve(params[0].get_str());
    const bool replaces = MayReplace(name, seed);
    memory_cleanse(seed.data(), seed.size());
    KeyFileWriter file(name, replaces);
    if (!file.IsOpen()) {
        const char* const reason = errno == EEXIST ? ": a file of that name exists already" : "";
        throw JSONRPCError(RPC_INVALID_PARAMETER, std::string(CANNOT_OPEN) + reason);
    }
    WriteHeader(file);
    if (!chain.IsNull()) WriteHDChain(file, chain);
    const std::string lost = WriteKeys(file);
    file.Write("\n");
    file.Write(DUMP_END);
    file.Write("\n");
    if (!file.Finish()) {
        throw JSONRPCError(RPC_WALLET_ERROR, "The wallet dump file could not be written");
    }
    std::string missing = seedLost ? "The seed cannot be read and is not in the file. " : "";
    if (!lost.empty()) missing += "Keys that cannot be read and are not in the file: " + lost;
    return missing.empty() ? NullUniValue : UniValue(missing);
}

static UniValue importwallet(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "importwallet \"filename\"\n"
            "\nImports the keys of a wallet dump file (see dumpwallet) and looks for their "
            "transactions. When a part of the file is damaged or missing the rest is imported all "
            "the same, and the command fails.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"filename\"    (string, required) The wallet dump file\n"
            "\nExamples:\n"
            "\nDump the wallet\n" +
            HelpExampleCli("dumpwallet", "\"/media/stick/keys.txt\"") + "\nImport the wallet\n" +
            HelpExampleCli("importwallet", "\"/media/stick/keys.txt\"") +
            HelpExampleRpc("importwallet", "\"/media/stick/keys.txt\""));
    }
    if (fPruneMode) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Importing wallets is disabled in pruned mode");
    }
    FoundKeys keys;
    {
        LOCK2(cs_main, pwalletMain->cs_wallet);
        EnsureWalletIsUnlocked();
        KeyFileReader file(params[0].get_str());
        if (!file.IsOpen()) throw JSONRPCError(RPC_INVALID_PARAMETER, CANNOT_OPEN);

        bool started = false;
        bool ended = false;
        ForEachLine(file, [&](std::string_view line) {
            started |= line.starts_with(DUMP_START);
            ended |= line.starts_with(DUMP_END);
            if (!IsDumpComment(line)) keys.Add(ParseDumpLine(line));
        });
        if (started && !ended) keys.NoteCut();
        const CBlockIndex* tip = chainActive.Tip();
        const CBlockIndex* start = BlockBefore(keys.OldestTime(tip->GetBlockTime()));
        LogPrintMessage("Rescanning last %i blocks\n", tip->nHeight - start->nHeight + 1);
        keys.Store(start->nHeight);
    }
    keys.FindPayments();
    return NullUniValue;
}

static UniValue dumpprivkey(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "dumpprivkey \"kovaaddress\"\n"
            "\nReveals the private key of an address. importprivkey takes it.\n" +
            HelpRequiringPassphrase() +
            "\nArguments:\n"
            "1. \"kovaaddress\"    (string, required) The address\n"
            "\nResult:\n"
            "\"key\"    (string) The private key\n"
            "\nExamples:\n" +
            HelpExampleCli("dumpprivkey", "\"myaddress\"") +
            HelpExampleCli("importprivkey", "\"mykey\"") +
            HelpExampleRpc("dumpprivkey", "\"myaddress\""));
    }
    LOCK2(cs_main, pwalletMain->cs_wallet);
    EnsureWalletIsUnlocked();
    const std::string& text = params[0].get_str();
    CQuenaryAddress address;
    if (!address.SetString(text)) {
        throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Invalid Kova address");
    }
    CKeyID id;
    if (!address.GetKeyID(id)) {
        throw JSONRPCError(RPC_TYPE_ERROR, "Address does not refer to a key");
    }
    CKey key;
    if (!pwalletMain->GetKey(id, key)) {
        throw JSONRPCError(RPC_WALLET_ERROR, "Private key for address " + text + " is not known");
    }
    return CQuenarySecret(key).ToString();
}

static UniValue dumphdinfo(const UniValue& params, bool fHelp)
{
    if (!EnsureWalletIsAvailable(fHelp)) return NullUniValue;
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "dumphdinfo\n"
            "\nReveals the secrets that the keys of an HD wallet follow from. They do not lead to "
            "keys that were imported: only a copy of the wallet has those.\n" +
            HelpRequiringPassphrase() +
            "\nResult:\n"
            "{\n"
            "  \"hdseed\" : \"seed\",                      (string) The seed in hex\n"
            "  \"mnemonic\" : \"words\",                   (string) The mnemonic\n"
            "  \"mnemonicpassphrase\" : \"passphrase\"     (string) The mnemonic's passphrase\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("dumphdinfo", "") + HelpExampleRpc("dumphdinfo", ""));
    }
    LOCK(pwalletMain->cs_wallet);
    EnsureWalletIsUnlocked();
    if (!pwalletMain->IsHDEnabled()) return NullUniValue;
    CHDChain chain;
    if (!pwalletMain->GetDecryptedHDChain(chain)) {
        throw JSONRPCError(RPC_INTERNAL_ERROR, "Cannot decrypt HD seed");
    }
    SecureString mnemonic;
    SecureString passphrase;
    chain.GetMnemonic(mnemonic, passphrase);
    UniValue result(UniValue::VOBJ);
    PushKey(result, "hdseed", HexStr(chain.GetSeed()));
    PushKey(result, "mnemonic", std::string(mnemonic.view()));
    PushKey(result, "mnemonicpassphrase", std::string(passphrase.view()));
    return result;
}

static const CRPCCommand commands[] = {
    {"wallet", "dumphdinfo", dumphdinfo, true, {}, {EVERY_CALL}},
    {"wallet", "dumpprivkey", dumpprivkey, true, {}, {EVERY_CALL}},
    {"wallet", "dumpwallet", dumpwallet, true},
    {"wallet", "importwallet", importwallet, true},
};
static const RPCCommandRegistration registration(commands);
