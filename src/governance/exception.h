#pragma once

#include <string>

enum governance_exception_type_enum_t {
    GOVERNANCE_EXCEPTION_NONE = 0,
    GOVERNANCE_EXCEPTION_WARNING = 1,
    GOVERNANCE_EXCEPTION_PERMANENT_ERROR = 2,
    GOVERNANCE_EXCEPTION_TEMPORARY_ERROR = 3,
    GOVERNANCE_EXCEPTION_INTERNAL_ERROR = 4,
};

// What a peer is charged for a message that no honest node sends.
inline constexpr int GOVERNANCE_PENALTY = 20;

// Why a vote was refused, and what that costs the peer that sent it. Handed back, never thrown.
class CGovernanceException
{
public:
    explicit CGovernanceException(
        const std::string& text = "",
        governance_exception_type_enum_t eType = GOVERNANCE_EXCEPTION_NONE, int nNodePenalty = 0)
        : strMessage(NAMES[eType]), nNodePenalty(nNodePenalty)
    {
        strMessage += ':';
        strMessage += text;
    }

    // The name of the type, a colon and the text.
    const std::string& what() const { return strMessage; }
    int GetNodePenalty() const { return nNodePenalty; }

private:
    static constexpr const char* NAMES[] = {
        "GOVERNANCE_EXCEPTION_NONE", "GOVERNANCE_EXCEPTION_WARNING",
        "GOVERNANCE_EXCEPTION_PERMANENT_ERROR", "GOVERNANCE_EXCEPTION_TEMPORARY_ERROR",
        "GOVERNANCE_EXCEPTION_INTERNAL_ERROR"};

    std::string strMessage;
    int nNodePenalty;
};
