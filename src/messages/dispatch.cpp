#include <algorithm>
#include <atomic>
#include <string_view>
#include <unordered_map>

#include "messages/alert.h"
#include "messages/extensions.h"
#include "messages/handlers.h"
#include "util/args.h"
#include "util/log.h"
#include "util/options.h"
#include "util/random.h"
#include "util/strencodings.h"
#include "util/time.h"
#include "validation/globals.h"

namespace
{
using Handler = bool (*)(PeerMessage&);

const std::unordered_map<std::string_view, Handler>& Handlers()
{
    static const std::unordered_map<std::string_view, Handler> handlers{
        {NetMsgType::VERACK, HandleVerack},
        {NetMsgType::ADDR, HandleAddr},
        {NetMsgType::SENDHEADERS, HandleSendHeaders},
        {NetMsgType::INV, HandleInv},
        {NetMsgType::GETDATA, HandleGetData},
        {NetMsgType::NOTFOUND, HandleNotFound},
        {NetMsgType::GETBLOCKS, HandleGetBlocks},
        {NetMsgType::GETHEADERS, HandleGetHeaders},
        {NetMsgType::TX, HandleTransaction},
        {NetMsgType::UBTX, HandleTransaction},
        {NetMsgType::TXLOCKREQUEST, HandleTransaction},
        {NetMsgType::HEADERS, HandleHeaders},
        {NetMsgType::BLOCK, HandleBlock},
        {NetMsgType::GETADDR, HandleGetAddr},
        {NetMsgType::MEMPOOL, HandleMempool},
        {NetMsgType::PING, HandlePing},
        {NetMsgType::PONG, HandlePong},
        {NetMsgType::ALERT, HandleAlert},
        {NetMsgType::FILTERLOAD, HandleFilterLoad},
        {NetMsgType::FILTERADD, HandleFilterAdd},
        {NetMsgType::FILTERCLEAR, HandleFilterClear},
        {NetMsgType::REJECT, HandleReject},
    };
    return handlers;
}

bool IsFilterCommand(const std::string& command)
{
    return command == NetMsgType::FILTERLOAD || command == NetMsgType::FILTERADD ||
           command == NetMsgType::FILTERCLEAR;
}

// Messages that come at a bad time.
bool IsIgnored(const std::string& command)
{
    if (command == NetMsgType::HEADERS || command == NetMsgType::BLOCK) {
        return fImporting || fReindex;
    }
    return command == NetMsgType::ALERT && !fAlerts;
}

// True for one of as many messages as the option says.
bool IsChosenForTest(OptionOf<int64_t> option)
{
    return IsArgSet(std::string((*option).name)) &&
           GetRand(std::max<int64_t>(GetNumberOption(option), 0)) == 0;
}

void TurnOneBit(CDataStream& payload)
{
    if (!payload.empty()) payload.data()[GetRand(payload.size())] ^= char(1 << GetRand(8));
}

// The moment at which a message comes is hard to guess. But to stir it in takes as long as handling
// a small message, and those that come right after each other tell nothing more.
void StirRandomSource()
{
    constexpr int64_t INTERVAL = 10000;  // microseconds
    static std::atomic<int64_t> last{0};
    const int64_t now = GetSteadyMicros();
    if (now - last < INTERVAL) return;
    last = now;
    RandAddSeedPerfmon();
}
}  // namespace

bool ProcessMessage(PeerMessage& message)
{
    CNode& from = message.from;
    const std::string& command = message.command;
    StirRandomSource();
    if (IsChosenForTest("-dropmessagestest")) {
        LogPrintMessage("dropmessagestest DROPPING RECV MESSAGE\n");
        return true;
    }
    if (IsChosenForTest("-fuzzmessagestest")) TurnOneBit(message.payload);

    if (IsFilterCommand(command) && !(from.nLocalServices & NODE_BLOOM)) {
        if (from.nVersion != 0) {
            message.Punish(100);
            return false;
        }
        if (GetBoolOption("-enforcenodebloom")) {
            from.fDisconnect = true;
            return false;
        }
    }
    if (command == NetMsgType::VERSION) return HandleVersion(message);
    if (from.nVersion == 0) {
        message.Punish(1);
        return false;
    }

    const auto handler = Handlers().find(command);
    if (handler != Handlers().end()) return IsIgnored(command) || handler->second(message);
    if (std::ranges::count(getAllNetMessageTypes(), command) != 0) {
        OfferMessage(&from, command, message.payload, message.connman);
    } else {
        LogPrintCategory("net", "Unknown command \"%s\" from peer=%d\n", SanitizeString(command),
                         from.id);
    }
    return true;
}
