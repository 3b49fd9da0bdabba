#pragma once

#include <string>

// Reject codes. Those below 256 travel to peers, the others stay inside the node.
inline constexpr unsigned int REJECT_MALFORMED = 0x01;
inline constexpr unsigned int REJECT_INVALID = 0x10;
inline constexpr unsigned int REJECT_OBSOLETE = 0x11;
inline constexpr unsigned int REJECT_DUPLICATE = 0x12;
inline constexpr unsigned int REJECT_NONSTANDARD = 0x40;
inline constexpr unsigned int REJECT_INSUFFICIENTFEE = 0x42;
inline constexpr unsigned int REJECT_INTERNAL = 0x100;
inline constexpr unsigned int REJECT_INTERNAL_HIGHFEE = 0x100;
inline constexpr unsigned int REJECT_INTERNAL_KNOWN = 0x101;
inline constexpr unsigned int REJECT_INTERNAL_CONFLICT = 0x102;
inline constexpr unsigned int REJECT_INTERNAL_NEEDS_BLOCK = 0x103;

// The outcome of checking a header, block or transaction: valid, invalid (the data broke a rule;
// the score is charged to the peer that sent it) or error (this node failed, on a full disk for
// example). The caller owns it and passes it down; once in error, a state stays there.
class CValidationState
{
public:
    // Each returns the given result, so that a check can end with "return state.DoS(100, false,
    // ...)".
    bool DoS(int score, bool result, unsigned int code = 0, const std::string& reason = "",
             bool corrupted = false, const std::string& debugMessage = "");
    bool Invalid(bool result, unsigned int code = 0, const std::string& reason = "",
                 const std::string& debugMessage = "");
    // The block breaks no rule of the chain, but speaks against what this node has heard. It costs
    // no peer anything; validation/objections.h says how long that counts.
    bool Object(const std::string& reason);
    bool Error(const std::string& reason);

    bool IsValid() const { return mode == MODE_VALID; }
    bool IsInvalid() const { return mode == MODE_INVALID; }
    bool IsInvalid(int& score) const;
    bool IsError() const { return mode == MODE_ERROR; }

    bool IsObjection() const { return fObjection; }
    // Set when damaged data could have caused the failure.
    bool MayBeCorrupted() const { return fMayBeCorrupted; }
    // Whether the block fails on every node and for ever. Only then is it marked.
    bool ProvesInvalid() const { return IsInvalid() && !fMayBeCorrupted && !fObjection; }

    // Set when the rule that failed holds from some height on: a peer that is a block ahead or
    // behind, or whose program is older than the rule, may honestly judge otherwise.
    bool IsHeightDependent() const { return fHeightDependent; }
    void SetHeightDependent() { fHeightDependent = true; }

    unsigned int GetRejectCode() const { return nRejectCode; }
    const std::string& GetRejectReason() const { return strRejectReason; }
    const std::string& GetDebugMessage() const { return strDebugMessage; }

private:
    enum Mode { MODE_VALID, MODE_INVALID, MODE_ERROR };

    Mode mode = MODE_VALID;
    int nScore = 0;
    std::string strRejectReason;
    unsigned int nRejectCode = 0;
    bool fMayBeCorrupted = false;
    bool fObjection = false;
    bool fHeightDependent = false;
    std::string strDebugMessage;
};

// One line for logs and replies: "reason, debug text (code 16)".
std::string FormatStateMessage(const CValidationState& state);
