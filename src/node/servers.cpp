// The servers that outside programs talk to, and what the node asks of their commands.
#include "node/steps.h"
#include "rpc/http/httprpc.h"
#include "rpc/http/httpserver.h"
#include "rpc/protocol.h"
#include "rpc/rest/rest.h"
#include "rpc/server.h"
#include "util/log.h"
#include "util/options.h"
#include "util/translation.h"
#include "util/ui_interface.h"
#include "validation/globals.h"
#include "validation/warnings.h"

namespace
{
// Commands that wait for a new tip look again, and find that they have to end.
void OnRPCStopped()
{
    {
        // The notice must not fall between a command's check and its wait.
        const std::lock_guard lock(csBestBlock);
    }
    cvBlockChange.notify_all();
    LogPrintCategory("rpc", "RPC stopped.\n");
}

void OnRPCPreCommand(const CRPCCommand& command)
{
    if (command.fAllowedInSafeMode || GetBoolOption("-disablesafemode")) return;
    const std::string warning = GetWarnings("rpc");
    if (!warning.empty()) throw JSONRPCError(RPC_FORBIDDEN_BY_SAFE_MODE, "Safe mode: " + warning);
}

bool AppInitServers()
{
    RPCServer::OnStopped(OnRPCStopped);
    RPCServer::OnPreCommand(OnRPCPreCommand);
    return InitHTTPServer() && StartRPC() && StartHTTPRPC() &&
           (!GetBoolOption("-rest") || StartREST()) && StartHTTPServer();
}
}  // namespace

bool StartServers(StartUp&)
{
    if (!GetBoolOption("-server")) return true;
    uiInterface.InitMessage.connect(SetRPCWarmupStatus);
    return AppInitServers() ||
           InitError(_("Unable to start HTTP server. See debug log for details."));
}

void InterruptServers()
{
    InterruptHTTPRPC();  // while the port is still ours
    InterruptHTTPServer();
    InterruptRPC();
    InterruptREST();
}

void StopServers()
{
    StopHTTPRPC();
    StopREST();
    StopRPC();
    StopHTTPServer();
}
