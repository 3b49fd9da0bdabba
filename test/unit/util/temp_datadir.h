#pragma once

#include "util/args.h"
#include "util/paths.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <iterator>
#include <string>

// Options that name nothing but an empty data directory of the test's own.
class TempDataDir : public testing::Test
{
protected:
    TempDataDir()
    {
        std::filesystem::create_directories(dir);
        Forget();
        SetArg("-datadir", dir.string());
        SetNetworkDataSubdir("");
    }
    ~TempDataDir() override
    {
        Forget();
        std::filesystem::remove_all(dir);
    }

    static void Forget()
    {
        ParseParameters(0, nullptr);
        ClearDatadirCache();
    }

    void Write(const std::string& name, const std::string& text) const
    {
        std::ofstream(dir / name, std::ios::binary) << text;
    }
    std::string Read(const std::string& name) const
    {
        std::ifstream file(dir / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    const std::filesystem::path dir = std::filesystem::absolute(testing::TempDir()) /
                                      ("kova_test_util_" + std::to_string(getpid()));
};
