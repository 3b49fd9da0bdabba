// Publishes this node as an onion service through the control port of a local Tor daemon.
#pragma once

class CScheduler;

namespace boost
{
class thread_group;
}

// The thread keeps trying until it is interrupted; without Tor the node just has no onion address.
void StartTorControl(boost::thread_group& threadGroup, CScheduler& scheduler);
void InterruptTorControl();
// Waits for the thread. Both do nothing when it was not started.
void StopTorControl();
