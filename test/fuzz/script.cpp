// Scripts: an input script against an output script under any set of rules, and everything that
// looks at a script without running it.
#include "primitives/script.h"

#include <cstdint>
#include <cstdlib>

#include "keys/ecc_context.h"
#include "primitives/transaction.h"
#include "script/hex_text.h"
#include "script/interpreter.h"
#include "script/standard.h"
#include "util/endian.h"

namespace
{

void Require(bool holds)
{
    if (!holds) std::abort();
}

void Inspect(const CScript& script)
{
    ScriptToAsmStr(script, true);
    Require(script.GetSigOpCount(true) <= script.GetSigOpCount(false));

    txnouttype type;
    std::vector<CTxDestination> destinations;
    int required = 0;
    if (ExtractDestinations(script, type, destinations, required)) {
        Require(type != TXOUT_NONSTANDARD && required > 0);
    }
    CTxDestination destination;
    if (ExtractDestination(script, destination)) {
        CTxDestination again;
        Require(ExtractDestination(GetScriptForDestination(destination), again));
        Require(again == destination);
    }

    CScript rest = script;
    const CScript pattern(script.begin(), script.begin() + std::min(script.size(), 2u));
    const size_t found = rest.FindAndDelete(pattern);
    Require(rest.size() + found * pattern.size() == script.size());
}

}  // namespace

// Four bytes of flags, two for the length of the input script, then both scripts.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const ECCVerifyHandle verifyHandle;
    static const CTransaction tx = [] {
        CMutableTransaction result;
        result.nLockTime = 1000;
        result.vin.emplace_back(uint256S("01"), 0, CScript(), 10);
        result.vout.emplace_back(1000, CScript(), 0);
        return CTransaction(result);
    }();

    if (size < 6) return 0;
    const uint32_t choice = ReadLE<uint32_t>(data);
    const size_t split = std::min<size_t>(ReadLE<uint16_t>(data + 4), size - 6);
    const uint8_t* middle = data + 6 + split;
    const CScript scriptSig(data + 6, middle);
    const CScript scriptPubKey(middle, data + size);
    Inspect(scriptSig);
    Inspect(scriptPubKey);
    scriptPubKey.GetSigOpCount(scriptSig);

    const auto verify = [&](unsigned int flags) {
        if (!(flags & SCRIPT_VERIFY_P2SH)) flags &= ~SCRIPT_VERIFY_CLEAN_STACK;
        ScriptError_t error = SCRIPT_ERR_COUNT;
        const bool ok = VerifyScript(scriptSig, scriptPubKey, flags,
                                     TransactionSignatureChecker(&tx, 0), &error);
        Require(ok == (error == SCRIPT_ERR_NONE) && error != SCRIPT_ERR_COUNT);
        return ok;
    };
    // Rules only forbid: what passes under many passes under some of them. The exception are lock
    // times, which without their rule are operations that another rule forbids.
    const unsigned int many = choice & 0x7ff;
    unsigned int some = many & choice >> 16;
    if ((many ^ some) & (SCRIPT_VERIFY_LOCK_TIME | SCRIPT_VERIFY_SEQUENCE)) {
        some &= ~SCRIPT_VERIFY_REJECT_UPGRADABLE_NOPS;
    }
    if (verify(many)) Require(verify(some));
    return 0;
}
