// The answers of a Tor daemon, or of another program on its port, to commands.
#include <event2/event.h>

#include <algorithm>
#include <cstdlib>

#include "connections/torconnection.h"
#include "loopback.h"
#include "util/log.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    fPrintToDebugLog = false;
    static const LoopbackListener daemon;
    static event_base* const base = event_base_new();
    TorControlConnection connection(base);
    bool fEnded = false;
    size_t nLines = 0;
    const auto handler = [&](const TorControlReply& reply) {
        if (reply.vLines.empty()) std::abort();
        nLines += reply.vLines.size();
        for (const std::string& line : reply.vLines) {
            const auto [word, rest] = SplitReplyLine(line);
            if (!line.starts_with(word) || !line.ends_with(rest)) std::abort();
            for (const auto& [key, value] : ParseReplyMapping(rest)) {
                if (rest.find(key + "=") == std::string::npos) std::abort();
                if (rest.find(value) == std::string::npos) std::abort();
            }
        }
    };
    const auto connected = [&] {
        for (int i = 0; i < 3; ++i) connection.SendCommand("COMMAND", handler);
    };
    if (!connection.Connect(daemon.Address(), connected, [&] { fEnded = true; })) std::abort();
    std::thread answering([&] { Exchange(daemon.Accept(), std::string(data, data + size)); });
    while (!fEnded) event_base_loop(base, EVLOOP_ONCE);
    answering.join();
    if (nLines > static_cast<size_t>(std::count(data, data + size, '\n'))) std::abort();
    return 0;
}
