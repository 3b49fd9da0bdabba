/*
 * Carries out a claim that the page has already checked. claimShares finds the wallet's shares of
 * the candy and sends the payments for them one after another, stopping at the first that fails.
 * doGetCandy wraps it and turns exceptions into a result, so that the page always gets an answer.
 */
#include "qt/pages/candy/getcandyworker.h"

#include "qt/dialogs/payloadform.h"
#include "util/log.h"
#include "wallet/spend/candyclaim.h"

#include <exception>

GetCandyWorker::Result GetCandyWorker::doGetCandy(CWallet& wallet, const CandyClaim& claim)
{
    try {
        return claimShares(wallet, claim);
    } catch (const std::exception& e) {
        LogPrintError("qt-getcandy: %s", e.what());
        // Finished stays false here, so the page keeps the candy in its list for another try.
        return {failure()};
    }
}

GetCandyWorker::Result GetCandyWorker::claimShares(CWallet& wallet, const CandyClaim& claim)
{
    const CandyShares shares = FindShares(claim, GetWalletAddresses(wallet), "qt-getcandy");
    if (shares.outcome == CandyShares::CLAIMED_UNREADABLE) {
        return {tr("Failed to get the number of candy already received")};
    }
    // An error with finished set: the user sees the text, and the page drops the candy from the
    // list.
    if (shares.outcome == CandyShares::PICKED_UP) return {tr("The candy has been picked up"), true};
    if (shares.recipients.empty()) {
        if (shares.claimedBefore) return {tr("You have gotten this candy"), true};
        return {tr("Invalid candy")};
    }
    for (const PayloadPayment& payment : MakeClaims(claim.put, shares.recipients)) {
        const PayloadResult result = SendPayload(wallet, payment);
        if (!result.sent) return {PayloadForm::describeFailure(result, failure())};
    }
    return {{}, true};
}

QString GetCandyWorker::failure()
{
    return tr("Get candy failed, please check your wallet and try again later!");
}
