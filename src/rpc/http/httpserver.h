// The HTTP server behind JSON-RPC and REST.
//
//     listeners.h   where it listens, and from where clients may call
//     eventloop.h   the thread that accepts connections, reads requests and sends replies
//     clients.h     what each client holds, and which one has to go when memory or files run short
//     routes.h      which handler answers which requests
//     workers.h     the threads on which handlers run, fed through bounded queues
//
// A client that neither goes on with its request nor with reading its answer for -rpcservertimeout
// seconds is cut off. A request that came whole is carried out even if its client seems to have
// left: one that has only ended its own side looks the same.
//
// The order of calls is InitHTTPServer, RegisterHTTPHandler, StartHTTPServer, InterruptHTTPServer,
// UnregisterHTTPHandler, StopHTTPServer.
#pragma once

#include <cstddef>

// Of a request.
inline constexpr std::size_t MAX_HEADERS_SIZE = 8192;
inline constexpr std::size_t MAX_BODY_SIZE = 0x2000000;

// Binds the listening sockets. False when there is nothing to listen on, another program holds one
// of the addresses, or an option is wrong; the reason was shown or logged.
bool InitHTTPServer();
bool StartHTTPServer();
// No new connections; requests on open ones are refused; the workers finish what they run.
void InterruptHTTPServer();
// Waits for all threads. Safe to call in every state.
void StopHTTPServer();
