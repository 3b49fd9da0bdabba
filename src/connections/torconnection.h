// The wire side of Tor's control protocol: commands out, replies in.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

struct bufferevent;
struct event_base;

struct TorControlReply {
    int nCode = 0;                    // 250 for success
    std::vector<std::string> vLines;  // without their codes
    size_t nLength = 0;               // of all lines
};

// Belongs to the thread that runs the event loop, and calls back on it.
class TorControlConnection
{
public:
    using Callback = std::function<void()>;
    using ReplyHandler = std::function<void(const TorControlReply&)>;

    explicit TorControlConnection(event_base* base) : eventBase(base) {}
    ~TorControlConnection() { CloseConnection(); }
    TorControlConnection(const TorControlConnection&) = delete;
    TorControlConnection& operator=(const TorControlConnection&) = delete;

    // False when it cannot even be tried. Otherwise one of the callbacks follows; the second also
    // when an open connection ends by itself.
    bool Connect(const std::string& target, Callback connected, Callback disconnected);
    void CloseConnection();
    // The handler gets the reply; replies come in the order of the commands. False when not
    // connected.
    bool SendCommand(const std::string& command, ReplyHandler handler);

private:
    static void readcb(bufferevent* event, void* self);
    static void eventcb(bufferevent* event, short what, void* self);
    void ReadLine(const std::string& line);
    void Fail();

    event_base* const eventBase;
    bufferevent* bufEvent = nullptr;  // null when closed
    Callback onConnected;
    Callback onDisconnected;
    TorControlReply currentReply;  // not complete yet
    std::deque<ReplyHandler> replyHandlers;
};

// The first word of a reply line and what follows the space behind it.
std::pair<std::string, std::string> SplitReplyLine(const std::string& line);
// Reads KEY=VALUE KEY="VALUE" ... Quoted values keep their backslashes. Empty for anything
// malformed.
std::map<std::string, std::string> ParseReplyMapping(const std::string& text);
