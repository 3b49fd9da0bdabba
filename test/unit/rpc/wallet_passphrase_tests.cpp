#include "manual_timers.h"
#include "support/keepassstore.h"
#include "util/shutdown.h"
#include "util/time.h"
#include "wallet_commands.h"

#include <limits>

namespace
{
const std::string WRONG = "-14 Error: The wallet passphrase entered was incorrect.";
const std::string FULLY = "-17 Error: Wallet is already fully unlocked.";

class WalletPassphraseTest : public WalletCommandTest
{
protected:
    WalletPassphraseTest()
    {
        SetMockTime(NOW);
        NewAddress();
        EXPECT_TRUE(wallet->EncryptWallet("secret"));
    }
    ~WalletPassphraseTest() override
    {
        StopRPC();
        SetMockTime(0);
    }

    // What the wallet may do, and until when.
    std::string State() const
    {
        const std::string until = Member(Run("getwalletinfo"), "unlocked_until");
        const char* state = !wallet->IsLocked()       ? "unlocked "
                            : !wallet->IsLocked(true) ? "mixing "
                                                      : "locked ";
        return state + (until == "0" ? until : '+' + std::to_string(std::stoll(until) - NOW));
    }

    static constexpr int64_t NOW = 1700000000;
    ManualTimers timers;
};

TEST_F(WalletPassphraseTest, UnlockForATime)
{
    EXPECT_EQ(State(), "locked 0");
    EXPECT_EQ(Call("walletpassphrase", "\"wrong\", 60"), WRONG);
    EXPECT_EQ(timers.count, 0);
    wallet->NewKeyPool();
    const size_t keys = wallet->keyPool.KeypoolCountExternalKeys();
    EXPECT_EQ(Call("walletpassphrase", "\"secret\\u0000behind\", 60"), "null");
    EXPECT_EQ(State(), "unlocked +60");
    EXPECT_GT(wallet->keyPool.KeypoolCountExternalKeys(), keys);
    EXPECT_EQ(timers.delays, std::vector<int64_t>{60000});

    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 90"), FULLY);
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 90, true"), FULLY);
    EXPECT_EQ(State(), "unlocked +60");
    timers.Fire();
    EXPECT_EQ(State(), "locked 0");

    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 60"), "null");
    EXPECT_EQ(Call("walletlock"), "null");
    EXPECT_EQ(State(), "locked 0");
    timers.Fire();
    EXPECT_EQ(State(), "locked 0");
}

TEST_F(WalletPassphraseTest, UnlockForMixingOnly)
{
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 60, true"), "null");
    EXPECT_EQ(State(), "mixing +60");
    EXPECT_THAT(Call("sendtoaddress", '"' + StrangeAddress() + "\", 1"),
                testing::StartsWith("-13 "));
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 90, true"),
              "-17 Error: Wallet is already unlocked for mixing only.");
    EXPECT_EQ(Call("walletpassphrase", "\"wrong\", 90"), WRONG);
    EXPECT_EQ(State(), "mixing +60");

    // A relock that is just running when the next unlock replaces it must not undo that.
    const auto late = timers.pending;
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 90"), "null");
    EXPECT_EQ(timers.pending.size(), 1u);
    for (const auto& [id, relock] : late) relock();
    EXPECT_EQ(State(), "unlocked +90");
    timers.Fire();
    EXPECT_EQ(State(), "locked 0");
}

TEST_F(WalletPassphraseTest, TheDeadlineNeverOverflows)
{
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 9223372036854775807"), "null");
    EXPECT_EQ(Member(Run("getwalletinfo"), "unlocked_until"), "9223372036854775807");
    EXPECT_EQ(Call("walletlock"), "null");
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", -5"), "null");
    EXPECT_EQ(State(), "locked 0");
    EXPECT_EQ(timers.delays.back(), 0);
}

TEST_F(WalletPassphraseTest, AnOpenWalletAlwaysSaysUntilWhen)
{
    // As the windows do.
    EXPECT_TRUE(wallet->Unlock("secret"));
    EXPECT_EQ(Member(Run("getwalletinfo"), "unlocked_until"), "9223372036854775807");
    EXPECT_EQ(Member(Run("getinfo"), "unlocked_until"), "9223372036854775807");
    wallet->Lock();
    EXPECT_EQ(State(), "locked 0");

    // Nor does the end of an earlier unlock cut off one of the windows.
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 0"), "null");
    const auto late = timers.pending;
    EXPECT_TRUE(wallet->Unlock("secret"));
    for (const auto& [id, relock] : late) relock();
    EXPECT_FALSE(wallet->IsLocked());
}

TEST_F(WalletPassphraseTest, NoUnlockWithoutItsRelock)
{
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 60, true"), "null");
    StopRPC();
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 60"), "-9 Shutting down");
    EXPECT_EQ(State(), "locked 0");
}

TEST_F(WalletPassphraseTest, ChangeThePassphrase)
{
    const std::string usage =
        "-1 walletpassphrasechange <oldpassphrase> <newpassphrase>\nChanges "
        "the wallet passphrase from <oldpassphrase> to <newpassphrase>.";
    EXPECT_EQ(Call("walletpassphrasechange", "\"\", \"new\""), usage);
    EXPECT_EQ(Call("walletpassphrasechange", "\"secret\", \"\\u0000new\""), usage);
    EXPECT_EQ(Call("walletpassphrasechange", "\"wrong\", \"new\""), WRONG);
    EXPECT_EQ(Call("walletpassphrasechange", "\"secret\", \"new\""), "null");
    EXPECT_EQ(State(), "locked 0");
    EXPECT_EQ(Call("walletpassphrase", "\"secret\", 60"), WRONG);
    EXPECT_EQ(Call("walletpassphrase", "\"new\", 60"), "null");
    EXPECT_EQ(Call("walletpassphrasechange", "\"new\", \"newer\""), "null");
    EXPECT_EQ(State(), "unlocked +60");
    EXPECT_EQ(Call("walletpassphrasechange", "\"new\", \"newest\""), WRONG);
    EXPECT_EQ(State(), "unlocked +60");
}

