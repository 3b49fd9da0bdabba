#pragma once

#include <univalue.h>

#include <QProcess>
#include <QTemporaryDir>

#include <string>
#include <vector>

// The other party of a test: a node with a wallet in a process of its own, under MinedHeights().
//
// Make it after the application has started, and join the two with
// rpc("addnode", {other.endpoint(), "onetry"}). It is killed when it goes.
class OtherNode : private QProcess
{
public:
    // Returns once it answers commands.
    OtherNode();
    ~OtherNode() override;

    std::string endpoint() const { return "127.0.0.1:" + std::to_string(port); }
    // As GuiTest::rpc, but the windows stand still meanwhile.
    UniValue rpc(const std::string& method, const std::vector<std::string>& words = {}) const;
    void finishSync() const;

private:
    void setupChildProcess() override;

    const QTemporaryDir directory;
    quint16 port = 0;
    quint16 rpcPort = 0;
};
