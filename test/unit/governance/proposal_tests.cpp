#include "consensus/superblocks.h"
#include "fixture.h"
#include "governance/proposal.h"
#include "util/money.h"

namespace
{

std::string ErrorsOf(const std::string& data)
{
    CProposalValidator validator(data);
    const bool fValid = validator.Validate();
    EXPECT_EQ(fValid, validator.GetErrorMessages().empty());
    return validator.GetErrorMessages();
}

// A good proposal with some members replaced: the first of two equal keys counts.
std::string ProposalWith(const std::string& members)
{
    std::string json = DecodeGovernanceData(ProposalData());
    return HexStr(json.insert(json.find('{') + 1, members + ","));
}

std::string ErrorsWith(const std::string& key, const std::string& value)
{
    return ErrorsOf(ProposalWith('"' + key + "\":" + value));
}

TEST(ProposalValidator, NamesWhatIsWrong)
{
    SelectParams("main");
    const auto text = [](const std::string& plain) { return '"' + plain + '"'; };
    std::string mistyped = TestAddress(1);
    mistyped.back() = mistyped.back() == '2' ? '3' : '2';
    const std::array<std::string, 3> cases[] = {
        {"name", text("Plan-B_2"), ""},
        {"name", "null",
         "JSON value is not a string as expected;name field not found;Invalid name;"},
        {"name", text("a" + std::string(40, ' ')), "name exceeds 40 characters;Invalid name;"},
        {"name", text(std::string(40, ' ')), "name is empty;Invalid name;"},
        {"name", text(" a"), "name contains invalid characters;Invalid name;"},
        {"start_epoch", text("1"), "start_epoch field not found;Invalid start:end range;"},
        {"end_epoch", "2.5",
         "JSON integer out of range;end_epoch field not found;Invalid start:end range;"},
        {"end_epoch", "1", "end_epoch <= start_epoch;Invalid start:end range;"},
        {"payment_amount", "0", "payment_amount is negative;Invalid payment amount;"},
        {"payment_amount", text("1"), "payment_amount field not found;Invalid payment amount;"},
        {"payment_address", text(std::string(25, '0')),
         "incorrect payment_address length;Invalid payment address;"},
        {"payment_address", text(std::string(26, '0')),
         "payment_address contains invalid characters;Invalid payment address;"},
        {"payment_address", text(mistyped), "payment_address is invalid;Invalid payment address;"},
        {"url", text(" abc "), "url too short;Invalid URL;"},
        {"url", text("http://[::1/]"), "url invalid;Invalid URL;"},
        {"url", text("//a]b"), "url invalid;Invalid URL;"},
        {"url", text("http://[::1]/["), ""},
        {"url", text("no[url"), ""},
    };
    for (const auto& [key, value, errors] : cases)
        EXPECT_EQ(ErrorsWith(key, value), errors) << value;

    EXPECT_EQ(ErrorsOf(""), "JSON parsing error;");
    const std::string whole = ProposalData();
    EXPECT_THAT(ErrorsOf(whole.substr(0, whole.size() - 2)),
                testing::EndsWith(";JSON parsing error;"));
}

TEST(ProposalValidator, TellsWhatNoSuperblockCanPay)
{
    SelectParams("main");
    constexpr int64_t NOW = 1'800'000'000;
    constexpr int SUPERBLOCK = 36 * 83080;  // its budget is not exact as a double
    const std::string budget = FormatMoney(GetSuperblockPaymentsLimit(SUPERBLOCK));
    const std::string switchedOff = "Superblocks are switched off at present";
    const std::tuple<int64_t, std::string, std::string> cases[] = {
        {NOW, "1", "it has ended already (end_epoch)"},
        {NOW + 100 * 28 - 1, "1", "it ends before the next superblock can come (end_epoch)"},
        {NOW + 100 * 28, "1", "It ends before the next superblock is expected" + switchedOff},
        {NOW + 100 * 30, "1", switchedOff},
        {NOW + 1'000'000'000, "1000000",
         "no superblock pays more than " + budget + ", and it asks for 1000000 (payment_amount)"},
        {std::numeric_limits<int64_t>::max(), budget, switchedOff},
    };
    for (const auto& [end, amount, expected] : cases) {
        CProposalValidator validator(
            ProposalWith("\"end_epoch\":" + std::to_string(end) + ",\"payment_amount\":" + amount));
        ASSERT_TRUE(validator.Validate());
        const ProposalOutlook outlook = validator.GetOutlook(NOW, SUPERBLOCK - 100);
        std::string text = outlook.obstacle;
        for (const std::string& warning : outlook.warnings) text += warning;
        EXPECT_EQ(text, expected) << end << " " << amount;
    }
}

}  // namespace
