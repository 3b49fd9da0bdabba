#include "consensus/chainparams.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <set>
#include <stdexcept>

#include "consensus/chainparamsbase.h"
#include "consensus/pow.h"
#include "primitives/block.h"
#include "primitives/merkle.h"
#include "util/args.h"
#include "util/paths.h"
#include "util/strencodings.h"

namespace
{
const std::string NETWORKS[] = {"main", "test", "regtest"};

std::string ErrorOf(const std::function<void()>& call)
{
    try {
        call();
    } catch (const std::runtime_error& e) {
        return e.what();
    }
    return "";
}
}  // namespace

TEST(ChainSelection, FromTheCommandLine)
{
    const struct {
        std::vector<const char*> args;
        const char* name;
    } cases[] = {
        {{"kova"}, "main"},
        {{"kova", "-testnet"}, "test"},
        {{"kova", "-regtest"}, "regtest"},
        {{"kova", "-regtest", "-testnet=0"}, "regtest"},
    };
    for (const auto& test : cases) {
        ParseParameters(test.args.size(), test.args.data());
        EXPECT_EQ(ChainNameFromCommandLine(), test.name);
    }
    const char* both[] = {"kova", "-regtest", "-testnet"};
    ParseParameters(3, both);
    EXPECT_EQ(ErrorOf(ChainNameFromCommandLine), "Invalid combination of -regtest and -testnet.");
    ParseParameters(1, both);
}

TEST(ChainSelection, ByName)
{
    for (const std::string& name : NETWORKS) {
        SelectParams(name);
        EXPECT_EQ(&Params(), &Params(name));
        EXPECT_EQ(Params().NetworkName(), name);
        EXPECT_EQ(&BaseParams(), &BaseParams(name));
    }
    EXPECT_EQ(BaseParams("main").RPCPort(), 5554);
    EXPECT_EQ(BaseParams("main").DataDir(), "");
    EXPECT_EQ(BaseParams("test").DataDir(), "testnet3");

    // A wrong name leaves the selection as it is.
    EXPECT_EQ(ErrorOf([] { Params("Main"); }), "Params: Unknown chain Main.");
    EXPECT_EQ(ErrorOf([] { SelectParams("Main"); }), "BaseParams: Unknown chain Main.");
    EXPECT_EQ(Params().NetworkName(), "regtest");
}

TEST(ChainSelection, BringsItsDataDirectory)
{
    namespace fs = std::filesystem;
    const fs::path base =
        fs::absolute(testing::TempDir()) / ("kova_networks_" + std::to_string(getpid()));
    fs::create_directories(base);
    SetArg("-datadir", base.string());
    ClearDatadirCache();
    for (const auto& [name, subdir] :
         {std::pair("test", "testnet3"), std::pair("regtest", "regtest")}) {
        SelectParams(name);
        EXPECT_EQ(GetDataDir(), base / subdir);
    }
    SelectParams("main");
    EXPECT_EQ(GetDataDir(), base);
    EraseArg("-datadir");
    ClearDatadirCache();
    fs::remove_all(base);
}

TEST(ChainParams, GenesisBlocksAreValidAndDistinct)
{
    std::set<uint256> hashes;
    for (const std::string& name : NETWORKS) {
        const CChainParams& params = Params(name);
        const CBlock& genesis = params.GenesisBlock();
        EXPECT_EQ(params.GetConsensus().hashGenesisBlock, genesis.GetHash());
        EXPECT_TRUE(CheckProofOfWork(genesis.GetHash(), genesis.nBits, params.GetConsensus()));
        EXPECT_EQ(BlockMerkleRoot(genesis), genesis.hashMerkleRoot);
        ASSERT_EQ(genesis.vtx.size(), 1U);
        EXPECT_TRUE(genesis.vtx[0].IsCoinBase());
        EXPECT_EQ(genesis.vtx[0].GetValueOut(false), 50 * COIN);
        // Three pushes; the second is a plain push of the byte 4, not an opcode.
        EXPECT_EQ(HexStr(genesis.vtx[0].vin[0].scriptSig).substr(0, 18), "04ffff001d01044c59");
        EXPECT_EQ(genesis.vtx[0].vin[0].scriptSig.size(), 98U);
        hashes.insert(genesis.GetHash());
    }
    EXPECT_EQ(hashes.size(), 3U);
}

TEST(ChainParams, RegtestTrustsNobody)
{
    const CChainParams params = Params("regtest");
    EXPECT_TRUE(params.SeedHosts().empty() && params.FixedSeeds().empty());
    EXPECT_TRUE(params.AlertKey().empty() && params.SporkKeyHex().empty());
    EXPECT_EQ(params.Checkpoints().mapHeightHash,
              (std::map<int, uint256>{{0, params.GetConsensus().hashGenesisBlock}}));
}

TEST(ChainParams, MainTables)
{
    const CChainParams params = Params("main");
    EXPECT_EQ(params.SeedHosts().size(), 10U);
    EXPECT_EQ(Params("test").SeedHosts().size(), 4U);
    EXPECT_EQ(params.Base58Prefix(Base58Kind::PUBKEY_HASH), std::vector<unsigned char>{76});
    EXPECT_EQ(HexStr(params.Base58Prefix(Base58Kind::EXT_SECRET)), "0488ade4");
    EXPECT_EQ(params.Checkpoints().mapHeightHash.size(), 25U);
    EXPECT_EQ(params.Checkpoints().mapHeightHash.at(750000), params.GetConsensus().hashAssumeValid);

    const auto& official = params.OfficialMasternodes();
    ASSERT_EQ(official.size(), 50U);
    const COutPoint last = official.back();
    EXPECT_EQ(last.ToStringShort(),
              "4ff60feca0fd226eb1a5d30c618c6c2d38bf367f15f5be09fba9d258b71a8774-14");
    for (const std::string& name : NETWORKS) {
        EXPECT_EQ(Params(name).GetConsensus().RetargetInterval(), 576);
    }
}
