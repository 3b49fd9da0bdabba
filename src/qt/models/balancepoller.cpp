#include "qt/models/balancepoller.h"

#include "chain/chain.h"
#include "mixwell/client.h"
#include "quicklock/quicklock.h"
#include "util/log.h"
#include "util/threads.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

namespace
{
constexpr std::chrono::milliseconds POLL_INTERVAL = 1s;
constexpr std::chrono::milliseconds RETRY_INTERVAL = 10ms;
// A large wallet may hold up a synchronising node for a twentieth of the time.
constexpr int REST_PER_WORK = 20;
}  // namespace

BalancePoller::BalancePoller(CWallet& wallet, Callbacks callbacks)
    : wallet(wallet),
      callbacks(std::move(callbacks)),
      mixingRounds(mixwellClient.nMixwellRounds),
      completedLocks(nCompleteTXLocks)
{
}

BalancePoller::~BalancePoller()
{
    interrupt();
    if (thread.joinable()) thread.join();
}

void BalancePoller::start()
{
    if (!thread.joinable()) thread = std::thread(&BalancePoller::run, this);
}

void BalancePoller::run()
{
    RenameThread("updateBalanceChangedThread");
    LogPrintMessage("guidebug_message:ThreadUpdateBalanceChanged is start\n");
    std::chrono::milliseconds rest;
    do {
        const std::chrono::milliseconds work = poll();
        rest = initialDownload ? std::max(POLL_INTERVAL, REST_PER_WORK * work) : POLL_INTERVAL;
    } while (interrupt.sleep_for(rest));
}

std::chrono::milliseconds BalancePoller::poll()
{
    // Read before the count: what changes meanwhile is counted at the next poll.
    const int rounds = mixwellClient.nMixwellRounds;
    const int locks = nCompleteTXLocks;
    const bool newRounds = std::exchange(mixingRounds, rounds) != rounds;
    const bool newLocks = std::exchange(completedLocks, locks) != locks;
    const bool newTip = tipChanged.exchange(false);
    const bool newTransactions = walletChanged.exchange(false);

    if (newTip || newLocks) callbacks.confirmationsChanged();
    if (!newRounds && !newLocks && !newTip && !newTransactions) return 0ms;
    try {
        return countWhenFree(newRounds);
    } catch (const std::exception& e) {
        LogPrintError("The balances could not be counted: %s", e.what());
        return 0ms;
    }
}

std::chrono::milliseconds BalancePoller::countWhenFree(bool roundsChanged)
{
    // Trying instead of waiting lets the thread end during a rescan.
    std::unique_lock chainLock(cs_main, std::defer_lock);
    std::unique_lock walletLock(wallet.cs_wallet, std::defer_lock);
    while (std::try_lock(chainLock, walletLock) != -1) {
        if (!interrupt.sleep_for(RETRY_INTERVAL)) return 0ms;
    }

    const auto begin = std::chrono::steady_clock::now();
    if (roundsChanged) wallet.MarkDirty();  // transactions remember how much of them is mixed
    const WalletBalances balances = callbacks.count();
    walletLock.unlock();
    chainLock.unlock();

    callbacks.counted(balances);
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() -
                                                                 begin);
}
