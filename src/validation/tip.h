#pragma once

#include "consensus/versionbits.h"

#include <cstdint>

class CBlockIndex;
namespace Consensus
{
struct Params;
}

// What happens whenever the active tip moves, and what a new block on it looks like.

// Makes the entry the active tip, wakes the threads that wait for it and looks for what the user
// should be warned of. The caller holds cs_main.
void UpdateTip(CBlockIndex* index);

// True until the chain has caught up with the present; then false until it is unloaded. While the
// peers know no better chain there is nothing to download, however old the tip is.
bool IsInitialBlockDownload();
void SetPeersKnowNoMore(bool knowNoMore);
bool DoPeersKnowNoMore();
// When the block index is unloaded: the next one has to catch up anew.
void ForgetProgress();

// Whether the chain up to there can be the network's. Each has at least so much work.
bool HasMinimumWork(const CBlockIndex& index);

// The version of the block after prev, null for the genesis block. A rule change that asks for it
// is signalled only when the masternode paid next knows the rules, or with masternodesUpgraded.
int32_t ComputeBlockVersion(const CBlockIndex* prev, const Consensus::Params& params,
                            bool masternodesUpgraded = false);
// The caller holds cs_main.
ThresholdState VersionBitsTipState(const Consensus::Params& params, Consensus::DeploymentPos pos);

// The tip becomes the best header unless that is ahead of it. Needs cs_main and a tip.
void LetBestHeaderFollow();
