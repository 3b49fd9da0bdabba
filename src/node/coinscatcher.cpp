#include "node/coinscatcher.h"

#include "util/log.h"
#include "util/ui_interface.h"

#include <chrono>
#include <cstdlib>
#include <future>
#include <stdexcept>
#include <thread>

// The caller holds cs_main, which the windows may want before they can show anything: the message
// waits on a thread of its own, and not for ever.
static void TellUser()
{
    constexpr std::chrono::seconds PATIENCE{60};
    std::promise<void> seen;
    std::future<void> answer = seen.get_future();
    std::thread([seen = std::move(seen)]() mutable {
        uiInterface.ThreadSafeMessageBox(_("Error reading from database, shutting down."), "",
                                         CClientUIInterface::STYLE_ERROR);
        seen.set_value();
    }).detach();
    answer.wait_for(PATIENCE);
}

bool CCoinsViewErrorCatcher::GetCoins(const uint256& txid, CCoins& coins) const
{
    try {
        return CCoinsViewBacked::GetCoins(txid, coins);
    } catch (const std::runtime_error& e) {
        LogPrintMessage("Error reading from database: %s\n", e.what());
        TellUser();
        std::abort();
    }
}
