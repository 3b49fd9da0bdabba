#include "governance/object.h"

#include "crypto/hash.h"
#include "governance/record.h"
#include "keys/message_signer.h"
#include "keys/pubkey.h"
#include "masternode/signing.h"
#include "net/protocol.h"

#include <univalue.h>

#include <algorithm>
#include <span>
#include <stdexcept>
#include <utility>

namespace
{

// The verifier takes other first bytes and the mirrored s too; the signer writes neither.
bool IsCanonicalSignature(std::span<const unsigned char> signature)
{
    constexpr unsigned char HALF_ORDER[32] = {0x7F, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF,
                                              0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF,
                                              0x5D, 0x57, 0x6E, 0x73, 0x57, 0xA4, 0x50, 0x1D,
                                              0xDF, 0xE9, 0x2F, 0x46, 0x68, 0x1B, 0x20, 0xA0};
    return signature.size() == GOVERNANCE_SIGNATURE_SIZE && signature[0] >= 27 &&
           signature[0] <= 34 &&
           !std::ranges::lexicographical_compare(HALF_ORDER, signature.last(sizeof(HALF_ORDER)));
}

}  // namespace

CGovernanceObject::CGovernanceObject(const uint256& nParentHash, int32_t nRevision, int64_t nTime,
                                     const uint256& nCollateralHash, std::string strData)
    : nParentHash(nParentHash),
      nRevision(nRevision),
      nTime(nTime),
      nCollateralHash(nCollateralHash),
      strData(std::move(strData))
{
    nObjectType = LoadData();
    UpdateHash();
}

bool CGovernanceObject::NeedsMasternode() const
{
    return nObjectType == GOVERNANCE_OBJECT_TRIGGER || nObjectType == GOVERNANCE_OBJECT_WATCHDOG;
}

UniValue CGovernanceObject::GetJSONObject() const
{
    return strData.empty() ? UniValue(UniValue::VOBJ) : ParseGovernanceAttributes(strData);
}

int32_t CGovernanceObject::LoadData()
{
    fUnparsable = false;
    if (strData.empty()) return GOVERNANCE_OBJECT_UNKNOWN;
    try {
        if (!IsAsciiGovernanceData(strData)) throw std::runtime_error("data is not ASCII");
        return GetJSONObject()["type"].get_int();
    } catch (const std::exception& e) {
        fUnparsable = true;
        LogPrintMessage("CGovernanceObject::LoadData Error parsing JSON, e.what() = %s\n",
                        e.what());
        return GOVERNANCE_OBJECT_UNKNOWN;
    }
}

// The type field is neither hashed nor signed: only the data says what the author meant.
void CGovernanceObject::CheckReceivedData()
{
    if (LoadData() != nObjectType) fUnparsable = true;
}

void CGovernanceObject::UpdateHash()
{
    CHashWriter writer(SER_GETHASH, PROTOCOL_VERSION);
    writer << nParentHash << nRevision << nTime << strData << vinMasternode << vchSig;
    hash = writer.GetHash();
}

void CGovernanceObject::SetMasternodeVin(const COutPoint& masternode)
{
    vinMasternode = CTxIn(masternode);
    UpdateHash();
}

std::string CGovernanceObject::GetSignatureMessage() const
{
    return nParentHash.ToString() + "|" + std::to_string(nRevision) + "|" + std::to_string(nTime) +
           "|" + strData + "|" + vinMasternode.prevout.ToStringShort() + "|" +
           nCollateralHash.ToString();
}

bool CGovernanceObject::Sign(const CKey& key, const CPubKey& pubkey)
{
    const bool fSigned =
        SignAndVerify("CGovernanceObject::Sign", GetSignatureMessage(), key, pubkey, vchSig);
    UpdateHash();
    if (!fSigned) return false;
    LogPrintCategory("gobject", "CGovernanceObject::Sign -- pubkey id = %s, vin = %s\n",
                     pubkey.GetID().ToString(), vinMasternode.prevout.ToStringShort());
    return true;
}

bool CGovernanceObject::CheckSignature(const CPubKey& pubkey) const
{
    std::string strError;
    if (CMessageSigner::VerifyMessage(pubkey, vchSig, GetSignatureMessage(), strError)) return true;
    LogPrintMessage("CGovernance::CheckSignature -- VerifyMessage() failed, error: %s\n", strError);
    return false;
}

bool CGovernanceObject::IsSigned() const
{
    return CMessageSigner::FitsSomeKey(vchSig, GetSignatureMessage());
}

bool CGovernanceObject::IsWellFormed() const
{
    return IsPlainInput(vinMasternode) && (vchSig.empty() || IsCanonicalSignature(vchSig));
}

void CGovernanceObject::Relay(CConnman& connman) const
{
    RelayRecord("CGovernanceObject::Relay", CInv(MSG_GOVERNANCE_OBJECT, hash), connman);
}

void CGovernanceObject::Expire(int64_t now)
{
    fExpired = true;
    if (nDeletionTime == 0) nDeletionTime = now;
}
