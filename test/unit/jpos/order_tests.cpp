// The order within a tier is checked against a second implementation in production_test.py.
#include "jpos/order.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::SizeIs;

TEST(JposOrder, TiersGoByTheBlocksSinceThePayment)
{
    std::vector<JposCandidate> candidates(7);
    JposTier all;
    for (const int paid : {100, 97, 96, 94, 93, 0, 101}) {
        candidates[all.size()].paid.nHeight = paid;
        all.push_back(&candidates[all.size()]);
    }
    EXPECT_THAT(SplitIntoTiers(all, 100),
                ElementsAre(ElementsAre(all[0], all[1]), ElementsAre(all[2], all[3]), SizeIs(3)));
}

TEST(JposOrder, SeatsGoBySizeAndWhatIsLeftToTheFirstTiers)
{
    using Three = std::array<int, JPOS_TIERS>;
    const struct {
        Three sizes;
        int seats;
        Three taken;
    } cases[] = {
        {{2, 2, 1}, 9, {2, 2, 1}},       {{1, 1, 1}, 9, {1, 1, 1}},  {{10, 10, 10}, 9, {3, 3, 3}},
        {{50, 49, 1}, 9, {5, 4, 0}},     {{0, 7, 13}, 9, {0, 4, 5}}, {{1, 0, 99}, 4, {1, 0, 3}},
        {{2500, 2500, 0}, 1, {1, 0, 0}},
    };
    for (const auto& c : cases) {
        const auto tiers = DivideSeats(c.sizes, c.seats);
        EXPECT_EQ((Three{tiers[0].taken, tiers[1].taken, tiers[2].taken}), c.taken) << &c - cases;
    }
}
