// Read-only answers about the chain and the memory pool over plain HTTP, without credentials.
#pragma once

// After InitHTTPServer.
bool StartREST();
void InterruptREST();
void StopREST();
