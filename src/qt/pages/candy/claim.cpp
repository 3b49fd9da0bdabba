// A claim of candy, from its button to its result.
#include "qt/pages/candy/candypage.h"

#include "assets/candyqueries.h"
#include "assets/queries.h"
#include "chain/chain.h"
#include "messages/blocksync.h"
#include "util/log.h"
#include "validation/lookups.h"
#include "wallet/spend/candyclaim.h"

#include <QMessageBox>

#include <utility>

void CandyPage::createWaitingBox()
{
    waitingBox = new QMessageBox(QMessageBox::Information, tr("Get Candy"),
                                 tr("Getting candy, please wait."), QMessageBox::NoButton, this);
    waitingBox->setObjectName("waitingBox");
    // Only this keeps it from adding a button, and so from being closed.
    waitingBox->setStandardButtons(QMessageBox::NoButton);
}

// Checks the claim in the window thread, hands the sending to the background job and returns;
// handlerGetCandyResult ends the claim later. While runningClaim is set, further clicks are
// ignored, so there is one claim at a time.
void CandyPage::getCandy(Candy candy)
{
    if (!model || runningClaim) return;
    CandyClaim claim;
    const bool claimable = getForm.passes([&] {
        WalletModel::UnlockContext unlock = model->requestUnlock();
        Refusal::unless(unlock.isValid(), {});
        getForm.underLocks([&](const CWallet& wallet) { claim = checkClaim(wallet, candy); });
        // Reached only if no check threw. Moving the unlock context here makes it outlive this
        // lambda, as the job needs the wallet unlocked until its result; after a refusal the
        // context ends with the lambda.
        runningClaim.emplace(RunningClaim{candy, std::move(unlock)});
    });
    // The refusal may mean that the row is out of date, for instance because the candy has
    // expired, so the list is brought up to date.
    if (!claimable) return updateGetCandyList();

    claiming.start(
        [wallet = model->getWallet(), claim] { return GetCandyWorker::doGetCandy(*wallet, claim); },
        [this](const GetCandyWorker::Result& result) { handlerGetCandyResult(result); });
    waitingBox->show();
}

// Collects what the worker needs, so that it need not ask the page for anything. The height comes
// from looking up the transaction now, not from the listed candy.nHeight, which may be older.
CandyClaim CandyPage::checkClaim(const CWallet& wallet, const Candy& candy)
{
    CAssetId_AssetInfo_IndexValue asset;
    Refusal::unless(GetAssetInfoByAssetId(candy.assetId, asset, false),
                    tr("Non-existent asset id"));
    Refusal::unless(!LacksNetwork(wallet), tr("Peer-to-peer functionality missing or disabled"));
    Refusal::unless(candy.candyInfo.nAmount > 0, tr("Invalid candy amount"));

    CandyClaim claim{.put = {candy.assetId, candy.outpoint, candy.candyInfo},
                     .decimals = asset.assetData.decimals};
    uint256 blockHash;
    claim.height = GetTxHeight(candy.outpoint.hash, &blockHash);
    Refusal::unless(!blockHash.IsNull(), tr("Get candy transaction height fail"));
    // The first height is included and the last is not: with 105 and 200, chain heights 105 to 199
    // pass, 104 is told how long to wait, and 200 counts as expired.
    const auto [first, last] = GetClaimHeights(claim.height, candy.candyInfo.nExpired);
    if (g_nChainHeight < first) throw Refusal{waitingText(first, g_nChainHeight)};
    // The claim stands in the next block at the earliest.
    Refusal::unless(g_nChainHeight < last, tr("Candy expired"));

    Refusal::unless(GetTotalAmountByHeight(claim.height, claim.coinsOfAll),
                    tr("get all address kova amount failed"));
    Refusal::unless(claim.coinsOfAll > 0, tr("get total kova amount failed"));
    return claim;
}

// Applies the block spacing at the claim height to all the blocks in between. For example, 90
// blocks of 60 seconds are 5400 seconds: 1 hour, and 1800 left over, which is 30 minutes. Seconds
// are dropped, so less than a minute reads as 0 hours 0 minutes.
QString CandyPage::waitingText(int64_t claimHeight, int chainHeight)
{
    const int64_t seconds =
        (claimHeight - chainHeight) * GetBlockSpacing(static_cast<int>(claimHeight));
    const int64_t hours = seconds / 3600;
    const int64_t minutes = seconds % 3600 / 60;
    if (hours == 0 && minutes != 0) return tr("Get candy need wait about %1 minutes").arg(minutes);
    if (hours != 0 && minutes == 0) return tr("Get candy need wait about %1 hours").arg(hours);
    return tr("Get candy need wait about %1 hours %2 minutes").arg(hours).arg(minutes);
}

void CandyPage::handlerGetCandyResult(const GetCandyWorker::Result& result)
{
    waitingBox->hide();
    // Copied first, since the reset destroys the stored candy. The reset also lets go of the
    // unlock context and allows the next claim.
    const Candy candy = runningClaim->candy;
    runningClaim.reset();
    // A finished claim can carry an error too, such as candy that was already picked up; it leaves
    // the list all the same. An entry that is already gone is only logged.
    if (result.finished && !RemoveFromCandyList(candy.outpoint)) {
        LogPrintMessage("erase candy not found,height:%d,assetName:%s\n", candy.nHeight,
                        candy.assetData.assetName);
    }
    updateGetCandyList();
    if (result.error.isEmpty()) {
        getForm.informOfSending();
    } else {
        getForm.warn(result.error);
    }
}
