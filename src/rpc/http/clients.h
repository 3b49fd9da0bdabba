// The clients of the HTTP server: what each connection holds in memory, and which of them has to go
// when memory or files run short. A client is a stranger until it has passed a check of its
// credentials. All functions run on the event loop.
#pragma once

struct evhttp;
struct evhttp_request;

// Before the server listens.
void WatchClients(evhttp* server);
void StopWatchingClients();

// For a moment new connections wait, while older ones are closed to make room.
void PauseAccepting();

// For each complete request, once. Until its answer is sent its bytes count, and its connection is
// kept unless it is a stranger's who is slow to take the answer.
void HoldUntilAnswered(evhttp_request* request);
// The answer is an error that only takes its time.
void NoteRefusal(evhttp_request* request);
void NoteAdmission(evhttp_request* request);

// Whether a client has yet to be sent a reply, or the rest of one.
bool HasRepliesToSend();
