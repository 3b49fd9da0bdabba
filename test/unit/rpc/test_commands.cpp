#include "test_commands.h"

#include <stdexcept>

#include "rpc/protocol.h"
#include "rpc/server.h"

static UniValue testecho(const UniValue& params, bool fHelp)
{
    if (fHelp) throw std::runtime_error("testecho ( value )\n\nGives the value back.");
    return params[0];
}

static UniValue testerror(const UniValue& params, bool fHelp)
{
    if (fHelp) throw std::runtime_error("testerror\n\nFails.");
    throw JSONRPCError(RPC_INVALID_PARAMETER, "as thrown");
}

static UniValue testhidden(const UniValue& params, bool fHelp)
{
    if (fHelp) throw std::runtime_error("testhidden\n\nHas a help of its own.");
    return {};
}

static UniValue testmute(const UniValue& params, bool fHelp)
{
    return {};
}

static const CRPCCommand commands[] = {
    {"testing", "testecho", testecho, true},
    {"testing", "testerror", testerror, false},
    {"testing", "testmute", testmute, true},
    {"hidden", "testhidden", testhidden, true},
};
static const RPCCommandRegistration registration(commands);

void FinishWarmup()
{
    if (RPCIsInWarmup(nullptr)) SetRPCWarmupFinished();
}
