#include "connections/role.h"
#include "masternode/config.h"
#include "masternode/votes.h"
#include "support/masternodes.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "wallet_commands.h"

namespace
{
class MasternodeCommandsTest : public WalletCommandTest
{
protected:
    ~MasternodeCommandsTest() override { masternodeConfig = {}; }

    static std::string Hex(const std::vector<CMasternodeBroadcast>& broadcasts)
    {
        CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
        stream << broadcasts;
        return '"' + HexStr(stream) + '"';
    }
    static std::string PayeeOf(const TestMasternode& mn) { return PayeeToString(mn.Payee()); }

    TestMasternodes masternodes{chain};
};

TEST_F(MasternodeCommandsTest, AnswersWithoutMasternodes)
{
    const std::string unknownAlias =
        R"(","errorMessage":"Could not find alias in config. Verify with list-conf."})";
    const CallCase cases[] = {
        {"masternode", R"("start-many")", "-8 DEPRECATED, please use start-all instead"},
        {"masternode", R"("count")", "0"},
        {"masternode", R"("count","foo")", "null"},
        {"masternode", R"("count","all","x")", "-8 Too many parameters"},
        {"masternode", R"("current")", R"("unknown")"},
        {"masternode", R"("connect")", "-8 Masternode address required"},
        {"masternode", R"("connect","localhost:1")",
         "-32603 Incorrect masternode address localhost:1"},
        {"masternode", R"("connect","127.0.0.1:1")",
         "-32603 Couldn't connect to masternode 127.0.0.1:1"},
        {"masternode", R"("debug")",
         "-8 Missing masternode input, please look at the documentation for instructions on "
         "masternode creation"},
        {"masternode", R"("start")", "-32603 You must set masternode=1 in the configuration"},
        {"masternode", R"("status")", "-32603 This is not a masternode"},
        {"masternode", R"("start-alias")", "-8 Please specify an alias"},
        {"masternode", R"("start-alias","a")", R"({"alias":"a","result":"failed)" + unknownAlias},
        {"masternode", R"("winners","-18")", R"({"30":"Unknown","31":"Unknown"})"},
        {"masternode", R"("winners","-99999999999")", "{}"},
        {"masternode", R"("winners","10","nobody")", "{}"},
        {"masternode", R"("winners","4294967297")", "-8 Count must not be above 10000"},
        {"masternodebroadcast", R"("create-alias","a")",
         R"({"alias":"a","result":"not found)" + unknownAlias},
        {"masternodebroadcast", R"("create-all")",
         R"({"overall":"Successfully created broadcast messages for 0 masternodes, failed to )"
         R"(create 0, total 0","detail":{},"hex":"00"})"},
        {"masternodebroadcast", R"("decode","0")",
         "-22 Masternode broadcast message decode failed"},
        {"masternodebroadcast", R"("relay","feffffff01")",
         "-22 Masternode broadcast message decode failed"},
        {"sentinelping", R"("1.0.2")", "true"},
    };
    for (const auto& [method, params, answer] : cases) {
        EXPECT_EQ(Call(method, params), answer) << params;
    }
    EXPECT_EQ(Run("masternode", R"("winners")").size(), 30u);
    EXPECT_THAT(Call("sentinelping", R"("1.0.256")"), testing::StartsWith("-1 "));
    EXPECT_THAT(Call("masternode"), testing::StartsWith("-1 masternode \"command\"..."));
    EXPECT_THAT(Call("masternode", R"("list","foo")"), testing::StartsWith("-1 masternodelist"));

    CQuenarySecret secret;
    ASSERT_TRUE(secret.SetString(Run("masternode", R"("genkey")").get_str()));
    EXPECT_FALSE(secret.GetKey().IsCompressed());
}

TEST_F(MasternodeCommandsTest, OnlyWhatNeedsTheWalletIsRefusedWithoutOne)
{
    pwalletMain = nullptr;
    for (const char* params : {R"("start-alias","a")", R"("start-all")", R"("start-missing")",
                               R"("start-disabled")", R"("outputs")"}) {
        EXPECT_THAT(Call("masternode", params), testing::StartsWith("-32601 ")) << params;
    }
    EXPECT_THAT(Call("masternodebroadcast", R"("create-all")"), testing::StartsWith("-32601 "));
    fMasterNode = true;
    EXPECT_THAT(Call("masternode", R"("start")"), testing::HasSubstr("Not capable masternode"));
}

