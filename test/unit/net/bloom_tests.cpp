/*
 * Tests the two bloom filters by what they report as contained and, for the one sent to peers, by
 * its serialized bytes. Convert writes an object and reads the same bytes as another type, which
 * lets a test look into a filter's fields or make one that the constructor would not. Paying
 * builds small transactions for the matching tests, where a match can also add outputs to the
 * filter.
 */
#include "net/bloom.h"

#include <gtest/gtest.h>

#include "primitives/transaction.h"
#include "serialize/streams.h"
#include "util/strencodings.h"

namespace
{

using Bytes = std::vector<unsigned char>;

Bytes Item(uint32_t n)
{
    return {static_cast<unsigned char>(n), static_cast<unsigned char>(n >> 8), 7};
}

struct WireForm {
    Bytes filter;
    uint32_t functions;
    uint32_t tweak;
    uint8_t flags;
    SERIALIZATION_OP { READ_WRITE(self.filter, self.functions, self.tweak, self.flags); }
};

template <typename To, typename From>
To Convert(const From& from)
{
    CDataStream s(SER_NETWORK, PROTOCOL_VERSION);
    s << from;
    To to;
    s >> to;
    return to;
}

// Pushes 33 bytes, as a compressed public key.
const Bytes KEY = ParseHex("02" + std::string(64, '5'));

// The script under test is output 1; output 0 has an empty script and must not be followed.
CTransaction Paying(const CScript& script, const COutPoint& spent = COutPoint(uint256S("5"), 0))
{
    CMutableTransaction tx;
    tx.vin.emplace_back(spent);
    tx.vout.emplace_back(0, CScript());
    tx.vout.emplace_back(0, script);
    return tx;
}

}  // namespace

TEST(BloomFilter, HasTheSizeOfTheProtocol)
{
    // Three elements at 0.01 need 28.8 bits, cut to 3 bytes, and 24 / 3 * ln 2 = 5.5 gives 5
    // functions. A million elements meet the limit of 36000 bytes, where 0.288 * ln 2 leaves no
    // function.
    const struct {
        uint32_t elements;
        double rate;
        size_t bytes;
        uint32_t functions;
    } cases[] = {
        {10000, 0.001, 17971, 9}, {1, 0.0001, 2, 11}, {1000000, 0.001, 36000, 0},
        {3, 0.01, 3, 5},          {0, 0.001, 0, 0},
    };
    for (const auto& c : cases) {
        CBloomFilter filter(c.elements, c.rate, 5, BLOOM_UPDATE_ALL);
        EXPECT_TRUE(filter.IsWithinSizeConstraints());
        const auto wire = Convert<WireForm>(filter);
        EXPECT_EQ(wire.filter.size(), c.bytes);
        EXPECT_EQ(wire.functions, c.functions);
        EXPECT_EQ(wire.tweak, 5u);
        EXPECT_EQ(wire.flags, BLOOM_UPDATE_ALL);
        EXPECT_FALSE(filter.contains(KEY));
        filter.insert(KEY);  // a filter without room takes nothing and does not fail
        // The filter for a million elements has no functions to test bits with, and still finds
        // KEY once it was inserted.
        EXPECT_EQ(filter.contains(KEY), c.bytes != 0 && c.elements != 0);
    }
    EXPECT_FALSE(Convert<CBloomFilter>(WireForm{Bytes(36001), 1, 0, 0}).IsWithinSizeConstraints());
    EXPECT_FALSE(Convert<CBloomFilter>(WireForm{Bytes(1), 51, 0, 0}).IsWithinSizeConstraints());
}

// The example of BIP37.
TEST(BloomFilter, SetsTheBitsOfTheProtocol)
{
    // After the length 3 and the three filter bytes come the functions and the tweak in four
    // little-endian bytes each, then the flags: 01000080 is 2147483649.
    for (const auto& [tweak, expected] : {std::pair{0u, "03614e9b050000000000000001"},
                                          {2147483649u, "03ce4299050000000100008001"}}) {
        CBloomFilter filter(3, 0.01, tweak, BLOOM_UPDATE_ALL);
        for (const char* item : {"99108ad8ed9bb6274d3980bab5a85c048f0950c8",
                                 "b5a2c786d9ef4658287ced5914b37a1b4aa32eee",
                                 "b9300670b4c5366e95b2699e8b18bc75e5f729c5"}) {
            filter.insert(ParseHex(item));
            EXPECT_TRUE(filter.contains(ParseHex(item)));
        }
        // Differs from the first item in one digit.
        EXPECT_FALSE(filter.contains(ParseHex("19108ad8ed9bb6274d3980bab5a85c048f0950c8")));
        CDataStream s(SER_NETWORK, PROTOCOL_VERSION);
        s << filter;
        EXPECT_EQ(HexStr(s.begin(), s.end()), expected);
    }
}

