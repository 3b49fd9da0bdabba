// The client that waits for the answer to a command.
#pragma once

#include <functional>

// A server that runs commands for a client tells them how to find out whether the client has left.
// Holds for the commands of this thread while it lives.
class RPCCaller
{
public:
    explicit RPCCaller(std::function<bool()> isGone);
    ~RPCCaller();
    RPCCaller(const RPCCaller&) = delete;
    RPCCaller& operator=(const RPCCaller&) = delete;
};

// Whether the client has left. Commands that wait for something then give up.
bool IsRPCCallerGone();

// Fails a command whose client has left. Commands that pay ask after their wait for the wallet: the
// client may have asked again, and would pay twice.
void EnsureRPCCallerWaits();
