#include "consensus/selfcheck.h"

#include <gtest/gtest.h>

#include <functional>
#include <utility>
#include <vector>

#include "consensus/chainparams.h"
#include "consensus/heights.h"

namespace
{
// The main network as docs/founding.md has a founder change it.
struct FoundedParams : CChainParams {
    FoundedParams() : CChainParams(Params("main"))
    {
        checkpoints.mapHeightHash.clear();
        vOfficialMasternodes.clear();
        consensus.nMinChainWork = uint256();
        consensus.nLastTolerantHeight = 0;
        consensus.nGravityWellHeight = consensus.nGravityWaveHeight = 0;
        consensus.nBudgetPayStartHeight = consensus.nSuperblockStartHeight;
        for (auto& deployment : consensus.vDeploy) deployment.nExpireTime = 4000000000;
    }
    void AddOfficial(uint32_t n) { vOfficialMasternodes.push_back({uint256S("5"), n}); }
    void AddCheckpoint(int height, const uint256& hash)
    {
        checkpoints.mapHeightHash[height] = hash;
    }
    using CChainParams::consensus;
    using CChainParams::strSporkKeyHex;
    using CChainParams::vOfficialMasternodes;
};

// Puts the heights of a founded chain in force.
class FoundedHeights
{
public:
    FoundedHeights()
    {
        Set(g_nCriticalHeight, 0);
        Set(g_nOlvashDiffOffset, 0);
        Set(g_nProtocolV1Height, 1);
    }
    ~FoundedHeights()
    {
        for (auto change = before.rbegin(); change != before.rend(); ++change) {
            *change->first = change->second;
        }
    }
    void Set(int& height, int value) { before.emplace_back(&height, std::exchange(height, value)); }

private:
    std::vector<std::pair<int*, int>> before;
};
}  // namespace

TEST(SelfCheck, EveryNetworkOfThisSourceCanWork)
{
    for (const char* name : {"main", "test", "regtest"}) {
        EXPECT_EQ(FindFaultOfValues(Params(name)), "") << name;
    }
}

TEST(SelfCheck, NamesTheValueThatAFounderForgot)
{
    const int start = g_nStartJPOSHeight;
    const struct {
        const char* fault;  // empty for none
        std::function<void(FoundedParams&, FoundedHeights&)> change;
    } cases[] = {
        {"", [](auto&, auto&) {}},
        {"no proof of work",
         [](auto& params, auto&) { params.consensus.hashPowLimit = uint256S("1"); }},
        {"one above a multiple of 9",
         [=](auto&, auto& heights) { heights.Set(g_nStartJPOSHeight, start + 1); }},
        {"no masternode has been paid",
         [=](auto&, auto& heights) { heights.Set(g_nSaveMasternodePayeeHeight, start); }},
        {"does not lie between",
         [=](auto&, auto& heights) { heights.Set(nPOWAfterJPOSfirstSuperblock, start - 1); }},
        // Coins from the first block can be spent in block 101.
        {"no collateral is 8640 blocks old",
         [](auto&, auto& heights) {
             heights.Set(g_nStartJPOSHeight, 8740);
             heights.Set(g_nSaveMasternodePayeeHeight, 5000);
             heights.Set(nPOWBeforeJPOSLastSuperblock, 0);
         }},
        {"superblocks are lost",
         [](auto&, auto& heights) { heights.Set(nPOWBeforeJPOSLastSuperblock, 0); }},
        {"g_nProtocolV1Height", [](auto&, auto& h) { h.Set(g_nProtocolV1Height, 809220); }},
        {"g_nCriticalHeight", [](auto&, auto& h) { h.Set(g_nCriticalHeight, 807085); }},
        {"g_nOlvashDiffOffset", [](auto&, auto& h) { h.Set(g_nOlvashDiffOffset, 100); }},
        {"nLastTolerantHeight",
         [](auto& params, auto&) { params.consensus.nLastTolerantHeight = 68589; }},
        {"nGravityWellHeight",
         [](auto& params, auto&) { params.consensus.nGravityWellHeight = 15200; }},
        {"nGravityWaveHeight",
         [](auto& params, auto&) { params.consensus.nGravityWaveHeight = 34140; }},
        {"any amount", [](auto& params, auto&) { --params.consensus.nBudgetPayStartHeight; }},
        {"nMinChainWork",
         [](auto& params, auto&) { params.consensus.nMinChainWork = uint256S("1"); }},
        {"entry 2 of vDeploy",
         [](auto& params, auto&) { params.consensus.vDeploy[1].nExpireTime = 1; }},
        {"MAIN_SPORK_KEY", [](auto& params, auto&) { params.strSporkKeyHex = "Xy7t9vAJc9"; }},
        {"another chain", [](auto& params, auto&) { params.AddOfficial(0); }},
        {"another chain", [](auto& params, auto&) { params.AddCheckpoint(1500, uint256S("1")); }},
        {"another chain", [](auto& params, auto&) { params.AddCheckpoint(0, uint256S("1")); }},
        // One line was copied and not changed.
        {"2 different official masternodes",
         [](auto& params, auto&) {
             params.AddCheckpoint(0, params.consensus.hashGenesisBlock);
             for (const int n : {0, 1, 1}) params.AddOfficial(n);
         }},
    };
    for (const auto& test : cases) {
        FoundedParams params;
        FoundedHeights heights;
        test.change(params, heights);
        const std::string fault = FindFaultOfValues(params);
        if (*test.fault) {
            EXPECT_NE(fault.find(test.fault), std::string::npos) << test.fault << ": " << fault;
        } else {
            EXPECT_EQ(fault, "");
        }
    }
}