TEST(BloomFilter, FullAndEmptyFilters)
{
    CBloomFilter filter;
    filter.insert(KEY);
    EXPECT_TRUE(filter.contains(Item(1)));
    EXPECT_TRUE(filter.IsRelevantAndUpdate(Paying(CScript())));
    // Cleared, the filter turns from matching everything to matching nothing, even what is
    // inserted afterwards.
    filter.clear();
    filter.insert(KEY);
    EXPECT_FALSE(filter.contains(KEY));
    EXPECT_FALSE(filter.IsRelevantAndUpdate(Paying(CScript())));

    // Received without bytes a filter counts as full, unlike one built for no elements.
    EXPECT_TRUE(Convert<CBloomFilter>(WireForm{{}, 5, 0, 0}).contains(KEY));
    EXPECT_TRUE(Convert<CBloomFilter>(WireForm{{0xFF, 0xFF}, 5, 0, 0}).contains(KEY));
    EXPECT_FALSE(Convert<CBloomFilter>(WireForm{{0, 0}, 0, 0, 0}).contains(KEY));
}

TEST(BloomFilter, MatchesTransactionsAndFollowsTheirOutputs)
{
    const CScript payToKey = CScript() << KEY << OP_CHECKSIG;
    const CScript payToHash = CScript()
                              << OP_DUP << OP_HASH160 << Bytes(KEY.begin(), KEY.begin() + 20)
                              << OP_EQUALVERIFY << OP_CHECKSIG;
    const CScript multisig = CScript() << OP_1 << KEY << OP_1 << OP_CHECKMULTISIG;
    const struct {
        const CScript& script;
        uint8_t flags;
        bool followed;
    } cases[] = {
        {payToKey, BLOOM_UPDATE_NONE, false},
        {payToKey, BLOOM_UPDATE_ALL, true},
        {payToHash, BLOOM_UPDATE_ALL, true},
        {payToKey, BLOOM_UPDATE_P2PUBKEY_ONLY, true},
        {multisig, BLOOM_UPDATE_P2PUBKEY_ONLY, true},
        {payToHash, BLOOM_UPDATE_P2PUBKEY_ONLY, false},
    };
    for (const auto& c : cases) {
        // A transaction known by its hash must still have its outputs looked at, or a later spend
        // of them would be missed.
        for (const bool fKnownById : {false, true}) {
            CBloomFilter filter(10, 0.000001, 0, c.flags);
            filter.insert(KEY);
            filter.insert(Bytes(KEY.begin(), KEY.begin() + 20));
            const CTransaction tx = Paying(c.script);
            if (fKnownById) filter.insert(tx.GetHash());
            EXPECT_TRUE(filter.IsRelevantAndUpdate(tx));
            // The call above added this output, so the order matters.
            EXPECT_EQ(filter.contains(COutPoint(tx.GetHash(), 1)), c.followed);
            EXPECT_FALSE(filter.contains(COutPoint(tx.GetHash(), 0)));
            // Carries no script data of its own, so it can only match by the output it spends.
            const CTransaction spending = Paying(CScript(), COutPoint(tx.GetHash(), 1));
            EXPECT_EQ(filter.IsRelevantAndUpdate(spending), c.followed);
        }
    }

    CMutableTransaction tx(Paying(CScript()));
    tx.vin[0].scriptSig << Bytes{1, 2} << KEY;
    CBloomFilter filter(10, 0.000001, 0, 0);
    filter.insert(KEY);
    EXPECT_TRUE(filter.IsRelevantAndUpdate(tx));
    filter.clear();
    filter.insert(tx.GetHash());
    EXPECT_TRUE(filter.IsRelevantAndUpdate(tx));
    // Data behind a broken operation is ignored.
    filter.clear();
    filter.insert(KEY);
    // The opcode announces five bytes and one follows.
    const Bytes broken = {0x05, 1};
    EXPECT_FALSE(filter.IsRelevantAndUpdate(Paying(CScript(broken.begin(), broken.end()))));
}

TEST(RollingBloomFilter, RemembersTheLastInsertions)
{
    constexpr uint32_t COUNT = 100;
    CRollingBloomFilter filter(COUNT, 0.001);
    for (uint32_t i = 0; i < 10 * COUNT; ++i) {
        filter.insert(Item(i));
        // Early on there are fewer than COUNT items to look back at.
        for (uint32_t back = 0; back < std::min(i + 1, COUNT); ++back) {
            ASSERT_TRUE(filter.contains(Item(i - back))) << i << " - " << back;
        }
    }
    uint32_t old = 0;
    // The last 200 are left out, since more than COUNT may be remembered. Of 800 forgotten items
    // the rate lets about 0.8 through.
    for (uint32_t i = 0; i < 8 * COUNT; ++i) old += filter.contains(Item(i));
    EXPECT_LT(old, 10u);
    filter.reset();
    EXPECT_FALSE(filter.contains(Item(10 * COUNT - 1)));
}
