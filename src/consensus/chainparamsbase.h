// What must be known of a network before its full parameters are needed.
#pragma once

#include <cstdint>
#include <string>

class CBaseChainParams
{
public:
    // The network names.
    inline static const std::string MAIN = "main";
    inline static const std::string TESTNET = "test";
    inline static const std::string REGTEST = "regtest";

    CBaseChainParams(int32_t nRpcPort, std::string strDataSubdir);

    int32_t RPCPort() const { return nRpcPort; }
    // The network's folder in the data directory; empty for the main network.
    const std::string& DataDir() const { return strDataSubdir; }

private:
    int32_t nRpcPort;
    std::string strDataSubdir;
};

// Throws std::runtime_error when both test networks are asked for.
std::string ChainNameFromCommandLine();

// Throws std::runtime_error for an unknown name, as does SelectBaseParams().
const CBaseChainParams& BaseParams(const std::string& chain);

// SelectParams() of chainparams.h calls this. Only for start-up, before other threads run.
void SelectBaseParams(const std::string& chain);

// The selected network. Stops the program when none has been selected yet.
const CBaseChainParams& BaseParams();
