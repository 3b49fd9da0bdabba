// The addresses on which the HTTP server listens, and those from which clients may call: -rpcbind,
// -rpcport and -rpcallowip. Once the event loop runs, all but IsAllowedAddress belongs to it.
#pragma once

#include <event2/listener.h>

class CNetAddr;
struct evhttp;

// How much of an answer the system takes before its client does. Much more would hide for long
// whether the client still reads.
inline constexpr int MAX_UNSENT_BYTES = 256 << 10;

// False when -rpcallowip has a wrong value; the reason was shown.
bool ReadAllowedAddresses();
bool IsAllowedAddress(const CNetAddr& address);

// False when there is nothing to listen on, or another program holds one of the addresses: clients
// would tell it their passwords. An address that this computer does not have is left out. The
// function runs whenever a connection cannot be accepted.
bool BindListeners(evhttp* server, evconnlistener_errorcb onFailure);
// While it is off, new connections wait in the system.
void AcceptConnections(bool enable);
void CloseListeners(evhttp* server);
