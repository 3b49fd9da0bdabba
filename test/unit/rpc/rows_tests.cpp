#include "rpc/json/rows.h"

#include "chain/chain.h"
#include "chain_commands.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "rpc/json/write.h"
#include "rpc/protocol.h"
#include "rpc/util.h"
#include "script/standard.h"
#include "storage/databases.h"

namespace
{
class LongAnswers : public CommandTest
{
protected:
    LongAnswers() { fAddressIndex = true; }
    ~LongAnswers()
    {
        fAddressIndex = false;
        mempool.clear();
    }
};

UniValue MakeRows(UniValue::VType type, int count)
{
    JSONRows rows(type);
    for (int i = 0; i < count; ++i) {
        UniValue row(UniValue::VOBJ);
        PushKey(row, "n\xff", i);
        if (type == UniValue::VARR) {
            rows.Add(row);
        } else {
            rows.Add("\"" + std::to_string(i), row);
        }
    }
    return rows.Finish();
}
}  // namespace

TEST(JSONRows, TextIsWhatTheValuesSay)
{
    for (const UniValue::VType type : {UniValue::VARR, UniValue::VOBJ}) {
        for (const int count : {0, 1, 3}) {
            const UniValue values = MakeRows(type, count);
            EXPECT_EQ(values.size(), count);
            const TextAnswers text;
            UniValue reply(UniValue::VOBJ);
            PushKey(reply, "rows", MakeRows(type, count));
            EXPECT_EQ(WriteJSON(reply), "{\"rows\":" + WriteJSON(values) + "}");
        }
    }
    EXPECT_EQ(WriteJSON(MakeRows(UniValue::VOBJ, 1)), "{\"\\\"0\":{\"n\ufffd\":0}}");
}

TEST(JSONRows, TextIsNotKeptAsValues)
{
    constexpr int MANY = 200000;
    const std::string values = WriteJSON(MakeRows(UniValue::VARR, MANY));
    const TextAnswers text;
    const UniValue rows = MakeRows(UniValue::VARR, MANY);
    EXPECT_EQ(rows.size(), 0u);
    EXPECT_TRUE(JSONRPCReply(rows, NullUniValue, 7) ==
                "{\"result\":" + values + ",\"error\":null,\"id\":7}");
}

TEST_F(LongAnswers, AreTheSameForEveryCaller)
{
    chain.Mine(102);
    const CTransaction spend = chain.Spend(chain.Coinbase(1), 100000, 0, 3);
    const uint256 block = chain.Mine(1, {spend})->GetBlockHash();
    ASSERT_TRUE(chain.Send(chain.Spend(spend))) << chain.RejectReason();
    CTxDestination destination;
    ExtractDestination(chain.script, destination);
    const std::string address =
        "{\"addresses\":[\"" + CQuenaryAddress(destination).ToString() + "\"]}";
    const std::pair<std::string, std::string> calls[] = {
        {"getaddressdeltas", address},  {"getaddressmempool", address},
        {"getaddresstxids", address},   {"getaddressutxos", address},
        {"getblock", Quote(block)},     {"getrawmempool", "false"},
        {"getrawmempool", "true"},      {"getrawtransaction", Quote(spend.GetHash()) + ",1"},
        {"masternodelist", "\"full\""},
    };
    for (const auto& [method, params] : calls) {
        const std::string values = WriteJSON(Run(method, params));
        const TextAnswers text;
        EXPECT_EQ(WriteJSON(Run(method, params)), values) << method;
    }
}

TEST(IndentJSON, WritesWhatTheLibraryDoes)
{
    for (const char* text : {"1", "\"a\"", "[]", "{}", "[1]", "[[],{},[[]]]",
                             R"({"a":1,"b":[1,"x"],"c":{"d":{}}})", R"(["[,]:{}\"\\","\\",":"])"}) {
        UniValue value;
        ASSERT_TRUE(value.read(text)) << text;
        EXPECT_EQ(IndentJSON(WriteJSON(value)), value.write(2));
    }
}
