// Sporks on their way: signing, checking, receiving and serving them.
#include "governance/spork.h"

#include "chain/chain.h"
#include "connections/connman.h"
#include "connections/role.h"
#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "jpos/selection.h"
#include "keys/key.h"
#include "keys/message_signer.h"
#include "keys/pubkey.h"
#include "masternode/signing.h"
#include "messages/extensions.h"
#include "messages/itemrequests.h"
#include "net/timedata.h"
#include "util/log.h"
#include "util/strencodings.h"

#include <algorithm>

namespace
{
// Ids have five digits and times ten.
constexpr int32_t LEAST_ID = 10'000;
constexpr int32_t GREATEST_ID = 99'999;
constexpr int64_t EARLIEST_TIME = 1'000'000'000;
constexpr int64_t MAX_FUTURE_SECONDS = 7200;

void Push(const CSporkMessage& spork, CNode* to, CConnman& connman)
{
    connman.PushMessageWithVersionAndFlag(to, 0, 0, NetMsgType::SPORK, spork);
}
}  // namespace

uint256 CSporkMessage::GetHash() const
{
    CHashWriter hasher(SER_GETHASH, 0);
    hasher << nSporkID << nValue << nTimeSigned;
    return hasher.GetHash();
}

std::string CSporkMessage::GetSignedText() const
{
    return std::to_string(nSporkID) + std::to_string(nValue) + std::to_string(nTimeSigned);
}

bool CSporkMessage::IsPlausible(int64_t now) const
{
    return nSporkID >= LEAST_ID && nSporkID <= GREATEST_ID && nTimeSigned >= EARLIEST_TIME &&
           nTimeSigned <= now + MAX_FUTURE_SECONDS;
}

bool CSporkMessage::Sign(const CKey& key)
{
    return SignAndVerify("CSporkMessage::Sign", GetSignedText(), key, key.GetPubKey(), vchSig);
}

bool CSporkMessage::CheckSignature() const
{
    const CPubKey signer(ParseHex(Params().SporkKeyHex()));
    std::string error;
    if (CMessageSigner::VerifyMessage(signer, vchSig, GetSignedText(), error)) return true;
    LogPrintMessage("CSporkMessage::CheckSignature -- VerifyMessage() failed, error: %s\n", error);
    return false;
}

bool CSporkManager::SetPrivKey(const std::string& secret)
{
    auto key = std::make_shared<CKey>();
    CPubKey pubkey;
    if (!CMessageSigner::GetKeysFromSecret(secret, *key, pubkey)) {
        LogPrintMessage("CSporkMessage::Sign -- GetKeysFromSecret() failed, invalid spork key\n");
        return false;
    }
    CSporkMessage test;
    if (!test.Sign(*key) || !test.CheckSignature()) return false;
    LogPrintMessage("CSporkManager::SetPrivKey -- Successfully initialized as spork signer\n");
    LOCK(mutex);
    signerKey = std::move(key);
    return true;
}

bool CSporkManager::UpdateSpork(int id, int64_t value, CConnman& connman)
{
    std::shared_ptr<const CKey> key;
    {
        LOCK(mutex);
        key = signerKey;
    }
    if (!key) return false;
    CSporkMessage spork{id, value, GetAdjustedTime(), {}};
    do {
        // Peers drop a message that is no later than the one they hold.
        if (const auto held = FindById(id)) {
            spork.nTimeSigned = std::max(spork.nTimeSigned, held->nTimeSigned + 1);
        }
        if (!spork.IsPlausible(GetAdjustedTime()) || !spork.Sign(*key)) return false;
    } while (!Adopt(spork, connman));
    return true;
}

bool CSporkManager::Adopt(const CSporkMessage& spork, CConnman& connman)
{
    if (!Store(spork)) return false;
    Save();
    connman.RelayInv(CInv(MSG_SPORK, spork.GetHash()));
    return true;
}

void CSporkManager::ReceiveSpork(CNode& from, const CSporkMessage& spork, CConnman& connman)
{
    const uint256 hash = spork.GetHash();
    itemRequests.Finish(from.id, CInv(MSG_SPORK, hash));
    if (from.nForeignSignatures >= CNode::MAX_FOREIGN_SIGNATURES) return;
    std::string text;
    {
        LOCK(cs_main);
        if (!chainActive.Tip()) {
            LogPrintMessage("CSporkManager::ProcessSpork chainActive.Tip() is NULL\n");
            return;
        }
        text = tinyformat::format("SPORK -- hash: %s id: %d value: %10d bestHeight: %d peer=%d",
                                  hash.ToString(), spork.nSporkID, spork.nValue,
                                  chainActive.Height(), from.id);
    }
    // No points: it may be this node's clock that is wrong.
    if (!spork.IsPlausible(GetAdjustedTime())) {
        LogPrintCategory("spork", "%s implausible, time: %d\n", text, spork.nTimeSigned);
        return;
    }
    const std::optional<CSporkMessage> held = FindById(spork.nSporkID);
    if (held && !spork.Replaces(*held)) {
        LogPrintCategory("spork", "%s seen\n", text);
        return;
    }
    LogPrintMessage(held ? "%s updated\n" : "%s new\n", text);

    if (!spork.CheckSignature()) {
        LogPrintMessage("CSporkManager::ProcessSpork -- invalid signature\n");
        ++from.nForeignSignatures;
        return;
    }
    std::string error;
    if (!CheckSPORK_6_JPOSValue(spork.nSporkID, spork.nValue, error)) {
        LogPrintMessage("JPOS_Warning: strErrMessage:%s, spork.nSporkID:%d, spork.nValue:%lld\n",
                        error, spork.nSporkID, spork.nValue);
        return;
    }
    if (Adopt(spork, connman)) ExecuteSpork(spork.nSporkID, static_cast<int>(spork.nValue));
}

void CSporkManager::ProcessSpork(CNode* from, const std::string& command, CDataStream& payload,
                                 CConnman& connman)
{
    if (fLiteMode) return;
    if (command == NetMsgType::SPORK) {
        CSporkMessage spork;
        payload >> spork;
        ReceiveSpork(*from, spork, connman);
    } else if (command == NetMsgType::GETSPORKS) {
        std::map<int32_t, CSporkMessage> sporks;
        {
            LOCK(mutex);
            sporks = mapSporksById;
        }
        for (const auto& [id, spork] : sporks) Push(spork, from, connman);
    }
}

void RegisterSporkMessages()
{
    RegisterMessageHandler(PeerService::SPORKS, {NetMsgType::SPORK, NetMsgType::GETSPORKS},
                           std::bind_front(&CSporkManager::ProcessSpork, &sporkManager));
    RegisterInventoryType(
        MSG_SPORK,
        {.have = [](const CInv& inv) { return sporkManager.FindByHash(inv.hash).has_value(); },
         .serve =
             [](const CInv& inv, CNode* to, CConnman& connman) {
                 const std::optional<CSporkMessage> spork = sporkManager.FindByHash(inv.hash);
                 if (spork) Push(*spork, to, connman);
                 return spork.has_value();
             }});
}