// KeePass may ask its user first. Until then the node goes on.
TEST_F(WalletPassphraseTest, ThePassphraseInKeePass)
{
    using namespace keepasstest;
    const Options options;
    SetArg("-keepass", "1");
    const auto expectNoLocks = [this] {
        TRY_LOCK(cs_main, chainLock);
        TRY_LOCK(wallet->cs_wallet, walletLock);
        EXPECT_TRUE(chainLock && walletLock);
    };
    const auto callWith = [&](const std::list<Store::Answer>& answers, const std::string& method,
                              const std::string& params) {
        Store store(answers, expectNoLocks);
        keePassInt.init();
        const std::string result = Call(method, params);
        EXPECT_EQ(store.Finish().size(), answers.size());
        return result;
    };
    EXPECT_EQ(callWith({{Logins({"other"})}}, "walletpassphrase", "\"keepass\", 60"), WRONG);
    EXPECT_EQ(callWith({{Logins({})}}, "walletpassphrase", "\"keepass\", 60"), WRONG);
    EXPECT_EQ(callWith({{Logins({"secret"})}}, "walletpassphrase", "\"keepass\", 60"), "null");
    EXPECT_EQ(State(), "unlocked +60");
    EXPECT_EQ(callWith({}, "walletpassphrase", "\"keepass\", 60"), FULLY);

    const std::string change = "walletpassphrasechange";
    const std::list<Store::Answer> stored = {
        {Logins({"secret"})}, {Logins({"secret"})}, {Reply()}, {Logins({"new"})}};
    EXPECT_THAT(callWith({}, change, "\"secret\", \"keepass\""),
                testing::StartsWith("-8 With -keepass, \"keepass\" stands for"));
    EXPECT_EQ(callWith(stored, change, "\"keepass\", \"new\""), "null");
    // The new passphrase holds although KeePass has another one.
    const std::list<Store::Answer> refused = {
        {Logins({"new"})}, {Logins({"new"})}, {Reply("", false)}};
    EXPECT_EQ(callWith(refused, change, "\"keepass\", \"newer\""),
              "-4 Error: The passphrase was changed, but the new one could not be stored in "
              "KeePass: KeePassHttp returned failure status");
    EXPECT_EQ(Call("walletlock"), "null");
    EXPECT_EQ(Call("walletpassphrase", "\"newer\", 60"), "null");
    EraseArg("-keepass");
}

TEST_F(WalletPassphraseTest, OnlyOneEncryption)
{
    EXPECT_EQ(Call("encryptwallet", "\"again\""),
              "-15 Error: running with an encrypted wallet, but encryptwallet was called.");
    EXPECT_EQ(tableRPC.help("encryptwallet"), "help: unknown command: encryptwallet");
}
}  // namespace

TEST_F(WalletCommandTest, EncryptTheWallet)
{
    for (const char* method : {"walletpassphrase", "walletpassphrasechange", "walletlock"}) {
        EXPECT_EQ(Call(method, "1"), std::string("-15 Error: running with an unencrypted wallet, "
                                                 "but ") +
                                         method + " was called.");
    }
    EXPECT_EQ(Call("encryptwallet", "\"\""),
              "-1 encryptwallet <passphrase>\nEncrypts the wallet with <passphrase>.");
    EXPECT_FALSE(wallet->IsCrypted());
    EXPECT_FALSE(ShutdownRequested());
    NewAddress();
    SetArg("-keepass", "1");  // without the way to the store
    EXPECT_THAT(Call("encryptwallet", "\"secret\""),
                testing::AllOf(
                    testing::StartsWith("\"Wallet encrypted; Kova Core server stopping, restart"),
                    testing::HasSubstr("KeePass does not have the passphrase")));
    EraseArg("-keepass");
    EXPECT_TRUE(ShutdownRequested());
    fRequestShutdown = false;
    EXPECT_TRUE(wallet->IsLocked());
    EXPECT_TRUE(wallet->Unlock("secret"));
}

TEST_F(WalletCommandTest, KeePass)
{
    pwalletMain = nullptr;
    keePassInt.init();
    for (const char* params : {"", "\"Genkey\""}) {
        EXPECT_EQ(Call("keepass", params), "-1 keepass <genkey|init|setpassphrase>\n");
    }
    const std::string key = Run("keepass", "\"genkey\"").get_str();
    EXPECT_THAT(key, testing::MatchesRegex("Generated Key: [A-Za-z0-9+/]+=$"));
    EXPECT_NE(key, Run("keepass", "\"genkey\"").get_str());
    EXPECT_EQ(Call("keepass", "\"setpassphrase\""),
              "\"setlogin: invalid number of parameters. Requires a passphrase\"");
    EXPECT_EQ(
        Call("keepass", "\"setpassphrase\", \"secret\""),
        "-1 keepasskey parameter is not defined. Please specify the configuration parameter.");
}
