// Asks the router to pass connections on to this node.
#pragma once

// Starts the thread that keeps the listening port mapped, or ends it and removes the mapping. Waits
// for a thread that runs. Not to be called from two threads at once.
void MapPort(bool fUseUPnP);
