#include "rpc/caller.h"

#include <utility>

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
