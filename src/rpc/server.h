// The table of all JSON-RPC commands, and the life of the server that runs them.
//
// Every family of commands is one file in rpc/commands/. It registers its own rows:
//
//     static UniValue getblockcount(const UniValue& params, bool fHelp)
//     {
//         if (fHelp || params.size() != 0) throw std::runtime_error("getblockcount\n\n...");
//         ...
//     }
//
//     static const CRPCCommand commands[] = {
//         {"blockchain", "getblockcount", getblockcount, true},
//         {"blockchain", "getblockhash", getblockhash, true, {.json = At(0)}},
//     };
//     static const RPCCommandRegistration registration(commands);
#pragma once

#include <univalue.h>

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

// Takes the positional parameters, an array. With fHelp, or when their number is wrong, it throws a
// std::runtime_error with the help text, whose first line is the synopsis; params is null with
// fHelp. Every other failure is thrown as a JSONRPCError. Runs on any thread and without any lock.
using RPCHandler = UniValue (*)(const UniValue& params, bool fHelp);

// How the words of a typed command are read, by their positions from 0 behind the name. A word is a
// text where nothing else is said. A call over HTTP brings its types along.
struct RPCWords {
    uint32_t json = 0;    // these are JSON values
    uint32_t either = 0;  // and these may be one: a text unless it is JSON
    int secret = -1;      // here passphrases and keys begin, which no history may keep
};

// The set of these positions.
constexpr uint32_t At(auto... positions)
{
    return ((uint32_t{1} << positions) | ...);
}

struct CRPCCommand {
    const char* category;  // the heading in the overview; "hidden" is left out of it
    const char* name;
    RPCHandler handler;
    bool fAllowedInSafeMode;
    RPCWords words = {};
    // The answer holds keys or passphrases if the call begins with one of these parameters.
    std::vector<std::string> revealing = {};

    bool RevealsSecrets(const UniValue& params) const;
};

// In place of the parameters, for a command that always reveals.
inline constexpr const char* EVERY_CALL = "";

// The commands by name. Complete before main starts and constant from then on.
class CRPCTable
{
public:
    // Null when there is no such command.
    const CRPCCommand* operator[](const std::string& name) const;

    // Runs one call. Every failure is a JSONRPCError.
    UniValue execute(const std::string& method, const UniValue& params) const;
    // The help text of one command, or the overview of all for an empty name.
    std::string help(const std::string& command) const;
    // All names, the hidden ones too, in order.
    std::vector<std::string> listCommands() const;

private:
    friend class RPCCommandRegistration;
    std::vector<const CRPCCommand*> commands;  // ordered by name
};

extern CRPCTable tableRPC;

// Enters rows, which must live as long as the program, into tableRPC.
class RPCCommandRegistration
{
public:
    explicit RPCCommandRegistration(std::span<const CRPCCommand> rows);
};

// One parsed call.
class JSONRequest
{
public:
    UniValue id;  // null until the request yielded it
    std::string method;
    UniValue params{UniValue::VARR};

    // Throws a JSONRPCError when the value is no valid request; the id is kept where there is one.
    void parse(const UniValue& request);
    // Runs the command and gives the reply as JSON. Throws like CRPCTable::execute. If the reply
    // holds secrets, the thread wipes what it frees from then on; see CleanseFreed.
    std::string Execute() const;
};

// Runs the calls in an array one after the other and gives the array of their replies as JSON. All
// are run, also when their client has left, so that it is known what was done. Only the end of the
// node cuts a batch short, or replies that no memory can hold: then every call that has not begun
// is refused.
std::string JSONRPCExecBatch(const UniValue& requests);

// The life of the server: StartRPC, SetRPCWarmupFinished, InterruptRPC, StopRPC.
bool StartRPC();
void InterruptRPC();
// Cancels the pending timers; RPCRunLater refuses from now on.
void StopRPC();

// Between StartRPC and InterruptRPC. Commands that wait for something give up when it turns false.
bool IsRPCRunning();
// For the loops of long commands: throws the error "Shutting down" once the node is about to end.
// Also right where commands run without the server, as in the windows' console.
void ThrowIfShuttingDown();

// While the node warms up, every call is answered with the status text.
void SetRPCWarmupStatus(const std::string& status);
void SetRPCWarmupFinished();  // called once
bool RPCIsInWarmup(std::string* status);

namespace RPCServer
{
// Runs inside StopRPC.
void OnStopped(const std::function<void()>& slot);
// Runs before every command; a JSONRPCError thrown by the slot refuses the call.
void OnPreCommand(const std::function<void(const CRPCCommand&)>& slot);
}  // namespace RPCServer
