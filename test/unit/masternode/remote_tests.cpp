/*
 * Checks that FindLoss warns about starting a masternode that is enabled and answering at the same
 * address with the same key, and returns an empty text in the three other cases tried.
 */
#include "masternode/remote.h"

#include "listfixture.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{
using RemoteTest = ListTest;

TEST_F(RemoteTest, OnlyWhatAStartWouldHarmIsLeftAlone)
{
    const TestMasternode& mn = masternodes.Add();
    EXPECT_THAT(FindLoss(mn.Broadcast()),
                HasSubstr("enabled and answers at " + mn.addr.ToString()));
    TestMasternode moved = mn;
    moved.addr = Address("12.3.4.5");
    EXPECT_EQ(FindLoss(moved.Broadcast()), "");
    TestMasternode rekeyed = mn;
    rekeyed.key.MakeNewKey(true);
    EXPECT_EQ(FindLoss(rekeyed.Broadcast()), "");
    // No new ping arrives, so the entry stops counting as answering.
    PassTime(2 * MN_MIN_PING_SECONDS + 1);
    EXPECT_EQ(FindLoss(mn.Broadcast()), "");
}
}  // namespace
