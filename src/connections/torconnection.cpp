#include "connections/torconnection.h"

#include <event2/buffer.h>
#include <event2/bufferevent.h>
#include <event2/event.h>
#include <event2/util.h>
#include <sys/socket.h>

#include <cstdlib>

#include "util/log.h"

namespace
{
constexpr size_t MAX_LINE_LENGTH = 100000;  // also of all lines of a reply together
constexpr int FIRST_ASYNC_CODE = 600;
}  // namespace

bool TorControlConnection::Connect(const std::string& target, Callback connected,
                                   Callback disconnected)
{
    CloseConnection();
    sockaddr_storage address;
    int length = sizeof(address);
    auto* to = reinterpret_cast<sockaddr*>(&address);
    if (evutil_parse_sockaddr_port(target.c_str(), to, &length) != 0) {
        LogPrintMessage("tor: Error parsing socket address %s\n", target);
        return false;
    }
    bufEvent = bufferevent_socket_new(eventBase, -1, BEV_OPT_CLOSE_ON_FREE);
    if (!bufEvent) return false;
    bufferevent_setcb(bufEvent, readcb, nullptr, eventcb, this);
    bufferevent_enable(bufEvent, EV_READ | EV_WRITE);
    onConnected = std::move(connected);
    onDisconnected = std::move(disconnected);
    if (bufferevent_socket_connect(bufEvent, to, length) != 0) {
        LogPrintMessage("tor: Error connecting to address %s\n", target);
        CloseConnection();
        return false;
    }
    return true;
}

void TorControlConnection::CloseConnection()
{
    if (bufEvent) bufferevent_free(bufEvent);
    bufEvent = nullptr;
    // What is half read or still awaited belongs to this connection and not to the next.
    currentReply = TorControlReply();
    replyHandlers.clear();
}

bool TorControlConnection::SendCommand(const std::string& command, ReplyHandler handler)
{
    if (!bufEvent) return false;
    const std::string line = command + "\r\n";
    if (bufferevent_write(bufEvent, line.data(), line.size()) != 0) return false;
    replyHandlers.push_back(std::move(handler));
    return true;
}

void TorControlConnection::Fail()
{
    CloseConnection();
    onDisconnected();
}

void TorControlConnection::eventcb(bufferevent* event, short what, void* self)
{
    auto& connection = *static_cast<TorControlConnection*>(self);
    if (what & BEV_EVENT_CONNECTED) {
        LogPrintCategory("tor", "tor: Succesfully connected!\n");
        connection.onConnected();
    } else if (what & (BEV_EVENT_EOF | BEV_EVENT_ERROR)) {
        LogPrintCategory("tor", what & BEV_EVENT_ERROR
                                    ? "tor: Error connecting to Tor control socket\n"
                                    : "tor: End of stream\n");
        connection.Fail();
    }
}

void TorControlConnection::readcb(bufferevent* event, void* self)
{
    auto& connection = *static_cast<TorControlConnection*>(self);
    evbuffer* input = bufferevent_get_input(event);
    size_t length;
    while (char* line = evbuffer_readln(input, &length, EVBUFFER_EOL_CRLF)) {
        const std::string text(line, length);
        free(line);
        connection.ReadLine(text);
        if (connection.currentReply.nLength > MAX_LINE_LENGTH) break;
    }
    if (connection.currentReply.nLength + evbuffer_get_length(input) > MAX_LINE_LENGTH) {
        LogPrintMessage("tor: Disconnecting because MAX_LINE_LENGTH exceeded\n");
        connection.Fail();
    }
}

// "250-text", or "250 text" in the last line of a reply.
void TorControlConnection::ReadLine(const std::string& line)
{
    if (line.size() < 4) return;
    currentReply.nCode = atoi(line.substr(0, 3).c_str());
    currentReply.vLines.push_back(line.substr(4));
    currentReply.nLength += line.size();
    if (line[3] != ' ') return;

    const TorControlReply reply = std::exchange(currentReply, TorControlReply());
    if (reply.nCode >= FIRST_ASYNC_CODE) return;  // an event, not the reply to a command
    if (replyHandlers.empty()) {
        LogPrintCategory("tor", "tor: Received unexpected sync reply %i\n", reply.nCode);
        return;
    }
    const ReplyHandler handler = std::move(replyHandlers.front());
    replyHandlers.pop_front();
    handler(reply);
}

std::pair<std::string, std::string> SplitReplyLine(const std::string& line)
{
    const size_t space = line.find(' ');
    if (space == std::string::npos) return {line, ""};
    return {line.substr(0, space), line.substr(space + 1)};
}

std::map<std::string, std::string> ParseReplyMapping(const std::string& text)
{
    std::map<std::string, std::string> mapping;
    size_t at = 0;
    while (at < text.size()) {
        const size_t equals = text.find('=', at);
        if (equals == std::string::npos) return {};
        const std::string key = text.substr(at, equals - at);
        at = equals + 1;
        size_t end;
        if (at < text.size() && text[at] == '"') {
            end = ++at;
            while (end < text.size() && text[end] != '"') end += text[end] == '\\' ? 2 : 1;
            if (end >= text.size()) return {};
            mapping[key] = text.substr(at, end - at);
            ++end;
        } else {
            end = std::min(text.find(' ', at), text.size());
            mapping[key] = text.substr(at, end - at);
        }
        at = end < text.size() && text[end] == ' ' ? end + 1 : end;
    }
    return mapping;
}
