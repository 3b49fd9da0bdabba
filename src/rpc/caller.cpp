#include "rpc/caller.h"

#include <utility>

#include "rpc/protocol.h"

static thread_local std::function<bool()> isCallerGone;

RPCCaller::RPCCaller(std::function<bool()> isGone)
{
    isCallerGone = std::move(isGone);
}

RPCCaller::~RPCCaller()
{
    isCallerGone = nullptr;
}

bool IsRPCCallerGone()
{
    return isCallerGone && isCallerGone();
}

void EnsureRPCCallerWaits()
{
    if (IsRPCCallerGone()) throw JSONRPCError(RPC_CLIENT_NOT_CONNECTED, "The client has left");
}
