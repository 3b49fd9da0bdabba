#include "consensus/chainparams.h"

#include <algorithm>
#include <cassert>
#include <cstdint>
#include <iterator>
#include <stdexcept>
#include <string_view>

#include "consensus/chainparamsbase.h"
#include "consensus/deployment.h"
#include "consensus/genesis.h"
#include "consensus/heights.h"
#include "primitives/block.h"
#include "util/strencodings.h"
#include "util/tinyformat.h"

COutPointData::operator COutPoint() const
{
    return COutPoint(hash, n);
}

namespace
{
std::vector<CDNSSeedData> SeedHostList(size_t most)
{
    std::vector<CDNSSeedData> list;
    for (const std::string& host : deployment::SeedHosts()) {
        if (list.size() < most) list.push_back({host, host});
    }
    return list;
}

// A network that has just been founded has none.
[[maybe_unused]] std::map<int, uint256> CheckpointTable(
    std::initializer_list<std::pair<int, std::string_view>> checkpoints)
{
    std::map<int, uint256> table;
    for (const auto& [height, hash] : checkpoints) table[height] = uint256S(hash);
    return table;
}

// What the networks have in common.
struct CCommonParams : CChainParams {
protected:
    CCommonParams()
    {
        consensus.nPowBlockSpacing = 150;
        consensus.nPowTargetTimespan = 86400;
        consensus.nJposBlockSpacing = 30;
        nTipAgeLimit = 21600;
    }

    // Another headline, key or time needs another nonce, which a test finds (docs/founding.md).
    void SetGenesis(uint32_t nTime, uint32_t nNonce, uint32_t nBits)
    {
        genesis =
            std::make_shared<const CBlock>(BuildGenesisBlock(nTime, nNonce, nBits, 50 * COIN));
        consensus.hashGenesisBlock = genesis->GetHash();
    }

