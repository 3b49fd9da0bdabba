#pragma once

#include <univalue.h>

#include <optional>
#include <string>

// Checks the attributes of a budget proposal before its author pays for it. The network does not
// ask for this. Throws nothing.
class CProposalValidator
{
public:
    explicit CProposalValidator(const std::string& strDataHex);

    // Stops at the first attribute that is wrong.
    bool Validate();
    // Everything found so far; each text ends with a semicolon.
    const std::string& GetErrorMessages() const { return strErrorMessages; }

private:
    bool ValidateName();
    bool ValidateStartEndEpoch();
    bool ValidatePaymentAmount();
    bool ValidatePaymentAddress();
    bool ValidateURL();

    // Nothing, with a message, when the attribute is missing or of another kind.
    template <typename T>
    std::optional<T> GetDataValue(const std::string& key);
    // Gives false.
    bool Fail(const std::string& message);

    UniValue objJSON{UniValue::VOBJ};
    bool fJSONValid = false;
    std::string strErrorMessages;
};
