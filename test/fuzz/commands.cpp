// Any commands with any parameters, on a node with a filled wallet: lines of a name, a space and
// the JSON array of the parameters. Each call ends in a result or in an error object. "generate"
// mines one block.
#include <algorithm>
#include <cstdlib>
#include <random>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "connections/connman.h"
#include "consensus/validation_state.h"
#include "rpc/client.h"
#include "rpc/json/write.h"
#include "rpc/server.h"
#include "synced_node.h"
#include "validation/activate.h"
#include "validation/signals.h"
#include "wallet/wallet.h"

namespace
{
// They reach beyond the node: files anywhere, other hosts, the end of the program; or they take as
// long as they are told.
const std::set<std::string> LEFT_OUT = {"addnode",      "backupwallet",  "dumphdinfo",
                                        "dumpwallet",   "encryptwallet", "importelectrumwallet",
                                        "importwallet", "keepass",       "keypoolrefill",
                                        "setgenerate",  "stop"};

// One instance serves all inputs of the process. It links the wallet, the chain signals, the
// connection manager and the RPC table, which reach each other through globals, so the order of
// setup and teardown matters.
struct Node : SyncedFuzzNode {
    Node()
    {
        // Must be set before the wallet is created and loaded, to have an effect on its key pool.
        SetArg("-keypool", "2");
        wallet = std::make_unique<CWallet>("wallet.dat");
        bool firstRun;
        if (wallet->LoadWallet(firstRun) != WALLET_LOAD_OK) std::abort();
        RegisterValidationInterface(wallet.get());
        pwalletMain = wallet.get();
        {
            // Both locks are taken together, the chain's before the wallet's, and are released
            // before the scan.
            LOCK2(cs_main, wallet->cs_wallet);
            wallet->AddKeyPubKey(key, key.GetPubKey());
        }
        wallet->SetBroadcastTransactions(true);
        // The key has to be in the wallet by now: the scan from the genesis block keeps only
        // transactions that concern the wallet as it stands.
        wallet->ScanForWalletTransactions(chainActive.Genesis(), true);
        g_connman = std::make_unique<CConnman>();
        SetRPCWarmupFinished();
        StartRPC();
    }
    // The global pointer and the signal registration both refer to the wallet without owning it,
    // so they are cleared before it is destroyed.
    ~Node()
    {
        g_connman.reset();
        pwalletMain = nullptr;
        UnregisterValidationInterface(wallet.get());
        wallet.reset();
        CWallet::Flush(true);
    }

    // Takes back what an input did to the clock and the chain, or the next ones would not get far.
    void Reset()
    {
        SetMockTime(now);
        // A chain that is still high enough is kept as it is, which spares most of the work
        // between inputs; blocks that an input mined on top stay.
        if (chainActive.Height() >= HEIGHT) return;
        CValidationState state;
        // Reconsidering the genesis block also lifts the invalid mark from its descendants, so the
        // activation that follows can connect them again.
        ReconsiderBlock(state, chainActive.Genesis());
        ActivateBestChain(state, Params());
    }

