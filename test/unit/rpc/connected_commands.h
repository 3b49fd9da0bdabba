#pragma once

#include "chain_commands.h"
#include "connections/connman.h"
#include "http_client.h"
#include "support/ports.h"
#include "util/args.h"
#include "util/scheduler.h"

#include <memory>
#include <string>
#include <thread>

// A node with a peer, which only keeps the line open.
class ConnectedCommandTest : public CommandTest
{
protected:
    ConnectedCommandTest()
    {
        SetArg("-dnsseed", "0");
        const CService address = LookupNumeric("127.0.0.1", FreePort());
        g_connman = std::make_unique<CConnman>();
        std::string error;
        EXPECT_TRUE(g_connman->BindListenPort(address, error)) << error;
        EXPECT_TRUE(g_connman->Start(scheduler, error, {.nMaxConnections = 10, .nMaxFeeler = 1}))
            << error;
        EXPECT_TRUE(ConnectSocket(address, peer, 10000));
        while (g_connman->GetNodeCount(CConnman::CONNECTIONS_ALL) == 0) std::this_thread::yield();
    }
    ~ConnectedCommandTest()
    {
        CloseSocket(peer);
        g_connman->Interrupt();
        g_connman->Stop();
        g_connman.reset();
        EraseArg("-dnsseed");
    }

private:
    CScheduler scheduler;
    SOCKET peer = INVALID_SOCKET;
};
