/*
 * Runs one thread that wakes every second, compares two counters and two flags with the last poll,
 * and has the balances counted again if something changed. The note methods merely set a flag, so
 * the work happens here and not on the caller's thread. Nothing runs until start is called, and
 * the destructor ends the thread.
 */
#include "qt/models/balancepoller.h"

#include "chain/chain.h"
#include "mixwell/client.h"
#include "quicklock/quicklock.h"
#include "util/log.h"
#include "util/threads.h"
#include "wallet/wallet.h"

#include <utility>

using namespace std::chrono_literals;

namespace
{
constexpr std::chrono::milliseconds POLL_INTERVAL = 1s;
constexpr std::chrono::milliseconds RETRY_INTERVAL = 10ms;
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
    // Has to precede the join: it ends the sleep in run, which otherwise would loop for ever.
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
    do {
        poll();
    } while (interrupt.sleep_for(POLL_INTERVAL));
}

void BalancePoller::poll()
{
    // Read before the count: what changes meanwhile is counted at the next poll.
    const int rounds = mixwellClient.nMixwellRounds;
    const int locks = nCompleteTXLocks;
    const bool newRounds = std::exchange(mixingRounds, rounds) != rounds;
    const bool newLocks = std::exchange(completedLocks, locks) != locks;
    const bool newTip = tipChanged.exchange(false);
    const bool newTransactions = walletChanged.exchange(false);

    if (newTip || newLocks) callbacks.confirmationsChanged();
    if (!newRounds && !newLocks && !newTip && !newTransactions) return;
    try {
        countWhenFree(newRounds);
    } catch (const std::exception& e) {
        LogPrintError("The balances could not be counted: %s", e.what());
    }
}

void BalancePoller::countWhenFree(bool roundsChanged)
{
    // Trying instead of waiting lets the thread end during a rescan.
    std::unique_lock chainLock(cs_main, std::defer_lock);
    std::unique_lock walletLock(wallet.cs_wallet, std::defer_lock);
    // std::try_lock gives -1 when it holds both, else the index of the lock that failed, with the
    // other released. So neither is held during the sleep.
    while (std::try_lock(chainLock, walletLock) != -1) {
        if (!interrupt.sleep_for(RETRY_INTERVAL)) return;
    }

    if (roundsChanged) wallet.MarkDirty();  // transactions remember how much of them is mixed
    const WalletBalances balances = callbacks.count();
    // Both go before counted is called, so the node is not held up by what it does.
    walletLock.unlock();
    chainLock.unlock();

    callbacks.counted(balances);
}
