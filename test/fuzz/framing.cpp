// What peers send, cut into reads of any size: the first byte gives the size.
#include <algorithm>
#include <cstdlib>

#include "connections/node.h"
#include "consensus/chainparams.h"
#include "consensus/chainparamsbase.h"
#include "util/log.h"

namespace
{
// False when the peer is refused. The messages are complete ones only.
bool Receive(const uint8_t* data, size_t size, size_t step, std::list<CNetMessage>& messages)
{
    CNode node(0, NODE_NONE, 0, INVALID_SOCKET, CAddress());
    // The last read may be shorter than step, which must not be zero or the loop would not
    // advance.
    for (size_t at = 0; at < size; at += step) {
        const size_t length = std::min(step, size - at);
        bool fComplete;
        if (!node.ReceiveMsgBytes(reinterpret_cast<const char*>(data + at), length, fComplete)) {
            return false;
        }
        // Complete messages are moved out after every read, so any found here were finished by
        // this one, which is what fComplete has to report.
        const bool fAny = std::ranges::any_of(node.vRecvMsg, &CNetMessage::complete);
        if (fComplete != fAny) std::abort();
        auto end = node.vRecvMsg.begin();
        while (end != node.vRecvMsg.end() && end->complete()) ++end;
        messages.splice(messages.end(), node.vRecvMsg, node.vRecvMsg.begin(), end);
        // Only the message still being received may remain.
        if (node.vRecvMsg.size() > 1) std::abort();
        // The buffer may run ahead of the input by a fixed amount only, whatever length a header
        // announces.
        if (!node.vRecvMsg.empty() && node.vRecvMsg.back().vRecv.size() > size + 300000)
            std::abort();
    }
    return true;
}
}  // namespace

// Receives the same bytes twice, in one piece and in pieces of 1 to 256 bytes, and aborts if the
// verdict or the messages differ. How the network cuts a stream must not matter.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fPrintToDebugLog = false;
    static const bool fReady = (SelectParams(CBaseChainParams::REGTEST), true);
    if (size == 0 || !fReady) return 0;
    std::list<CNetMessage> whole, parts;
    // The step is one more than the number of bytes, so a single read takes them all.
    const bool fAccepted = Receive(data + 1, size - 1, size, whole);
    if (Receive(data + 1, size - 1, data[0] + 1, parts) != fAccepted) std::abort();
    if (!fAccepted) return 0;
    const auto same = [](const CNetMessage& a, const CNetMessage& b) {
        return a.hdr.GetCommand() == b.hdr.GetCommand() &&
               std::equal(a.vRecv.begin(), a.vRecv.end(), b.vRecv.begin(), b.vRecv.end());
    };
    if (!std::equal(whole.begin(), whole.end(), parts.begin(), parts.end(), same)) std::abort();
    return 0;
}
