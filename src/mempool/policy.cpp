#include "mempool/policy.h"

#include "mempool/settings.h"
#include "primitives/payload_class.h"
#include "primitives/script.h"
#include "primitives/transaction.h"
#include "script/interpreter.h"
#include "storage/coins.h"

#include <limits>
#include <vector>

CAmount CTxOut::DustThreshold(const CFeeRate& rate) const
{
    if (scriptPubKey.IsProvablyUnspendable()) return 0;
    // As it would be without lock and payload, and with the input that spends it.
    const size_t size = sizeof(nValue) + GetSizeOfCompactSize(scriptPubKey.size()) +
                        scriptPubKey.size() + DUST_SPEND_INPUT_BYTES;
    const CAmount fee = rate.GetFee(size);
    constexpr CAmount MAX = std::numeric_limits<CAmount>::max();
    return fee > MAX / DUST_FEE_MULTIPLE ? MAX : DUST_FEE_MULTIPLE * fee;
}

bool CTxOut::IsDustAt(const CFeeRate& rate) const
{
    return nValue < DustThreshold(rate);
}

bool IsStandard(const CScript& scriptPubKey, txnouttype& whichType)
{
    std::vector<std::vector<unsigned char>> solutions;
    if (!Solver(scriptPubKey, whichType, solutions)) return false;
    if (whichType == TXOUT_MULTISIG && solutions.back()[0] > MAX_BARE_MULTISIG_KEYS) return false;
    if (whichType == TXOUT_NULLDATA) {
        return fAcceptDatacarrier && scriptPubKey.size() <= nMaxDatacarrierBytes;
    }
    return HasMinimalPushes(scriptPubKey);
}

bool IsStandardTx(const CTransaction& tx, std::string& reason)
{
    const auto refuse = [&](const char* why) {
        reason = why;
        return false;
    };

    if (tx.nVersion < 1 || tx.nVersion > CTransaction::CURRENT_VERSION) return refuse("version");
    if (tx.GetTotalSize() >= MAX_STANDARD_TX_BYTES) return refuse("tx-size");

    for (const CTxIn& in : tx.vin) {
        if (in.scriptSig.size() > MAX_STANDARD_SCRIPTSIG_BYTES) return refuse("scriptsig-size");
        if (!in.scriptSig.IsPushOnly()) return refuse("scriptsig-not-pushonly");
    }

    int dataOutputs = 0;
    for (const CTxOut& out : tx.vout) {
        txnouttype type;
        if (!IsStandard(out.scriptPubKey, type)) return refuse("scriptpubkey");
        if (type == TXOUT_NULLDATA) {
            ++dataOutputs;
            continue;
        }
        if (type == TXOUT_MULTISIG && !fIsBareMultisigStd) return refuse("bare-multisig");
        // The value of an asset output is no coin amount.
        if (!IsAssetOutput(out) && out.IsDustAt(minRelayTxFee)) return refuse("dust");
    }
    return dataOutputs <= 1 || refuse("multi-op-return");
}

bool AreInputsStandard(const CTransaction& tx, const CCoinsViewCache& view)
{
    if (tx.IsCoinBase()) return true;

    for (const CTxIn& in : tx.vin) {
        txnouttype type;
        std::vector<std::vector<unsigned char>> solutions;
        if (!Solver(view.GetOutputFor(in).scriptPubKey, type, solutions)) return false;
        if (type != TXOUT_SCRIPTHASH) continue;

        // Checking a redeem script full of signature checks costs every node time.
        std::vector<std::vector<unsigned char>> stack;
        if (!EvalScript(stack, in.scriptSig, SCRIPT_VERIFY_NONE, BaseSignatureChecker()) ||
            stack.empty()) {
            return false;
        }
        const CScript redeemScript(stack.back().begin(), stack.back().end());
        if (redeemScript.GetSigOpCount(true) > MAX_P2SH_REDEEM_SIGOPS) return false;
    }
    return true;
}
