// Whether an object was paid for or signed as its type demands.
#include "chain/chain.h"
#include "consensus/blockspacing.h"
#include "consensus/chainparams.h"
#include "governance/object.h"
#include "masternode/list.h"
#include "primitives/payload_class.h"
#include "validation/lookups.h"
#include "wallet/servicehooks.h"

#include <utility>

namespace
{

// In mined blocks.
constexpr int GOVERNANCE_FEE_CONFIRMATIONS = 6;

ObjectValidity Invalid(std::string strError)
{
    return {ObjectValidity::INVALID, std::move(strError)};
}

ObjectValidity CheckFeeOutputs(const CTransaction& tx, const uint256& objectHash, CAmount fee)
{
    if (tx.vout.empty()) return Invalid("tx vout size less than 1 | 0");
    const CScript expected =
        CScript() << OP_RETURN << std::vector<unsigned char>(objectHash.begin(), objectHash.end());
    bool fPaid = false;
    for (const CTxOut& out : tx.vout) {
        const CScript& script = out.scriptPubKey;
        const bool fBurns = !script.empty() && script[0] == OP_RETURN;
        if (!fBurns && !script.IsPayToPublicKeyHash()) {
            return Invalid("Invalid Script " + tx.ToString());
        }
        fPaid |= script == expected && out.nValue >= fee && !IsAssetOutput(out);
    }
    if (fPaid) return {};
    return Invalid("Couldn't find opReturn " + objectHash.ToString() + " in " + tx.ToString());
}

ObjectValidity CheckFeeDepth(const uint256& txid, const uint256& blockHash)
{
    int confirmations = GetLockConfirmations(txid);
    const CBlockIndex* block = LookupBlockIndex(blockHash);
    if (block && chainActive.Contains(block)) {
        confirmations += chainActive.Height() - block->nHeight + 1;
    }
    const int required =
        GOVERNANCE_FEE_CONFIRMATIONS * ConvertBlockConfirmationsByHeight(chainActive.Height());
    if (confirmations >= required) return {};

    const std::string text = tinyformat::format(
        "Collateral requires at least %d confirmations to be relayed throughout the network (it "
        "has "
        "only %d)",
        required, confirmations);
    if (confirmations >= 1) {
        return {ObjectValidity::MISSING_CONFIRMATIONS,
                text + ", pre-accepted -- waiting for required confirmations"};
    }
    return {ObjectValidity::OUT_OF_SIGHT, text + ", rejected -- try again later"};
}

ObjectValidity JudgeUnlistedSigner(const COutPoint& collateral)
{
    const std::string name = collateral.ToStringShort();
    const std::string missing = ", missing masternode=" + name + "\n";
    switch (CMasternode::CheckCollateral(collateral)) {
        case CMasternode::COLLATERAL_OK:
            return {ObjectValidity::MISSING_MASTERNODE, "Masternode not found: " + name};
        case CMasternode::COLLATERAL_UTXO_MISSING:
            return {ObjectValidity::OUT_OF_SIGHT, "Failed to find Masternode UTXO" + missing};
        case CMasternode::COLLATERAL_WRONG_AMOUNT:
            return Invalid("Masternode UTXO should have 1000 KOVA" + missing);
        case CMasternode::COLLATERAL_LOCK_TOO_SHORT:
            return Invalid("Masternode UTXO should be locked 6 months at least" + missing);
    }
    return Invalid("");
}

}  // namespace

ObjectValidity CGovernanceObject::IsValidLocally(bool fCheckCollateral) const
{
    if (fUnparsable) return Invalid("Object data unparseable");
    if (nObjectType != GOVERNANCE_OBJECT_PROPOSAL && !NeedsMasternode()) {
        return Invalid(tinyformat::format("Invalid object type %d", nObjectType));
    }
    if (!fCheckCollateral) return {};
    if (NeedsMasternode()) return IsSignerValid();

    const ObjectValidity validity = IsCollateralValid();
    if (!validity)
        LogPrintMessage("CGovernanceObject::IsCollateralValid -- %s\n", validity.strError);
    return validity;
}

CAmount CGovernanceObject::GetMinCollateralFee() const
{
    if (nObjectType == GOVERNANCE_OBJECT_PROPOSAL) return GOVERNANCE_PROPOSAL_FEE_TX;
    return NeedsMasternode() ? 0 : MAX_MONEY;
}

ObjectValidity CGovernanceObject::IsSignerValid() const
{
    masternode_info_t masternode;
    if (!mnodeman.GetMasternodeInfo(vinMasternode.prevout, masternode)) {
        return JudgeUnlistedSigner(vinMasternode.prevout);
    }
    if (CheckSignature(masternode.pubKeyMasternode)) return {};
    // Its masternode may have a new key.
    return {IsSigned() ? ObjectValidity::OUT_OF_SIGHT : ObjectValidity::INVALID,
            "Invalid masternode signature for: " + vinMasternode.prevout.ToStringShort() +
                ", pubkey id = " + masternode.pubKeyMasternode.GetID().ToString()};
}

ObjectValidity CGovernanceObject::IsCollateralValid() const
{
    CTransaction tx;
    uint256 blockHash;
    if (!GetTransaction(nCollateralHash, tx, Params().GetConsensus(), blockHash, true)) {
        return {ObjectValidity::OUT_OF_SIGHT,
                "Can't find collateral tx " + nCollateralHash.ToString()};
    }
    const ObjectValidity outputs = CheckFeeOutputs(tx, hash, GetMinCollateralFee());
    return outputs ? CheckFeeDepth(nCollateralHash, blockHash) : outputs;
}
