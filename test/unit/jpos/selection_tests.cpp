#include "jpos/selection.h"

#include "support/heights.h"

#include <gtest/gtest.h>

TEST(JposSpork, IsAHeightAndANumberOfSeats)
{
    int height = 0, seats = 0;
    EXPECT_TRUE(SplitJposSpork(10928265, height, seats));
    EXPECT_EQ(height, 1092826);
    EXPECT_EQ(seats, 5);
    EXPECT_TRUE(SplitJposSpork(4070908800, height, seats));
    EXPECT_EQ(seats, 0);
    for (const int64_t tooShort : {0, 5, -5}) EXPECT_FALSE(SplitJposSpork(tooShort, height, seats));
    EXPECT_FALSE(SplitJposSpork(INT64_MAX, height, seats));
}

TEST(JposSelection, LoopsFollowAnEarlierBlock)
{
    SwitchHeights heights;
    heights.startJpos = 100;
    const ScopedHeights scope(heights);
    const struct {
        int height, timeouts, forward, score;
    } cases[] = {
        {99, 0, 99, 99}, {118, 0, 118, 118}, {119, 0, 101, 101}, {200, 2, 182, 140}, {50, 2, 50, 0},
    };
    for (const auto& c : cases) {
        int forward = 0, score = 0;
        updateForwardHeightAndScoreHeight(c.height, c.timeouts, forward, score);
        EXPECT_EQ(forward, c.forward) << c.height;
        EXPECT_EQ(score, c.score) << c.height;
    }
}
