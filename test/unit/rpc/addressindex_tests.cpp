#include <gmock/gmock.h>

#include <atomic>
#include <set>
#include <thread>

#include "chain/chain.h"
#include "chain_commands.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "script/standard.h"
#include "storage/databases.h"
#include "support/heights.h"

namespace
{
class AddressCommands : public CommandTest
{
protected:
    AddressCommands() { fAddressIndex = true; }
    ~AddressCommands()
    {
        fAddressIndex = false;
        mempool.clear();
    }

    std::string Address() const
    {
        CTxDestination destination;
        ExtractDestination(chain.script, destination);
        return '"' + CQuenaryAddress(destination).ToString() + '"';
    }
    std::string Both(const std::string& more = "") const
    {
        return "{\"addresses\":[" + Address() + "," + Address() + "]" + more + "}";
    }
    std::string One(const std::string& more) const
    {
        return "{\"addresses\":[" + Address() + "]" + more + "}";
    }
};

TEST_F(AddressCommands, HistoryAndBalance)
{
    chain.Mine(101);
    const CTransaction coinbase = chain.Coinbase(1);
    const CAmount subsidy = coinbase.vout[0].nValue;
    const CTransaction tx = chain.Spend(coinbase, 100000, 0, 2);
    ASSERT_TRUE(chain.Send(tx)) << chain.RejectReason();

    const UniValue waiting = Run("getaddressmempool", Address());
    ASSERT_EQ(waiting.size(), 3u);
    int spends = 0;
    for (const UniValue& delta : waiting.getValues()) {
        const bool spend = delta["tovrins"].get_int64() < 0;
        spends += spend;
        EXPECT_EQ(Keys(delta), std::string("address txid index tovrins timestamp ") +
                                   (spend ? "prevtxid prevout " : ""));
    }
    EXPECT_EQ(spends, 1);
    EXPECT_EQ(Run("getaddressmempool", Both()).size(), 6u);

    chain.Mine(1, {tx});
    CAmount received = 0;
    for (int height = 1; height <= 102; ++height) received += chain.Coinbase(height).vout[0].nValue;
    received += subsidy - 100000;
    const CAmount balance = received - subsidy;
    const auto answer = [](CAmount left, CAmount all) {
        return "{\"balance\":" + std::to_string(left) + ",\"received\":" + std::to_string(all) +
               ",\"lockamount\":0}";
    };
    EXPECT_EQ(Call("getaddressbalance", Address()), answer(balance, received));
    EXPECT_EQ(Call("getaddressbalance", Both()), answer(balance, received));
    EXPECT_EQ(Call("getaddressbalance", R"({"addresses":[]})"), answer(0, 0));

    const UniValue utxos = Run("getaddressutxos", Address());
    EXPECT_EQ(utxos.size(), 103u);
    EXPECT_EQ(utxos[0]["height"].get_int(), 2);
    EXPECT_EQ(Keys(utxos[0]), "address txid outputIndex script tovrins height ");

    const UniValue last = Run("getaddressdeltas", One(",\"start\":102,\"end\":102"));
    EXPECT_EQ(last.size(), 4u);
    EXPECT_EQ(Keys(last[0]), "tovrins txid index blockindex height address ");
    EXPECT_EQ(Run("getaddressdeltas", One(",\"start\":102")).size(), 105u);
    EXPECT_EQ(Run("getaddressdeltas", One(",\"start\":0,\"end\":5")).size(), 105u);

    EXPECT_EQ(Call("getaddresstxids", One(",\"start\":102,\"end\":102")),
              "[" + Quote(chain.Coinbase(102).GetHash()) + "," + Quote(tx.GetHash()) + "]");
    const std::string first = chain.Coinbase(102).GetHash().GetHex();
    const std::string second = tx.GetHash().GetHex();
    EXPECT_EQ(Call("getaddresstxids", Both(",\"start\":102,\"end\":102")),
              "[\"" + std::min(first, second) + "\",\"" + std::max(first, second) + "\"]");
    EXPECT_EQ(Call("getaddresstxids", One(",\"start\":5,\"end\":4")), "[]");
}

TEST_F(AddressCommands, LockedAndFrozenCoins)
{
    chain.Mine(101);
    CMutableTransaction tx(chain.Spend(chain.Coinbase(1), 100000, 0, 2));
    tx.vout[0].nUnlockedHeight = 102 + 80641;
    const CTransaction locked = chain.Sign(tx);
    ASSERT_TRUE(chain.Send(locked)) << chain.RejectReason();
    // Each list of outputs tells of the one lock.
    const auto locks = [&](const std::string& method, const std::string& range = "") {
        std::string found;
        const UniValue entries = Run(method, One(range));
        for (const UniValue& entry : entries.getValues()) {
            if (!entry.exists("unlockedHeight")) continue;
            EXPECT_EQ(entry["txid"].get_str(), locked.GetHash().GetHex());
            found += entry["unlockedHeight"].getValStr() + " ";
        }
        return found;
    };
    const std::string lock = std::to_string(102 + 80641) + " ";
    EXPECT_EQ(locks("getaddressmempool"), lock);
    chain.Mine(1, {locked});
    EXPECT_EQ(locks("getaddressutxos"), lock);
    EXPECT_EQ(locks("getaddressdeltas"), lock);
    EXPECT_EQ(locks("getaddressdeltas", ",\"start\":102,\"end\":102"), lock);
    EXPECT_EQ(Run("getaddressbalance", Address())["lockamount"].get_int64(), locked.vout[0].nValue);

    // One output of a frozen transaction is long spent: only the other one is left to take out.
    const CTransaction spend = chain.Spend(locked, 100000, 1);
    chain.Mine(1, {spend});
    const UniValue before = Run("getaddressbalance", Address());
    // Only for the next question.
    SwitchHeights heights;
    heights.critical = 103;
    heights.protocolV2 = 103;
    const ScopedHeights scoped(heights);
    CAmount frozen = locked.vout[0].nValue;
    for (int height = 2; height < 103; ++height) frozen += chain.Coinbase(height).vout[0].nValue;
    const UniValue after = Run("getaddressbalance", Address());
    EXPECT_EQ(after["balance"].get_int64(), before["balance"].get_int64() - frozen);
    EXPECT_EQ(after["received"].get_int64(), before["received"].get_int64() - frozen);
}

TEST_F(AddressCommands, ABlockThatComesMeanwhileCountsForAllAddressesOrNone)
{
    chain.Mine(101);
    const CKeyID other(uint160(std::vector<unsigned char>(20, 7)));
    const std::string both =
        "{\"addresses\":[" + Address() + ",\"" + CQuenaryAddress(other).ToString() + "\"]}";
    const auto balance = [&] { return Run("getaddressbalance", both)["balance"].get_int64(); };
    // Each block has its coinbase, of one address, and a payment, of both.
    const auto isEven = [&] { return Run("getaddresstxids", both).size() % 2 == 0; };
    const bool fEven = isEven();
    // Half of a coinbase moves with each block, so that no wrong sum is that of another height.
    std::set<int64_t> right{balance()};
    std::atomic<bool> done{false};
    std::thread miner([&] {
        for (int height = 1; height <= 400; ++height) {
            CMutableTransaction tx(chain.Spend(chain.Coinbase(height), 0, 0, 2));
            tx.vout[1].scriptPubKey = GetScriptForDestination(other);
            chain.Mine(1, {chain.Sign(tx)});
            right.insert(balance());
        }
        done = true;
    });
    std::set<int64_t> seen;
    while (!done) {
        seen.insert(balance());
        EXPECT_EQ(isEven(), fEven);
    }
    miner.join();
    EXPECT_THAT(right, testing::IsSupersetOf(seen));
}

TEST_F(AddressCommands, Errors)
{
    const CallCase cases[] = {
        {"getaddressutxos", "\"nobody\"", "-5 Invalid address"},
        {"getaddressutxos", "5", "-5 Invalid address"},
        {"getaddressutxos", "{}", "-5 Addresses is expected to be an array"},
        {"getaddressutxos", R"({"addresses":[1]})", "-1 JSON value is not a string as expected"},
        {"getaddressdeltas", Address(), "-1 getaddressdeltas"},
        {"getaddressdeltas", One(",\"start\":200,\"end\":100"),
         "-5 End value is expected to be greater than start"},
        {"getspentinfo", R"({"txid":"77","index":"0"})", "-5 Invalid txid or index"},
        {"getspentinfo", R"({"txid":"777","index":0})",
         "-8 txid must be hexadecimal string (not '777')"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    fAddressIndex = false;
    EXPECT_EQ(Call("getaddressmempool", Address()), "[]");
    for (const char* method :
         {"getaddressutxos", "getaddressbalance", "getaddresstxids", "getaddressdeltas"}) {
        EXPECT_EQ(Call(method, One("")), "-5 No information available for address");
    }
}
}  // namespace
