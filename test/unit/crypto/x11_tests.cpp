#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <map>

#include "crypto/x11/functions.h"
#include "data_path.h"

namespace
{
std::vector<uint8_t> FromHex(const std::string& hex)
{
    std::vector<uint8_t> bytes;
    for (size_t i = 0; i + 1 < hex.size(); i += 2) {
        bytes.push_back(static_cast<uint8_t>(std::stoi(hex.substr(i, 2), nullptr, 16)));
    }
    return bytes;
}

template <typename Range>
std::string ToHex(const Range& bytes)
{
    std::string hex;
    for (const uint8_t byte : bytes) {
        hex += "0123456789abcdef"[byte >> 4];
        hex += "0123456789abcdef"[byte & 15];
    }
    return hex;
}

TEST(X11, EachFunctionGivesItsPublishedDigests)
{
    using namespace x11;
    using Function = std::function<Digest(Bytes)>;
    const std::map<std::string, Function> functions = {
        {"blake512", Blake512},     {"bmw512", Bmw512},   {"skein512", Skein512},
        {"keccak512", Keccak512}, {"luffa512", Luffa512},
        {"cubehash512", CubeHash512},
    };
    std::ifstream file(TestDataPath("hash512-vectors.txt"));
    std::map<std::string, int> seen;
    for (std::string name, message, digest; file >> name >> message >> digest;) {
        const auto function = functions.find(name);
        if (function == functions.end()) continue;
        const std::vector<uint8_t> bytes = FromHex(message == "-" ? "" : message);
        EXPECT_EQ(ToHex(function->second(bytes)), digest) << name << " of " << bytes.size();
        ++seen[name];
    }
    EXPECT_EQ(seen.size(), functions.size());
}
}  // namespace
