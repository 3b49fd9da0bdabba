// The life of the node, from the start to the ordered shutdown. Both programs call these in this
// order: AppInit2, then, whatever its result, Interrupt, the joining of the thread group, Shutdown.
#pragma once

namespace boost
{
class thread_group;
}
class CScheduler;

// Brings the node up. False when it cannot run, which the user was told, or when its end was
// requested meanwhile. Called once, when the options are read and the network is selected, with
// handlers for message boxes and questions connected. The threads of the node join the group.
bool AppInit2(boost::thread_group& threadGroup, CScheduler& scheduler);

// Wakes every wait so that the node's threads can be joined, and returns at once. Any thread may
// call.
void Interrupt(boost::thread_group& threadGroup);

// Stops the services and stores everything. For a restart, before the program starts anew; a later
// Shutdown() does not repeat it. A second call at the same time returns at once.
void PrepareShutdown();
void Shutdown();
