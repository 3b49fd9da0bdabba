// Unspent outputs, and the maintenance of the chain.
#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "mempool/txmempool.h"
#include "rpc/json/txjson.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "storage/coinsdb.h"
#include "storage/databases.h"
#include "util/options.h"
#include "validation/activate.h"
#include "validation/disk/flush.h"
#include "validation/disk/load.h"

#include <stdexcept>

static UniValue gettxout(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() < 2 || params.size() > 3) {
        throw std::runtime_error(
            "gettxout \"txid\" n ( includemempool )\n"
            "\nReturns an unspent output, or null when there is none.\n"
            "\nArguments:\n"
            "1. \"txid\"            (string, required) The transaction id\n"
            "2. n                 (numeric, required) vout value\n"
            "3. includemempool    (boolean, optional, default=true) Whether transactions of the "
            "memory "
            "pool count, with what they spend\n"
            "\nResult:\n"
            "{\n"
            "  \"bestblock\" : \"hash\",     (string) The hash of the tip\n"
            "  \"confirmations\" : n,      (numeric) The confirmations, 0 in the memory pool\n"
            "  \"value\" : x.xxx,          (numeric, or string for an asset) The amount in " +
            CURRENCY_UNIT +
            " or in units of the asset\n"
            "  \"unlockedHeight\" : n,     (numeric) It cannot be spent below this height\n"
            "  \"reserve\" : \"hex\",        (string) The payload\n"
            "  \"scriptPubKey\" : {...},   (object) The script, as in decoderawtransaction\n"
            "  \"version\" : n,            (numeric) The transaction version\n"
            "  \"coinbase\" : xx,          (boolean) Whether a block's creator got it\n"
            "  \"txType\" : n,             (numeric) 1 for coins, 2 for an asset, 3 for an "
            "application\n"
            "  \"appId\" : \"id\",           (string) The application\n"
            "  \"assetId\" : \"id\",         (string) The asset\n"
            "  \"unspendable\" : x.xxx     (numeric) Coins that nobody can ever spend; they are no "
            "part of the value\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("gettxout", "\"txid\" 1") + HelpExampleRpc("gettxout", "\"txid\", 1"));
    }
    LOCK(cs_main);
    const uint256 txid = uint256S(params[0].get_str());
    const int n = params[1].get_int();
    const bool includePool = params.size() > 2 ? params[2].get_bool() : true;

    CCoins coins;
    if (includePool) {
        LOCK(mempool.cs_pool);
        const CCoinsViewMemPool view(pcoinsTip.get(), mempool);
        if (!view.GetCoins(txid, coins)) return NullUniValue;
        mempool.pruneSpent(txid, coins);
    } else if (!pcoinsTip->GetCoins(txid, coins)) {
        return NullUniValue;
    }
    if (n < 0 || !coins.IsAvailable(n)) return NullUniValue;

    const CBlockIndex* best = LookupBlockIndex(pcoinsTip->GetBestBlock());
    const bool waiting = static_cast<unsigned int>(coins.nHeight) == MEMPOOL_HEIGHT;
    UniValue result(UniValue::VOBJ);
    PushKey(result, "bestblock", best->GetBlockHash().GetHex());
    PushKey(result, "confirmations", waiting ? 0 : best->nHeight - coins.nHeight + 1);
    TxLookups lookups;
    UniValue output(UniValue::VOBJ);
    UnspentToJSON(coins.vout[n], coins.nVersion, waiting ? best->nHeight + 1 : coins.nHeight,
                  output, lookups);
    PushKey(output, "version", coins.nVersion);
    PushKey(output, "coinbase", coins.fCoinBase);
    for (const char* key : {"value", "unlockedHeight", "reserve", "scriptPubKey", "version",
                            "coinbase", "txType", "appId", "assetId", "unspendable"}) {
        if (output.exists(key)) PushKey(result, key, output[key]);
    }
    return result;
}

