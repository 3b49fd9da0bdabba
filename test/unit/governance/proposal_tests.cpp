#include "fixture.h"
#include "governance/proposal.h"

namespace
{

std::string ErrorsOf(const std::string& data)
{
    CProposalValidator validator(data);
    const bool fValid = validator.Validate();
    EXPECT_EQ(fValid, validator.GetErrorMessages().empty());
    return validator.GetErrorMessages();
}

// Of a good proposal with one member replaced: the first of two equal keys counts.
std::string ErrorsWith(const std::string& key, const std::string& value)
{
    std::string json = DecodeGovernanceData(ProposalData());
    return ErrorsOf(HexStr(json.insert(json.find('{') + 1, '"' + key + "\":" + value + ",")));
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

}  // namespace
