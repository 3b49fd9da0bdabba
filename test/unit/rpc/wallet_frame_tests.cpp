#include "wallet_commands.h"

namespace
{
struct CommandCase {
    std::string method;
    std::string synopsis;
    std::string wrongParams;  // their number
};
const CommandCase ALL[] = {
    {"abandontransaction", " \"txid\"", ""},
    {"addmultisigaddress", " nrequired [\"key\",...] ( \"account\" )", "1"},
    {"backupwallet", " \"destination\"", ""},
    {"encryptwallet", " \"passphrase\"", ""},
    {"freezeunspent", " unfreeze [{\"txid\":\"txid\",\"vout\":n},...]", ""},
    {"fundrawtransaction", " \"hexstring\" includeWatching", ""},
    {"getaccount", " \"kovaaddress\"", ""},
    {"getaccountaddress", " \"account\"", ""},
    {"getaddressesbyaccount", " \"account\"", ""},
    {"getbalance", " ( \"account\" minconf addlockconf includeWatchonly )", "1,2,3,4,5"},
    {"getnewaddress", " ( \"account\" )", "1,2"},
    {"getrawchangeaddress", "", "1,2"},
    {"getreceivedbyaccount", " \"account\" ( minconf addlockconf )", ""},
    {"getreceivedbyaddress", " \"kovaaddress\" ( minconf addlockconf )", ""},
    {"gettransaction", " \"txid\" ( includeWatchonly )", ""},
    {"getunconfirmedbalance", "", "1"},
    {"getwalletinfo", "", "1"},
    {"keypoolrefill", " ( newsize )", "1,2"},
    {"listaccounts", " ( minconf addlockconf includeWatchonly)", "1,2,3,4"},
    {"listfrozenunspent", "", "1"},
    {"listreceivedbyaccount", " ( minconf addlockconf includeempty includeWatchonly)", "1,2,3,4,5"},
    {"listreceivedbyaddress", " ( minconf addlockconf includeempty includeWatchonly)", "1,2,3,4,5"},
    {"listtransactions", "    ( \"account\" count from includeWatchonly)", "1,2,3,4,5"},
    {"listunspent", " ( minconf maxconf [\"address\",...] )", "1,2,3,4"},
    {"move", " \"fromaccount\" \"toaccount\" amount ( minconf \"comment\" )", "1,2"},
    {"quicklocktoaddress",
     " \"kovaaddress\" amount ( \"comment\" \"comment-to\" subtractfeefromamount )", "1"},
    {"resendwallettransactions", "", "1"},
    {"sendfrom",
     " \"fromaccount\" \"tokovaaddress\" amount ( minconf addlockconf \"comment\" \"comment-to\" )",
     "1,2"},
    {"sendmany",
     " \"fromaccount\" {\"address\":amount,...} ( minconf addlockconf \"comment\" "
     "[\"address\",...] use_ql use_mw )",
     "1"},
    {"sendmanywithlock", " [{\"kovaaddress\":\"xxx\",\"amount\":xxxx, \"month\":xxxx},...] ", ""},
    {"sendtoaddress",
     " \"kovaaddress\" amount ( \"comment\" \"comment-to\" subtractfeefromamount use_ql use_mw )",
     "1,2,3,4,5,6,7,8"},
    {"setaccount", " \"kovaaddress\" \"account\"", ""},
    {"settxfee", " amount", ""},
    {"signmessage", " \"kovaaddress\" \"message\"", "1"},
};
}  // namespace

TEST_F(WalletCommandTest, ExplainThemselves)
{
    const std::string overview = tableRPC.help("");
    for (const CommandCase& c : ALL) {
        EXPECT_EQ(Call(c.method, c.wrongParams), "-1 " + c.method + c.synopsis);
        EXPECT_THAT(tableRPC.help(c.method), testing::StartsWith(c.method + c.synopsis + "\n"));
        EXPECT_EQ(overview.find(c.method) != std::string::npos,
                  c.method != "resendwallettransactions")
            << c.method;
    }
    EXPECT_THAT(tableRPC.help("listsinceblock"), testing::StartsWith("listsinceblock ("));
    EXPECT_THAT(tableRPC.help("listaddressgroupings"),
                testing::StartsWith("listaddressgroupings\n"));

    const std::string note = "Requires wallet passphrase to be set with walletpassphrase call.";
    EXPECT_THAT(tableRPC.help("sendtoaddress"), testing::Not(testing::HasSubstr(note)));
    ASSERT_TRUE(wallet->EncryptWallet("secret"));
    for (const char* method : {"sendtoaddress", "sendwithlock", "signmessage", "keypoolrefill",
                               "sendfrom", "sendmany", "sendmanywithlock"}) {
        EXPECT_THAT(tableRPC.help(method), testing::HasSubstr(note));
    }
}

TEST_F(WalletCommandTest, AreAbsentWithoutAWallet)
{
    pwalletMain = nullptr;
    const std::string overview = tableRPC.help("");
    for (const CommandCase& c : ALL) {
        EXPECT_EQ(Call(c.method, c.wrongParams), "-32601 Method not found (disabled)") << c.method;
        EXPECT_EQ(overview.find("\n" + c.method), std::string::npos) << c.method;
    }
    EXPECT_EQ(Call("getlockedtxinfo"), "-32601 Method not found (disabled)");
    EXPECT_EQ(Call("sendwithlock", "1,2"), "-1 sendwithlock \"kovaaddress\" amount month");
    EXPECT_EQ(Call("sendwithlock", "1,2,3"), "-32601 Method not found (disabled)");
}
