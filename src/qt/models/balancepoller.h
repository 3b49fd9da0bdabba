#pragma once

#include "qt/models/walletbalances.h"
#include "util/threadinterrupt.h"

#include <atomic>
#include <functional>
#include <thread>

class CWallet;

// The thread that counts the wallet's balances again when the wallet, the tip, the mixing rounds or
// the number of completed locks have changed. While nothing does, it takes no lock.
//
// Its destructor joins it, and does not wait for cs_main.
class BalancePoller
{
public:
    // All three are called on the thread; only the first with cs_main and the wallet's lock.
    struct Callbacks {
        std::function<WalletBalances()> count;
        std::function<void(const WalletBalances&)> counted;
        std::function<void()> confirmationsChanged;
    };

    BalancePoller(CWallet& wallet, Callbacks callbacks);
    ~BalancePoller();

    // The first count comes at once. A second call changes nothing.
    void start();

    // Any thread may call these, under any lock.
    void noteWalletChange() { walletChanged = true; }
    void noteNewTip() { tipChanged = true; }

private:
    void run();
    void poll();
    void countWhenFree(bool roundsChanged);

    CWallet& wallet;
    const Callbacks callbacks;
    std::atomic<bool> walletChanged{true};
    std::atomic<bool> tipChanged{false};
    // Of the thread: as they were at the last count.
    int mixingRounds;
    int completedLocks;

    CThreadInterrupt interrupt;
    std::thread thread;
};
