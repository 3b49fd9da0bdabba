#include "rpc/commands/node/connman.h"

#include "connections/connman.h"
#include "rpc/protocol.h"

CConnman& EnsureConnman()
{
    if (g_connman) return *g_connman;
    throw JSONRPCError(RPC_CLIENT_P2P_DISABLED,
                       "Error: Peer-to-peer functionality missing or disabled");
}
