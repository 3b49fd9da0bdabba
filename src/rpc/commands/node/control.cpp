// The commands about the server itself.
#include <stdexcept>

#include "rpc/server.h"
#include "util/shutdown.h"

static UniValue help(const UniValue& params, bool fHelp)
{
    if (fHelp || params.size() > 1) {
        throw std::runtime_error(
            "help ( \"command\" )\n"
            "\nList all commands, or get help for a specified command.\n"
            "\nArguments:\n"
            "1. \"command\"     (string, optional) The command to get help on\n"
            "\nResult:\n"
            "\"text\"     (string) The help text\n");
    }
    return tableRPC.help(params.size() > 0 ? params[0].get_str() : "");
}

static UniValue stop(const UniValue& params, bool fHelp)
{
    // The parameter is accepted for callers that still send one.
    if (fHelp || params.size() > 1) {
        throw std::runtime_error(
            "stop\n"
            "\nStop Kova Core server.");
    }
    StartShutdown();
    return "Kova Core server stopping";
}

static const CRPCCommand commands[] = {
    {"control", "help", help, true},
    {"control", "stop", stop, true, {.json = At(0)}},
};
static const RPCCommandRegistration registration(commands);
