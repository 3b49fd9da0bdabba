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
int settledHeight = 0;
Electorate voters;  // at that height

bool IsSettled(const CBlockIndex& tip)
{
    const CBlockIndex& settled = *chainActive[std::min(settledHeight, tip.nHeight - 1)];
    if (!IsYoung(settled)) {
        voters.MoveTo(settled);
        return voters.HasMajority(tip);
    }
    // A new block came in its producer's turn, or it would not have been connected. Only the list
    // tells whether there were turns at all.
    if (!GetBoolOption("-litemode")) return !IsDecided(tip) && IsListed(GetSigner(tip));
    // Without a list only those count who signed before.
    return settled.nHeight < g_nStartJPOSHeight || IsKnownSigner(GetSigner(tip), settled);
}
}  // namespace

int GetFinalHeight()
{
    const int tip = chainActive.Height();
    return tip < g_nStartJPOSHeight ? -1 : std::min(tip, settledHeight) - MAX_BRANCH_DEPTH;
}

void NoteConnected(const CBlockIndex& tip)
{
    if (tip.nHeight < g_nStartJPOSHeight || !IsSettled(tip)) return;
    settledHeight = tip.nHeight;
    pblocktree->WriteSettledHeight(settledHeight);
}

void LoadSettledHeight()
{
    pblocktree->ReadSettledHeight(settledHeight);
}

void ForgetSettledHeight()
{
    settledHeight = 0;
    voters = {};
}
