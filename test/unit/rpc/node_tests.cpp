#include <gmock/gmock.h>

#include "chain_commands.h"
#include "connected_commands.h"
#include "connections/connman.h"
#include "keys/address.h"
#include "keys/key.h"
#include "keys/message_signer.h"
#include "masternode/sync.h"
#include "script/standard.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "util/time.h"

namespace
{
using NodeCommands = CommandTest;
using AddressUtilities = CommandTest;

class NetworkCommands : public CommandTest
{
protected:
    NetworkCommands() { g_connman = std::make_unique<CConnman>(); }
    ~NetworkCommands() { g_connman.reset(); }
};

TEST_F(NodeCommands, DebugCategories)
{
    const CallCase cases[] = {
        {"debug", "\"net,0\"", "\"Debug mode: off\""},
        {"debug", "\"0,net\"", "\"Debug mode: 0,net\""},
        {"debug", "\"net,\"", "\"Debug mode: net,\""},
        {"debug", "\"\"", "\"Debug mode: \""},
        {"debug", "\"0\"", "\"Debug mode: off\""},
        {"debug", "5", "-1 JSON value is not a string as expected"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    Run("debug", "\"kova\"");
    EXPECT_TRUE(LogAcceptCategory("spork"));
    EXPECT_FALSE(LogAcceptCategory("net"));
    Run("debug", "\"0\"");
    EXPECT_FALSE(LogAcceptCategory("spork"));
}

TEST_F(NodeCommands, StagesOfTheSynchronisation)
{
    masternodeSync.Reset();
    EXPECT_EQ(Call("mnsync", "\"next\""), "\"sync updated to MASTERNODE_SYNC_WAITING\"");
    EXPECT_EQ(Call("mnsync", "\"nonsense\""), "\"failure\"");
    EXPECT_EQ(Call("mnsync", "\"reset\""), "\"success\"");
    const UniValue status = Run("mnsync", "\"status\"");
    EXPECT_EQ(Keys(status),
              "AssetID AssetName AssetStartTime Attempt IsBlockchainSynced IsMasternodeListSynced "
              "IsWinnersListSynced IsSynced IsFailed ");
    EXPECT_EQ(status["AssetID"].get_int(), 1);
    masternodeSync.Reset();
}

TEST_F(NodeCommands, Sporks)
{
    const UniValue values = Run("spork", "\"show\"");
    EXPECT_EQ(values.size(), 14u);
    EXPECT_EQ(values.getKeys().front(), "SPORK_2_QUICKLOCK_ENABLED");
    EXPECT_EQ(values.getKeys().back(), "SPORK_104_APP_TX_TYPE_MAX_VALUE");
    EXPECT_FALSE(Run("spork", "\"active\"")["SPORK_6_JPOS_ENABLED"].get_bool());

    const CallCase cases[] = {
        {"spork", "", "-1 spork <name> [<value>]\n<name> is the corresponding"},
        {"spork", "\"SPORK_9\",1", "\"Invalid spork name\""},
        {"spork", "\"SPORK_9_SUPERBLOCKS_ENABLED\",0",
         "-31 Error: Peer-to-peer functionality missing or disabled"},
    };
    for (const auto& c : cases) {
        EXPECT_THAT(Call(c.method, c.params), testing::StartsWith(c.answer)) << c.params;
    }
    g_connman = std::make_unique<CConnman>();
    EXPECT_EQ(Call("spork", "\"SPORK_9_SUPERBLOCKS_ENABLED\",0"), "\"failure\"");
    EXPECT_EQ(Call("spork", "\"SPORK_6_JPOS_ENABLED\",4070908800"), "\"failure\"");
    EXPECT_EQ(Call("spork", "\"SPORK_6_JPOS_ENABLED\",1100000"),
              "\"value less than or equal to 0 or greater than the total number of official master "
              "nodes\"");
    EXPECT_EQ(Call("spork", "\"SPORK_6_JPOS_ENABLED\",5"),
              "-1 bad lexical cast: source type value could not be interpreted as target");
    g_connman.reset();
}

TEST_F(NodeCommands, TheClockStops)
{
    EXPECT_EQ(Call("setmocktime", "1700000000"), "null");
    EXPECT_EQ(GetTime(), 1700000000);
    EXPECT_EQ(Call("setmocktime", "\"0\""), "-3 Expected type number, got string");
}

TEST_F(NetworkCommands, WithoutPeers)
{
    const CallCase cases[] = {
        {"getconnectioncount", "", "0"},
        {"getpeerinfo", "", "[]"},
        {"ping", "", "null"},
        {"disconnectnode", "\"127.0.0.1\"", "-29 Node not found in connected nodes"},
        {"addnode", "\"a\",\"add\"", "null"},
        {"addnode", "\"a\",\"add\"", "-23 Error: Node already added"},
        {"addnode", "\"a\",\"drop\"", "-1 addnode \"node\" \"add|remove|onetry\""},
        {"addnode", "\"a\",5", "-1 JSON value is not a string as expected"},
        {"getaddednodeinfo", "true", R"([{"addednode":"a","connected":false,"addresses":[]}])"},
        {"getaddednodeinfo", "true,\"b\"", "-24 Error: Node has not been added."},
        {"addnode", "\"a\",\"remove\"", "null"},
        {"addnode", "\"a\",\"remove\"", "-24 Error: Node has not been added."},
        {"setnetworkactive", "\"false\"", "-1 JSON value is not a boolean as expected"},
        {"setnetworkactive", "false", "false"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.method;

    const UniValue info = Run("getnetworkinfo");
    EXPECT_EQ(
        Keys(info),
        "version subversion protocolversion localservices localrelay timeoffset networkactive "
        "connections networks relayfee localaddresses warnings ");
    EXPECT_FALSE(info["networkactive"].get_bool());
    EXPECT_EQ(info["networks"][2].write(),
              R"({"name":"onion","limited":false,"reachable":true,"proxy":"",)"
              R"("proxy_randomize_credentials":false})");
    EXPECT_EQ(Keys(Run("getnettotals")), "totalbytesrecv totalbytessent timemillis uploadtarget ");
    EXPECT_EQ(Run("getnettotals")["uploadtarget"]["target_reached"].get_bool(), false);

    g_connman.reset();
    EXPECT_EQ(Call("getpeerinfo"), "-31 Error: Peer-to-peer functionality missing or disabled");
    EXPECT_EQ(Keys(Run("getnetworkinfo")),
              "version subversion protocolversion localrelay timeoffset networks relayfee "
              "localaddresses warnings ");
}

using PeerCommands = ConnectedCommandTest;

TEST_F(PeerCommands, APeerIsListedAndClosed)
{
    EXPECT_EQ(Call("getconnectioncount"), "1");
    const UniValue peers = Run("getpeerinfo");
    ASSERT_EQ(peers.size(), 1u);
    EXPECT_EQ(
        Keys(peers[0]),
        "id addr services relaytxes lastsend lastrecv bytessent bytesrecv conntime timeoffset "
        "version subver inbound startingheight whitelisted bytessent_per_msg "
        "bytesrecv_per_msg ");
    EXPECT_TRUE(peers[0]["inbound"].get_bool());
    EXPECT_EQ(peers[0]["services"].get_str(), "0000000000000000");
    EXPECT_EQ(Call("disconnectnode", peers[0]["addr"].write()), "null");
    while (Call("getconnectioncount") != "0") std::this_thread::yield();
}

TEST_F(NetworkCommands, Bans)
{
    const CallCase cases[] = {
        {"setban", "\"10.0.0.0/8\",\"add\",100", "null"},
        {"setban", "\"10.0.0.0/8\",\"add\"", "-23 Error: IP/Subnet already banned"},
        {"setban", "\"10.1.2.3\",\"add\"", "-23 Error: IP/Subnet already banned"},
        {"setban", "\"10.1.0.0/16\",\"add\",9223372036854775807", "null"},
        {"setban", "\"10.1.2.3\",\"remove\"", "-1 Error: Unban failed"},
        {"setban", "\"host\",\"add\"", "-23 Error: Invalid IP/Subnet"},
        {"setban", "\"10.0.0.0/99\",\"add\"", "-23 Error: Invalid IP/Subnet"},
        {"setban", "\"10.1.2.3\"",
         "-1 setban \"ip(/netmask)\" \"add|remove\" (bantime) (absolute)"},
        {"setban", "\"::2\",\"add\",1000000000,true",
         "-8 Error: The end of the ban is in the past"},
        {"setban", "\"::1\",\"add\",4000000000,true", "null"},
        {"setban", "\"::3\",\"add\",-1,true", "null"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    const UniValue bans = Run("listbanned");
    ASSERT_EQ(bans.size(), 4u);
    EXPECT_EQ(Keys(bans[0]), "address banned_until ban_created ban_reason ");
    std::string ends;
    for (const UniValue& ban : bans.getValues()) {
        ends +=
            ban["address"].get_str() + " " +
            (ban["banned_until"].get_int64() == GetTime() + 100 ? "soon"
                                                                : ban["banned_until"].getValStr()) +
            "; ";
    }
    EXPECT_THAT(ends, testing::HasSubstr("10.0.0.0/8 soon; "));
    EXPECT_THAT(ends, testing::HasSubstr("10.1.0.0/16 9223372036854775807; "));
    EXPECT_THAT(ends, testing::HasSubstr("/128 4000000000; "));
    EXPECT_EQ(Call("clearbanned"), "null");
    EXPECT_EQ(Call("listbanned"), "[]");
}

TEST_F(AddressUtilities, WithoutAWallet)
{
    CTxDestination destination;
    ExtractDestination(chain.script, destination);
    const std::string key = '"' + CQuenaryAddress(destination).ToString() + '"';
    const std::string script = '"' + CQuenaryAddress(CScriptID(chain.script)).ToString() + '"';
    EXPECT_EQ(Call("validateaddress", "\"x\""), R"({"isvalid":false})");
    EXPECT_EQ(Call("validateaddress", key),
              "{\"isvalid\":true,\"address\":" + key + ",\"scriptPubKey\":\"" +
                  HexStr(chain.script) +
                  R"(","ismine":false,"iswatchonly":false,"isscript":false})");
    EXPECT_EQ(Keys(Run("validateaddress", script)),
              "isvalid address scriptPubKey ismine iswatchonly isscript ");
    EXPECT_EQ(Call("createmultisig", "1,[" + key + "]"),
              "-1  Invalid public key: " + key.substr(1, key.size() - 2));
}

TEST_F(AddressUtilities, SharedAddresses)
{
    const auto keys = [](int count, bool compressed) {
        std::string list = "[";
        for (int i = 1; i <= count; ++i) {
            const std::vector<unsigned char> secret(CKey::SIZE, i);
            CKey key;
            key.Set(secret.begin(), secret.end(), compressed);
            list += (i > 1 ? ",\"" : "\"") + HexStr(key.GetPubKey()) + "\"";
        }
        return list + "]";
    };
    const UniValue shared = Run("createmultisig", "2," + keys(15, true));
    EXPECT_EQ(Keys(shared), "address redeemScript ");
    const auto script = ParseHex(shared["redeemScript"].get_str());
    EXPECT_EQ(shared["address"].get_str(),
              CQuenaryAddress(CScriptID(CScript(script.begin(), script.end()))).ToString());
    const CallCase cases[] = {
        {"createmultisig", "0,[]",
         "-1 a multisignature address must require at least one key to redeem"},
        {"createmultisig", "3," + keys(2, true),
         "-1 not enough keys supplied (got 2 keys, but need at least 3 to redeem)"},
        {"createmultisig", "2," + keys(17, true),
         "-1 Number of addresses involved in the multisignature address creation > 16\n"
         "Reduce the number"},
        {"createmultisig", "2," + keys(16, false),
         "-1 redeemScript exceeds size limit: 1059 > 520"},
        {"createmultisig", "1,[\"02\"]", "-1  Invalid public key: 02"},
        {"createmultisig", "1,[5]", "-1 JSON value is not a string as expected"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer);
}

TEST_F(AddressUtilities, SignedMessages)
{
    const std::vector<unsigned char> secret(CKey::SIZE, 1);
    CKey key;
    key.Set(secret.begin(), secret.end(), true);
    std::vector<unsigned char> signature;
    ASSERT_TRUE(CMessageSigner::SignMessage("hello", signature, key));
    const std::string address = '"' + CQuenaryAddress(key.GetPubKey().GetID()).ToString() + "\",";
    const auto text = [](const std::vector<unsigned char>& bytes) {
        return '"' + EncodeBase64(bytes.data(), bytes.size()) + "\",";
    };
    const std::string good = text(signature);
    signature.pop_back();
    const std::string other = '"' + CQuenaryAddress(CScriptID(chain.script)).ToString() + "\",";
    const CallCase cases[] = {
        {"verifymessage", address + good + "\"hello\"", "true"},
        {"verifymessage", address + good + "\"Hello\"", "false"},
        {"verifymessage", address + text(signature) + "\"hello\"", "false"},
        {"verifymessage", address + "\"abcde\",\"hello\"", "-5 Malformed base64 encoding"},
        {"verifymessage", "\"x\",\"\",\"\"", "-3 Invalid address"},
        {"verifymessage", other + good + "\"hello\"", "-3 Address does not refer to key"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
}
}  // namespace
