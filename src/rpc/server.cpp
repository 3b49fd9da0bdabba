#include "rpc/server.h"

#include <algorithm>
#include <atomic>
#include <boost/signals2/signal.hpp>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "rpc/protocol.h"
#include "rpc/timer.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "util/shutdown.h"
#include "util/strencodings.h"
#include "util/sync.h"

// Without run-time initialisation: rows of other files may be entered before this file's turn.
constinit CRPCTable tableRPC;

namespace
{
std::atomic<bool> fRPCRunning{false};
std::atomic<bool> fRPCInterrupted{false};

CCriticalSection cs_rpcWarmupState;
bool fRPCInWarmup = true;
std::string rpcWarmupStatus = "RPC server started";

struct CRPCSignals {
    boost::signals2::signal<void()> Stopped;
    boost::signals2::signal<void(const CRPCCommand&)> PreCommand;
} g_rpcSignals;

bool NameLess(const CRPCCommand* row, const char* name)
{
    return std::strcmp(row->name, name) < 0;
}

// The text that the handler throws in help mode; empty when it has nothing to say now.
std::string HelpText(const CRPCCommand& row)
{
    try {
        row.handler(NullUniValue, true);
    } catch (const std::exception& e) {
        return e.what();
    }
    return "";
}
}  // namespace

bool CRPCCommand::RevealsSecrets(const UniValue& params) const
{
    return std::ranges::any_of(revealing, [&](const std::string& first) {
        return first == EVERY_CALL || (params[0].isStr() && params[0].get_str() == first);
    });
}

RPCCommandRegistration::RPCCommandRegistration(std::span<const CRPCCommand> rows)
{
    for (const CRPCCommand& row : rows) {
        auto& commands = tableRPC.commands;
        const auto at = std::lower_bound(commands.begin(), commands.end(), row.name, NameLess);
        if (at != commands.end() && std::strcmp((*at)->name, row.name) == 0) {
            std::fprintf(stderr, "The command %s is registered twice\n", row.name);
            std::abort();
        }
        commands.insert(at, &row);
    }
}

const CRPCCommand* CRPCTable::operator[](const std::string& name) const
{
    const auto at = std::lower_bound(commands.begin(), commands.end(), name.c_str(), NameLess);
    return at != commands.end() && (*at)->name == name ? *at : nullptr;
}

UniValue CRPCTable::execute(const std::string& method, const UniValue& params) const
{
    std::string status;
    if (RPCIsInWarmup(&status)) throw JSONRPCError(RPC_IN_WARMUP, status);

    const CRPCCommand* row = (*this)[method];
    if (!row) throw JSONRPCError(RPC_METHOD_NOT_FOUND, "Method not found");

    g_rpcSignals.PreCommand(*row);
    try {
        return row->handler(params, false);
    } catch (const std::exception& e) {
        throw JSONRPCError(RPC_MISC_ERROR, e.what());
    }
}

std::string CRPCTable::help(const std::string& command) const
{
    std::vector<std::pair<std::string, const CRPCCommand*>> rows;
    for (const CRPCCommand* row : commands) {
        const bool wanted =
            command.empty() ? std::strcmp(row->category, "hidden") != 0 : command == row->name;
        if (wanted) rows.emplace_back(std::string(row->category) + row->name, row);
    }
    std::sort(rows.begin(), rows.end());

    std::string output;
    std::string category;
    for (const auto& [key, row] : rows) {
        std::string text = HelpText(*row);
        if (text.empty()) continue;
        if (command.empty()) {
            text.resize(std::min(text.size(), text.find('\n')));
            if (category != row->category) {
                category = row->category;
                std::string title = category;
                if (title[0] >= 'a' && title[0] <= 'z') title[0] += 'A' - 'a';
                if (!output.empty()) output += "\n";
                output += "== " + title + " ==\n";
            }
        }
        output += text + "\n";
    }
    if (output.empty()) output = "help: unknown command: " + command + "\n";
    output.pop_back();
    return output;
}

std::vector<std::string> CRPCTable::listCommands() const
{
    std::vector<std::string> names;
    for (const CRPCCommand* row : commands) names.emplace_back(row->name);
    return names;
}

