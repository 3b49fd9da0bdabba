#include "messages/peerlogic.h"

#include <algorithm>
#include <ios>
#include <list>
#include <map>

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "crypto/hash.h"
#include "messages/handlers.h"
#include "messages/itemrequests.h"
#include "messages/orphans.h"
#include "messages/payloads.h"
#include "messages/peerstate.h"
#include "messages/questiontime.h"
#include "messages/readahead.h"
#include "messages/txrelay.h"
#include "primitives/block.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "util/time.h"

namespace
{
constexpr size_t MAX_BLOCKS_TO_ANNOUNCE = 8;
// A peer that was so far ahead when it connected has no use for our new blocks yet.
constexpr int MAX_HEIGHT_BEHIND = 2000;
constexpr int64_t FEW_MICROS = 5000;
// A peer that asks again before that asks often.
constexpr int64_t SELDOM_MICROS = 60000000;

// A peer may send any number of broken messages. The first hundred are logged.
template <typename... Args>
void LogBroken(CNode& from, const char* format, const Args&... args)
{
    constexpr int MAX_LINES = 200;  // mostly two for each
    if (from.nLinesAboutBroken == MAX_LINES) return;
    ++from.nLinesAboutBroken;
    LogPrintMessage(format, args...);
}

// What the log says first about a message that failed.
std::string Describe(const CMessageHeader& header)
{
    return tinyformat::format("ProcessMessages(%s, %u bytes)", SanitizeString(header.GetCommand()),
                              header.nMessageSize);
}

// A message that cannot be handled never stops the node, and does not cost the peer its connection.
bool ProcessSafely(PeerMessage& message, const CMessageHeader& header)
{
    try {
        return ProcessMessage(message);
    } catch (const std::ios_base::failure& e) {
        PushReject(&message.from, message.connman, INIT_PROTO_VERSION, message.command,
                   REJECT_MALFORMED, "error parsing message");
        const bool fShort = std::string(e.what()).find("end of data") != std::string::npos;
        LogBroken(
            message.from, "%s: Exception '%s' caught%s\n", Describe(header), e.what(),
            fShort ? ", normally caused by a message being shorter than its stated length" : "");
    } catch (const std::exception& e) {
        LogBroken(message.from, "%s: Exception '%s' caught\n", Describe(header), e.what());
    } catch (...) {
        LogBroken(message.from, "%s: Unknown exception caught\n", Describe(header));
    }
    return false;
}

bool IsCostlyQuestion(const std::string& command)
{
    return command == NetMsgType::MEMPOOL || command == NetMsgType::MNGOVERNANCESYNC ||
           command == NetMsgType::UBEG;
}

class MessageProcessing final : public CNodeHandler
{
public:
    bool ProcessMessages(CNode* node, CConnman& connman, std::atomic<bool>& fInterrupt) override;

    bool SendMessages(CNode* node, CConnman& connman, std::atomic<bool>&) override
    {
        ::SendMessages(node, connman);
        return true;
    }

    void InitializeNode(CNode* node, CConnman& connman) override
    {
        {
            LOCK(cs_main);
            AddNodeState(*node);
        }
        // An inbound peer speaks first.
        if (!node->fInbound) PushVersionMessage(node, connman, GetTime());
    }

    void FinalizeNode(NodeId id, bool& fUpdateConnectionTime) override
    {
        LOCK(cs_main);
        const CNodeState& state = GetNodeState(id);
        fUpdateConnectionTime = state.nMisbehavior == 0 && state.fCurrentlyConnected;
        EraseOrphansFor(id);
        itemRequests.RemovePeer(id);
        RemoveNodeState(id);
        lastQuestions.erase(id);
    }

private:
    // Brings the message whose turn it is to the front. False when there is none. A payment that
    // has to wait lets the others pass; a question does not, since the order of answers counts.
    bool ChooseMessage(CNode& node) const
    {
        LOCK(node.cs_vProcessMsg);
        std::list<CNetMessage>& messages = node.vProcessMsg;
        int nPassed = 0;
        for (auto next = messages.begin(); next != messages.end(); ++next) {
            const std::string command = next->hdr.GetCommand();
            if (IsCostlyQuestion(command) && QuestionTimeOf(node.id).IsUp()) return false;
            // A pong tells that everything before the ping was handled.
            const bool fWaits = RefusedPayments::IsPayment(command)
                                    ? refusedPayments.MustWait(node, next->hdr.nMessageSize)
                                    : command == NetMsgType::PING && nPassed > 0;
            if (!fWaits) {
                messages.splice(messages.begin(), messages, next);
                return true;
            }
            if (++nPassed == RefusedPayments::MAX_PASSED) return false;
        }
        return false;
    }

    QuestionTime& QuestionTimeOf(NodeId id) const
    {
        const auto last = lastQuestions.find(id);
        const bool fOften =
            last != lastQuestions.end() && GetSteadyMicros() < last->second + SELDOM_MICROS;
        return fOften ? questionTime : seldomQuestionTime;
    }

