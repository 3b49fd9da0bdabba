#include <gmock/gmock.h>

#include "chain/chain.h"
#include "chain_commands.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "rpc/json/blockjson.h"
#include "storage/databases.h"
#include "support/heights.h"
#include "util/args.h"
#include "util/shutdown.h"
#include "validation/disk/blockfiles.h"

#include <filesystem>

namespace
{
using BlockCommands = CommandTest;
using ChainCommands = CommandTest;

TEST(BlockJSON, DifficultyOfAnyTarget)
{
    const struct {
        uint32_t bits;
        double difficulty;
    } cases[] = {
        {0x1d00ffff, 1},
        {0x1c00ffff, 256},
        {0x1e00ffff, 1 / 256.0},
        {0x1b0404cb, 16307.420938523983},
        {0, 0},
        {0x1d000000, 0},
        {0xff000000, 0},
    };
    for (const auto& c : cases) {
        CBlockIndex index;
        index.nBits = c.bits;
        EXPECT_DOUBLE_EQ(GetDifficulty(&index), c.difficulty) << std::hex << c.bits;
    }
    EXPECT_EQ(GetDifficulty(), 1) << "without a chain";
}

TEST_F(BlockCommands, HeadersShowTheirPlaceInTheChain)
{
    chain.Mine(3);
    const CBlockIndex* genesis = chainActive.Genesis();
    const CBlockIndex* stale = chain.MineOn(chainActive[1], 1);
    const auto header = [](const CBlockIndex* index) {
        return Run("getblockheader", Quote(index->GetBlockHash()));
    };
    const std::string first =
        "hash confirmations height version merkleroot time mediantime nonce bits difficulty "
        "chainwork ";
    EXPECT_EQ(Keys(header(genesis)), first + "nextblockhash ");
    EXPECT_EQ(Keys(header(chainActive[2])), first + "previousblockhash nextblockhash ");
    EXPECT_EQ(Keys(header(chainActive.Tip())), first + "previousblockhash ");
    EXPECT_EQ(Keys(header(stale)), first + "previousblockhash ");
    EXPECT_EQ(header(genesis)["confirmations"].get_int(), 4);
    EXPECT_EQ(header(stale)["confirmations"].get_int(), -1);
    EXPECT_EQ(header(chainActive.Tip())["mediantime"].get_int64(), chainActive[2]->nTime);

    EXPECT_EQ(Run("getblockheader", Quote(genesis->GetBlockHash()) + ",false").get_str().size(),
              160u);
    EXPECT_EQ(Run("getblockheaders", Quote(chainActive[1]->GetBlockHash())).size(), 3u);
    EXPECT_EQ(Run("getblockheaders", Quote(genesis->GetBlockHash()) + ",2,false").size(), 2u);
    EXPECT_EQ(Run("getblockheaders", Quote(stale->GetBlockHash())).size(), 1u);
}

TEST_F(BlockCommands, BlocksListTheirTransactions)
{
    const CBlockIndex* tip = chain.Mine(1);
    const std::string txid = chain.Coinbase(1).GetHash().GetHex();
    const UniValue block = Run("getblock", Quote(tip->GetBlockHash()));
    EXPECT_EQ(Keys(block),
              "hash confirmations size height version merkleroot tx time mediantime nonce bits "
              "difficulty chainwork previousblockhash ");
    EXPECT_EQ(block["tx"].write(), "[\"" + txid + "\"]");
    const std::string hex = Run("getblock", Quote(tip->GetBlockHash()) + ",false").get_str();
    EXPECT_EQ(block["size"].get_int() * 2u, hex.size());

    CBlock stored;
    ASSERT_TRUE(ReadBlockFromDisk(stored, tip, Params().GetConsensus()));
    const UniValue details = ParseNonRFCJSONValue(WriteJSON(blockToJSON(stored, tip, true)));
    EXPECT_EQ(Keys(details["tx"][0]), "txid size version locktime vin vout ");
}

// Masternodes produce the blocks from the second one on.
class EarlyProduction
{
protected:
    EarlyProduction() : scoped(Heights()) {}

private:
    static SwitchHeights Heights()
    {
        SwitchHeights heights = LowHeights();
        heights.startJpos = 2;
        return heights;
    }
    const ScopedHeights scoped;
};
class ProductionCommands : private EarlyProduction, public CommandTest
{
};

TEST_F(ProductionCommands, NothingIsMined)
{
    chain.Mine(1);
    EXPECT_NE(Call("getdifficulty"), "0");
    EXPECT_EQ(Call("getblocktemplate"), "-32 JPOS does not support mining")
        << "the last one is mined";
    chain.Mine(1);
    EXPECT_EQ(Call("getdifficulty"), "0");
    EXPECT_EQ(Call("getnetworkhashps"), "0");
    for (const std::string method :
         {"getmininginfo", "getblocktemplate", "submitblock", "prioritisetransaction"}) {
        const std::string params = method == "submitblock"             ? "\"00\""
                                   : method == "prioritisetransaction" ? "\"00\",0,0"
                                                                       : "";
        EXPECT_EQ(Call(method, params), "-32 JPOS does not support mining");
    }
}

TEST_F(BlockCommands, Errors)
{
    const std::string tip = Quote(chain.Mine(2)->GetBlockHash());
    const CBlockIndex* header = chain.SubmitHeader(chain.MakeBlock());
    const CallCase cases[] = {
        {"getblockcount", "", "2"},
        {"getblockcount", "1", "-1 getblockcount"},
        {"getbestblockhash", "", tip},
        {"getblockhash", "2", tip},
        {"getblockhash", "3", "-8 Block height out of range"},
        {"getblockhash", "-1", "-8 Block height out of range"},
        {"getblockhash", "\"2\"", "-1 JSON value is not an integer as expected"},
        {"getblockheader", "\"nonsense\"", "-5 Block not found"},
        {"getblockheader", tip + ",1", "-1 JSON value is not a boolean as expected"},
        {"getblockheaders", "\"00\",0", "-5 Block not found"},
        {"getblockheaders", tip + ",0", "-8 Count is out of range"},
        {"getblockheaders", tip + ",2001", "-8 Count is out of range"},
        {"getblock", "\"00\"", "-5 Block not found"},
        {"getblock", Quote(header->GetBlockHash()), "-32603 Can't read block from disk"},
        {"getblockhashes", "1,0", "-5 No information available for block hashes"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.method;
}

TEST_F(BlockCommands, HashesByTime)
{
    fTimestampIndex = true;
    const CBlockIndex* tip = chain.Mine(2);
    const std::string newest = std::to_string(tip->nTime);
    EXPECT_EQ(Run("getblockhashes", newest + "," + std::to_string(tip->pprev->nTime)).write(),
              "[" + Quote(tip->pprev->GetBlockHash()) + "," + Quote(tip->GetBlockHash()) + "]");
    EXPECT_EQ(Call("getblockhashes", "0," + newest), "[]");
    for (const char* late : {"2147483648", "4294967295", "4294967296"}) {
        EXPECT_EQ(Run("getblockhashes", late + std::string(",0")).size(), 2u) << late;
        EXPECT_EQ(Call("getblockhashes", late + std::string(",") + late), "[]");
    }
    // Another branch takes the place of the newest one.
    const std::string replaced = Quote(tip->GetBlockHash());
    const CBlockIndex* next = chain.MineOn(tip->pprev, 2);
    ASSERT_EQ(chainActive.Tip(), next);
    EXPECT_THAT(Call("getblockhashes", std::to_string(next->nTime) + ",0"),
                testing::Not(testing::HasSubstr(replaced)));
    fTimestampIndex = false;
}

// Height, branch length and status of each tip.
std::string Tips(const UniValue& tips)
{
    std::string text;
    for (const UniValue& tip : tips.getValues()) {
        text += tip["height"].getValStr() + " " + tip["branchlen"].getValStr() + " " +
                tip["status"].get_str() + "; ";
    }
    return text;
}

TEST_F(ChainCommands, TipsOfAllBranches)
{
    EXPECT_EQ(Tips(Run("getchaintips")), "0 0 active; ");
    chain.Mine(5);
    chain.MineOn(chainActive[1], 2);
    chain.MineOn(chainActive[2], 2);
    chain.SubmitHeader(chain.MakeBlock({}, chain.SubmitHeader(chain.MakeBlock())));
    EXPECT_EQ(Tips(Run("getchaintips")),
              "7 2 headers-only; 5 0 active; 4 2 valid-headers; 3 2 valid-headers; ");
    EXPECT_EQ(Tips(Run("getchaintips", "1")), "7 2 headers-only; ");
    EXPECT_EQ(Tips(Run("getchaintips", "2,1")), "7 2 headers-only; 4 2 valid-headers; ");
    EXPECT_EQ(Call("getchaintips", "0"), "[]");
}

TEST_F(ChainCommands, BlocksAreMarkedInvalidAndBack)
{
    const CBlockIndex* tip = chain.Mine(3);
    const std::string second = Quote(chainActive[2]->GetBlockHash());
    EXPECT_EQ(Call("invalidateblock", second), "null");
    EXPECT_EQ(Tips(Run("getchaintips")), "3 2 invalid; 1 0 active; ");
    EXPECT_EQ(Call("reconsiderblock", second), "null");
    EXPECT_EQ(chainActive.Tip(), tip);
    EXPECT_EQ(Call("invalidateblock", "\"00\""), "-5 Block not found");

    EXPECT_EQ(Call("invalidateblock", Quote(chainActive.Genesis()->GetBlockHash())),
              "-20 the genesis block cannot be invalidated");
    EXPECT_EQ(chainActive.Tip(), tip);
}

TEST_F(ChainCommands, ABlockThatStaysIsNoSuccess)
{
    const CBlockIndex* tip = chain.Mine(2);
    const auto undoFile = GetBlockPosFilename(CDiskBlockPos(0, 0), "rev");
    std::filesystem::resize_file(undoFile, 0);
    EXPECT_EQ(Call("invalidateblock", Quote(tip->GetBlockHash())).substr(0, 4), "-20 ");
    EXPECT_EQ(chainActive.Tip(), tip);
    EXPECT_GT(Call("invalidateblock", Quote(tip->GetBlockHash())).size(), 4u);
}

TEST_F(ChainCommands, StateOfTheChain)
{
    chain.Mine(10);
    const UniValue info = Run("getblockchaininfo");
    EXPECT_EQ(Keys(info),
              "chain blocks headers bestblockhash difficulty mediantime verificationprogress "
              "chainwork pruned softforks bip9_softforks ");
    EXPECT_EQ(info["chain"].get_str(), "regtest");
    EXPECT_EQ(info["headers"].get_int(), 10);
    EXPECT_EQ(info["softforks"][0]["id"].get_str(), "bip34");
    const UniValue& majority = info["softforks"][2]["reject"];
    EXPECT_EQ(Keys(majority), "status found required window ");
    EXPECT_EQ(majority["found"].get_int(), 10);
    EXPECT_EQ(info["bip9_softforks"].write(),
              R"([{"id":"csv","status":"defined"},{"id":"vip0001","status":"defined"}])");
}

TEST_F(ChainCommands, UnspentOutputs)
{
    chain.Mine(101);
    const CTransaction coinbase = chain.Coinbase(1);
    const std::string spent = Quote(coinbase.GetHash()) + ",0";
    const UniValue out = Run("gettxout", spent);
    EXPECT_EQ(Keys(out),
              "bestblock confirmations value unlockedHeight reserve scriptPubKey version coinbase "
              "txType ");
    EXPECT_EQ(out["confirmations"].get_int(), 101);
    EXPECT_EQ(out["reserve"].get_str(), "6b6f7661");
    EXPECT_TRUE(out["coinbase"].get_bool());

    const CTransaction tx = chain.Spend(coinbase);
    ASSERT_TRUE(chain.Send(tx)) << chain.RejectReason();
    EXPECT_EQ(Call("gettxout", spent), "null");
    EXPECT_EQ(Run("gettxout", spent + ",false").write(), out.write());
    EXPECT_EQ(Run("gettxout", Quote(tx.GetHash()) + ",0")["confirmations"].get_int(), 0);
    EXPECT_EQ(Call("gettxout", Quote(tx.GetHash()) + ",0,false"), "null");
    EXPECT_EQ(Call("gettxout", Quote(tx.GetHash()) + ",-1"), "null");
    EXPECT_EQ(Call("gettxout", Quote(tx.GetHash()) + ",1"), "null");
}

TEST_F(ChainCommands, UnspentOutputWhoseLockCountsMinedBlocks)
{
    chain.Mine(101);
    CMutableTransaction tx(chain.Spend(chain.Coinbase(1)));
    tx.nVersion = 102;
    tx.vout[0].nUnlockedHeight = 102 + 120 * 17280;
    const CTransaction locked = chain.Sign(tx);
    const int64_t end = GetLockEnd(102, locked.vout[0], locked.nVersion);
    EXPECT_GT(end, locked.vout[0].nUnlockedHeight);
    ASSERT_TRUE(chain.Send(locked)) << chain.RejectReason();
    const std::string txid = Quote(locked.GetHash());
    const auto ends = [&] {
        const UniValue tx = Run("getrawtransaction", txid + ",1");
        const UniValue decoded = Run("decoderawtransaction", '"' + tx["hex"].get_str() + '"');
        return Run("gettxout", txid + ",0")["unlockedHeight"].getValStr() + " " +
               tx["vout"][0]["unlockedHeight"].getValStr() + " " +
               decoded["vout"][0]["unlockedHeight"].getValStr();
    };
    const std::string all =
        std::to_string(end) + " " + std::to_string(end) + " " + std::to_string(end);
    EXPECT_EQ(ends(), all);
    chain.Mine(1, {locked});
    EXPECT_EQ(ends(), all);
}

TEST_F(ChainCommands, StatisticsOfAllOutputs)
{
    const CBlockIndex* tip = chain.Mine(3);
    const UniValue stats = Run("gettxoutsetinfo");
    EXPECT_EQ(
        Keys(stats),
        "height bestblock transactions txouts bytes_serialized hash_serialized total_amount ");
    EXPECT_EQ(stats["height"].get_int(), 3);
    EXPECT_EQ(stats["bestblock"].get_str(), tip->GetBlockHash().GetHex());
    EXPECT_EQ(stats["txouts"].get_int(), 3);

    EXPECT_EQ(Call("verifychain", "4,0"), "true");
    EXPECT_EQ(Run("gettxoutsetinfo").write(), stats.write());
    EXPECT_EQ(Call("verifychain", "\"4\""), "-1 JSON value is not an integer as expected");
}

TEST_F(ChainCommands, NoStatisticsOfCoinsThatWereNotStored)
{
    chain.Mine(3);
    fBlockFilesFailed = true;
    EXPECT_EQ(Call("gettxoutsetinfo"), "{}");
    EXPECT_TRUE(fRequestShutdown.exchange(false));
}

TEST_F(ChainCommands, TheMemoryPool)
{
    EXPECT_EQ(Call("getrawmempool"), "[]");
    EXPECT_EQ(Call("getrawmempool", "true"), "{}");
    chain.Mine(101);
    const CTransaction parent = chain.Spend(chain.Coinbase(1), 100000, 0, 2);
    ASSERT_TRUE(chain.Send(parent)) << chain.RejectReason();
    CMutableTransaction both;
    both.vin.emplace_back(parent.GetHash(), 1);
    both.vin.emplace_back(parent.GetHash(), 0);
    both.vout.emplace_back(2 * parent.vout[0].nValue - 10000, chain.script);
    const CTransaction child = chain.Sign(both);
    ASSERT_TRUE(chain.Send(child)) << chain.RejectReason();

    EXPECT_EQ(Run("getrawmempool").size(), 2u);
    const UniValue pool = Run("getrawmempool", "true");
    const UniValue& first = pool[parent.GetHash().GetHex()];
    const UniValue& second = pool[child.GetHash().GetHex()];
    EXPECT_EQ(Keys(first),
              "size fee modifiedfee time height startingpriority currentpriority descendantcount "
              "descendantsize descendantfees depends ");
    EXPECT_EQ(first["fee"].getValStr(), "0.00100000");
    EXPECT_EQ(first["descendantfees"].get_int(), 110000);
    EXPECT_EQ(first["depends"].write(), "[]");
    EXPECT_EQ(second["descendantcount"].get_int(), 1);
    EXPECT_EQ(second["depends"].write(), "[" + Quote(parent.GetHash()) + "]");

    SetArg("-maxmempool", "5");
    const UniValue info = Run("getmempoolinfo");
    EraseArg("-maxmempool");
    EXPECT_EQ(Keys(info), "size bytes usage maxmempool mempoolminfee ");
    EXPECT_EQ(info["maxmempool"].get_int(), 5000000);
    EXPECT_EQ(info["bytes"].get_int(), first["size"].get_int() + second["size"].get_int());
    EXPECT_EQ(Call("getrawmempool", "\"true\""), "-1 JSON value is not a boolean as expected");

    const std::string id = Quote(child.GetHash());
    EXPECT_EQ(Call("prioritisetransaction", id + ",0,9000000000000000000"), "true");
    EXPECT_EQ(Call("prioritisetransaction", id + ",0,9000000000000000000"), "true");
    EXPECT_EQ(Run("getrawmempool", "true")[child.GetHash().GetHex()]["modifiedfee"].getValStr(),
              "37000000.00010000");
    EXPECT_EQ(Call("prioritisetransaction", id + ",0,-9000000000000000000"), "true");
    EXPECT_EQ(Call("prioritisetransaction", "\"x\",0,0"),
              "-1 txid must be hexadecimal string (not 'x')");
    mempool.clear();
}

TEST_F(ChainCommands, EstimatesWithoutExperience)
{
    const CallCase cases[] = {
        {"estimatefee", "0", "-1"},
        {"estimatepriority", "-5", "-1"},
        {"estimatesmartfee", "-5", R"({"feerate":-1,"blocks":-5})"},
        {"estimatesmartpriority", "1000", R"({"priority":-1,"blocks":1000})"},
        {"estimatefee", "\"6\"", "-3 Expected type number, got string"},
        {"estimatefee", "", "-1 estimatefee nblocks"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.method;
}
}  // namespace
