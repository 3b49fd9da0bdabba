// Include it in a test of the base library that needs keys or addresses: the program then runs on
// the main network with a started elliptic-curve context. However many files include it, this
// happens once. The fixture in test/support does the same for the tests of the node.
#pragma once

#include "consensus/chainparams.h"
#include "keys/ecc_context.h"

#include <gtest/gtest.h>

#include <optional>

class EccEnvironment : public testing::Environment
{
public:
    void SetUp() override
    {
        SelectParams("main");
        ECC_Start();
        verifyHandle.emplace();
    }
    void TearDown() override
    {
        verifyHandle.reset();
        ECC_Stop();
    }

private:
    std::optional<ECCVerifyHandle> verifyHandle;
};

inline const auto* const eccEnvironment = testing::AddGlobalTestEnvironment(new EccEnvironment);
