#include "chain/chain.h"
#include "chain_commands.h"
#include "connections/connman.h"
#include "script/hex_text.h"
#include "serialize/streams.h"
#include "util/args.h"
#include "util/shutdown.h"
#include "util/strencodings.h"
#include "validation/reservescript.h"

namespace
{
// Stands for the wallet, which gives the miner a script.
class ScriptGiver final : public CValidationInterface
{
public:
    explicit ScriptGiver(const CScript& script) : reserved(std::make_shared<CReserveScript>())
    {
        reserved->reserveScript = script;
        RegisterValidationInterface(this);
    }
    ~ScriptGiver() { UnregisterValidationInterface(this); }

private:
    void GetScriptForMining(std::shared_ptr<CReserveScript>& script) override { script = reserved; }

    const std::shared_ptr<CReserveScript> reserved;
};

std::string Hex(const CBlock& block)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << block;
    return '"' + HexStr(stream.begin(), stream.end()) + '"';
}

using MiningCommands = CommandTest;

TEST_F(MiningCommands, BlocksOnDemand)
{
    EXPECT_EQ(Call("generate", "1"), "-12 Error: Keypool ran out, please call keypoolrefill first");
    {
        const ScriptGiver empty{CScript()};
        EXPECT_EQ(Call("generate", "1"),
                  "-32603 No coinbase script available (mining requires a wallet)");
    }
    const ScriptGiver wallet(chain.script);
    EXPECT_EQ(Call("generate", "0"), "[]");
    const UniValue hashes = Run("generate", "3");
    ASSERT_EQ(hashes.size(), 3u);
    EXPECT_EQ(chainActive.Height(), 3);
    EXPECT_EQ(hashes[2].get_str(), chainActive.Tip()->GetBlockHash().GetHex());
    EXPECT_EQ(chain.Coinbase(1).vout[0].scriptPubKey, chain.script);

    fRequestShutdown = true;
    EXPECT_EQ(Call("generate", "2147483647"), "-9 Shutting down");
}

TEST_F(MiningCommands, MinedBlocksAreTakenOnce)
{
    const CBlock block = chain.MakeBlock();
    EXPECT_EQ(Call("submitblock", Hex(block)), "null");
    EXPECT_EQ(Call("submitblock", Hex(block)), "\"duplicate\"");
    const CBlock announced = chain.MakeBlock();
    chain.SubmitHeader(announced);
    EXPECT_EQ(Call("submitblock", Hex(announced)), "\"duplicate\"");
    EXPECT_EQ(chainActive.Height(), 2);

    const CBlock greedy = chain.MakeGreedyBlock();
    EXPECT_EQ(Call("submitblock", Hex(greedy)), "\"bad-cb-amount\"");
    EXPECT_EQ(Call("submitblock", Hex(greedy)), "\"duplicate-invalid\"");
    EXPECT_EQ(Call("submitblock", Hex(chain.MakeBlock({}, chainActive[1]))), "\"inconclusive\"");
    EXPECT_EQ(Call("submitblock", "\"00\""), "-22 Block decode failed");
    EXPECT_EQ(chainActive.Height(), 2);
}

TEST_F(MiningCommands, ProposalsAreOnlyChecked)
{
    chain.Mine(2);
    const auto propose = [](const CBlock& block) {
        return Call("getblocktemplate", "{\"mode\":\"proposal\",\"data\":" + Hex(block) + "}");
    };
    CBlock block = chain.MakeBlock();
    ++block.nNonce;
    EXPECT_EQ(propose(block), "null") << "its work is not looked at";
    EXPECT_EQ(propose(chain.MakeGreedyBlock()), "\"bad-cb-amount\"");
    EXPECT_EQ(propose(chain.MakeBlock({}, chainActive[1])), "\"inconclusive-not-best-prevblk\"");
    chain.Submit(block = chain.MakeBlock());
    EXPECT_EQ(propose(block), "\"duplicate\"");
    EXPECT_EQ(chainActive.Height(), 3);

    const CallCase cases[] = {
        {"getblocktemplate", R"({"mode":1})", "-8 Invalid mode"},
        {"getblocktemplate", R"({"mode":"x"})", "-8 Invalid mode"},
        {"getblocktemplate", R"({"mode":"proposal"})", "-3 Missing data String key for proposal"},
        {"getblocktemplate", R"({"mode":"proposal","data":"00"})", "-22 Block decode failed"},
        {"getblocktemplate", R"({"rules":[1]})", "-1 JSON value is not a string as expected"},
        {"getblocktemplate", "1", "-1 JSON value is not an object as expected"},
        {"getblocktemplate", "", "-31 Error: Peer-to-peer functionality missing or disabled"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    g_connman = std::make_unique<CConnman>();
    EXPECT_EQ(Call("getblocktemplate"), "-9 Kova Core is not connected!");
    g_connman.reset();
}

TEST_F(MiningCommands, HashRate)
{
    EXPECT_EQ(Call("getnetworkhashps"), "0");
    chain.Mine(4);
    // Two hashes for each block, one every 150 seconds.
    const double rate = 2 / 150.0;
    EXPECT_DOUBLE_EQ(Run("getnetworkhashps").get_real(), rate);
    EXPECT_DOUBLE_EQ(Run("getnetworkhashps", "-1,1").get_real(), rate);
    EXPECT_EQ(Call("getnetworkhashps", "120,0"), "0");

    const UniValue info = Run("getmininginfo");
    EXPECT_EQ(Keys(info),
              "blocks currentblocksize currentblocktx difficulty errors genproclimit networkhashps "
              "pooledtx testnet chain generate ");
    EXPECT_FALSE(info["testnet"].get_bool());
}

TEST_F(MiningCommands, TheMinerOfOtherNetworks)
{
    EXPECT_EQ(Call("setgenerate", "5,5"),
              "-32601 Use the generate method instead of setgenerate on this network");
    SelectParams("test");
    g_connman = std::make_unique<CConnman>();
    EXPECT_EQ(Call("generate", "1"), "-32601 This method can only be used on regtest");
    EXPECT_EQ(Call("setgenerate", "true,0"), "null");
    EXPECT_EQ(GetArg("-gen", ""), "0");
    EXPECT_EQ(Call("getgenerate"), "false");
    EXPECT_EQ(Call("setmocktime", "\"x\""),
              "-1 setmocktime for regression testing (-regtest mode) only");
    g_connman.reset();
    SelectParams("regtest");
    EraseArg("-gen");
    EraseArg("-genproclimit");
}
}  // namespace
