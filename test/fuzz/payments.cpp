// The messages on payment votes and the body of their cache file; the first byte chooses which.
// Of votes there may be many, and with the byte's top bit their masternodes sign them. Unsigned
// votes are not kept, and a masternode with two votes for one height does not count there.
#include <algorithm>
#include <cstdlib>
#include <map>

#include "payloads.h"
#include "synced_node.h"

namespace
{
// One whose voters are known.
constexpr int HEIGHT = SyncedFuzzNode::HEIGHT + 1;

void ReceiveVotes(SyncedFuzzNode& node, CNode& peer, CDataStream& votes, bool sign)
{
    while (!votes.empty()) {
        CMasternodePaymentVote vote;
        votes >> vote;
        if (sign) {
            const auto& voter = node.Resolve(vote.vinVoter.prevout);
            vote.Sign(voter.key, voter.entry.pubKeyMasternode);
        }
        CDataStream payload = Payload(vote);
        mnpayments.ProcessMessage(&peer, "mnw", payload, node.connman);

        std::map<COutPoint, int> voters;
        for (const CMasternodePaymentVote& kept : mnpayments.GetVotes(vote.nBlockHeight)) {
            if (!sign || ++voters[kept.vinVoter.prevout] > 2) std::abort();
        }
        size_t counted = 0;
        for (uint32_t least = 1; least <= SyncedFuzzNode::MASTERNODES; ++least) {
            counted += mnpayments.GetPayeesWithVotes(vote.nBlockHeight, least).size();
        }
        const auto votesOf = [](const auto& voter) { return voter.second; };
        if (std::ranges::count(voters, 1, votesOf) != static_cast<ptrdiff_t>(counted)) std::abort();
        if (vote.nBlockHeight >= HEIGHT && voters.size() > PAYMENT_VOTERS_TOTAL) std::abort();
    }
    mnpayments.Sync(&peer, node.connman);
    mnpayments.IsTransactionValid(CTransaction(), HEIGHT);
}

void ReadCache(CDataStream& body)
{
    CMasternodePayments payments;
    body >> payments;
    CScript payee;
    payments.GetBlockPayee(HEIGHT, payee);
    payments.GetRequiredPaymentsString(HEIGHT);
    payments.IsTransactionValid(CTransaction(), HEIGHT);
    for (const CMasternodePaymentVote& vote : payments.GetVotes(HEIGHT)) {
        if (vote.vchSig.empty()) std::abort();
    }
    payments.CheckAndRemove();
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static SyncedFuzzNode node;
    if (size == 0) return 0;
    node.ResetMasternodes();
    mnpayments.Clear();
    CNode peer(1, NODE_NETWORK, 0, INVALID_SOCKET, CAddress(), "", true);
    peer.nVersion = PROTOCOL_VERSION;
    peer.SetSendVersion(PROTOCOL_VERSION);
    CDataStream payload(data + 1, data + size, SER_NETWORK, PROTOCOL_VERSION);
    try {
        switch (data[0] % 4) {
            case 0:
                ReceiveVotes(node, peer, payload, data[0] & COMPLETED);
                break;
            case 1:
                mnpayments.ProcessMessage(&peer, "mnget", payload, node.connman);
                break;
            case 2:
                CMasternodeSync().ProcessMessage(&peer, "ssc", payload);
                break;
            case 3:
                ReadCache(payload);
                break;
        }
    } catch (const std::ios_base::failure&) {
    }
    return 0;
}
