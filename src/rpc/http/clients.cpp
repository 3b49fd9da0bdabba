#include "rpc/http/clients.h"

#include <event2/buffer.h>
#include <event2/bufferevent.h>
#include <event2/http.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <tuple>
#include <utility>
#include <vector>

#include "net/netaddress.h"
#include "rpc/http/eventloop.h"
#include "rpc/http/httpserver.h"
#include "rpc/http/listeners.h"
#include "util/log.h"
#include "util/paths.h"

namespace
{
// What all requests together may hold until they are answered; no client has shown credentials
// then.
constexpr size_t MAX_HELD_BYTES = 3 * MAX_BODY_SIZE;
// What all answers to strangers, or to clients with credentials, may hold until they are taken, not
// counting the longest: that of a full pool takes 150 MB, and must not end because other clients
// ask too. The owner's programs read many long ones side by side; only forgotten ones get so far.
constexpr size_t MAX_UNTAKEN_BY_STRANGERS = MAX_HELD_BYTES;
constexpr size_t MAX_UNTAKEN_BY_ADMITTED = 1 << 30;
// So many files clients leave to the peers, who replace one another when there are no more.
constexpr int FILES_FOR_PEERS = 32;
// Nor do peers, who can fill all their places, keep out the owner: so many clients need no more
// files than a peer.
constexpr size_t FEW_CLIENTS = 2;
// Until a connection that had to go is closed, or, when none can, until some clients have left.
constexpr timeval SHORT_PAUSE{0, 1000};
constexpr timeval LONG_PAUSE{1, 0};

uint64_t lastTurn = 0;

struct Client {
    size_t heldBytes = 0;        // of the request that it is sending, or that is being answered
    size_t untakenBytes = 0;     // of an answer
    bool answering = false;      // closing the connection would not free its request
    bool refused = false;        // the answer only takes its time
    bool admitted = false;       // at least once; else it is a stranger
    uint64_t turn = ++lastTurn;  // the order in which they connected, or had their last answer
    bool dropped = false;
};
using Clients = std::map<evhttp_connection*, Client>;

// All connections, and the sum of what their requests hold.
Clients clients;
size_t heldBytes = 0;
// Ends a pause in which no new connections are accepted.
std::unique_ptr<HTTPEvent> acceptAgain;

void SetHeldBytes(Client& client, size_t bytes)
{
    heldBytes += bytes - std::exchange(client.heldBytes, bytes);
}

void ForgetClient(evhttp_connection* connection, void*)
{
    SetHeldBytes(clients[connection], 0);
    clients.erase(connection);
    // Input that nobody took would make the system drop the end of the answer.
    char rest[1 << 16];
    recv(bufferevent_getfd(evhttp_connection_get_bufferevent(connection)), rest, sizeof(rest),
         MSG_DONTWAIT);
}

Client& ClientOf(evhttp_connection* connection)
{
    evhttp_connection_set_closecb(connection, ForgetClient, nullptr);
    return clients[connection];
}

Client& ClientOf(evhttp_request* request)
{
    return ClientOf(evhttp_request_get_connection(request));
}

void Drop(evhttp_connection* connection, Client& client)
{
    LogPrintCategory("http", "Dropping a connection that holds %u bytes\n",
                     client.heldBytes + client.untakenBytes);
    client.dropped = true;
    SetHeldBytes(client, 0);
    client.untakenBytes = 0;
    bufferevent_trigger_event(evhttp_connection_get_bufferevent(connection),
                              BEV_EVENT_READING | BEV_EVENT_ERROR, BEV_TRIG_DEFER_CALLBACKS);
}

bool IsFromAllowedAddress(evhttp_connection* connection)
{
    CService peer;
    return peer.SetSockAddr(evhttp_connection_get_addr(connection)) && IsAllowedAddress(peer);
}

// The server tells nobody of a connection before its first request, but its stream knows it. Null
// when it is closed.
evhttp_connection* ConnectionOf(bufferevent* stream)
{
    void* owner = nullptr;
    bufferevent_getcb(stream, nullptr, nullptr, nullptr, &owner);
    return static_cast<evhttp_connection*>(owner);
}

size_t UnreadBytes(evhttp_connection* connection)
{
    bufferevent* const stream = evhttp_connection_get_bufferevent(connection);
    return evbuffer_get_length(bufferevent_get_input(stream));
}

bool HasUnsentReply(evhttp_connection* connection)
{
    bufferevent* const stream = evhttp_connection_get_bufferevent(connection);
    return evbuffer_get_length(bufferevent_get_output(stream)) > 0;
}

size_t FreedByDropping(const Clients::value_type& entry)
{
    const Client& client = entry.second;
    return client.dropped || client.answering ? 0 : client.heldBytes;
}

// Called by the event loop when a connection's unread input has changed.
void CountInput(evbuffer*, const evbuffer_cb_info* change, void* stream)
{
    evhttp_connection* const connection = ConnectionOf(static_cast<bufferevent*>(stream));
    if (change->n_added == 0 || !connection) return;
    Client& client = ClientOf(connection);
    if (client.dropped) return;
    SetHeldBytes(client, client.heldBytes + change->n_added);
    // From an address that is not allowed: it may send enough to be told so.
    if (client.heldBytes > size_t{MAX_HEADERS_SIZE} && !IsFromAllowedAddress(connection)) {
        Drop(connection, client);
    } else if (heldBytes > MAX_HELD_BYTES) {
        const auto largest = std::ranges::max_element(clients, {}, FreedByDropping);
        if (FreedByDropping(*largest) > 0) Drop(largest->first, largest->second);
    }
}

// The same when an answer is waiting to be sent, or some of it was.
void CountOutput(evbuffer* output, const evbuffer_cb_info* change, void* stream)
{
    // A connection that is being closed is forgotten before its output goes.
    const auto found = clients.find(ConnectionOf(static_cast<bufferevent*>(stream)));
    if (found == clients.end() || found->second.dropped) return;
    const bool admitted = found->second.admitted;
    found->second.untakenBytes = evbuffer_get_length(output);
    if (change->n_added == 0) return;

    size_t sum = 0;
    auto most = found;
    for (auto entry = clients.begin(); entry != clients.end(); ++entry) {
        if (entry->second.admitted != admitted) continue;
        sum += entry->second.untakenBytes;
        if (entry->second.untakenBytes > most->second.untakenBytes) most = entry;
    }
    const size_t limit = admitted ? MAX_UNTAKEN_BY_ADMITTED : MAX_UNTAKEN_BY_STRANGERS;
    if (sum - most->second.untakenBytes > limit) Drop(most->first, most->second);
}

// Strangers can open any number of connections and finish no request, a program on this machine
// thousands in a second. False when all are needed.
bool DropOldest()
{
    constexpr size_t MANY_STRANGERS = 64;
    // They are closed only after this.
    if (std::ranges::any_of(clients, [](const auto& entry) { return entry.second.dropped; })) {
        return true;
    }
    const auto rank = [](const Clients::value_type* entry) {
        const auto& [connection, client] = *entry;
        const bool isTakingItsTime = !client.admitted && HasUnsentReply(connection);
        const bool needed = client.answering && !client.refused && !isTakingItsTime;
        return std::tuple(needed, client.admitted, client.turn);
    };
    std::vector<Clients::value_type*> oldest;
    for (Clients::value_type& entry : clients) oldest.push_back(&entry);
    const auto end = oldest.begin() + std::min(oldest.size(), MANY_STRANGERS);
    std::ranges::partial_sort(oldest, end, {}, rank);
    oldest.erase(end, oldest.end());

    bool dropped = false;
    for (Clients::value_type* entry : oldest) {
        const auto [needed, admitted, turn] = rank(entry);
        const bool isNew = turn + FEW_CLIENTS > lastTurn;  // it may not have asked yet
        if (needed || ((admitted || isNew) && dropped)) break;
        Drop(entry->first, entry->second);
        dropped = true;
    }
    return dropped;
}

bool IsFull()
{
    return FilesRunShort(clients.size() > FEW_CLIENTS ? FILES_FOR_PEERS : 0);
}

// By now all connections are known, those that came together with the last one as well.
void EndPause()
{
    if (!IsFull()) return AcceptConnections(true);
    const bool dropped = DropOldest();
    if (!dropped) LogPrintMessage("HTTP: too many open files, new connections have to wait\n");
    acceptAgain->trigger(dropped ? &SHORT_PAUSE : &LONG_PAUSE);
}

// Called by the event loop for every new connection.
bufferevent* MakeStream(event_base* base, void*)
{
    if (IsFull()) PauseAccepting();
    bufferevent* const stream = bufferevent_socket_new(base, -1, 0);
    if (!stream) return nullptr;
    bufferevent_set_max_single_write(stream, MAX_UNSENT_BYTES);
    evbuffer_add_cb(bufferevent_get_input(stream), CountInput, stream);
    evbuffer_add_cb(bufferevent_get_output(stream), CountOutput, stream);
    // Its connection is made next.
    bufferevent_incref(stream);
    RunOnEventLoop([stream] {
        if (evhttp_connection* const connection = ConnectionOf(stream)) ClientOf(connection);
        bufferevent_decref(stream);
    });
    return stream;
}
}  // namespace

void WatchClients(evhttp* server)
{
    acceptAgain = std::make_unique<HTTPEvent>(EventBase(), false, EndPause);
    evhttp_set_bevcb(server, MakeStream, nullptr);
}

void StopWatchingClients()
{
    acceptAgain.reset();
}

void PauseAccepting()
{
    AcceptConnections(false);
    acceptAgain->trigger(&SHORT_PAUSE);
}

void HoldUntilAnswered(evhttp_request* request)
{
    ClientOf(request).answering = true;
    const auto release = [](evhttp_request* answered, void*) {
        Client& client = ClientOf(answered);
        client.answering = client.refused = false;
        client.turn = ++lastTurn;
        SetHeldBytes(client, UnreadBytes(evhttp_request_get_connection(answered)));
    };
    evhttp_request_set_on_complete_cb(request, release, nullptr);
}

void NoteRefusal(evhttp_request* request)
{
    ClientOf(request).refused = true;
}

void NoteAdmission(evhttp_request* request)
{
    ClientOf(request).admitted = true;
}

bool HasRepliesToSend()
{
    return std::ranges::any_of(clients, [](const auto& entry) {
        return entry.second.refused || HasUnsentReply(entry.first);
    });
}
