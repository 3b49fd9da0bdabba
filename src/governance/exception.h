#pragma once

#include <exception>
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
class CGovernanceException : public std::exception
{
public:
    explicit CGovernanceException(
        const std::string& text = "",
        governance_exception_type_enum_t eType = GOVERNANCE_EXCEPTION_NONE, int nNodePenalty = 0)
        : strMessage(NameOf(eType) + (":" + text)), eType(eType), nNodePenalty(nNodePenalty)
    {
    }

    const char* what() const noexcept override { return strMessage.c_str(); }
    // The name of the type, a colon and the text.
    const std::string& GetMessage() const { return strMessage; }
    governance_exception_type_enum_t GetType() const { return eType; }
    int GetNodePenalty() const { return nNodePenalty; }

private:
    static const char* NameOf(governance_exception_type_enum_t type)
    {
        switch (type) {
            case GOVERNANCE_EXCEPTION_NONE:
                return "GOVERNANCE_EXCEPTION_NONE";
            case GOVERNANCE_EXCEPTION_WARNING:
                return "GOVERNANCE_EXCEPTION_WARNING";
            case GOVERNANCE_EXCEPTION_PERMANENT_ERROR:
                return "GOVERNANCE_EXCEPTION_PERMANENT_ERROR";
            case GOVERNANCE_EXCEPTION_TEMPORARY_ERROR:
                return "GOVERNANCE_EXCEPTION_TEMPORARY_ERROR";
            case GOVERNANCE_EXCEPTION_INTERNAL_ERROR:
                return "GOVERNANCE_EXCEPTION_INTERNAL_ERROR";
        }
        return "";
    }

    std::string strMessage;
    governance_exception_type_enum_t eType;
    int nNodePenalty;
};
