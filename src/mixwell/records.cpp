#include "mixwell/records.h"

#include "connections/connman.h"
#include "connections/role.h"
#include "keys/message_signer.h"
#include "masternode/local.h"
#include "net/timedata.h"
#include "util/log.h"

#include <algorithm>

CUmbrixEntry::CUmbrixEntry(const std::vector<CTxIn>& inputs, const std::vector<CTxOut>& outputs,
                           const CTransaction& txCollateral)
    : vecTxUBIn(inputs.begin(), inputs.end()), vecTxUBOut(outputs), txCollateral(txCollateral)
{
}

bool CUmbrixEntry::AddScriptSig(const CTxIn& txin)
{
    const auto own =
        std::ranges::find_if(vecTxUBIn, [&](const CTxUBIn& in) { return in.Matches(txin); });
    if (own == vecTxUBIn.end() || own->fSigned) return false;
    own->scriptSig = txin.scriptSig;
    own->scriptPrevOut = txin.scriptPrevOut;
    own->fSigned = true;
    return true;
}

bool CUmbrixEntry::IsSigned() const
{
    return std::ranges::all_of(vecTxUBIn, &CTxUBIn::fSigned);
}

void CUmbrixEntry::AddTo(CMutableTransaction& tx) const
{
    tx.vin.insert(tx.vin.end(), vecTxUBIn.begin(), vecTxUBIn.end());
    tx.vout.insert(tx.vout.end(), vecTxUBOut.begin(), vecTxUBOut.end());
}

std::string CUmbrixQueue::GetSignedText() const
{
    return masternodeVin.ToString() + std::to_string(nDenom) + std::to_string(nTime) +
           (fReady ? "1" : "0");
}

bool CUmbrixQueue::Sign()
{
    if (!fMasterNode) return false;
    if (!CMessageSigner::SignMessage(GetSignedText(), vchSig, activeMasternode.privKeyMasternode)) {
        LogPrintMessage("CUmbrixQueue::Sign -- SignMessage() failed, %s\n", ToString());
        return false;
    }
    return CheckSignature(activeMasternode.pubKeyMasternode);
}

bool CUmbrixQueue::CheckSignature(const CPubKey& pubKeyMasternode) const
{
    std::string error;
    if (CMessageSigner::VerifyMessage(pubKeyMasternode, vchSig, GetSignedText(), error))
        return true;
    LogPrintMessage(
        "CUmbrixQueue::CheckSignature -- Got bad Masternode queue signature: %s; error: %s\n",
        ToString(), error);
    return false;
}

void CUmbrixQueue::Relay(CConnman& connman) const
{
    for (const CNodeRef& node : connman.CopyNodeVector()) {
        if (node->nVersion < MIXING_MIN_PEER_VERSION) continue;
        connman.PushMessageWithVersionAndFlag(node.get(), 0, 0, NetMsgType::UBQUEUE, *this);
    }
}

bool CUmbrixQueue::IsTimedOut() const
{
    return nTime < GetAdjustedTime() - MIXING_QUEUE_TIMEOUT;
}

bool CUmbrixQueue::IsDatedAhead() const
{
    return nTime > GetAdjustedTime() + MIXING_QUEUE_TIMEOUT;
}

std::string CUmbrixQueue::ToString() const
{
    return tinyformat::format("nDenom=%d, nTime=%lld, fReady=%s, fTried=%s, masternode=%s", nDenom,
                              nTime, fReady ? "true" : "false", fTried ? "true" : "false",
                              masternodeVin.prevout.ToStringShort());
}
