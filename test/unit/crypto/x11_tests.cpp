#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <map>

#include "crypto/x11/functions.h"
#include "crypto/x11/x11.h"
#include "data_path.h"

using namespace x11;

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

using Function = std::function<Digest(Bytes)>;

// Both forms of a function that can use the processor's AES instructions.
std::vector<Function> WithAndWithoutAes(Digest (*function)(Bytes, bool))
{
    std::vector<Function> forms = {[function](Bytes message) { return function(message, false); }};
    if (HasAesInstructions()) {
        forms.push_back([function](Bytes message) { return function(message, true); });
    }
    return forms;
}

TEST(X11, EachFunctionGivesItsPublishedDigests)
{
    const std::map<std::string, std::vector<Function>> functions = {
        {"blake512", {Blake512}},
        {"bmw512", {Bmw512}},
        {"groestl512", WithAndWithoutAes(Groestl512)},
        {"skein512", {Skein512}},
        {"jh512", {Jh512}},
        {"keccak512", {Keccak512}},
        {"luffa512", {Luffa512}},
        {"cubehash512", {CubeHash512}},
        {"shavite512", WithAndWithoutAes(Shavite512)},
        {"simd512", {Simd512}},
        {"echo512", WithAndWithoutAes(Echo512)}};
    std::ifstream file(TestDataPath("hash512-vectors.txt"));
    std::map<std::string, int> seen;
    for (std::string name, message, digest; file >> name >> message >> digest;) {
        const std::vector<uint8_t> bytes = FromHex(message == "-" ? "" : message);
        for (const Function& function : functions.at(name)) {
            EXPECT_EQ(ToHex(function(bytes)), digest) << name << " of " << bytes.size();
        }
        ++seen[name];
    }
    EXPECT_EQ(seen.size(), functions.size());
}

TEST(X11, HashesKnownHeaders)
{
    struct Case {
        uint32_t time, bits, nonce;
        std::string hash;
    };
    const Case cases[] = {{1390095618, 0x1e0ffff0, 28917698,
                           "00000ffd590b1485b3caadc19b22e6379c733355108f107a430458cdf3407ab6"},
                          {1390666206, 0x1e0ffff0, 3861367235,
                           "00000bafbc94add76cb75e2ec92894837288a481e5c005f6563d91623bf8bc2c"},
                          {1417713337, 0x207fffff, 1096447,
                           "000008ca1832a4baf228eb1553c03d3a2c8e02399550dd6ea8d65cec3ef23d2e"}};
    std::vector<uint8_t> merkleRoot =
        FromHex("e0028eb9648db56b1ac77cf090b99048a8007e2bb64b68f092c03c7f56a662c7");
    std::reverse(merkleRoot.begin(), merkleRoot.end());
    for (const Case& c : cases) {
        std::vector<char> header(80);
        header[0] = 1;
        std::copy(merkleRoot.begin(), merkleRoot.end(), header.begin() + 36);
        std::memcpy(&header[68], &c.time, 4);
        std::memcpy(&header[72], &c.bits, 4);
        std::memcpy(&header[76], &c.nonce, 4);
        EXPECT_EQ(HashX11(header.begin(), header.end()).GetHex(), c.hash);
    }
}

TEST(X11, HashesAnEmptyRange)
{
    const char* nothing = nullptr;
    EXPECT_EQ(ToHex(HashX11(nothing, nothing)),
              "51b572209083576ea221c27e62b4e22063257571ccb6cc3dc3cd17eb67584eba");
}
}  // namespace
