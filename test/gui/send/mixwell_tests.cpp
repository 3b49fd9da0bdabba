#include "gui/send/sendtest.h"

#include "util/money.h"
#include "wallet/mixing/denominations.h"

#include <QTableView>

namespace
{
constexpr CAmount ONE = COIN + 1000;
constexpr CAmount HUNDREDTH = ONE / 100;
}  // namespace

class MixedSendTest : public SendTest
{
protected:
    // Two coins of the denomination ONE that have been through two rounds. The wallet counts as a
    // round every transaction that turns denominations into nothing but denominations.
    void mixTwoCoins()
    {
        std::vector<CAmount> values = {ONE, ONE, HUNDREDTH, HUNDREDTH};
        std::string id = rpc("sendmany", {"", toNewAddresses(values)}).get_str();
        for (int round = 0; round < 2; ++round) {
            mine();
            values.pop_back();  // pays the fee
            const std::string raw =
                rpc("createrawtransaction", {denominationsOf(id), toNewAddresses(values)})
                    .get_str();
            const std::string complete = rpc("signrawtransaction", {raw})["hex"].get_str();
            id = rpc("sendrawtransaction", {complete}).get_str();
        }
        mine();
    }

private:
    std::string toNewAddresses(const std::vector<CAmount>& values)
    {
        UniValue outputs(UniValue::VOBJ);
        for (const CAmount value : values) outputs.pushKV(newAddress(), FormatMoney(value));
        return outputs.write();
    }

    std::string denominationsOf(const std::string& id) const
    {
        const CTransaction tx = *walletModel()->getWallet()->GetWalletTx(uint256S(id));
        UniValue inputs(UniValue::VARR);
        for (int n = 0; n < std::ssize(tx.vout); ++n) {
            if (!IsDenominatedAmount(tx.vout[n].nValue)) continue;
            UniValue input(UniValue::VOBJ);
            input.pushKV("txid", id);
            input.pushKV("vout", n);
            inputs.push_back(input);
        }
        return inputs.write();
    }
};

TEST_F(MixedSendTest, PaysFromMixedCoinsAloneAndLeavesNoChange)
{
    openPage();
    mixTwoCoins();
    click(find("checkUseMixwell", page));
    ASSERT_TRUE(waitUntil([&] { return textOf("labelBalance").simplified() == coins(2 * ONE); }));

    // The wallet has far more, but not mixed.
    const QString address = strangersAddress();
    fillRow(0, address, "3");
    expectBox("that Mixwell has denominated");
    expectBox("The transaction could not be created.");
    click(find("sendButton", page));
    ASSERT_TRUE(waitForDialogs());

    fillRow(0, address, "0.995");
    const CAmount paid = 99'500'000;
    const QString question = send("Yes", "confirm-mixwell");
    EXPECT_SAYS(question, coins(paid) + " using anonymous funds to " + address + " " +
                              coins(ONE - paid) + " are added as transaction fee");
    const CTransaction tx = minePayment();
    ASSERT_EQ(tx.vout.size(), 1u);
    EXPECT_EQ(outputTo(tx, address).nValue, paid);
    EXPECT_EQ(feeOf(tx), ONE - paid);
    EXPECT_TRUE(waitUntil([&] { return textOf("labelBalance").simplified() == coins(ONE); }));

    const QAbstractItemModel* rows = gotoPage("history")->findChild<QTableView*>()->model();
    const auto listed = [&](const QString& type) {
        return rows->match(rows->index(0, 3), Qt::DisplayRole, type, -1, Qt::MatchExactly).size();
    };
    EXPECT_TRUE(waitUntil([&] { return listed("Mixwell") == 1; }));
    EXPECT_EQ(listed("Mixwell Denominate"), 2);
    EXPECT_EQ(listed("Mixwell Create Denominations"), 1);
}
