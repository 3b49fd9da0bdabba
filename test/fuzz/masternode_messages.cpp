// Messages about the masternode list, to a masternode; see payloads.h. In a completed one times
// count from now, and a signature of one byte becomes the true one. After a variant half an hour
// passes. Until either has happened, the list must stay as it is.
#include <cstdlib>

#include "connections/role.h"
#include "keys/message_signer.h"
#include "masternode/local.h"
#include "messages/peerstate.h"
#include "payloads.h"
#include "synced_node.h"

namespace
{
const char* const COMMANDS[] = {NetMsgType::MNANNOUNCE, NetMsgType::MNPING, NetMsgType::UBEG,
                                NetMsgType::MNVERIFY};

struct Node : SyncedFuzzNode {
    Node()
    {
        fMasterNode = true;
        activeMasternode.privKeyMasternode = masternodes[0].key;
        activeMasternode.pubKeyMasternode = masternodes[0].key.GetPubKey();
    }

    CDataStream Complete(const std::string& command, CDataStream payload)
    {
        if (command == NetMsgType::MNANNOUNCE) return Complete<CMasternodeBroadcast>(payload);
        if (command == NetMsgType::MNPING) return Complete<CMasternodePing>(payload);
        if (command == NetMsgType::MNVERIFY) return Complete<CMasternodeVerification>(payload);
        return payload;
    }

    bool IsListUnchanged() const
    {
        bool same = mnodeman.size() + 1 == MASTERNODES && !mnodeman.IsWatchdogActive();
        mnodeman.ForEachMasternode([&](const CMasternode& after) {
            const CMasternode& before = masternodes[after.vin.prevout.n].entry;
            same &= after.sigTime == before.sigTime && after.nPoSeScore == 0 &&
                    after.lastPing.GetHash() == before.lastPing.GetHash();
        });
        return same;
    }

    bool mayHaveChanged = false;

private:
    template <typename Record>
    CDataStream Complete(CDataStream& payload)
    {
        Record record;
        payload >> record;
        Fill(record);
        return Payload(record);
    }

    static void CountFromNow(int64_t& time) { time = static_cast<uint64_t>(time) + GetTime(); }

    void Sign(const std::string& text, std::vector<unsigned char>& signature, const CKey& signer)
    {
        if (signature.size() != 1) return;
        CMessageSigner::SignMessage(text, signature, signer);
        mayHaveChanged = true;
    }

    void Fill(CMasternodePing& ping)
    {
        if (ping.IsEmpty()) return;
        const Masternode& sender = Resolve(ping.vin.prevout);
        const CBlockIndex* block = chainActive[*ping.blockHash.begin()];
        if (block) ping.blockHash = block->GetBlockHash();
        CountFromNow(ping.sigTime);
        Sign(ping.GetSignedText(), ping.vchSig, sender.key);
    }

    void Fill(CMasternodeBroadcast& mnb)
    {
        const Masternode& sender = Resolve(mnb.vin.prevout);
        for (CPubKey* pubkey : {&mnb.pubKeyCollateralAddress, &mnb.pubKeyMasternode}) {
            if (!pubkey->IsValid()) *pubkey = sender.entry.pubKeyMasternode;
        }
        CountFromNow(mnb.sigTime);
        Fill(mnb.lastPing);
        Sign(mnb.GetSignedText(), mnb.vchSig, sender.key);
    }

    void Fill(CMasternodeVerification& mnv)
    {
        const Masternode& verified = Resolve(mnv.vinMasternode1.prevout);
        const Masternode& verifier = Resolve(mnv.vinMasternode2.prevout);
        const CBlockIndex* block = chainActive[mnv.nBlockHeight];
        if (!block) return;
        const uint256 hash = block->GetBlockHash();
        Sign(mnv.GetReplyText(mnv.addr, hash), mnv.vchSigMasternode1, verified.key);
        Sign(mnv.GetBroadcastText(hash), mnv.vchSigMasternode2, verifier.key);
    }
};
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    node.ResetMasternodes();
    node.mayHaveChanged = false;
    // At the address of masternodes, so that it may answer a request for recovery.
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET,
               CAddress(node.masternodes[1].entry.addr, NODE_NETWORK), "", true);
    peer.SetSendVersion(PROTOCOL_VERSION);
    AddNodeState(peer);

    ForEachMessage(data, size, [&](uint8_t choice, CDataStream payload) {
        const char* command = COMMANDS[choice % 4];
        if (choice & COMPLETED) payload = node.Complete(command, std::move(payload));
        mnodeman.ProcessMessage(&peer, command, payload, node.connman);
        if (!(choice & VARIANT)) return;
        SetMockTime(GetTime() + 1800);
        mnodeman.CheckAndRemove(node.connman);
        node.mayHaveChanged = true;
    });
    RemoveNodeState(peer.id);
    if (!node.mayHaveChanged && !node.IsListUnchanged()) std::abort();
    return 0;
}
