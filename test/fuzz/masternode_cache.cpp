// The body of mncache.dat. Every input that can be read is written the same way twice, and can be
// used.
#include <algorithm>
#include <cstdlib>

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "connections/connman.h"
#include "masternode/list.h"
#include "masternode/sync.h"
#include "node.h"

namespace
{
CDataStream Write()
{
    CDataStream stream(SER_DISK, 0);
    stream << mnodeman;
    return stream;
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static FuzzNode node;
    static CConnman connman;
    while (!IsFullySynced()) masternodeSync.SwitchToNextStage(nullptr);

    CDataStream body(SER_DISK, 0);
    body.write(data, size);
    try {
        body >> mnodeman;
    } catch (const std::ios_base::failure&) {
        return 0;
    }
    const CDataStream first = Write();
    CDataStream copy = first;
    copy >> mnodeman;
    if (!std::ranges::equal(first, Write())) std::abort();

    CMasternodeMan::rank_pair_vec_t ranks;
    mnodeman.GetMasternodeRanks(ranks);
    mnodeman.UpdatedBlockTip(chainActive.Tip());
    mnodeman.CheckAndRemove(connman);
    while (!mnodeman.PopScheduledMnbRequestConnection().second.empty()) continue;
    return 0;
}