    void SetBase58Prefixes(unsigned char pubkeyHash, unsigned char scriptHash, unsigned char secret,
                           std::vector<unsigned char> extPublic,
                           std::vector<unsigned char> extSecret)
    {
        vBase58Prefixes = {{{pubkeyHash}, {scriptHash}, {secret}, extPublic, extSecret}};
    }
};

struct CMainParams : CCommonParams {
    CMainParams()
    {
        strNetworkName = CBaseChainParams::MAIN;
        messageStart = {0x62, 0x69, 0x6E, 0xCC};
        nP2PPort = 5555;
        SetBase58Prefixes(76, 16, 204, {0x04, 0x88, 0xB2, 0x1E}, {0x04, 0x88, 0xAD, 0xE4});
        nBip44CoinType = 5;
        vchAlertKey = ParseHex(deployment::MAIN_ALERT_KEY);
        strSporkKeyHex = deployment::MAIN_SPORK_KEY;
        vSeedHosts = SeedHostList(SIZE_MAX);
        vFixedSeedAddrs.resize(1);

        consensus.nSignedBlocksHeight = deployment::MAIN_SIGNED_BLOCKS_HEIGHT;
        consensus.nExactRulesHeight = deployment::MAIN_EXACT_RULES_HEIGHT;
        consensus.nOrderedTimesHeight = deployment::MAIN_ORDERED_TIMES_HEIGHT;
        nPruneMinHeight = 100000;
        fMiningNeedsPeers = true;
        fStandardOnly = true;
        nMixwellMaxPoolTx = 3;
        nFulfilledExpireSeconds = 3600;

        consensus.nSubsidyReductionInterval = 210240;
        consensus.nMasternodePayStartHeight = 100000;
        consensus.nMasternodePayIncreaseHeight = 158000;
        consensus.nMasternodePayIncreasePeriod = 17280;
        consensus.nQuicklockKeepBlocks = 24;
        consensus.nBudgetPayStartHeight = 328008;
        consensus.nBudgetPayCycleBlocks = 16616;
        consensus.nBudgetPayWindowBlocks = 100;
        consensus.nSuperblockStartHeight = 614820;
        consensus.nSuperblockCycleBlocks = 16616;
        consensus.nGovernanceQuorum = 10;
        consensus.nGovernanceFilterSize = 20000;
        consensus.nMasternodeConfirmations = 15;
        consensus.nVersionEnforceCount = 750;
        consensus.nVersionRejectCount = 950;
        consensus.nVersionWindowBlocks = 1000;
        consensus.nHeightBIP34 = 1;
        consensus.hashBlockBIP34 =
            uint256S("0x000007d91d1254d60e2dd1ae580383070a4ddffa4c64c2eeb4a2f9ecc0414343");
        consensus.nActivationThreshold = 1916;
        consensus.nConfirmationWindow = 2016;
        consensus.vDeploy = {{{28, 1199145601, 1230767999, 0, 0},
                              {0, 1486252800, 1517788800, 0, 0},
                              {1, 1508025600, 1539561600, 4032, 3226}}};
        // Early miners rounded the difficulty in ways that differ.
        consensus.nLastTolerantHeight = 68589;
        consensus.nGravityWellHeight = 15200;
        consensus.nGravityWaveHeight = 34140;
        consensus.hashPowLimit =
            uint256S("00000fffff000000000000000000000000000000000000000000000000000000");
        consensus.nMinChainWork =
            uint256S("0x0000000000000000000000000000000000000000000000172210fe351643b3f1");
        consensus.hashAssumeValid =
            uint256S("0x00000000000000b4181bbbdddbae464ce11fede5d0292fb63fdede1e7c8ab21c");

        SetGenesis(1390095618, 777506, 0x1e0ffff0);

        checkpoints.mapHeightHash = CheckpointTable({
            {0, "0000070ef797aa3a5fc5c0679aa612549b10b70d7f39c82740ae54bbdf721624"},
            {1500, "000000aaf0300f59f49bc3e970bad15c11f961fe2347accffff19d96ec9778e3"},
            {4991, "000000003b01809551952460744d5dbb8fcbd6cbae3c220267bf7fa43f837367"},
            {9918, "00000000213e229f332c0ffbe34defdaa9e74de87f2d8d1f01af8d121c3c170b"},
            {16912, "00000000075c0d10371d55a60634da70f197548dbbfa4123e12abfcbc5738af9"},
            {23912, "0000000000335eac6703f3b1732ec8b2f89c3ba3a7889e5767b090556bb9a276"},
            {35457, "0000000000b0ae211be59b048df14820475ad0dd53b9ff83b010f71a77342d9f"},
            {45479, "000000000063d411655d590590e16960f15ceea4257122ac430c6fbe39fbf02d"},
            {55895, "0000000000ae4c53a43639a4ca027282f69da9c67ba951768a20415b6439a2d7"},
            {68899, "0000000000194ab4d3d9eeb1f2f792f21bb39ff767cb547fe977640f969d77b7"},
            {74619, "000000000011d28f38f05d01650a502cc3f4d0e793fbc26e2a2ca71f07dc3842"},
            {75095, "0000000000193d12f6ad352a9996ee58ef8bdc4946818a5fec5ce99c11b87f0d"},
            {88805, "00000000001392f1652e9bf45cd8bc79dc60fe935277cd11538565b4a94fa85f"},
            {107996, "00000000000a23840ac16115407488267aa3da2b9bc843e301185b7d17e4dc40"},
            {137993, "00000000000cf69ce152b1bffdeddc59188d7a80879210d6e5c9503011929c3c"},
            {167996, "000000000009486020a80f7f2cc065342b0c2fb59af5e090cd813dba68ab0fed"},
            {207992, "00000000000d85c22be098f74576ef00b7aa00c05777e966aff68a270f1e01a5"},
            {312645, "0000000000059dcb71ad35a9e40526c44e7aae6c99169a9e7017b7d84b1c2daf"},
            {407452, "000000000003c6a87e73623b9d70af7cd908ae22fee466063e4ffc20be1d2dbc"},
            {523412, "000000000000e54f036576a10597e0e42cc22a5159ce572f999c33975e121d4d"},
            {523930, "0000000000000bccdb11c2b1cfb0ecab452abf267d89b7f46eaf2d54ce6e652c"},
            {750000, "00000000000000b4181bbbdddbae464ce11fede5d0292fb63fdede1e7c8ab21c"},
            // The fork block, made without proof of work.
            {807085, "a39e69b248f2ecf4b3a0d881722d339ba14dc6c4e28a88f1e35eb4b3aef05b82"},
            {817480, "000000000000020ad251d844a084f7f637acb0ec93e8cc919be7c18271a09b7e"},
            {934502, "000000000000046b287f99b4af92dccc7df328677c4eab94880ec39c1e8c9042"},
        });
        checkpoints.nLastCheckpointTime = 1536460910;
        checkpoints.nLastCheckpointTxs = 4796365;
        checkpoints.dTxPerDay = 5000.0;

        for (uint32_t n = 0; n < 20; ++n)
            AddOfficial("622e356df624ca14f82e933db1fa0b5c7f757baa7844dec80fe4acbd5fdae39e", n);
        for (uint32_t n = 0; n < 15; ++n)
            AddOfficial("bc014df0b82108d2fe9f0941b42bf97183c6f5d62ffd90a7d53c79fa61498ffd", n);
        for (uint32_t n = 0; n < 15; ++n)
            AddOfficial("4ff60feca0fd226eb1a5d30c618c6c2d38bf367f15f5be09fba9d258b71a8774", n);
    }

private:
    // The collateral of an official masternode, as `masternode outputs` prints it.
    void AddOfficial(std::string_view txid, uint32_t n)
    {
        vOfficialMasternodes.push_back({uint256S(txid), n});
    }
};

struct CTestNetParams : CCommonParams {
    CTestNetParams()
    {
        strNetworkName = CBaseChainParams::TESTNET;
        messageStart = {0x52, 0x59, 0x5E, 0xBB};
        nP2PPort = 15555;
        SetBase58Prefixes(140, 19, 239, {0x04, 0x35, 0x87, 0xCF}, {0x04, 0x35, 0x83, 0x94});
        nBip44CoinType = 1;
        vchAlertKey = ParseHex(deployment::TEST_ALERT_KEY);
        strSporkKeyHex = deployment::TEST_SPORK_KEY;
        vSeedHosts = SeedHostList(4);
        vFixedSeedAddrs.resize(1);

        consensus.nSignedBlocksHeight = deployment::TEST_SIGNED_BLOCKS_HEIGHT;
        consensus.nExactRulesHeight = deployment::TEST_EXACT_RULES_HEIGHT;
        consensus.nOrderedTimesHeight = deployment::TEST_ORDERED_TIMES_HEIGHT;
        nTipAgeLimit = 2147483647;
        nPruneMinHeight = 1000;
        fMiningNeedsPeers = true;
        fReportTestnet = true;
        nMixwellMaxPoolTx = 3;
        nFulfilledExpireSeconds = 300;

        consensus.nSubsidyReductionInterval = 210240;
        consensus.nMasternodePayStartHeight = 4010;
        consensus.nMasternodePayIncreaseHeight = 4030;
        consensus.nMasternodePayIncreasePeriod = 10;
        consensus.nQuicklockKeepBlocks = 6;
        consensus.nBudgetPayStartHeight = 4100;
        consensus.nBudgetPayCycleBlocks = 50;
        consensus.nBudgetPayWindowBlocks = 10;
        consensus.nSuperblockStartHeight = 4200;
        consensus.nSuperblockCycleBlocks = 24;
        consensus.nGovernanceQuorum = 1;
        consensus.nGovernanceFilterSize = 500;
        consensus.nMasternodeConfirmations = 1;
        consensus.nVersionEnforceCount = 51;
        consensus.nVersionRejectCount = 75;
        consensus.nVersionWindowBlocks = 100;
        consensus.nHeightBIP34 = 1;
        consensus.hashBlockBIP34 =
            uint256S("0x0000047d24635e347be3aaaeb66c26be94901a2f962feccd4f95090191f208c1");
        consensus.nActivationThreshold = 1512;
        consensus.nConfirmationWindow = 2016;
        consensus.vDeploy = {{{28, 1199145601, 1230767999, 0, 0},
                              {0, 1506556800, 1538092800, 0, 0},
                              {1, 1505692800, 1537228800, 100, 50}}};
        consensus.hashPowLimit =
            uint256S("00000fffff000000000000000000000000000000000000000000000000000000");
        consensus.nGravityWellHeight = consensus.nGravityWaveHeight = 4001;
        consensus.fAllowMinDifficulty = true;
        consensus.nMinChainWork =
            uint256S("0x00000000000000000000000000000000000000000000000000000003cd72a542");
        consensus.hashAssumeValid =
            uint256S("0x00000ce22113f3eb8636e225d6a1691e132fdd587aed993e1bc9b07a0235eea4");

        SetGenesis(1390666206, 713316, 0x1e0ffff0);

        checkpoints.mapHeightHash = CheckpointTable({
            {0, "000004e8378ef12ed12b8c86b68b92ca903a0cd7fb60a8eba0eb93d5ce20beab"},
            {261, "00000c26026d0815a7e2ce4fa270775f61403c040647ff2c3091f99e894a4618"},
            {1999, "00000052e538d27fa53693efe6fb6892a0c1d26c0235f599171c48a3cce553b1"},
            {2999, "0000024bc3f4f4cb30d29827c13d921ad77d2c6072e586c7f60d83c2722cdcc5"},
        });
        checkpoints.nLastCheckpointTime = 1462856598;
        checkpoints.nLastCheckpointTxs = 3094;
        checkpoints.dTxPerDay = 500.0;
    }
};

struct CRegTestParams : CCommonParams {
    CRegTestParams()
    {
        strNetworkName = CBaseChainParams::REGTEST;
        messageStart = {0x42, 0x49, 0x4E, 0xAA};
        nP2PPort = 25555;
        SetBase58Prefixes(140, 19, 239, {0x04, 0x35, 0x87, 0xCF}, {0x04, 0x35, 0x83, 0x94});
        nBip44CoinType = 1;

        nPruneMinHeight = 1000;
        fIndexChecksDefault = true;
        fMineOnDemand = true;
        nFulfilledExpireSeconds = 300;

        consensus.nSubsidyReductionInterval = 150;
        consensus.nMasternodePayStartHeight = 240;
        consensus.nMasternodePayIncreaseHeight = 350;
        consensus.nMasternodePayIncreasePeriod = 10;
        consensus.nQuicklockKeepBlocks = 6;
        consensus.nBudgetPayStartHeight = 1000;
        consensus.nBudgetPayCycleBlocks = 50;
        consensus.nBudgetPayWindowBlocks = 10;
        consensus.nSuperblockStartHeight = 1500;
        consensus.nSuperblockCycleBlocks = 10;
        consensus.nGovernanceQuorum = 1;
        consensus.nGovernanceFilterSize = 100;
        consensus.nMasternodeConfirmations = 1;
        consensus.nVersionEnforceCount = 750;
        consensus.nVersionRejectCount = 950;
        consensus.nVersionWindowBlocks = 1000;
        consensus.nActivationThreshold = 108;
        consensus.nConfirmationWindow = 144;
        consensus.vDeploy = {
            {{28, 0, 999999999999, 0, 0}, {0, 0, 999999999999, 0, 0}, {1, 0, 999999999999, 0, 0}}};
        consensus.hashPowLimit =
            uint256S("7fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffff");
        consensus.nGravityWellHeight = 15200;
        consensus.nGravityWaveHeight = 34140;
        consensus.fAllowMinDifficulty = true;
        consensus.fNoRetarget = true;

        SetGenesis(1417713337, 0, 0x207fffff);
        checkpoints.mapHeightHash = {{0, consensus.hashGenesisBlock}};
        // At least one in each block. Without a figure, every chain would count as complete.
        checkpoints.dTxPerDay = 86400.0 / consensus.nPowBlockSpacing;
    }

