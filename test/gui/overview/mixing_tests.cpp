/*
 * Drives the mixing controls of the overview page in a running wallet window and checks the
 * labels, the dialogs and the state of the global mixwellClient. A test prepares its settings,
 * starts the node and then acts; a box or dialog is announced with expectBox or expectDialog
 * before the action that opens it. Buttons and tests both write fEnableMixwell, and some tests set
 * it directly to begin mixing without the button's questions. Backups are brought on by lowering
 * the wallet's count of keys left, after which the test waits for the count to rise again.
 */
#include "gui/busychain.h"
#include "gui/overview/pagetest.h"

#include "connections/role.h"
#include "mixwell/client.h"
#include "qt/pages/overview/mixingpanel.h"
#include "qt/pages/overview/overviewpage.h"
#include "qt/window/quenarygui.h"
#include "wallet/storage/backupdir.h"

#include <QFile>
#include <QProgressBar>
#include <QSettings>

#include <filesystem>

namespace
{
class Mixing : public PageTest
{
protected:
    // Tests that keep this entry can start mixing without an introductory box. The first test
    // assigns settings as a whole, which drops the entry, and so it has to expect that box.
    Mixing() { settings["hasMixed"] = "hasMixed"; }

    void startWithBackups(int keys = 200)
    {
        startWithCoins({"-createwalletbackups=10", "-keypool=" + std::to_string(keys)});
    }
    void toggle()
    {
        // Boxes that the click may open must be announced before the call. A failed assertion
        // leaves only this function, so the calling test goes on.
        click(find("toggleMixwell"));
        ASSERT_TRUE(waitForDialogs());
    }
    // Runs the panel's status update at once instead of waiting for its timer.
    void step() { window()->findChild<MixingPanel*>()->mixwellStatus(); }
    // A reference to the wallet's own atomic counter and not a copy: tests assign to it while
    // threads of the node may read it.
    std::atomic<int64_t>& keysLeft()
    {
        return walletModel()->getWallet()->keyPool.nKeysLeftSinceAutoBackup;
    }
};

TEST_F(Mixing, StartsDenominatesAndStops)
{
    settings = {{"fShowAdvancedMWUI", true}, {"nMixwellAmount", 20}};
    startWithBackups(300);
    // Enters the masternode straight into the node's list, as one that has been active for an
    // hour.
    mnodeman.Add(strangeMasternode("127.0.0.1:1", 3600));
    EXPECT_FALSE(mixwellClient.fAutoBackups);
    EXPECT_TRUE(comesToRead("labelAmountRounds", "20 tKOVA / 2 Rounds"));
    EXPECT_TRUE(comesToRead("labelMixwellLastMessage", ""));
    EXPECT_TRUE(text("labelMixwellEnabled").startsWith("Disabled, keys left: "));

    expectBox("the type \"Most Common\"", "OK");
    toggle();
    EXPECT_TRUE(mixwellClient.fEnableMixwell);
    EXPECT_EQ(text("toggleMixwell"), "Stop Mixing");

    click(find("mixwellAuto"));
    // The click only sets the attempt going. Without this wait the block could be mined before the
    // transaction exists, and nothing would be denominated.
    ASSERT_TRUE(waitUntil([&] { return !rpc("getrawmempool").empty(); }));
    mine();
    // All is denominated, which is one of five parts.
    auto* progress = find<QProgressBar>("mixwellProgress");
    EXPECT_TRUE(waitUntil([&] { return progress->value() == 20; })) << progress->value();
    EXPECT_TRUE(progress->toolTip().contains("Denominated: 100%"));
    step();
    EXPECT_TRUE(text("labelMixwellEnabled").startsWith("Enabled, keys left: "));
    EXPECT_TRUE(text("labelMixwellLastMessage").startsWith("Last Mixwell message:"));
    screenshot("mixing-advanced");

    expectBox("Mixwell was successfully reset.", "OK");
    click(find("mixwellReset"));
    toggle();
    EXPECT_FALSE(mixwellClient.fEnableMixwell);
    EXPECT_EQ(text("toggleMixwell"), "Start Mixing");

    // As a command does it.
    mixwellClient.fEnableMixwell = true;
    // The flag was set past the button and step() is not called, so the button has to catch up by
    // itself.
    EXPECT_TRUE(comesToRead("toggleMixwell", "Stop Mixing"));

    setOption(OptionsModel::ShowAdvancedMWUI, false);
    EXPECT_FALSE(progress->isVisible());
    EXPECT_TRUE(comesToRead("labelMixwellEnabled", "Enabled"));
}

TEST_F(Mixing, SaysSoWhenNoCoinCanBeMixed)
{
    settings["nMixwellAmount"] = 20;
    startWithBackups();
    const auto* amount = find("labelAmountRounds");
    EXPECT_TRUE(waitUntil([&] { return amount->toolTip().contains("Found enough"); }));
    EXPECT_EQ(text("labelAmountRounds"), "20 tKOVA / 2 Rounds");

    {
        CWallet& wallet = *walletModel()->getWallet();
        // The locks end with this block, because the panel needs the lock to work out its figures
        // anew once the option changes.
        LOCK2(cs_main, wallet.cs_wallet);
        for (const auto& [outpoint, coin] : wallet.OwnUnspent())
            wallet.setFrozenCoins.insert(outpoint);
    }
    // The amount stays at 20 and only the rounds change, but that is enough for a new count. This
    // time it meets frozen coins only, so the tooltip turns from "Found enough" to "No inputs
    // detected".
    setOption(OptionsModel::MixwellRounds, 4);
    EXPECT_TRUE(comesToRead("labelAmountRounds", "20 tKOVA / 4 Rounds"));
    EXPECT_EQ(amount->toolTip(), "No inputs detected");
}

TEST_F(Mixing, NeedsEnoughCoinsAndThePassphrase)
{
    startWithBackups();
    encryptWallet();
    auto* page = find<OverviewPage>("OverviewPage");
    // Tells the page a balance without touching the wallet's coins, presses the button and returns
    // whether mixing is on. As the button toggles, a call after a successful one would stop
    // mixing, so the case that succeeds comes last.
    const auto toggleWith = [&](CAmount balance) {
        page->setBalance({.balance = balance});
        toggle();
        return mixwellClient.fEnableMixwell.load();
    };

    // The limit of 0.01400010 is 1400010 of the smallest units. One unit less is refused before
    // any passphrase is asked for, and exactly the limit gets past this check.
    expectBox("Mixwell requires at least 0.01400010 tKOVA.");
    EXPECT_FALSE(toggleWith(1400009));

    expectPassphraseDialog(false);
    expectBox("was not unlocked");
    EXPECT_FALSE(toggleWith(1400010));
    EXPECT_EQ(lockState(), WalletModel::Locked);

    // The same balance with the passphrase given. The wallet opens for mixing only, not for
    // ordinary spending.
    expectPassphraseDialog(true);
    EXPECT_TRUE(toggleWith(1400010));
    EXPECT_EQ(lockState(), WalletModel::UnlockedForMixingOnly);
}

TEST_F(Mixing, AsksForALevelOfPrivacyWhenNoAmountIsSet)
{
    startWithBackups();
    // The wallet begins with 2 rounds, so "basic" stands last: it has to bring the figure back
    // from 16 and cannot pass by finding it already there.
    const std::tuple<const char*, const char*, int> presets[] = {
        {"buttonHigh", "high", 8}, {"buttonMax", "maximum", 16}, {"buttonBasic", "basic", 2}};
    for (const auto& [button, level, rounds] : presets) {
        // An amount of zero is what brings up the question. Each answer stores 1000, so it has to
        // be cleared again on every pass.
        mixwellClient.nMixwellAmount = 0;
        expectDialog([&, name = button](QWidget* dialog) {
            screenshot("mixing-config", dialog);
            step();  // as the timer does while the question is open
            click(find(name, dialog));
        });
        // Announced after the question because it opens once that is answered. For the first
        // preset it holds "to high (1000.00000000 tKOVA and 8 rounds)".
        expectBox(QString("to %1 (1000.00000000 tKOVA and %2 rounds)").arg(level).arg(rounds));
        toggle();
        EXPECT_EQ(QSettings().value("nMixwellRounds").toInt(), rounds);
        EXPECT_EQ(QSettings().value("nMixwellAmount").toInt(), 1000);
        EXPECT_TRUE(
            comesToRead("labelAmountRounds", QString("1 000 tKOVA / %1 Rounds").arg(rounds)));
        // Stops mixing again, or the next pass would switch it off instead of asking.
        toggle();
    }
}

TEST_F(Mixing, BacksUpASmallKeyPoolOnlyAfterKeysWereUsed)
{
    startWithBackups(80);
    keysLeft() = 60;
    step();
    EXPECT_EQ(keysLeft(), 60) << "no backup is made while mixing is off";

    // An unexpected box would fail the test.
    const auto expectBackups = [&](int count) {
        // Counts of 60 and 70 each call for a backup with this pool of 80 keys, so a count above
        // 70 shows that a new one was made.
        ASSERT_TRUE(waitUntil([&] { return keysLeft() > 70; }));
        // The panel counts the keys that a backup left only after it.
        const auto* status = find("labelMixwellEnabled");
        ASSERT_TRUE(
            waitUntil([&] { return status->toolTip().contains("Last automatic backup: 20"); }));
        // No key is used up during these passes, so they must not add another file. A panel that
        // made a backup at each update would fail the count below.
        for (int i = 0; i < 20; ++i) {
            rpc("getwalletinfo");
            step();
        }
        // Counts whatever lies in the folder: one file from the start, two after the count of 60
        // and three after that of 70.
        const std::filesystem::directory_iterator files(GetBackupsDir());
        EXPECT_EQ(std::distance(begin(files), end(files)), count);
    };
    const int before = 1;  // that of the start
    mixwellClient.fEnableMixwell = true;
    expectBackups(before + 1);
    keysLeft() = 70;
    expectBackups(before + 2);
}

TEST_F(Mixing, MakesTheNextBackupWhileAWarningIsStillOpen)
{
    startWithBackups();
    {
        // Else the node may back the new keys up first, and wait for the wallet to be unlocked.
        LOCK2(cs_main, walletModel()->getWallet()->cs_wallet);
        encryptWallet();
        keysLeft() = 99;
    }
    // Runs while the warning about the locked wallet is open. It unlocks the wallet, lowers the
    // count again and waits right here, so the next backup has to be made before the box is
    // closed.
    expectDialog([&](QWidget* box) {
        screenshot("mixing-backup-warning", box);
        EXPECT_TRUE(walletModel()->setWalletLocked(false, "sesame"));
        keysLeft() = 99;
        EXPECT_TRUE(waitUntil([&] { return keysLeft() > 99; }));
        box->close();
    });
    // Mixing starts only now, when the handler for the warning is in place.
    mixwellClient.fEnableMixwell = true;
    ASSERT_TRUE(waitForDialogs());
}

TEST_F(Mixing, StopsWhenNoBackupCanBeMade)
{
    settings["fLowKeysWarning"] = false;
    startWithBackups();
    // An empty file takes the place of the folder. Backups can then neither be written there nor
    // can the folder be made again, while the path itself still exists.
    std::filesystem::remove_all(GetBackupsDir());
    ASSERT_TRUE(QFile(QString::fromStdString(GetBackupsDir().string())).open(QFile::WriteOnly));

    expectBox("!\nMixing is disabled, please close your wallet");
    keysLeft() = 99;
    mixwellClient.fEnableMixwell = true;
    ASSERT_TRUE(waitForDialogs());
    EXPECT_TRUE(waitUntil([&] { return !mixwellClient.fEnableMixwell; }));
    EXPECT_FALSE(find("frameMixwell")->isEnabled());
    step();
    EXPECT_EQ(text("toggleMixwell"), "(Disabled)");
    // Once disabled, the button no longer starts mixing but gives the reason.
    expectBox("The automatic backup could not be made");
    toggle();
    EXPECT_FALSE(mixwellClient.fEnableMixwell);
}

TEST_F(Mixing, NeverWaitsForTheChainByItself)
{
    settings = {{"fShowAdvancedMWUI", true}, {"fLowKeysWarning", false}};
    startWithBackups();
    // From here on the chain is busy. The calls up to releaseInTime() have to return all the same,
    // and the two waits after it show that the work was only put off and not dropped.
    BusyChain busy;

    // The figures, a backup and an attempt to mix all need the lock.
    mixwellClient.fEnableMixwell = true;
    setOption(OptionsModel::MixwellRounds, 4);
    keysLeft() = 99;
    step();
    click(find("mixwellAuto"));
    EXPECT_TRUE(busy.releaseInTime());
    EXPECT_TRUE(waitUntil([&] { return text("labelAmountRounds").endsWith("/ 4 Rounds"); }));
    EXPECT_TRUE(waitUntil([&] { return keysLeft() > 99; }));
}

TEST_F(Mixing, IsDisabledWithoutAutomaticBackups)
{
    // Mixing is asked for, but no option for backups is given. The missing backups win, and the
    // flag is off after the start.
    startWithCoins({"-enablemixwell"});
    EXPECT_FALSE(mixwellClient.fEnableMixwell);
    EXPECT_EQ(text("toggleMixwell"), "(Disabled)");
    EXPECT_TRUE(find("labelMixwellEnabled")->toolTip().contains("Automatic backups are disabled"));
    screenshot("mixing-disabled");
    expectBox("Automatic backups are disabled");
    toggle();
    EXPECT_FALSE(mixwellClient.fEnableMixwell);
    EXPECT_EQ(text("toggleMixwell"), "(Disabled)");
}

TEST_F(Mixing, CannotBeStartedOnAMasternode)
{
    startWithBackups();
    // A global flag, put back right after the press. The second press then succeeds, which shows
    // that the flag alone stood in the way.
    fMasterNode = true;
    toggle();
    fMasterNode = false;
    EXPECT_FALSE(mixwellClient.fEnableMixwell);
    toggle();
    EXPECT_TRUE(mixwellClient.fEnableMixwell);
}

TEST_F(Mixing, HasNoDetailsInLiteMode)
{
    start({"-litemode"});
    // Unlike missing backups, which leave the button reading "(Disabled)", lite mode hides the
    // details and leaves a text that suits both states.
    EXPECT_FALSE(find("frameMixwell")->isVisible());
    EXPECT_EQ(text("toggleMixwell"), "Start/Stop Mixing");
}
}  // namespace