TEST_F(MasternodeCommandsTest, EachModeOfTheListHasItsValueAndItsFilter)
{
    const TestMasternode& mn = masternodes.Add();
    const std::string outpoint = mn.outpoint.ToStringShort();
    const std::string now = std::to_string(GetTime());
    const std::string start = "           ENABLED 70210 " + PayeeOf(mn) + " " + now + "      600 ";
    const struct {
        std::string mode, value;
        bool filtered;
    } cases[] = {
        {"activeseconds", "600", false},
        {"addr", "11.0.0.1:9999", true},
        {"full", start + "         0      0 11.0.0.1:9999", true},
        {"info", start + "1.0.1 expired 11.0.0.1:9999", true},
        {"lastseen", now, false},
        {"payee", PayeeOf(mn), true},
        {"protocol", "70210", true},
        {"pubkey", HexStr(mn.PubKey()), false},
        {"status", "ENABLED", true},
    };
    const auto list = [](const std::string& mode, const std::string& filter) {
        return Run("masternodelist", '"' + mode + "\",\"" + filter + '"');
    };
    for (const auto& [mode, value, filtered] : cases) {
        EXPECT_EQ(Member(list(mode, outpoint.substr(50)), outpoint), value);
        EXPECT_EQ(list(mode, value).size(), filtered ? 1u : 0u) << mode;
    }
    EXPECT_EQ(list("protocol", "7021").size(), 0u);
    EXPECT_EQ(Member(list("rank", ""), outpoint), "1");
    EXPECT_EQ(Call("masternodelist", R"("status","nothing","ignored")"), Call("masternodelist"));
}

TEST_F(MasternodeCommandsTest, TheStartModesChooseTheirEntries)
{
    const auto configure = [](const std::string& alias, const TestMasternode& mn) {
        masternodeConfig.add(alias, mn.addr.ToString(), "nokey", mn.outpoint.hash.ToString(),
                             std::to_string(mn.outpoint.n));
    };
    configure("enabled", masternodes.Add());
    configure("expired", masternodes.Add());
    configure("missing", masternodes.Make());
    masternodes[1].Edit([](CMasternode& entry) { entry.nState = entry.MASTERNODE_EXPIRED; });

    const auto members = [](const UniValue& object, const std::string& key) {
        std::string text;
        for (const UniValue& value : object.getValues()) text += Member(value, key) + " ";
        return text;
    };
    const auto tried = [&](const std::string& mode) {
        return members(Run("masternode", "\"start-" + mode + '"')["detail"], "alias");
    };
    EXPECT_EQ(members(Run("masternode", R"("list-conf")"), "status"), "ENABLED EXPIRED MISSING ");
    EXPECT_EQ(tried("all"), "enabled expired missing ");
    EXPECT_EQ(tried("disabled"), "expired missing ");
    EXPECT_EQ(Call("masternode", R"("start-missing")"),
              R"({"overall":"Successfully started 0 masternodes, failed to start 1, total 1",)"
              R"("detail":{"status":{"alias":"missing","result":"failed",)"
              R"("errorMessage":"Invalid masternode key"}}})");
    SetSyncStage(MASTERNODE_SYNC_LIST);
    EXPECT_EQ(Call("masternode", R"("start-missing")"),
              "-10 You can't use this command until masternode list is synced");
}

TEST_F(MasternodeCommandsTest, RelayReportsOnlyWhatEnteredTheList)
{
    const TestMasternode& good = masternodes.Make();
    CMasternodeBroadcast forged = masternodes.Make().Broadcast();
    forged.nProtocolVersion += 1;
    const TestMasternode& spent = masternodes.Make();
    masternodes.Spend(spent);
    const std::string hex = Hex({good.Broadcast(), forged, spent.Broadcast()});

    const UniValue decoded = Run("masternodebroadcast", "\"decode\"," + hex);
    EXPECT_EQ(Member(decoded[0], "pubKeyCollateralAddress"), PayeeOf(good));
    EXPECT_EQ(Keys(decoded[1]), "errorMessage ");
    EXPECT_EQ(mnodeman.size(), 0);

    for (const char* method : {"", "", R"(,"fast")"}) {
        EXPECT_EQ(Member(Run("masternodebroadcast", "\"relay\"," + hex + method), "overall"),
                  "Successfully relayed broadcast messages for 1 masternodes, failed to relay 2, "
                  "total 3");
        EXPECT_EQ(mnodeman.size(), 1);
    }

    SetMockTime(GetTime() + 100);
    const std::string tooSoon = Hex({good.Broadcast()});
    for (const char* method : {"", R"(,"fast")"}) {
        EXPECT_EQ(
            Member(Run("masternodebroadcast", "\"relay\"," + tooSoon + method)[0], "errorMessage"),
            "The masternode was started just now, try again in 200 seconds");
    }
}
}  // namespace
