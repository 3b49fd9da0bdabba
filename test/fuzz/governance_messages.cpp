// The three messages of governance from one peer; see payloads.h. The masternode signs a completed
// record, and such a vote is for the last object. The objects and votes that the manager then holds
// must be readable from its file.
#include "governance_node.h"
#include "messages/itemrequests.h"
#include "messages/netfulfilled.h"
#include "payloads.h"

namespace
{
// Plays one peer that sends governance messages to a manager of its own. Receive turns a choice
// and a payload into a sync request, an object or a vote; the last two pass through Offer, which
// signs them if asked, registers the request and delivers them. The entry function then stores the
// manager, loads it into a second one and compares the two.
class Session
{
public:
    explicit Session(GovernanceFuzzNode& node) : node(node)
    {
        peer.nVersion = PROTOCOL_VERSION;
        peer.SetSendVersion(PROTOCOL_VERSION);
    }

    void Receive(uint8_t choice, CDataStream payload)
    {
        // One bit of the choice asks for completion; the rest, modulo 3, selects the message.
        const bool fSigned = choice & COMPLETED;
        switch ((choice & ~COMPLETED) % 3) {
            case 0:
                manager.ProcessMessage(&peer, NetMsgType::MNGOVERNANCESYNC, payload, node.connman);
                break;
            case 1:
                // Kept as a member, so that later votes can refer to its hash.
                payload >> object;
                if (fSigned) object.SetMasternodeVin(node.masternode);
                Offer(NetMsgType::MNGOVERNANCEOBJECT, MSG_GOVERNANCE_OBJECT, object, fSigned);
                break;
            default:
                CGovernanceVote vote;
                payload >> vote;
                if (fSigned) {
                    // The vote is built anew for the known masternode and object, so the time from
                    // the input is saved and put back before signing.
                    const int64_t time = vote.GetTimestamp();
                    vote = {node.masternode, object.GetHash(), vote.GetSignal(), vote.GetOutcome()};
                    vote.SetTime(time);
                }
                Offer(NetMsgType::MNGOVERNANCEOBJECTVOTE, MSG_GOVERNANCE_OBJECT_VOTE, vote,
                      fSigned);
        }
    }

    CGovernanceManager manager;

private:
    template <typename Record>
    void Offer(const char* command, InvType type, Record& record, bool fSigned)
    {
        // Signing comes before the hash and the payload are taken, so both describe the final
        // record.
        if (fSigned) record.Sign(node.key, node.key.GetPubKey());
        itemRequests.Add(peer, CInv(type, record.GetHash()));
        CDataStream payload = Payload(record);
        manager.ProcessMessage(&peer, command, payload, node.connman);
    }

    GovernanceFuzzNode& node;
    CNode peer{1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true};
    CGovernanceObject object;
};
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static GovernanceFuzzNode node;
    // This record is global and would otherwise carry over from one input to the next.
    netfulfilledman.Clear();
    Session session(node);
    ForEachMessage(data, size, std::bind_front(&Session::Receive, &session));
    CDataStream file(SER_DISK, CLIENT_VERSION);
    file << session.manager;
    CGovernanceManager loaded;
    file >> loaded;
    loaded.InitOnLoad();
    if (loaded.ToString() != session.manager.ToString()) std::abort();
    // Aging alters the manager, so it has to follow the comparison with the loaded copy.
    node.Age(session.manager);
    return 0;
}
