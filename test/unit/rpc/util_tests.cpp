#include "rpc/util.h"

#include <gtest/gtest.h>

#include <limits>

#include "error_of.h"
#include "rpc/json/write.h"
#include "util/uint256.h"

namespace
{
UniValue Number(const std::string& text)
{
    return UniValue(UniValue::VNUM, text);
}

TEST(RPCUtil, AmountsAreReadExactly)
{
    const struct {
        UniValue value;
        int decimals;
        bool asset;
        std::string result;
    } cases[] = {
        {"1e-8", 8, false, "1"},
        {"0.000000001", 8, false, "-3 Invalid amount"},
        {"1.50000000000", 8, false, "150000000"},
        {Number("0.1"), 8, false, "10000000"},
        {37000000, 8, false, "3700000000000000"},
        {Number("37000000.00000001"), 8, false, "-3 Kova amount out of range"},
        {-1, 8, false, "-3 Kova amount out of range"},
        {0, 8, false, "0"},
        {"007", 8, false, "-3 Invalid amount"},
        {"", 8, false, "-3 Invalid amount"},
        {" 1", 8, false, "-3 Invalid amount"},
        {true, 8, false, "-3 Amount is not a number or string"},
        {NullUniValue, 8, false, "-3 Amount is not a number or string"},
        {"12345.6789", 4, true, "123456789"},
        {"200000000000000", 4, true, "2000000000000000000"},
        {"200000000000000.0001", 4, true, "-3 Invalid amount"},
        {"99999999999999999999", 4, true, "-3 Invalid amount"},
    };
    for (const auto& c : cases) {
        std::string result;
        const std::string error = ErrorOf(
            [&] { result = std::to_string(AmountFromValue(c.value, c.decimals, c.asset)); });
        EXPECT_EQ(error + result, c.result) << c.value.write();
    }
}

TEST(RPCUtil, AmountsAreWrittenExactly)
{
    const struct {
        CAmount amount;
        int decimals;
        const char* text;
    } cases[] = {
        {0, 8, "0.00000000"},
        {150000000, 8, "1.50000000"},
        {-150000000, 8, "-1.50000000"},
        {-1, 8, "-0.00000001"},
        {123456789, 4, "12345.6789"},
        {0, 10, "0.0000000000"},
        {7, 0, "7.00000000"},
        {std::numeric_limits<CAmount>::min(), 8, "-92233720368.54775808"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(ValueFromAmount(c.amount, c.decimals).write(), c.text);
        EXPECT_EQ(StrValueFromAmount(c.amount, c.decimals).write(),
                  '"' + std::string(c.text) + '"');
    }
}

TEST(RPCUtil, TypesAreCheckedAsFarAsBothListsReach)
{
    UniValue params(UniValue::VARR);
    params.push_back("a");
    params.push_back(1);
    params.push_back(true);
    EXPECT_EQ(ErrorOf([&] { RPCTypeCheck(params, {UniValue::VSTR, UniValue::VNUM}); }), "");
    EXPECT_EQ(ErrorOf([&] {
                  RPCTypeCheck(params, {UniValue::VSTR, UniValue::VOBJ});
              }),
              "-3 Expected type object, got number");

    UniValue object(UniValue::VOBJ);
    PushKey(object, "n", 1);
    const std::map<std::string, UniValue::VType> types{{"n", UniValue::VNUM},
                                                       {"s", UniValue::VSTR}};
    EXPECT_EQ(ErrorOf([&] { RPCTypeCheckObj(object, types); }), "-3 Missing s");
    EXPECT_EQ(ErrorOf([&] { RPCTypeCheckObj(object, types, true); }), "");
    PushKey(object, "s", false);
    EXPECT_EQ(ErrorOf([&] { RPCTypeCheckObj(object, types); }),
              "-3 Expected type string for s, got bool");
}

TEST(RPCUtil, HexadecimalText)
{
    EXPECT_EQ(ParseHexV("0A0b", "data"), (std::vector<unsigned char>{10, 11}));
    EXPECT_EQ(ParseHashV("0102", "txid").GetHex(), std::string(60, '0') + "0102");
    EXPECT_EQ(ParseHashV("ff" + std::string(64, 'A'), "txid").GetHex(), std::string(64, 'a'));
    EXPECT_EQ(ErrorOf([] { ParseHashV(5, "txid"); }),
              "-8 txid must be hexadecimal string (not '')");
    for (const char* text : {"", "abc", "0x12", "12 34"}) {
        EXPECT_EQ(ErrorOf([&] { ParseHexV(text, "data"); }),
                  "-8 data must be hexadecimal string (not '" + std::string(text) + "')");
    }
    EXPECT_EQ(ErrorOf([] { ParseHexO(UniValue(UniValue::VOBJ), "hex"); }),
              "-8 hex must be hexadecimal string (not '')");
}

TEST(RPCUtil, MembersAreKeptAndAlwaysValid)
{
    UniValue object(UniValue::VOBJ);
    PushKey(object, "a", 1u);
    PushKey(object, "a", "text");
    PushKey(object, "b", true);
    PushKey(object, "c", std::numeric_limits<double>::infinity());
    PushKey(object, "d", std::numeric_limits<uint64_t>::max());
    EXPECT_EQ(object.write(), R"({"a":1,"a":"text","b":true,"c":null,"d":18446744073709551615})");
}

TEST(RPCUtil, OnlyUtf8IsWritten)
{
    const std::string edges = "\u0080\u07ff\u0800\ud7ff\ue000\U00010000\U0010ffff";
    const std::pair<std::string, std::string> cases[] = {
        {edges, edges},
        {"a\xff \u4e00", "a\ufffd \u4e00"},
        {"\xe4\xb8\"", "\ufffd\ufffd\\\""},                // cut short
        {"\xc0\xaf", "\ufffd\ufffd"},                      // overlong
        {"\xe0\x9f\xbf", "\ufffd\ufffd\ufffd"},            // overlong
        {"\xed\xa0\x80", "\ufffd\ufffd\ufffd"},            // a surrogate
        {"\xf4\x90\x80\x80", "\ufffd\ufffd\ufffd\ufffd"},  // beyond the last character
        {"\xf0", "\ufffd"},
    };
    for (const auto& [text, written] : cases) {
        EXPECT_EQ(WriteJSON(text), '"' + written + '"');
    }
}

TEST(RPCUtil, HelpExamples)
{
    EXPECT_EQ(HelpExampleCli("getblock", "\"hash\""), "> getblock \"hash\"\n");
    EXPECT_EQ(HelpExampleRpc("getblock", "\"hash\""),
              "> curl --user myusername --data-binary '{\"jsonrpc\": \"1.0\", \"id\":\"curltest\", "
              "\"method\": \"getblock\", \"params\": [\"hash\"] }' -H 'content-type: text/plain;' "
              "http://127.0.0.1:5554/\n");
}
}  // namespace
