#pragma once

#include "consensus/versionbits.h"

#include <cstdint>
#include <string>

class CBlockIndex;
namespace Consensus
{
struct Params;
}

// Makes the entry the active tip, tells those who wait for it and looks for what the user should be
// warned of. The caller holds cs_main.
void UpdateTip(CBlockIndex* index);

// True until the chain has caught up with the present; then false for good.
bool IsInitialBlockDownload();

int32_t ComputeBlockVersion(const CBlockIndex* prev, const Consensus::Params& params,
                            bool masternodesUpgraded = false);
// The caller holds cs_main.
ThresholdState VersionBitsTipState(const Consensus::Params& params, Consensus::DeploymentPos pos);

// The audience is "gui", "statusbar" or "rpc".
std::string GetWarnings(const std::string& audience);

// These need cs_main.
void CheckForkWarningConditions();
void CheckForkWarningConditionsOnNewFork(CBlockIndex* forkTip);
