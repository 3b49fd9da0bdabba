#include "storage/txidmap.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>

// It must always look like an ordinary map, also where ids crowd together.
TEST(TxidMap, BehavesLikeAMap)
{
    uint32_t random = 1;
    const auto below = [&](uint32_t bound) {
        random = random * 1664525 + 1013904223;
        return uint32_t(uint64_t{random} * bound >> 32);
    };
    using Value = std::shared_ptr<int>;
    const Value shared = std::make_shared<int>();
    TxidMap<Value> map;
    std::map<uint256, Value*> model;
    for (int step = 0; step < 200'000; ++step) {
        uint256 txid;
        txid.data[0] = below(250);
        txid.data[31] = below(4);
        const auto known = model.find(txid);
        EXPECT_EQ(map.Find(txid), known == model.end() ? nullptr : known->second);
        if (below(2) == 0) {
            const auto [value, isNew] = map.Add(txid);
            ASSERT_EQ(isNew, known == model.end()) << step;
            EXPECT_EQ(*value, isNew ? nullptr : shared);
            *value = shared;
            model[txid] = value;
        } else {
            map.Erase(txid);
            model.erase(txid);
        }
        ASSERT_EQ(map.size(), model.size());
        ASSERT_EQ(shared.use_count(), long(model.size()) + 1);
        if (below(20'000) == 0) {
            map.Clear();
            model.clear();
        }
    }

    TxidMap<Value> other;
    other.swap(map);
    EXPECT_EQ(map.size(), 0u);
    size_t found = 0;
    const auto check = [&](const uint256& txid, Value& value) {
        EXPECT_EQ(model.at(txid), &value);
        ++found;
    };
    other.ForEach(check);
    EXPECT_EQ(found, model.size());
    other.ForEachToFindIn(map, check);
    other.ForEachToFindIn(other, check);
    EXPECT_EQ(found, 3 * model.size());
}
