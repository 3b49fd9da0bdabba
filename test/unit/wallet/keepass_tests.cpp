#include "ecc_environment.h"
#include "log_capture.h"
#include "support/keepassstore.h"
#include "support/ports.h"
#include "util/version.h"
#include "wallet/wallet.h"

#include <stdexcept>

using namespace keepasstest;

namespace
{

class KeePassTest : public testing::Test
{
protected:
    // What the client says that went wrong; nothing when it succeeded.
    template <typename Operation>
    static std::string Failure(Operation operation)
    {
        CKeePassIntegrator client;
        try {
            client.init();
            operation(client);
        } catch (const std::runtime_error& e) {
            return e.what();
        }
        return "";
    }
    static std::string RetrieveFailure()
    {
        return Failure([](CKeePassIntegrator& client) { client.retrievePassphrase(); });
    }
    static std::string UpdateFailure()
    {
        return Failure([](CKeePassIntegrator& client) { client.updatePassphrase("new"); });
    }

    const Options options;
};

TEST_F(KeePassTest, Base64KeepsSecretsAsTheyAre)
{
    for (const char* text : {"", "f", "fo", "foo", "foob"}) {
        const SecureString encoded = EncodeBase64Secure(SecureString(text));
        EXPECT_EQ(std::string(encoded.view()), EncodeBase64(std::string(text)));
        EXPECT_EQ(DecodeBase64Secure(encoded), text);
    }
    EXPECT_THROW(DecodeBase64Secure("Zm9"), std::runtime_error);
    EXPECT_THROW(DecodeBase64Secure("####"), std::runtime_error);
    const SecureString key = CKeePassIntegrator::generateKeePassKey();
    EXPECT_EQ(key.size(), 44u);
    EXPECT_EQ(DecodeBase64Secure(key).size(), 32u);
    EXPECT_FALSE(key == CKeePassIntegrator::generateKeePassKey());
}

TEST_F(KeePassTest, ThePassphraseIsFetched)
{
    Store store({{Logins({"old passphrase"})}});
    EXPECT_EQ(Failure([](CKeePassIntegrator& client) {
                  EXPECT_EQ(client.retrievePassphrase(), "old passphrase");
              }),
              "");
    const std::string request = store.Finish().at(0);
    EXPECT_EQ(request.find("POST / HTTP/1.1\r\nUser-Agent: kova-json-rpc/" + FormatFullVersion() +
                           "\r\nHost: localhost\r\nAccept: application/json\r\n"
                           "Content-Type: application/json\r\nConnection: close\r\n"),
              0u);
    UniValue json;
    ASSERT_TRUE(json.read(request.substr(request.find("\r\n\r\n") + 4)));
    EXPECT_EQ(json.getKeys(),
              (std::vector<std::string>{"Nonce", "Verifier", "RequestType", "addStrParameter",
                                        "TriggerUnlock", "Id", "Url"}));
    EXPECT_EQ(store.Member(0, "Verifier"), json["Nonce"].get_str());
    EXPECT_EQ(store.Member(0, "RequestType"), "get-logins");
    EXPECT_EQ(store.Member(0, "Id"), "association");
    EXPECT_EQ(store.Member(0, "Url"), "http://entry/");
}

TEST_F(KeePassTest, ThePassphraseIsReplacedOrAdded)
{
    for (const bool known : {true, false}) {
        Store store({{known ? Logins({"old"}) : Logins({})}, {Reply()}, {Logins({"new"})}});
        EXPECT_EQ(UpdateFailure(), "");
        EXPECT_EQ(store.Member(1, "RequestType"), "set-login");
        EXPECT_EQ(store.Member(1, "Login"), "kova");
        EXPECT_EQ(store.Member(1, "Password"), "new");
        EXPECT_EQ(store.Member(1, "Uuid"), known ? "id of old" : "missing");
    }
}

TEST_F(KeePassTest, AnEntryOfAnotherLoginIsNotReplaced)
{
    const std::string bank = Entry("bank", "mine");
    {
        Store store({{Entries({bank})}, {Reply()}, {Entries({bank, Entry("new")})}});
        EXPECT_EQ(UpdateFailure(), "");
        EXPECT_EQ(store.Member(1, "Uuid"), "missing");
    }
    for (const auto& [entries, passphrase] :
         {std::pair(Entries({bank, Entry("new")}), "new"), std::pair(Entries({bank}), "bank")}) {
        const Store store({{entries}});
        EXPECT_EQ(Failure([&, expected = passphrase](CKeePassIntegrator& client) {
                      EXPECT_EQ(client.retrievePassphrase(), expected);
                  }),
                  "");
    }
}

TEST_F(KeePassTest, OnlyWhatTheStoreGivesBackIsStored)
{
    const std::string lost = "KeePassHttp does not give back the passphrase that it was sent";
    for (const auto& [answer, failure] :
         {std::pair(Logins({"old"}), lost), std::pair(Logins({}), lost),
          std::pair(Reply(), std::string("JSON value is not an array as expected"))}) {
        const Store store({{Logins({"old"})}, {Reply()}, {answer}});
        EXPECT_EQ(UpdateFailure(), failure);
    }
    // Another program can send our own encrypted texts back.
    const auto repeat = [](const std::vector<std::string>& requests) {
        UniValue json;
        json.read(requests[1].substr(requests[1].find("\r\n\r\n") + 4));
        const auto sent = [&](const char* name) { return '"' + json[name].get_str() + '"'; };
        return R"({"Success":true,"RequestType":"x","Nonce":)" + sent("Nonce") +
               R"(,"Entries":[{"Uuid":)" + sent("Url") + R"(,"Name":)" + sent("Url") +
               R"(,"Login":)" + sent("Login") + R"(,"Password":)" + sent("Password") + "}]}";
    };
    const Store store({{Logins({})}, {Reply()}, {"", 200, repeat}});
    EXPECT_EQ(UpdateFailure(), "KeePassHttp sent no nonce of its own");
}

TEST_F(KeePassTest, AWalletOpensWithWhatTheStoreHolds)
{
    SetArg("-keepass", "1");
    CWallet wallet;
    CKey key;
    key.MakeNewKey(true);
    ASSERT_TRUE(wallet.AddKey(key));
    {
        EXPECT_FALSE(wallet.EncryptWallet("keepass"));
        Store store({{Logins({})}, {Reply()}, {Logins({"old"})}});
        keePassInt.init();
        ASSERT_TRUE(wallet.EncryptWallet("old"));
        EXPECT_EQ(store.Member(1, "Password"), "old");
    }
    for (const char* held : {"other", "old"}) {
        const Store store({{Logins({held})}});
        keePassInt.init();
        EXPECT_EQ(wallet.Unlock("keepass"), std::string(held) == "old");
    }
    {
        EXPECT_FALSE(wallet.ChangeWalletPassphrase("old", "keepass"));
        Store store({{Logins({"old"})}, {Logins({"old"})}, {Reply()}, {Logins({"new"})}});
        keePassInt.init();
        EXPECT_TRUE(wallet.ChangeWalletPassphrase("keepass", "new"));
        EXPECT_EQ(store.Member(2, "Password"), "new");
        EXPECT_EQ(store.Member(2, "Uuid"), "id of old");
    }
    {
        const Store store({{Logins({"new"})}, {Reply("", false)}});
        keePassInt.init();
        const std::string log =
            LogOf([&] { EXPECT_TRUE(wallet.ChangeWalletPassphrase("keepass", "newest")); });
        EXPECT_NE(log.find("KeePass could not store it"), std::string::npos) << log;
    }
    wallet.Lock();
    SetArg("-keepassport", std::to_string(FreePort()));  // where nobody listens
    keePassInt.init();
    EXPECT_FALSE(wallet.Unlock("keepass"));
    EXPECT_TRUE(wallet.Unlock("newest"));
    EraseArg("-keepass");
    wallet.Lock();
    EXPECT_FALSE(wallet.Unlock("keepass"));
}

TEST_F(KeePassTest, AnAssociationGivesItsKeyAndId)
{
    for (const bool accepted : {true, false}) {
        Store store({{Reply(",\"Id\":\"new id\"", accepted)}});
        std::string id;
        SecureString key;
        EXPECT_EQ(Failure([&](CKeePassIntegrator& client) { client.rpcAssociate(id, key); }),
                  accepted ? "" : "KeePassHttp returned failure status");
        EXPECT_EQ(id, accepted ? "new id" : "");
        EXPECT_EQ(store.Member(0, "Key"), std::string(key.view()));
    }
}

TEST_F(KeePassTest, FailuresAreNamed)
{
    const std::string several = "KeePassHttp returned multiple matches, bailing out.";
    const struct {
        Store::Answer answer;
        std::string failure;
    } cases[] = {
        {{Logins({})}, "KeePassHttp returned 0 matches, please verify the keepassurl setting."},
        {{Logins({"a", "b"})}, several},
        {{Reply("", false)}, "KeePassHttp returned failure status"},
        {{Reply()}, "JSON value is not an array as expected"},
        {{Reply(",\"Entries\":[{\"Uuid\":\"AAAA\"}]")}, "Unable to decrypt value."},
        {{"{}"}, "expected reply to have result, error and id properties"},
        {{"[]"}, "JSON value is not an object as expected"},
        {{"x"}, "couldn't parse reply from server"},
        {{""}, "no response from server"},
        {{"{\"a\":1}", 403}, "server returned HTTP error 403"},
        {{"{\"a\":1}", 404},
         "Error returned by KeePassHttp: HTTP code 404 - Response:  response: [{\"a\":1}]"},
    };
    for (const auto& c : cases) {
        const Store store({c.answer});
        EXPECT_EQ(RetrieveFailure(), c.failure);
    }
    {
        const Store store({{Logins({"a", "b"})}});
        EXPECT_EQ(UpdateFailure(), several);
    }
    SetArg("-keepassport", std::to_string(FreePort()));  // where nobody listens
    EXPECT_EQ(RetrieveFailure(), "couldn't connect to server");
}

TEST_F(KeePassTest, MissingOptionsAreNamed)
{
    const auto missing = [](const std::string& name) {
        return name + " parameter is not defined. Please specify the configuration parameter.";
    };
    SetArg("-keepasskey", "AAAA");
    EXPECT_EQ(RetrieveFailure(), "Unable to encrypt Verifier");
    SetArg("-keepasskey", std::string(43, 'A'));
    EXPECT_EQ(RetrieveFailure(), "Input length should be a multiple of 4");
    SetArg("-keepasskey", "AAAA");
    EraseArg("-keepassname");
    EXPECT_EQ(UpdateFailure(), missing("keepassname"));
    EraseArg("-keepassid");
    EXPECT_EQ(UpdateFailure(), missing("keepassid"));
    EraseArg("-keepasskey");
    EXPECT_EQ(RetrieveFailure(), missing("keepasskey"));
}

TEST_F(KeePassTest, TheLogShowsNoSecret)
{
    SetDebugCategories({"keepass"});
    const std::string log = LogOf([] {
        const Store store({{Logins({"old"})}, {Reply()}, {Logins({"new"})}});
        EXPECT_EQ(UpdateFailure(), "");
    });
    SetDebugCategories({"0"});
    EXPECT_NE(log.find("send Url: http://entry/\n"), std::string::npos);
    for (const std::string& secret :
         {std::string("old"), std::string("new"), GetArg("-keepasskey", "")}) {
        EXPECT_EQ(log.find(secret), std::string::npos) << log;
    }
}

}  // namespace
