// The JSON document of a governance object, as the proposal validator and the schedule parser read
// it. What is accepted can be shown as JSON and is paid in amounts that exist.
#include <cstdlib>

#include "consensus/chainparams.h"
#include "governance/object.h"
#include "governance/proposal.h"
#include "governance/superblock.h"
#include "util/log.h"
#include "util/strencodings.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    [[maybe_unused]] static const bool selected = (SelectParams("regtest"), true);
    fPrintToDebugLog = false;
    if (2 * size > MAX_GOVERNANCE_DATA_SIZE) return 0;
    const std::string hex = HexStr(data, data + size);

    CProposalValidator validator(hex);
    if (validator.Validate() != validator.GetErrorMessages().empty()) std::abort();

    const CGovernanceObject object(uint256(), 1, 1, uint256(), hex);
    if (!object.IsValidLocally(false)) return 0;
    UniValue shown;
    if (!shown.read(UniValue(object.GetDataAsString()).write())) std::abort();
    try {
        const CSuperblock superblock(object);
        if (superblock.GetPayments().empty()) std::abort();
        for (const CGovernancePayment& payment : superblock.GetPayments()) {
            if (!MoneyRange(payment.nAmount) || payment.script.empty()) std::abort();
        }
    } catch (const std::runtime_error&) {
    }
    return 0;
}
