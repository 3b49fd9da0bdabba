#include "validation/reach.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/heights.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/options.h"
#include "validation/loophooks.h"
#include "validation/objections.h"
#include "validation/signers.h"

#include <algorithm>

namespace
{
// Most masternodes may have got new keys at once, or have gone for good. The chain settles without
// them too, but so slowly that a part of the network has days to come back.
constexpr int LONE_BLOCKS_TO_SETTLE_ONE = 10;

int settledHeight = 0;

// A new block came in its producer's turn, or it would not have been connected. Only the list tells
// whether there were turns at all.
bool KeepsPace(const CBlockIndex& tip, const CBlockIndex& settled)
{
    if (!GetBoolOption("-litemode")) return !IsDecided(tip) && HasVote(GetSigner(tip), tip);
    // Without a list only those count who signed before.
    return settled.nHeight < g_nStartJPOSHeight || CountSigned(GetSigner(tip), settled) > 0;
}
}  // namespace

int GetFinalHeight()
{
    const int tip = chainActive.Height();
    return tip < g_nStartJPOSHeight ? -1 : std::min(tip, settledHeight) - MAX_BRANCH_DEPTH;
}

void NoteConnected(const CBlockIndex& tip)
{
    // A chain that is built up anew settles nothing again.
    if (tip.nHeight < g_nStartJPOSHeight || tip.nHeight <= settledHeight) return;
    const CBlockIndex& settled = *chainActive[settledHeight];
    if (IsYoung(settled) ? KeepsPace(tip, settled) : HasMajority(settled, tip)) {
        settledHeight = tip.nHeight;
    } else if (tip.nHeight % LONE_BLOCKS_TO_SETTLE_ONE == 0 && KeepsPace(tip, settled)) {
        ++settledHeight;
    } else {
        return;
    }
    pblocktree->WriteSettledHeight(settledHeight);
}

void LoadSettledHeight()
{
    pblocktree->ReadSettledHeight(settledHeight);
}

void ForgetSettledHeight()
{
    settledHeight = 0;
}