    void TakeTestValues()
    {
        strSporkKeyHex = g_pszRegTestSporkKey;
        vOfficialMasternodes = g_vRegTestOfficialMasternodes;
        nMixwellMaxPoolTx = g_nRegTestMixwellMaxPoolTx;
        consensus.nSignedBlocksHeight = g_nRegTestSignedBlocksHeight;
        consensus.nExactRulesHeight = deployment::g_nRegTestExactRulesHeight;
        consensus.nOrderedTimesHeight = deployment::g_nRegTestExactRulesHeight;
    }
};

const CMainParams mainParams;
const CTestNetParams testNetParams;
CRegTestParams regTestParams;

const CChainParams* selected = nullptr;
}  // namespace

const CChainParams& Params()
{
    assert(selected);
    return *selected;
}

const CChainParams& Params(const std::string& chain)
{
    if (chain == CBaseChainParams::MAIN) return mainParams;
    if (chain == CBaseChainParams::TESTNET) return testNetParams;
    if (chain == CBaseChainParams::REGTEST) return regTestParams;
    throw std::runtime_error(tinyformat::format("%s: Unknown chain %s.", __func__, chain));
}

void SelectParams(const std::string& chain)
{
    SelectBaseParams(chain);
    regTestParams.TakeTestValues();
    selected = &Params(chain);
}
