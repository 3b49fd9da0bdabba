#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>

#include "chain/chain.h"
#include "connected_commands.h"
#include "mempool/txmempool.h"
#include "rpc/caller.h"
#include "util/time.h"
#include "validation/globals.h"

namespace
{
class TemplateCommands : public ConnectedCommandTest
{
protected:
    ~TemplateCommands() { mempool.clear(); }

    static std::future<std::string> Poll(const UniValue& last)
    {
        const std::string request = "{\"longpollid\":" + last["longpollid"].write() + "}";
        return std::async(std::launch::async, [request] {
            std::string answer;
            const std::string error = ErrorOf(
                [&] { answer = Run("getblocktemplate", request)["previousblockhash"].get_str(); });
            return answer + error;
        });
    }
    static bool IsWaiting(const std::future<std::string>& poll)
    {
        return poll.wait_for(std::chrono::milliseconds(200)) == std::future_status::timeout;
    }
};

TEST_F(TemplateCommands, WhatTheNextBlockNeeds)
{
    chain.Mine(101);
    const CTransaction parent = chain.Spend(chain.Coinbase(1), 100000, 0, 2);
    ASSERT_TRUE(chain.Send(parent)) << chain.RejectReason();
    CMutableTransaction both;
    both.vin.emplace_back(parent.GetHash(), 0);
    both.vin.emplace_back(parent.GetHash(), 1);
    both.vout.emplace_back(2 * parent.vout[0].nValue - 10000, chain.script);
    ASSERT_TRUE(chain.Send(chain.Sign(both))) << chain.RejectReason();

    const UniValue made = Run("getblocktemplate", "{}");
    EXPECT_EQ(Keys(made),
              "capabilities version rules vbavailable vbrequired previousblockhash transactions "
              "coinbaseaux coinbasevalue longpollid target mintime mutable noncerange sigoplimit "
              "sizelimit curtime bits height masternode masternode_payments_started "
              "masternode_payments_enforced superblock superblocks_started superblocks_enabled ");
    EXPECT_EQ(made["height"].get_int(), 102);
    EXPECT_EQ(made["mutable"].write(), R"(["time","transactions","prevblock"])");
    EXPECT_EQ(made["masternode"].write(), "{}");
    EXPECT_EQ(made["transactions"].size(), 2u);
    EXPECT_EQ(made["transactions"][0]["fee"].get_int(), 100000);
    EXPECT_EQ(made["transactions"][1]["depends"].write(), "[1,1]");
    EXPECT_EQ(made["coinbasevalue"].get_int64(), chain.MakeBlock().vtx[0].vout[0].nValue + 110000);

    EXPECT_EQ(Run("getblocktemplate", R"({"maxversion":2})")["mutable"].size(), 4u);
    EXPECT_EQ(Run("getblocktemplate", R"({"rules":["csv"],"maxversion":2})")["mutable"].size(), 3u);
    EXPECT_EQ(Call("getblocktemplate", R"({"longpollid":"77"})"), "-1 longpollid is too short");
}

TEST_F(TemplateCommands, TheTemplateFollowsChainAndPool)
{
    chain.Mine(102);
    const auto count = [] { return Run("getblocktemplate")["transactions"].size(); };
    EXPECT_EQ(count(), 0u);
    const int64_t built = GetTime();
    const CTransaction tx = chain.Spend(chain.Coinbase(1));
    ASSERT_TRUE(chain.Send(tx)) << chain.RejectReason();
    SetMockTime(built + 5);
    EXPECT_EQ(count(), 0u);
    SetMockTime(built + 6);
    EXPECT_EQ(count(), 1u);
    chain.Mine(1, {tx});
    EXPECT_EQ(count(), 0u);
}

TEST_F(TemplateCommands, CallersWaitForANewTip)
{
    chain.Mine(1);
    const UniValue last = Run("getblocktemplate");
    std::future<std::string> poll = Poll(last);
    EXPECT_TRUE(IsWaiting(poll));
    const std::string tip = chain.Mine(1)->GetBlockHash().GetHex();
    EXPECT_EQ(poll.get(), tip);
    EXPECT_EQ(Poll(last).get(), tip) << "out of date already";

    // One worker thread stays free: whoever comes last is answered.
    const UniValue current = Run("getblocktemplate");
    std::vector<std::future<std::string>> polls;
    for (int i = 0; i < 4; ++i) polls.push_back(Poll(current));
    auto latest = polls.end();
    while (latest == polls.end()) latest = std::ranges::find_if_not(polls, IsWaiting);
    EXPECT_EQ(latest->get(), tip);
    polls.erase(latest);
    for (const auto& waiting : polls) EXPECT_TRUE(IsWaiting(waiting));

    InterruptRPC();
    {
        const std::lock_guard lock(csBestBlock);
    }
    cvBlockChange.notify_all();
    for (auto& waiting : polls) EXPECT_EQ(waiting.get(), "-9 Shutting down");
}

TEST_F(TemplateCommands, NobodyWaitsForACallerWhoHasHungUp)
{
    chain.Mine(1);
    const std::string id = Run("getblocktemplate")["longpollid"].write();
    std::atomic<bool> gone = false;
    const auto poll = std::async(std::launch::async, [&] {
        const RPCCaller caller([&] { return gone.load(); });
        Call("getblocktemplate", "{\"longpollid\":" + id + "}");
    });
    EXPECT_EQ(poll.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
    gone = true;
    EXPECT_EQ(poll.wait_for(std::chrono::seconds(30)), std::future_status::ready);
}
}  // namespace
