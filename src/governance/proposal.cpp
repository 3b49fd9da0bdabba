#include "governance/proposal.h"

#include "governance/data.h"
#include "keys/address.h"

#include <cstdint>
#include <string_view>
#include <type_traits>

namespace
{

constexpr size_t MAX_NAME_SIZE = 40;
constexpr size_t MIN_ADDRESS_SIZE = 26;
constexpr size_t MAX_ADDRESS_SIZE = 35;
constexpr size_t MIN_URL_SIZE = 4;
constexpr std::string_view NAME_CHARACTERS =
    "-_abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
constexpr std::string_view ADDRESS_CHARACTERS =
    "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz";

bool HasOnly(std::string_view text, std::string_view allowed)
{
    return text.find_first_not_of(allowed) == text.npos;
}

std::string_view StripWhitespace(std::string_view text)
{
    constexpr std::string_view WHITESPACE = " \f\n\r\t\v";
    const size_t first = text.find_first_not_of(WHITESPACE);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(WHITESPACE) - first + 1);
}

// Refuses only what URL parsers choke on: half a pair of brackets in the network location.
bool CheckURL(std::string_view url)
{
    if (const size_t colon = url.find(':'); colon != url.npos) url.remove_prefix(colon + 1);
    if (!url.starts_with("//")) return true;
    url.remove_prefix(2);
    const std::string_view location = url.substr(0, url.find_first_of("/?#"));
    return (location.find('[') == location.npos) == (location.find(']') == location.npos);
}

}  // namespace

CProposalValidator::CProposalValidator(const std::string& strDataHex)
{
    if (DecodeGovernanceData(strDataHex).empty()) return;
    try {
        objJSON = ParseGovernanceAttributes(strDataHex);
        fJSONValid = true;
    } catch (const std::exception& e) {
        Fail(e.what());
    }
}

bool CProposalValidator::Validate()
{
    if (!fJSONValid) return Fail("JSON parsing error");
    if (!ValidateName()) return Fail("Invalid name");
    if (!ValidateStartEndEpoch()) return Fail("Invalid start:end range");
    if (!ValidatePaymentAmount()) return Fail("Invalid payment amount");
    if (!ValidatePaymentAddress()) return Fail("Invalid payment address");
    if (!ValidateURL()) return Fail("Invalid URL");
    return true;
}

bool CProposalValidator::Fail(const std::string& message)
{
    strErrorMessages += message + ";";
    return false;
}

template <typename T>
std::optional<T> CProposalValidator::GetDataValue(const std::string& key)
{
    const UniValue& value = objJSON[key];
    try {
        if constexpr (std::is_same_v<T, std::string>) {
            return value.get_str();
        } else if constexpr (std::is_same_v<T, double>) {
            if (value.isNum()) return value.get_real();
        } else {
            if (value.isNum()) return value.get_int64();
        }
    } catch (const std::exception& e) {
        Fail(e.what());
    }
    Fail(key + " field not found");
    return std::nullopt;
}

bool CProposalValidator::ValidateName()
{
    const auto name = GetDataValue<std::string>("name");
    if (!name) return false;
    if (name->size() > MAX_NAME_SIZE) return Fail("name exceeds 40 characters");
    if (StripWhitespace(*name).empty()) return Fail("name is empty");
    return HasOnly(*name, NAME_CHARACTERS) || Fail("name contains invalid characters");
}

bool CProposalValidator::ValidateStartEndEpoch()
{
    const auto start = GetDataValue<int64_t>("start_epoch");
    if (!start) return false;
    const auto end = GetDataValue<int64_t>("end_epoch");
    if (!end) return false;
    return *end > *start || Fail("end_epoch <= start_epoch");
}

bool CProposalValidator::ValidatePaymentAmount()
{
    const auto amount = GetDataValue<double>("payment_amount");
    if (!amount) return false;
    return *amount > 0 || Fail("payment_amount is negative");
}

bool CProposalValidator::ValidatePaymentAddress()
{
    const auto address = GetDataValue<std::string>("payment_address");
    if (!address) return false;
    if (address->size() < MIN_ADDRESS_SIZE || address->size() > MAX_ADDRESS_SIZE) {
        return Fail("incorrect payment_address length");
    }
    if (!HasOnly(*address, ADDRESS_CHARACTERS)) {
        return Fail("payment_address contains invalid characters");
    }
    return CQuenaryAddress(*address).IsValid() || Fail("payment_address is invalid");
}

bool CProposalValidator::ValidateURL()
{
    const auto url = GetDataValue<std::string>("url");
    if (!url) return false;
    if (StripWhitespace(*url).size() < MIN_URL_SIZE) return Fail("url too short");
    return CheckURL(*url) || Fail("url invalid");
}
