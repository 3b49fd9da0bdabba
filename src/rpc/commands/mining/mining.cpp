// The work of this node's own miner, and blocks made on demand.
#include "rpc/commands/mining/mining.h"

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/heights.h"
#include "jpos/assembler.h"
#include "jpos/miner.h"
#include "mempool/txmempool.h"
#include "rpc/commands/node/connman.h"
#include "rpc/json/blockjson.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "util/args.h"
#include "util/options.h"
#include "validation/accept.h"
#include "validation/reservescript.h"
#include "validation/signals.h"
#include "validation/warnings.h"

#include <algorithm>
#include <stdexcept>

namespace
{
constexpr int DEFAULT_LOOKUP = 120;

// Hashes per second over the blocks before one of them, the tip when there is none at the height.
// Without a number of blocks to look at it covers those since the difficulty last changed.
UniValue GetNetworkHashPS(int lookup, int height)
{
    const CBlockIndex* last = chainActive[height];
    if (!last) last = chainActive.Tip();
    if (!last || last->nHeight == 0) return 0;
    if (lookup <= 0) {
        lookup = last->nHeight % Params().GetConsensus().RetargetInterval() + 1;
    }
    lookup = std::min(lookup, last->nHeight);

    const CBlockIndex* first = last;
    int64_t earliest = last->GetBlockTime();
    int64_t latest = earliest;
    for (int i = 0; i < lookup; ++i) {
        first = first->pprev;
        earliest = std::min(earliest, first->GetBlockTime());
        latest = std::max(latest, first->GetBlockTime());
    }
    if (earliest == latest) return 0;
    return (last->GetChainWork() - first->GetChainWork()).getdouble() / double(latest - earliest);
}

bool IsGenerating()
{
    return GetBoolOption("-gen");
}

// Searches the nonce that gives the block its work, which takes for ever on a hard chain.
void Solve(CBlock& block)
{
    constexpr uint32_t TRIES_AT_ONCE = 4096;
    const arith_uint256 target = arith_uint256().SetCompact(block.nBits);
    for (block.UpdateHash(); UintToArith256(block.GetHash()) > target; block.UpdateHash()) {
        if (++block.nNonce % TRIES_AT_ONCE == 0) ThrowIfShuttingDown();
    }
}
}  // namespace

void RequireMining()
{
    if (chainActive.Height() >= g_nStartJPOSHeight) {
        throw JSONRPCError(RPC_NO_PROOF_OF_WORK, "JPOS does not support mining");
    }
}

void RequireNextMined()
{
    if (chainActive.Height() + 1 >= g_nStartJPOSHeight) {
        throw JSONRPCError(RPC_NO_PROOF_OF_WORK, "JPOS does not support mining");
    }
}

static UniValue getnetworkhashps(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() > 2) {
        throw std::runtime_error(
            "getnetworkhashps ( blocks height )\n"
            "\nEstimates the hashes that the network computed in a second, from the last blocks.\n"
            "\nArguments:\n"
            "1. blocks    (numeric, optional, default=120) The number of blocks, or -1 for those "
            "since "
            "the difficulty last changed\n"
            "2. height    (numeric, optional, default=-1) Estimate at this height; -1 for the tip\n"
            "\nResult:\n"
            "x    (numeric) Hashes per second; 0 once masternodes produce the blocks\n"
            "\nExamples:\n" +
            HelpExampleCli("getnetworkhashps", "") + HelpExampleRpc("getnetworkhashps", ""));
    }
    LOCK(cs_main);
    const int lookup = params.size() > 0 ? params[0].get_int() : DEFAULT_LOOKUP;
    const int height = params.size() > 1 ? params[1].get_int() : -1;
    if (chainActive.Height() >= g_nStartJPOSHeight) return 0;
    return GetNetworkHashPS(lookup, height);
}

static UniValue getmininginfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getmininginfo\n"
            "\nReturns what concerns mining.\n"
            "\nResult:\n"
            "{\n"
            "  \"blocks\" : n,             (numeric) The height of the chain\n"
            "  \"currentblocksize\" : n,   (numeric) The size of the block assembled last\n"
            "  \"currentblocktx\" : n,     (numeric) The number of its transactions\n"
            "  \"difficulty\" : x.xxx,     (numeric) The difficulty\n"
            "  \"errors\" : \"...\",         (string) Warnings\n"
            "  \"genproclimit\" : n,       (numeric) The number of miner threads, -1 for all "
            "processors\n"
            "  \"networkhashps\" : n,      (numeric) The answer of getnetworkhashps\n"
            "  \"pooledtx\" : n,           (numeric) The number of transactions in the memory "
            "pool\n"
            "  \"testnet\" : xx,           (boolean) Whether this is the test network\n"
            "  \"chain\" : \"xxxx\",         (string) The network: main, test or regtest\n"
            "  \"generate\" : xx           (boolean) Whether mining is on\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getmininginfo", "") + HelpExampleRpc("getmininginfo", ""));
    }
    LOCK(cs_main);
    RequireMining();
    UniValue result(UniValue::VOBJ);
    PushKey(result, "blocks", chainActive.Height());
    PushKey(result, "currentblocksize", nLastBlockSize.load());
    PushKey(result, "currentblocktx", nLastBlockTx.load());
    PushKey(result, "difficulty", GetDifficulty());
    PushKey(result, "errors", GetWarnings("statusbar"));
    PushKey(result, "genproclimit", GetNumberOption("-genproclimit"));
    PushKey(result, "networkhashps", GetNetworkHashPS(DEFAULT_LOOKUP, -1));
    PushKey(result, "pooledtx", mempool.size());
    PushKey(result, "testnet", Params().ReportTestnet());
    PushKey(result, "chain", Params().NetworkName());
    PushKey(result, "generate", IsGenerating());
    return result;
}