static UniValue gettxoutsetinfo(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 0) {
        throw std::runtime_error(
            "gettxoutsetinfo\n"
            "\nReturns statistics of all unspent outputs.\n"
            "Note this call may take some time.\n"
            "\nResult:\n"
            "{\n"
            "  \"height\" : n,                (numeric) The height of the block that they belong "
            "to\n"
            "  \"bestblock\" : \"hex\",         (string) Its hash\n"
            "  \"transactions\" : n,          (numeric) The transactions that have unspent "
            "outputs\n"
            "  \"txouts\" : n,                (numeric) The unspent outputs\n"
            "  \"bytes_serialized\" : n,      (numeric) The size in which they are stored\n"
            "  \"hash_serialized\" : \"hash\",  (string) A hash of all of them\n"
            "  \"total_amount\" : x.xxx       (numeric) The coins in them that can be spent\n"
            "}\n"
            "\nExamples:\n" +
            HelpExampleCli("gettxoutsetinfo", "") + HelpExampleRpc("gettxoutsetinfo", ""));
    }
    UniValue result(UniValue::VOBJ);
    CValidationState state;
    CCoinsStats stats;
    if (!FlushStateToDisk(state, FLUSH_MODE_ALWAYS) || !pcoinsTip->GetStats(stats)) return result;
    PushKey(result, "height", stats.nHeight);
    PushKey(result, "bestblock", stats.hashBlock.GetHex());
    PushKey(result, "transactions", stats.nTransactions);
    PushKey(result, "txouts", stats.nTransactionOutputs);
    PushKey(result, "bytes_serialized", stats.nSerializedSize);
    PushKey(result, "hash_serialized", stats.hashSerialized.GetHex());
    PushKey(result, "total_amount", ValueFromAmount(stats.nTotalAmount));
    return result;
}

static UniValue verifychain(const UniValue& params, bool fHelp)
{
    const int64_t defaultLevel = GetNumberOption("-checklevel");
    const int64_t defaultBlocks = GetNumberOption("-checkblocks");
    if (fHelp || params.size() > 2) {
        throw std::runtime_error(
            "verifychain ( checklevel numblocks )\n"
            "\nVerifies the stored blocks.\n"
            "\nArguments:\n"
            "1. checklevel    (numeric, optional, 0-4, default=" +
            std::to_string(defaultLevel) +
            ") How thorough the block verification is\n"
            "2. numblocks     (numeric, optional, default=" +
            std::to_string(defaultBlocks) +
            ", 0=all) The number of blocks to check\n"
            "\nResult:\n"
            "true|false    (boolean) Whether all is well; the debug log says what is not\n"
            "\nExamples:\n" +
            HelpExampleCli("verifychain", "") + HelpExampleRpc("verifychain", ""));
    }
    LOCK(cs_main);
    const int level = params.size() > 0 ? params[0].get_int() : static_cast<int>(defaultLevel);
    const int blocks = params.size() > 1 ? params[1].get_int() : static_cast<int>(defaultBlocks);
    return CVerifyDB().VerifyDB(Params(), pcoinsTip.get(), level, blocks);
}

// Changes the mark of a block and follows the chain that is then the best.
template <typename Mark>
static UniValue MarkBlock(const UniValue& params, Mark mark)
{
    const uint256 hash = uint256S(params[0].get_str());
    CValidationState state;
    bool done;
    {
        LOCK(cs_main);
        CBlockIndex* index = LookupBlockIndex(hash);
        if (!index) throw JSONRPCError(RPC_INVALID_ADDRESS_OR_KEY, "Block not found");
        done = mark(state, index);
    }
    done = done && state.IsValid() && ActivateBestChain(state, Params()) && state.IsValid();
    if (!done) throw JSONRPCError(RPC_DATABASE_ERROR, state.GetRejectReason());
    return NullUniValue;
}

static UniValue invalidateblock(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "invalidateblock \"hash\"\n"
            "\nMarks a block as invalid for good, as if it broke a rule.\n"
            "\nArguments:\n"
            "1. \"hash\"    (string, required) the hash of the block to mark as invalid\n"
            "\nExamples:\n" +
            HelpExampleCli("invalidateblock", "\"blockhash\"") +
            HelpExampleRpc("invalidateblock", "\"blockhash\""));
    }
    return MarkBlock(params, [](CValidationState& state, CBlockIndex* index) {
        return InvalidateBlock(state, Params().GetConsensus(), index);
    });
}

static UniValue reconsiderblock(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() != 1) {
        throw std::runtime_error(
            "reconsiderblock \"hash\"\n"
            "\nTakes back the mark of invalidateblock from a block, its ancestors and its "
            "descendants.\n"
            "\nArguments:\n"
            "1. \"hash\"    (string, required) the hash of the block to reconsider\n"
            "\nExamples:\n" +
            HelpExampleCli("reconsiderblock", "\"blockhash\"") +
            HelpExampleRpc("reconsiderblock", "\"blockhash\""));
    }
    return MarkBlock(params, [](CValidationState& state, CBlockIndex* index) {
        return ReconsiderBlock(state, index);
    });
}

static const CRPCCommand commands[] = {
    {"blockchain", "gettxout", gettxout, true, {.json = At(1, 2)}},
    {"blockchain", "gettxoutsetinfo", gettxoutsetinfo, true},
    {"blockchain", "verifychain", verifychain, true, {.json = At(0, 1)}},
    {"hidden", "invalidateblock", invalidateblock, true},
    {"hidden", "reconsiderblock", reconsiderblock, true},
};
static const RPCCommandRegistration registration(commands);
