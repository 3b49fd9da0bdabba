#include "consensus/validation_state.h"

bool CValidationState::DoS(int score, bool result, unsigned int code, const std::string& reason,
                           bool corrupted, const std::string& debugMessage)
{
    nRejectCode = code;
    strRejectReason = reason;
    fMayBeCorrupted = corrupted;
    strDebugMessage = debugMessage;
    if (mode == MODE_ERROR) return result;
    nScore += score;
    mode = MODE_INVALID;
    return result;
}

bool CValidationState::Invalid(bool result, unsigned int code, const std::string& reason,
                               const std::string& debugMessage)
{
    return DoS(0, result, code, reason, false, debugMessage);
}

bool CValidationState::Object(const std::string& reason)
{
    fObjection = true;
    return Invalid(false, REJECT_INVALID, reason);
}

bool CValidationState::Error(const std::string& reason)
{
    if (mode == MODE_VALID) strRejectReason = reason;
    mode = MODE_ERROR;
    return false;
}

bool CValidationState::IsInvalid(int& score) const
{
    if (mode != MODE_INVALID) return false;
    score = nScore;
    return true;
}

std::string FormatStateMessage(const CValidationState& state)
{
    std::string text = state.GetRejectReason();
    if (!state.GetDebugMessage().empty()) text += ", " + state.GetDebugMessage();
    return text + " (code " + std::to_string(static_cast<int>(state.GetRejectCode())) + ")";
}