    std::unique_ptr<CWallet> wallet;
};

// What no caller should send, and some of what one does.
const char* const VALUES[] = {"null",
                              "true",
                              "false",
                              "-1",
                              "0",
                              "1",
                              "2",
                              "6",
                              "0.5",
                              "1e-9",
                              "21000000.00000001",
                              "1e308",
                              "1e999",
                              "-0.0",
                              "2147483647",
                              "2147483648",
                              "-2147483648",
                              "4294967295",
                              "4294967296",
                              "9223372036854775807",
                              "9223372036854775808",
                              "-9223372036854775808",
                              "18446744073709551616",
                              R"("")",
                              R"("\u0000")",
                              R"("a\u0000b")",
                              R"("NaN")",
                              R"("-1")",
                              R"("1")",
                              R"("0x1")",
                              R"("*")",
                              R"("all")",
                              R"("00")",
                              R"("\ud800")",
                              "[]",
                              "{}",
                              "[[[[[[[[[[[[[[[[]]]]]]]]]]]]]]]]",
                              R"([""])",
                              R"({"":{"":[{}]}})"};

// Texts from the answers so far: addresses, ids, keys, transactions.
std::vector<std::string> answered;

// Walks the answer recursively and keeps the strings at any depth, but not the keys of objects.
// The store outlives an input, so later mutations can use ids and addresses from earlier calls;
// the limit of 1000 bounds its memory.
void Remember(const UniValue& answer)
{
    constexpr size_t MOST = 1000;
    if (answer.isStr() && answered.size() < MOST) answered.push_back(answer.get_str());
    if (!answer.isArray() && !answer.isObject()) return;
    for (const UniValue& part : answer.getValues()) Remember(part);
}

using Random = std::minstd_rand;

// Once there are remembered texts, about half of the values come from them, and the others from
// the fixed list, whose entries are parsed as JSON.
UniValue MakeValue(Random& random)
{
    if (!answered.empty() && random() % 2) return answered[random() % answered.size()];
    UniValue value;
    value.read(VALUES[random() % std::size(VALUES)]);
    return value;
}

// Returns a copy that differs in at most one place. A filled array or object is mostly descended
// into, and replaced whole in one case of eight; a string either gets one new character or is
// replaced; anything else is replaced.
UniValue Change(const UniValue& value, Random& random)
{
    const bool fParts = (value.isArray() || value.isObject()) && !value.empty();
    if (!fParts || random() % 8 == 0) {
        std::string text = value.getValStr();
        // The test for an empty text also protects the next line, where the length is the divisor.
        if (!value.isStr() || text.empty() || random() % 2) return MakeValue(random);
        text[random() % text.size()] = static_cast<char>(random() % 128);
        return text;
    }
    UniValue changed(value.getType());
    // One number more than there are parts: with three elements, 0 to 2 change that element and 3
    // appends a new one. For an object the extra number leaves everything as it was.
    const size_t chosen = random() % (value.size() + 1);
    for (size_t n = 0; n < value.size(); ++n) {
        const UniValue part = n == chosen ? Change(value[n], random) : value[n];
        if (value.isArray())
            changed.push_back(part);
        else
            changed.pushKV(value.getKeys()[n], part);
    }
    if (chosen == value.size() && value.isArray()) changed.push_back(MakeValue(random));
    return changed;
}
}  // namespace

// Changes, drops or adds one call. The fuzzer's own changes hardly ever leave valid JSON.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t room, unsigned seed)
{
    Random random(seed);
    std::vector<std::string> lines;
    std::istringstream in(std::string(data, data + size));
    for (std::string line; std::getline(in, line);) lines.push_back(line);

    // With two lines, 0 and 1 pick an existing call and 2 adds one. Empty input therefore always
    // gains a call, and the erasure below never meets an empty list.
    const size_t chosen = random() % (lines.size() + 1);
    if (chosen == lines.size()) {
        const std::vector<std::string> names = tableRPC.listCommands();
        UniValue params(UniValue::VARR);
        // Gives zero to four parameters.
        for (auto count = random() % 5; count > 0; --count) params.push_back(MakeValue(random));
        lines.push_back(names[random() % names.size()] + " " + params.write());
    } else if (random() % 3 == 0) {
        lines.erase(lines.begin() + chosen);
    } else {
        // Without a space, find returns npos, which the minimum turns into the length of the line.
        // The substring is then empty, and the replacement appends the parameters.
        const size_t space = std::min(lines[chosen].find(' '), lines[chosen].size());
        UniValue params;
        params.read(lines[chosen].substr(space));
        if (!params.isArray()) params.setArray();
        lines[chosen].replace(space, std::string::npos, " " + Change(params, random).write());
    }
    std::string out;
    for (const std::string& line : lines) out += line + "\n";
    // A result that does not fit is dropped before anything is copied, so data and size still
    // belong together.
    if (out.size() > room) return size;
    std::copy(out.begin(), out.end(), data);
    return out.size();
}

// Runs the lines in order on the shared node, so a later call sees what an earlier one changed.
// Lines that are no call with a JSON array are skipped without ending the input.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    node.Reset();
    std::istringstream lines(std::string(data, data + size));
    for (std::string line; std::getline(lines, line);) {
        const size_t space = std::min(line.find(' '), line.size());
        const std::string name = line.substr(0, space);
        UniValue params;
        if (LEFT_OUT.contains(name) || !params.read(line.substr(space)) || !params.isArray()) {
            continue;
        }
        // This subcommand reaches other hosts, like the names in LEFT_OUT, but the rest of the
        // command can be run.
        if (name == "masternode" && params[0].getValStr() == "connect") continue;
        // Replaces the parameters from the input, which could otherwise ask for any number of
        // blocks.
        if (name == "generate") params.read("[1]");
        try {
            // The answer is written as text and parsed again, so it must be valid JSON. Only a
            // thrown UniValue counts as an error answer; any other exception leaves the function
            // and ends the run as a crash.
            Remember(ParseNonRFCJSONValue(WriteJSON(tableRPC.execute(name, params))));
        } catch (const UniValue& error) {
            if (!error["code"].isNum() || !error["message"].isStr()) std::abort();
        }
    }
    return 0;
}
