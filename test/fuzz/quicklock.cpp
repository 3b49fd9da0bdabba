// Lock votes and requests, for the outputs of 00...02; see payloads.h. A completed vote is signed,
// for the request that the first byte of its hash numbers, and its variant is cast by all
// masternodes. The variant of a request is taken by the pool. No unsigned vote is stored, no coin
// is locked twice, and nothing stays for ever.
#include <cstdlib>
#include <map>

#include "keys/message_signer.h"
#include "payloads.h"
#include "quicklock/quicklock.h"
#include "storage/databases.h"
#include "synced_node.h"

namespace
{
struct Node : SyncedFuzzNode {
    Node()
    {
        auto coins = pcoinsTip->ModifyCoins(uint256S("02"));
        coins->nHeight = 1;
        coins->vout.assign(4, CTxOut(COIN, CScript()));
    }
};

class Session
{
public:
    explicit Session(Node& node) : node(node)
    {
        peer.nVersion = PROTOCOL_VERSION;
        peer.SetSendVersion(PROTOCOL_VERSION);
    }

    void OfferRequest(const CTransaction& request, bool accepted)
    {
        LOCK(cs_main);
        if (!quicklock.ProcessTxLockRequest(request, node.connman)) return;
        if (accepted) {
            quicklock.AcceptLockRequest(request);
        } else if (!quicklock.HasVotedCoin(request) && quicklock.HasRejectedRival(request)) {
            quicklock.ForgetLockRequest(request.GetHash());
        } else {
            quicklock.RejectLockRequest(request);
        }
    }

    void OfferVote(CDataStream payload)
    {
        quicklock.ProcessMessage(&peer, NetMsgType::TXLOCKVOTE, payload, node.connman);
    }

    void CastVotes(CTxLockVote vote, uint32_t voters)
    {
        const size_t number = *vote.txHash.begin();
        if (number < requests.size()) vote.txHash = requests[number].GetHash();
        for (; voters > 0; --voters, ++vote.outpointMasternode.n) {
            const CKey& key = node.Resolve(vote.outpointMasternode).key;
            CMessageSigner::SignMessage(vote.GetSignedText(), vote.vchMasternodeSig, key);
            OfferVote(Payload(vote));
        }
        anySigned = true;
    }

    void CheckLocks() const
    {
        if (!anySigned && !quicklock.ToString().ends_with("Votes 0")) std::abort();
        std::map<COutPoint, uint256> spenders;
        for (const CTransaction& tx : requests) {
            if (!quicklock.IsLockedQuicklockTransaction(tx.GetHash())) continue;
            for (const CTxIn& in : tx.vin) {
                if (spenders.emplace(in.prevout, tx.GetHash()).first->second != tx.GetHash()) {
                    std::abort();
                }
            }
        }
    }

    // Nothing is mined. Only a lock outlasts the first minute, and none three days.
    void End()
    {
        SetMockTime(GetTime() + (anySigned ? 72 * 60 * 60 : QUICKLOCK_FAILED_SECONDS) + 1);
        quicklock.CheckAndRemove();
        if (quicklock.ToString() != "Lock Candidates: 0, Votes 0") std::abort();
    }

    std::vector<CTransaction> requests;

private:
    Node& node;
    CNode peer{1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true};
    bool anySigned = false;
};

template <typename Record>
Record Read(CDataStream& payload)
{
    Record record;
    payload >> record;
    return record;
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Node node;
    node.ResetMasternodes();
    quicklock.Clear();
    quicklock.UpdatedBlockTip(chainActive.Tip());
    Session session(node);
    // Beforehand, since votes may come before their request.
    ForEachMessage(data, size, [&](uint8_t choice, CDataStream payload) {
        if (choice % 2 == 1) session.requests.push_back(Read<CTransaction>(payload));
    });
    ForEachMessage(data, size, [&](uint8_t choice, CDataStream payload) {
        if (choice % 2 == 1) {
            session.OfferRequest(Read<CTransaction>(payload), choice & VARIANT);
        } else if (choice & COMPLETED) {
            session.CastVotes(Read<CTxLockVote>(payload), choice & VARIANT ? Node::MASTERNODES : 1);
        } else {
            session.OfferVote(std::move(payload));
        }
    });
    session.CheckLocks();
    session.End();
    return 0;
}
