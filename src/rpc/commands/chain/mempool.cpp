// What waits in the memory pool, and the fees that it teaches.
#include "mempool/txmempool.h"
#include "rpc/json/mempooljson.h"
#include "rpc/server.h"
#include "rpc/util.h"

#include <algorithm>
#include <stdexcept>

static UniValue getrawmempool(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() > 1) {
        throw std::runtime_error(
            "getrawmempool ( verbose )\n"
            "\nReturns the transactions of the memory pool.\n"
            "\nArguments:\n"
            "1. verbose    (boolean, optional, default=false) true for a json object, false for "
            "array of transaction ids\n"
            "\nResult (for verbose = false):\n"
            "[\n"
            "  \"transactionid\"    (string) The transaction id\n"
            "  ,...\n"
            "]\n"
            "\nResult (for verbose = true):\n"
            "{\n"
            "  \"transactionid\" : {\n"
            "    \"size\" : n,                (numeric) The size in bytes\n"
            "    \"fee\" : n,                 (numeric) The fee in " +
            CURRENCY_UNIT +
            "\n"
            "    \"modifiedfee\" : n,         (numeric) The fee with the deltas of "
            "prioritisetransaction\n"
            "    \"time\" : ttt,              (numeric) When it entered the pool, in seconds since "
            "1970\n"
            "    \"height\" : n,              (numeric) The height of the chain then\n"
            "    \"startingpriority\" : n,    (numeric) The priority then\n"
            "    \"currentpriority\" : n,     (numeric) The priority now\n"
            "    \"descendantcount\" : n,     (numeric) The transactions that depend on it, and "
            "itself\n"
            "    \"descendantsize\" : n,      (numeric) Their size\n"
            "    \"descendantfees\" : n,      (numeric) Their modified fees in vunds\n"
            "    \"depends\" : [              (array) The unconfirmed transactions that it spends\n"
            "        \"transactionid\"\n"
            "        ,...\n"
            "    ]\n"
            "  }, ...\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getrawmempool", "true") + HelpExampleRpc("getrawmempool", "true"));
    }
    return mempoolToJSON(params.size() > 0 && params[0].get_bool());
}

static UniValue getmempoolinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "getmempoolinfo\n"
            "\nReturns the size of the memory pool.\n"
            "\nResult:\n"
            "{\n"
            "  \"size\" : n,            (numeric) The number of transactions\n"
            "  \"bytes\" : n,           (numeric) The sum of their sizes\n"
            "  \"usage\" : n,           (numeric) The memory that the pool takes\n"
            "  \"maxmempool\" : n,      (numeric) The limit of that\n"
            "  \"mempoolminfee\" : n    (numeric) The least fee for 1000 bytes that it accepts\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("getmempoolinfo", "") + HelpExampleRpc("getmempoolinfo", ""));
    }
    return mempoolInfoToJSON();
}

// The one parameter of all estimates.
static int GetBlocks(const UniValue& params)
{
    RPCTypeCheck(params, {UniValue::VNUM});
    return params[0].get_int();
}

// -1 stands for no estimate.
static UniValue FeeRateToJSON(const CFeeRate& rate)
{
    return rate == CFeeRate() ? UniValue(-1.0) : ValueFromAmount(rate.GetFeePerK());
}

static UniValue estimatefee(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "estimatefee nblocks\n"
            "\nEstimates the fee for 1000 bytes with which a transaction is confirmed within a "
            "number of blocks.\n"
            "\nArguments:\n"
            "1. nblocks    (numeric, required) The number of blocks\n"
            "\nResult:\n"
            "n    (numeric) The fee in " +
            CURRENCY_UNIT +
            ", or -1 when too little is known\n"
            "\nExamples:\n" +
            HelpExampleCli("estimatefee", "6") + HelpExampleRpc("estimatefee", "6"));
    }
    return FeeRateToJSON(mempool.estimateFee(std::max(1, GetBlocks(params))));
}

static UniValue estimatepriority(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "estimatepriority nblocks\n"
            "\nEstimates the priority with which a transaction without a fee is confirmed within a "
            "number of blocks.\n"
            "\nArguments:\n"
            "1. nblocks    (numeric, required) The number of blocks\n"
            "\nResult:\n"
            "n    (numeric) The priority, or -1 when too little is known\n"
            "\nExamples:\n" +
            HelpExampleCli("estimatepriority", "6") + HelpExampleRpc("estimatepriority", "6"));
    }
    return mempool.estimatePriority(std::max(1, GetBlocks(params)));
}

static UniValue estimatesmartfee(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "estimatesmartfee nblocks\n"
            "\nEstimates the fee for 1000 bytes with which a transaction is confirmed within a "
            "number of blocks, or within the next larger number for which there is an answer.\n"
            "\nArguments:\n"
            "1. nblocks    (numeric, required) The number of blocks\n"
            "\nResult:\n"
            "{\n"
            "  \"feerate\" : x.x,    (numeric) The fee in " +
            CURRENCY_UNIT +
            ", or -1 when too "
            "little is known\n"
            "  \"blocks\" : n        (numeric) The number of blocks that the answer is for\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("estimatesmartfee", "6") + HelpExampleRpc("estimatesmartfee", "6"));
    }
    const int blocks = GetBlocks(params);
    int answered = blocks;
    UniValue result(UniValue::VOBJ);
    PushKey(result, "feerate", FeeRateToJSON(mempool.estimateSmartFee(blocks, &answered)));
    PushKey(result, "blocks", answered);
    return result;
}

static UniValue estimatesmartpriority(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "estimatesmartpriority nblocks\n"
            "\nEstimates the priority with which a transaction without a fee is confirmed within a "
            "number of blocks, or within the next larger number for which there is an answer.\n"
            "\nArguments:\n"
            "1. nblocks    (numeric, required) The number of blocks\n"
            "\nResult:\n"
            "{\n"
            "  \"priority\" : x.x,    (numeric) The priority, or -1 when too little is known\n"
            "  \"blocks\" : n         (numeric) The number of blocks that the answer is for\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("estimatesmartpriority", "6") +
            HelpExampleRpc("estimatesmartpriority", "6"));
    }
    const int blocks = GetBlocks(params);
    int answered = blocks;
    UniValue result(UniValue::VOBJ);
    PushKey(result, "priority", mempool.estimateSmartPriority(blocks, &answered));
    PushKey(result, "blocks", answered);
    return result;
}

static const CRPCCommand commands[] = {
    {"blockchain", "getmempoolinfo", getmempoolinfo, true},
    {"blockchain", "getrawmempool", getrawmempool, true, {.json = At(0)}},
    {"util", "estimatefee", estimatefee, true, {.json = At(0)}},
    {"util", "estimatepriority", estimatepriority, true, {.json = At(0)}},
    {"util", "estimatesmartfee", estimatesmartfee, true, {.json = At(0)}},
    {"util", "estimatesmartpriority", estimatesmartpriority, true, {.json = At(0)}},
};
static const RPCCommandRegistration registration(commands);
