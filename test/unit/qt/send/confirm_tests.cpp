#include "qt/pages/send/confirm.h"

#include "consensus/chainparams.h"
#include "qt/util/units.h"
#include "util/ui_interface.h"

#include <gtest/gtest.h>

#include <QTextDocument>

namespace
{
class Confirmation : public testing::Test
{
protected:
    Confirmation() { SelectParams("main"); }
};

SendCoinsRecipient recipient(const QString& address, CAmount amount, const QString& label = {})
{
    SendCoinsRecipient result;
    result.address = address;
    result.amount = amount;
    result.label = label;
    return result;
}

// What the user reads, on one line.
std::string shown(const PreparedPayment& payment)
{
    QTextDocument document;
    const SendTexts::Question question = SendTexts::confirmation(payment, QuenaryUnits::Coin);
    document.setHtml(question.recipients + question.totals);
    return document.toPlainText().simplified().toStdString();
}

std::string coins(const char* number)
{
    return std::string(number) + " KOVA";
}

bool has(const std::string& text, const std::string& part)
{
    return text.find(part) != std::string::npos;
}
}  // namespace

TEST_F(Confirmation, NamesRecipientsFeeAndTotal)
{
    PreparedPayment payment{
        {recipient("A", 9 * COIN, "Rent"), recipient("B", COIN)}, 10 * COIN, 4520, 226, {}};
    const std::string funds = " using any available funds (not anonymous) to ";
    std::string text = shown(payment);
    EXPECT_TRUE(text.starts_with(
        "Are you sure you want to send? " + coins("9.00000000") + funds + "“Rent” (A) " +
        coins("1.00000000") + funds + "B " + coins("0.00004520") +
        " are added as transaction fee (0.226 kB) Total Amount = " + coins("10.00004520") +
        " = 10 000.04520 "))
        << text;
    EXPECT_TRUE(text.ends_with("(2 of 2 entries displayed)")) << text;

    payment.wishes = {.type = ONLY_DENOMINATED, .quicklock = true};
    text = shown(payment);
    EXPECT_TRUE(has(text, "using anonymous funds and Quicklock to B")) << text;
    EXPECT_TRUE(has(text, "rounded up to the nearest " + coins("0.01000010"))) << text;

    payment.fee = 0;
    while (payment.recipients.size() < 12) {
        payment.recipients.append(recipient(QString("R%1").arg(payment.recipients.size() + 1), 1));
    }
    text = shown(payment);
    EXPECT_FALSE(has(text, "fee") || has(text, "kB") || has(text, "R11")) << text;
    EXPECT_TRUE(has(text, "R10") && text.ends_with("(10 of 12 entries displayed)")) << text;

    const QString totals = SendTexts::confirmation(payment, QuenaryUnits::Coin).totals;
    EXPECT_TRUE(totals.contains("Total Amount") && !totals.contains("R1")) << "scrolls away";
}

TEST_F(Confirmation, ShowsOutsideTextAsItIs)
{
    for (const char* hostile : {"<!--", "%1%2", "<b>&lt;", "<img src=x>"}) {
        SendCoinsRecipient target = recipient("ADDRESS", 125000, hostile);
        target.assetAmount = "12.5";
        const PaidAsset asset{uint256S(std::string(64, 'a')), 4, hostile, hostile};
        const std::string text = shown({{target}, 125000, 1000, 400, asset});
        const std::string h = "“" + std::string(hostile) + "”";
        EXPECT_EQ(text, "Are you sure you want to send? You pay in asset " + h + " " +
                            std::string(16, 'a') + ". 12.5 " + h +
                            " using any available funds (not anonymous) to " + h + " (ADDRESS) " +
                            coins("0.00001000") +
                            " are added as transaction fee (0.4 kB) Total Amount = 12.5000 " + h +
                            " (1 of 1 entries displayed)");
    }
}

TEST_F(Confirmation, ALabelStaysBetweenItsQuotationMarks)
{
    SendCoinsRecipient target = recipient("ADDRESS", COIN, "Tin\u202E\n9” (FRIEND");
    EXPECT_TRUE(has(shown({{target}, COIN, 0, 226, {}}), " to “Tin\uFFFD 9\" (FRIEND” (ADDRESS) "));
}

TEST_F(Confirmation, NamesEveryLockAndMemoAndHowManyItShows)
{
    for (const auto& asset :
         {std::optional<PaidAsset>(), std::optional(PaidAsset{{}, 4, "piece"})}) {
        PreparedPayment payment{{}, COIN, 0, 226, asset};
        for (int i = 1; i <= 13; ++i)
            payment.recipients.append(recipient(QString("R%1").arg(i), 1));
        payment.recipients[1].nLockedMonths = 1;
        payment.recipients[11].nLockedMonths = 24;
        payment.recipients[12].remarks = "for <b>Grace";
        const std::string text = shown(payment);
        EXPECT_TRUE(has(text, "R2 Locked for 1 month")) << text;
        EXPECT_TRUE(has(text, "R12 Locked for 24 month")) << text;
        EXPECT_TRUE(has(text, "R13 Memo that everybody can read for ever: for <b>Grace")) << text;
        EXPECT_FALSE(has(text, "R11")) << text;
        EXPECT_TRUE(text.ends_with("(12 of 13 entries displayed)")) << text;
    }
}

TEST_F(Confirmation, EveryFailureIsToldExactlyOnce)
{
    for (int code = WalletModel::Ok; code < WalletModel::UnlockRefused; ++code) {
        const auto refusal =
            SendTexts::refusal(static_cast<WalletModel::SendStatus>(code), 0, QuenaryUnits::Coin);
        EXPECT_EQ(refusal.has_value(), code > WalletModel::AssetCreationReported) << code;
    }
    const auto refusal =
        SendTexts::refusal(WalletModel::TotalWithFeeExceedsBalance, 226, QuenaryUnits::Coin);
    EXPECT_TRUE(has(refusal->text.toStdString(), "when the " + coins("0.00000226") + " trans"));
    EXPECT_EQ(refusal->style, CClientUIInterface::STYLE_WARNING);
}

TEST(PaidAsset, ReadsAnAmountInItsOwnDecimals)
{
    const std::pair<const char*, std::optional<CAmount>> cases[] = {
        {"12.50", 125000},
        {"12", 120000},
        {"1.0000000000", 10000},
        {"100", 1000000},
        {"0.00010", 1},
        {"0.00001", {}},
        {"-1", {}},
        {"", {}},
        {"1e3", {}},
        {"1.2.0", {}},
        {"200000000000000.0001", {}},
    };
    for (const auto& [text, amount] : cases) EXPECT_EQ(PaidAsset().parse(text), amount) << text;
}
