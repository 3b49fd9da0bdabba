// Asks the router to pass connections on to this node.
#pragma once

struct UPNPDev;

// Starts the thread that keeps the listening port mapped, or ends it and removes the mapping. Waits
// for a thread that runs. Not to be called from two threads at once.
void MapPort(bool fUseUPnP);

// The work of that thread once devices were found: keeps the port mapped on the first router among
// them until the thread is interrupted. Returns at once when there is no router.
void KeepPortMapped(UPNPDev* devices);
