// What the threads that mine blocks and the thread that produces them have in common.
#pragma once

#include <functional>
#include <memory>
#include <mutex>

class CBlock;
class CChainParams;
class CConnman;
class CReserveScript;
namespace boost
{
class thread_group;
}

// Threads that run one body. Any thread may restart them, with no lock held.
class WorkerGroup
{
public:
    WorkerGroup();
    ~WorkerGroup();

    // Interrupts the threads, waits for their end, and starts so many anew.
    void Restart(int count, const std::function<void()>& body);

private:
    std::mutex mutex;
    std::unique_ptr<boost::thread_group> threads;
};

// Runs a thread's body, and logs after the prefix that it was interrupted or failed.
void RunUntilInterrupted(const char* logPrefix, const std::function<void()>& body);

// Repeats a thread's round until it returns false. A round that throws is logged after the prefix,
// and the next one follows a moment later. An interruption passes through.
void RunRounds(const char* logPrefix, const std::function<bool()>& round);

// Where the network demands it, waits for a peer, for the chain and for the masternode data. An
// interruption point.
void WaitForNetwork(const CChainParams& params, const CConnman& connman, int stepMillis);

// Throws std::runtime_error when no wallet gives one.
std::shared_ptr<CReserveScript> ReserveCoinbaseScript();

// Hands a block of this node's to validation, unless the tip has moved on. False is logged. The
// caller holds no lock.
bool ProcessBlockFound(const CBlock& block, const CChainParams& params);