void JSONRequest::parse(const UniValue& request)
{
    if (!request.isObject()) throw JSONRPCError(RPC_INVALID_REQUEST, "Invalid Request object");
    id = find_value(request, "id");

    const UniValue name = find_value(request, "method");
    if (name.isNull()) throw JSONRPCError(RPC_INVALID_REQUEST, "Missing method");
    if (!name.isStr()) throw JSONRPCError(RPC_INVALID_REQUEST, "Method must be a string");
    method = name.get_str();
    // Miners ask for templates all the time.
    if (method != "getblocktemplate") {
        LogPrintCategory("rpc", "ThreadRPCServer method=%s\n", SanitizeString(method));
    }

    // They may hold a passphrase, so there is no further copy.
    const UniValue::VType type = find_value(request, "params").getType();
    if (type == UniValue::VARR) {
        params = find_value(request, "params");
    } else if (type != UniValue::VNULL) {
        throw JSONRPCError(RPC_INVALID_REQUEST, "Params must be an array");
    }
}

std::string JSONRequest::Execute() const
{
    const CRPCCommand* const row = tableRPC[method];
    if (row && row->RevealsSecrets(params)) CleanseFreed::Begin();
    return JSONRPCReply(tableRPC.execute(method, params), NullUniValue, id);
}

// The reply to one element of a batch.
static std::string ExecuteOne(const UniValue& element, size_t bytesBefore)
{
    constexpr size_t MAX_BATCH_REPLY = 512 << 20;
    // A long batch must not hold up the end of the node.
    static const UniValue end = JSONRPCError(RPC_CLIENT_NOT_CONNECTED, "Shutting down");
    if (fRPCInterrupted) return JSONRPCReply(NullUniValue, end, element["id"]);
    JSONRequest request;
    try {
        request.parse(element);
        if (bytesBefore > MAX_BATCH_REPLY) {
            throw JSONRPCError(RPC_OUT_OF_MEMORY, "The replies to this batch are too long");
        }
        return request.Execute();
    } catch (const UniValue& error) {
        return JSONRPCReply(NullUniValue, error, request.id);
    } catch (const std::exception& e) {
        return JSONRPCReply(NullUniValue, JSONRPCError(RPC_PARSE_ERROR, e.what()), request.id);
    }
}

std::string JSONRPCExecBatch(const UniValue& requests)
{
    // Only the text of the replies is kept: as values they take many times the memory.
    std::string replies = "[";
    for (const UniValue& element : requests.getValues()) {
        if (replies.size() > 1) replies += ',';
        replies += ExecuteOne(element, replies.size());
    }
    replies += ']';
    return replies;
}

bool StartRPC()
{
    LogPrintCategory("rpc", "Starting RPC\n");
    fRPCInterrupted = false;
    fRPCRunning = true;
    RPCEnableTimers(true);
    return true;
}

void InterruptRPC()
{
    LogPrintCategory("rpc", "Interrupting RPC\n");
    fRPCInterrupted = true;
    fRPCRunning = false;
}

void StopRPC()
{
    LogPrintCategory("rpc", "Stopping RPC\n");
    RPCEnableTimers(false);
    g_rpcSignals.Stopped();
}

bool IsRPCRunning()
{
    return fRPCRunning;
}

void ThrowIfShuttingDown()
{
    if (fRPCInterrupted || ShutdownRequested()) {
        throw JSONRPCError(RPC_CLIENT_NOT_CONNECTED, "Shutting down");
    }
}

void SetRPCWarmupStatus(const std::string& status)
{
    LOCK(cs_rpcWarmupState);
    rpcWarmupStatus = status;
}

void SetRPCWarmupFinished()
{
    LOCK(cs_rpcWarmupState);
    if (!fRPCInWarmup) {
        LogPrintError("SetRPCWarmupFinished -- called twice");
        std::abort();
    }
    fRPCInWarmup = false;
}

bool RPCIsInWarmup(std::string* status)
{
    LOCK(cs_rpcWarmupState);
    if (status) *status = rpcWarmupStatus;
    return fRPCInWarmup;
}

void RPCServer::OnStopped(const std::function<void()>& slot)
{
    g_rpcSignals.Stopped.connect(slot);
}

void RPCServer::OnPreCommand(const std::function<void(const CRPCCommand&)>& slot)
{
    g_rpcSignals.PreCommand.connect(slot);
}
