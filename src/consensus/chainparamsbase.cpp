#include "consensus/chainparamsbase.h"

#include "util/options.h"
#include "util/paths.h"
#include "util/tinyformat.h"

#include <cassert>
#include <stdexcept>
#include <utility>

namespace
{
struct CBaseMainParams : CBaseChainParams {
    CBaseMainParams() : CBaseChainParams(5554, "") {}
};
struct CBaseTestNetParams : CBaseChainParams {
    CBaseTestNetParams() : CBaseChainParams(15554, "testnet3") {}
};
struct CBaseRegTestParams : CBaseChainParams {
    CBaseRegTestParams() : CBaseChainParams(25554, "regtest") {}
};

const CBaseMainParams mainParams;
const CBaseTestNetParams testNetParams;
const CBaseRegTestParams regTestParams;

const CBaseChainParams* selected = nullptr;
}  // namespace

CBaseChainParams::CBaseChainParams(int32_t nRpcPort, std::string strDataSubdir)
    : nRpcPort(nRpcPort), strDataSubdir(std::move(strDataSubdir))
{
}

std::string ChainNameFromCommandLine()
{
    const bool regTest = GetBoolOption("-regtest");
    const bool testNet = GetBoolOption("-testnet");
    if (regTest && testNet) {
        throw std::runtime_error("Invalid combination of -regtest and -testnet.");
    }
    if (regTest) return CBaseChainParams::REGTEST;
    return testNet ? CBaseChainParams::TESTNET : CBaseChainParams::MAIN;
}

const CBaseChainParams& BaseParams(const std::string& chain)
{
    if (chain == CBaseChainParams::MAIN) return mainParams;
    if (chain == CBaseChainParams::TESTNET) return testNetParams;
    if (chain == CBaseChainParams::REGTEST) return regTestParams;
    throw std::runtime_error(tinyformat::format("%s: Unknown chain %s.", __func__, chain));
}

void SelectBaseParams(const std::string& chain)
{
    selected = &BaseParams(chain);
    SetNetworkDataSubdir(selected->DataDir());
}

const CBaseChainParams& BaseParams()
{
    assert(selected);
    return *selected;
}
