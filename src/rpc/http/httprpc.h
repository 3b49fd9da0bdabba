// JSON-RPC over HTTP: the route "/", its credentials, and timers on the server's event loop.
#pragma once

// After InitHTTPServer. False when no credentials can be set up; the reason was shown.
bool StartHTTPRPC();
void InterruptHTTPRPC();
void StopHTTPRPC();