    // When a costly one was taken up. Of the message thread.
    std::map<NodeId, int64_t> lastQuestions;
};

bool MessageProcessing::ProcessMessages(CNode* node, CConnman& connman,
                                        std::atomic<bool>& fInterrupt)
{
    // Answers go out in the order of the requests, so nothing new is read before they are done.
    if (!node->vRecvGetData.empty()) ProcessGetData(node, connman, fInterrupt);
    if (node->fDisconnect) return false;
    if (!node->vRecvGetData.empty()) return true;
    if (node->fPauseSend) return false;
    if (!ChooseMessage(*node)) return false;

    bool fMore;
    std::optional<CNetMessage> msg = node->TakeMessage(connman.GetReceiveFloodSize(), fMore);
    if (!msg) return false;

    const CMessageHeader& header = msg->hdr;
    const std::string command = header.GetCommand();
    const std::shared_ptr<const CBlock> block =
        command == NetMsgType::BLOCK ? TakeReadBlock(*node) : nullptr;
    msg->SetVersion(node->nRecvVersion);
    if (header.messageStart != Params().MessageStart()) {
        LogPrintMessage("PROCESSMESSAGE: INVALID MESSAGESTART %s peer=%d\n",
                        SanitizeString(command), node->id);
        node->fDisconnect = true;
        return false;
    }
    if (!header.IsValid(Params().MessageStart())) {
        LogBroken(*node, "PROCESSMESSAGE: ERRORS IN HEADER %s peer=%d\n", SanitizeString(command),
                  node->id);
        return fMore;
    }
    const uint256 hash = block ? uint256() : Hash(msg->vRecv.begin(), msg->vRecv.end());
    if (!block && !HasChecksumOf(header, hash)) {
        LogBroken(*node, "%s: CHECKSUM ERROR expected %s was %s\n", Describe(header),
                  HexStr(hash.begin(), hash.begin() + sizeof(header.checksum)),
                  HexStr(std::begin(header.checksum), std::end(header.checksum)));
        return fMore;
    }

    LogPrintCategory("net", "received: %s (%u bytes) peer=%d\n", SanitizeString(command),
                     header.nMessageSize, node->id);
    PeerMessage message{*node, command, msg->vRecv, msg->nTime, connman, fInterrupt, block};
    const int64_t nStart = GetSteadyMicros();
    const bool fHandled = ProcessSafely(message, header);
    // Not when there was little to go over: a peer whose question waits is looked at again only
    // when the thread wakes.
    if (IsCostlyQuestion(command) && GetSteadyMicros() - nStart > FEW_MICROS) {
        QuestionTimeOf(node->id).Charge(nStart);
        lastQuestions[node->id] = nStart;
    }
    if (fInterrupt) return false;
    if (!fHandled) LogBroken(*node, "%s FAILED peer=%d\n", Describe(header), node->id);
    return fMore || !node->vRecvGetData.empty();
}

MessageProcessing messageProcessing;
}  // namespace

void PeerMessage::Punish(int howmuch) const
{
    PunishPeer(from.id, howmuch);
}

void RegisterNodeSignals(CNodeSignals& signals)
{
    signals.handler = &messageProcessing;
}

void UnregisterNodeSignals(CNodeSignals& signals)
{
    signals.handler = nullptr;
}

PeerLogicValidation::PeerLogicValidation(CConnman* connman) : connman(connman)
{
    LOCK(cs_main);
    ForgetRejects();
}

void PeerLogicValidation::UpdatedBlockTip(const CBlockIndex* tip, const CBlockIndex* fork,
                                          bool initialDownload)
{
    connman->SetBestHeight(tip->nHeight);
    if (!initialDownload) {
        // After a deep reorganisation the peers find the older blocks by themselves.
        std::vector<uint256> hashes;
        for (const CBlockIndex* index = tip;
             index && index != fork && hashes.size() < MAX_BLOCKS_TO_ANNOUNCE;
             index = index->pprev) {
            hashes.push_back(index->GetBlockHash());
        }
        std::ranges::reverse(hashes);
        connman->ForEachNode([&](CNode* node) {
            if (!CConnman::NodeFullyConnected(node)) return;
            const int64_t nStartingHeight = node->nStartingHeight;  // any number
            if (tip->nHeight <= (nStartingHeight == -1 ? 0 : nStartingHeight - MAX_HEIGHT_BEHIND)) {
                return;
            }
            for (const uint256& hash : hashes) node->PushBlockHash(hash);
        });
        connman->WakeMessageHandler();
    }
    nTimeBestReceived = GetSteadyTime();
}

void PeerLogicValidation::BlockChecked(const CBlock& block, const CValidationState& state)
{
    LOCK(cs_main);
    const uint256 hash = block.GetHash();
    const auto source = mapBlockSource.find(hash);
    if (source == mapBlockSource.end()) return;
    const NodeId peer = source->second;
    mapBlockSource.erase(source);

    CNodeState* peerState = state.IsInvalid() ? FindNodeState(peer) : nullptr;
    if (!peerState) return;
    if (state.GetRejectCode() < REJECT_INTERNAL) {
        peerState->rejects.push_back({static_cast<uint8_t>(state.GetRejectCode()),
                                      state.GetRejectReason().substr(0, MAX_REJECT_MESSAGE_LENGTH),
                                      hash});
    }
    ChargeSender(peer, state);
}
