/*
 * Answers what an address held at a candy height and tells listeners about new candy heights.
 * Block connection only puts a height into a shared set; a separate thread takes it out once the
 * chain has reached it, reads the total from the database and emits the signal. A mutex guards the
 * set and is never held while handlers run.
 */
#include "assets/candy/totals.h"

#include "assets/candy/balances.h"
#include "chain/chain.h"
#include "consensus/blockspacing.h"
#include "consensus/heights.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/log.h"
#include "util/time.h"

#include <mutex>
#include <set>

boost::signals2::signal<void(int, CAmount)> NotifyCandyHeight;

namespace
{
// Three months of mined blocks; ConvertBlockNum() times as many produced ones.
constexpr int64_t MINED_WINDOW = 51840;

constexpr int64_t ANNOUNCEMENT_PAUSE = 1000;

// Candy heights that were not told yet.
std::set<int> g_listCandyHeight;
std::mutex g_mutexCandyHeight;
}  // namespace

bool IsWithinThreeMonths(int nCandyHeight, int nChainHeight)
{
    const int64_t nAge = int64_t(nChainHeight) - nCandyHeight;
    const int64_t nStart = g_nStartJPOSHeight;
    if (nCandyHeight >= nStart) return nAge <= MINED_WINDOW * ConvertBlockNum();
    // The whole window ends before nStart, so it counts mined blocks only. If nStart were 200000,
    // a candy height of 100000 would be told up to chain height 151840.
    if (nCandyHeight + MINED_WINDOW < nStart) return nAge <= MINED_WINDOW;
    return nAge <= nStart + ConvertBlockNum() * (nCandyHeight - nStart + MINED_WINDOW);
}

bool GetAddressAmountByHeight(const int& nCandyHeight, const std::string& address, CAmount& nAmount)
{
    const char* name = "GetAddressAmountByHeight";
    if (!IsWithinThreeMonths(nCandyHeight, g_nChainHeight)) {
        return LogPrintError("%s: cannot get address amount out of 3 months", name);
    }
    CAmount nTotal;
    // This record exists for candy heights only, so reading it is the test; the total itself is
    // not used.
    if (!pblocktree->Read_CandyHeight_TotalAmount_Index(nCandyHeight, nTotal)) {
        return LogPrintError("%s: no candy was put at %d", name, nCandyHeight);
    }
    nAmount = ReadBalance(*pblocktree, address, nCandyHeight);
    return nAmount >= 0;
}

void AnnounceCandyHeight(int nCandyHeight)
{
    std::lock_guard lock(g_mutexCandyHeight);
    g_listCandyHeight.insert(nCandyHeight);
}

void ThreadCalculateAddressAmount()
{
    while (true) {
        std::set<int> ready;
        {
            std::lock_guard lock(g_mutexCandyHeight);
            // A height is announced before its block becomes the tip, so it may have to wait. The
            // set is sorted, and the first height above the chain ends the search.
            while (!g_listCandyHeight.empty() && *g_listCandyHeight.begin() <= g_nChainHeight) {
                ready.insert(g_listCandyHeight.extract(g_listCandyHeight.begin()));
            }
        }
        // Runs without the mutex, so a slow handler does not hold up AnnounceCandyHeight during
        // block connection.
        for (const int nCandyHeight : ready) {
            CAmount nTotal;
            // Another block may have taken the place since.
            if (!pblocktree->Read_CandyHeight_TotalAmount_Index(nCandyHeight, nTotal)) continue;
            NotifyCandyHeight(nCandyHeight, nTotal);
        }
        MilliSleep(ANNOUNCEMENT_PAUSE);
    }
}
