// Everything that differs between the three networks. The records are built before main() and never
// change, so any thread may read them.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "consensus/params.h"
#include "keys/networkhooks.h"
#include "util/uint256.h"

class CBlock;
class COutPoint;

struct CDNSSeedData {
    std::string strName;
    std::string strHost;
};

struct SeedSpec6 {
    std::array<uint8_t, 16> addr{};
    uint16_t port = 0;
};

struct COutPointData {
    uint256 hash;
    uint32_t n = 0;

    operator COutPoint() const;
};

struct CCheckpointData {
    std::map<int, uint256> mapHeightHash;
    // The last checkpoint's time, the transactions up to it, and those expected each day after it.
    int64_t nLastCheckpointTime = 0;
    int64_t nLastCheckpointTxs = 0;
    double dTxPerDay = 0;
};

class CChainParams
{
public:
    const std::string& NetworkName() const { return strNetworkName; }
    const Consensus::Params& GetConsensus() const { return consensus; }
    const CBlock& GenesisBlock() const { return *genesis; }
    const CCheckpointData& Checkpoints() const { return checkpoints; }

    // The first bytes of every message, and the network's mark in the cache files.
    const std::array<unsigned char, 4>& MessageStart() const { return messageStart; }
    int DefaultPort() const { return nP2PPort; }
    const std::vector<CDNSSeedData>& SeedHosts() const { return vSeedHosts; }
    const std::vector<SeedSpec6>& FixedSeeds() const { return vFixedSeedAddrs; }

    // Public keys that sign alerts and sporks; empty on the regression-test network.
    const std::vector<unsigned char>& AlertKey() const { return vchAlertKey; }
    const std::string& SporkKeyHex() const { return strSporkKeyHex; }

    const std::vector<unsigned char>& Base58Prefix(Base58Kind kind) const
    {
        return vBase58Prefixes[static_cast<int>(kind)];
    }
    // The coin type in the wallet's derivation path, without the hardened bit.
    uint32_t ExtCoinType() const { return nBip44CoinType; }

    // Seconds. An older tip keeps the node in its initial download while its peers may know more.
    int64_t TipAgeLimit() const { return nTipAgeLimit; }
    // No block file is pruned below this height.
    uint64_t PruneMinHeight() const { return nPruneMinHeight; }

    bool MiningNeedsPeers() const { return fMiningNeedsPeers; }
    bool IndexChecksDefault() const { return fIndexChecksDefault; }
    bool StandardOnly() const { return fStandardOnly; }
    bool MineOnDemand() const { return fMineOnDemand; }
    bool ReportTestnet() const { return fReportTestnet; }

    int MixwellMaxPoolTx() const { return nMixwellMaxPoolTx; }
    int FulfilledExpireSeconds() const { return nFulfilledExpireSeconds; }
    // Collaterals of the masternodes that may always be seated as producers.
    const std::vector<COutPointData>& OfficialMasternodes() const { return vOfficialMasternodes; }

protected:
    CChainParams() = default;

    Consensus::Params consensus;
    std::array<unsigned char, 4> messageStart{};
    std::vector<unsigned char> vchAlertKey;
    int32_t nP2PPort = 0;
    int64_t nTipAgeLimit = 0;
    uint64_t nPruneMinHeight = 0;
    std::vector<CDNSSeedData> vSeedHosts;
    std::array<std::vector<unsigned char>, 5> vBase58Prefixes;
    int32_t nBip44CoinType = 0;
    std::string strNetworkName;
    std::shared_ptr<const CBlock> genesis;
    std::vector<SeedSpec6> vFixedSeedAddrs;
    bool fMiningNeedsPeers = false;
    bool fIndexChecksDefault = false;
    bool fStandardOnly = false;
    bool fMineOnDemand = false;
    bool fReportTestnet = false;
    CCheckpointData checkpoints;
    int32_t nMixwellMaxPoolTx = 0;
    int32_t nFulfilledExpireSeconds = 0;
    std::string strSporkKeyHex;
    std::vector<COutPointData> vOfficialMasternodes;
};

// The selected network. Stops the program when none has been selected yet.
const CChainParams& Params();

// A network by its name, selected or not. Throws std::runtime_error for an unknown name.
const CChainParams& Params(const std::string& chain);

// Selects the network for the whole program, with its base parameters. Only for start-up, before
// other threads run. Throws std::runtime_error for an unknown name.
void SelectParams(const std::string& chain);