static UniValue getgenerate(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getgenerate\n"
            "\nReturns whether this node mines. That is set with the option -gen, the setting gen "
            "in "
            "kova.conf, or the command setgenerate.\n"
            "\nResult:\n"
            "true|false    (boolean) Whether mining is on\n"
            "\nExamples:\n" +
            HelpExampleCli("getgenerate", "") + HelpExampleRpc("getgenerate", ""));
    }
    return IsGenerating();
}

static UniValue setgenerate(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 1 || params.size() > 2) {
        throw std::runtime_error(
            "setgenerate generate ( genproclimit )\n"
            "\nSwitches this node's miner on or off.\n"
            "\nArguments:\n"
            "1. generate         (boolean, required) true to mine\n"
            "2. genproclimit     (numeric, optional) The processor limit, -1 for unlimited\n"
            "\nExamples:\n" +
            HelpExampleCli("setgenerate", "true 1") + HelpExampleRpc("setgenerate", "true, 1"));
    }
    if (Params().MineOnDemand()) {
        throw JSONRPCError(RPC_METHOD_NOT_FOUND,
                           "Use the generate method instead of setgenerate on this network");
    }
    const bool wanted = params[0].get_bool();
    const int limit = params.size() > 1 ? params[1].get_int()
                                        : static_cast<int>(GetNumberOption("-genproclimit"));
    const bool generate = wanted && limit != 0;
    GenerateQuenarys(generate, limit, Params(), EnsureConnman());
    SetArg("-gen", generate ? "1" : "0");
    SetArg("-genproclimit", std::to_string(limit));
    return NullUniValue;
}

static UniValue generate(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "generate numblocks\n"
            "\nMines blocks at once and pays the wallet for them (only on the regression-test "
            "network).\n"
            "\nArguments:\n"
            "1. numblocks    (numeric, required) The number of blocks\n"
            "\nResult:\n"
            "[ \"hash\", ... ]    (array) The block hashes\n"
            "\nExamples:\n" +
            HelpExampleCli("generate", "11") + HelpExampleRpc("generate", "11"));
    }
    const CChainParams& chain = Params();
    if (!chain.MineOnDemand()) {
        throw JSONRPCError(RPC_METHOD_NOT_FOUND, "This method can only be used on regtest");
    }
    const int count = params[0].get_int();

    std::shared_ptr<CReserveScript> coinbaseScript;
    GetMainSignals().GetScriptForMining(coinbaseScript);
    if (!coinbaseScript) {
        throw JSONRPCError(RPC_WALLET_KEYPOOL_RAN_OUT,
                           "Error: Keypool ran out, please call keypoolrefill first");
    }
    if (coinbaseScript->reserveScript.empty()) {
        throw JSONRPCError(RPC_INTERNAL_ERROR,
                           "No coinbase script available (mining requires a wallet)");
    }

    UniValue hashes(UniValue::VARR);
    unsigned int extraNonce = 0;
    for (int i = 0; i < count; ++i) {
        ThrowIfShuttingDown();
        std::unique_ptr<CNewBlockTemplate> blockTemplate;
        {
            LOCK(cs_main);
            RequireNextMined();
            blockTemplate = CreateNewBlock(chain, coinbaseScript->reserveScript);
            if (!blockTemplate) throw JSONRPCError(RPC_INTERNAL_ERROR, "Couldn't create new block");
            IncrementExtraNonce(&blockTemplate->block, chainActive.Tip(), extraNonce);
        }
        CBlock& block = blockTemplate->block;
        Solve(block);
        coinbaseScript->KeepScript();
        if (!ProcessNewBlock(chain, block, true, nullptr)) {
            throw JSONRPCError(RPC_INTERNAL_ERROR, "ProcessNewBlock, block not accepted");
        }
        hashes.push_back(block.GetHash().GetHex());
    }
    return hashes;
}

static UniValue prioritisetransaction(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 3) {
        throw std::runtime_error(
            "prioritisetransaction <txid> <priority delta> <fee delta>\n"
            "\nMakes new blocks prefer a transaction, or put it off.\n"
            "\nArguments:\n"
            "1. \"txid\"          (string, required) The transaction id\n"
            "2. priority delta  (numeric, required) What to add to its priority; may be negative\n"
            "3. fee delta       (numeric, required) What to add to its fee, in vunds, when it is "
            "compared with others; it is not paid. May be negative\n"
            "\nResult:\n"
            "true    (boolean)\n"
            "\nExamples:\n" +
            HelpExampleCli("prioritisetransaction", "\"txid\" 0.0 10000") +
            HelpExampleRpc("prioritisetransaction", "\"txid\", 0.0, 10000"));
    }
    LOCK(cs_main);
    RequireMining();
    const std::string& txid = params[0].get_str();
    mempool.PrioritiseTransaction(ParseHashStr(txid, "txid"), txid, params[1].get_real(),
                                  params[2].get_int64());
    return true;
}

static const CRPCCommand commands[] = {
    {"mining", "getmininginfo", getmininginfo, true},
    {"mining", "getnetworkhashps", getnetworkhashps, true, {.json = At(0, 1)}},
    {"mining", "prioritisetransaction", prioritisetransaction, true, {.json = At(1, 2)}},
    {"generating", "getgenerate", getgenerate, true},
    {"generating", "setgenerate", setgenerate, true, {.json = At(0, 1)}},
    {"generating", "generate", generate, true, {.json = At(0)}},
};
static const RPCCommandRegistration registration(commands);
