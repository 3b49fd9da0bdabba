#include "qt/models/clientmodel.h"

#include "chain/chain.h"
#include "support/testchain.h"
#include "unit/qt/helpers.h"
#include "util/ui_interface.h"

#include <future>

namespace
{
class Client : public ChainTest
{
protected:
    ClientModel model{nullptr};
};

TEST_F(Client, FollowsTheChain)
{
    EXPECT_EQ(model.getHeaderTipHeight(), 0);
    const QSignalSpy tips(&model, &ClientModel::numBlocksChanged);
    const CBlockIndex* const tip = chain.Mine(3);
    EXPECT_EQ(model.getNumBlocks(), 3);
    EXPECT_EQ(model.getHeaderTipHeight(), 3);
    EXPECT_EQ(model.getLastBlockDate().toSecsSinceEpoch(), tip->GetBlockTime());
    EXPECT_FALSE(model.inInitialBlockDownload());
    EXPECT_EQ(model.getBlockSource(), ClientModel::BLOCK_SOURCE_NONE);
    EXPECT_EQ(model.getMasternodeCountString(), "Total: 0 (MW compatible: 0 / Enabled: 0)");

    QCoreApplication::processEvents();
    ASSERT_FALSE(tips.isEmpty());
    EXPECT_EQ(tips.last()[0].toInt(), 3);
    EXPECT_FALSE(tips.last()[3].toBool());
}

TEST_F(Client, TipsOfTheInitialDownloadAreThinnedOut)
{
    const QSignalSpy tips(&model, &ClientModel::numBlocksChanged);
    const auto announce = [&](bool initialDownload) {
        for (int i = 0; i < 100; ++i) {
            uiInterface.NotifyBlockTip(initialDownload, chainActive.Tip());
            uiInterface.NotifyHeaderTip(initialDownload, chainActive.Tip());
        }
        const int before = tips.size();
        QCoreApplication::processEvents();
        return tips.size() - before;
    };
    // One of each kind, and one more for every second that a busy machine lets pass.
    const int thinned = announce(true);
    EXPECT_TRUE(thinned >= 2 && thinned < 20) << thinned;
    EXPECT_EQ(announce(false), 200);
}

TEST_F(Client, AnswersAndPollsWhileTheChainIsLocked)
{
    std::promise<void> locked, release;
    std::thread holder([&] {
        LOCK(cs_main);
        locked.set_value();
        release.get_future().wait();
    });
    locked.get_future().wait();

    const QSignalSpy polls(&model, &ClientModel::bytesChanged);
    const QSignalSpy counts(&model, &ClientModel::strMasternodesChanged);
    const QSignalSpy alerts(&model, &ClientModel::alertsChanged);
    uiInterface.NotifyAlertChanged(uint256(), CHANGE_DELETED);
    EXPECT_TRUE(Eventually([&] { return polls.size() && counts.size() && alerts.size(); }));
    EXPECT_EQ(model.getNumBlocks(), 0);
    EXPECT_TRUE(model.getLastBlockDate().isValid());
    EXPECT_GE(model.getVerificationProgress(), 0);
    release.set_value();
    holder.join();
}
}  // namespace
