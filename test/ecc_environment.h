// Include it in a test, or in a fixture, that needs keys or addresses: the program then has a started
// elliptic-curve context and begins on the main network. However many files include it, this happens
// once.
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
