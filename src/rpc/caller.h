// Who waits for the answer to a command.
#pragma once

#include <functional>

// Whoever runs commands for somebody else tells them how to find out whether he has left. Holds for
// the commands of this thread while it lives.
class RPCCaller
{
public:
    explicit RPCCaller(std::function<bool()> isGone);
    ~RPCCaller();
    RPCCaller(const RPCCaller&) = delete;
    RPCCaller& operator=(const RPCCaller&) = delete;
};

// Whether nobody waits any more. Commands that wait for something then give up.
bool IsRPCCallerGone();
