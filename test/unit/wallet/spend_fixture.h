#pragma once

#include "wallet_fixture.h"

#include "chain/chain.h"
#include "chain/synchooks.h"
#include "consensus/chainparams.h"
#include "consensus/validation_state.h"
#include "masternode/sync.h"
#include "payload/names.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "util/random.h"
#include "validation/activate.h"

#include <vector>

// A wallet that can pay: the chain counts as synchronised, and its first coins can be spent.
class SpendTest : public WalletTest
{
protected:
    SpendTest()
    {
        while (!IsBlockchainSynced()) masternodeSync.SwitchToNextStage(nullptr);
        EXPECT_TRUE(wallet->TopUpKeyPool());
        wallet->SetBroadcastTransactions(true);
        chain.Mine(110);
        mine = NewScript();
    }
    ~SpendTest() override { masternodeSync.Reset(); }

    // Foreign coins become outputs of the wallet, one for each amount.
    CTransaction Payment(const std::vector<CAmount>& amounts) { return Payment(amounts, mine); }
    CTransaction Payment(const std::vector<CAmount>& amounts, const CScript& to)
    {
        CMutableTransaction tx(chain.Spend(chain.Coinbase(++nSpent)));
        for (const CAmount amount : amounts) {
            tx.vout[0].nValue -= amount;
            tx.vout.emplace_back(amount, to);
        }
        return chain.Sign(tx);
    }
    CTransaction Fund(const std::vector<CAmount>& amounts)
    {
        const CTransaction tx = Payment(amounts);
        chain.Mine(1, {tx});
        return tx;
    }

    // Puts a transaction into the wallet that no rule has looked at, as if the tip's block held it;
    // or as unconfirmed.
    const CWalletTx& Insert(const std::vector<CTxOut>& outputs,
                            const std::vector<CTxIn>& inputs = {}, bool confirmed = true)
    {
        LOCK2(cs_main, wallet->cs_wallet);
        CMutableTransaction tx;
        tx.vin = inputs;
        if (inputs.empty()) tx.vin.emplace_back(GetRandHash(), 0);
        tx.vout = outputs;
        CWalletTx wtx(wallet.get(), tx);
        if (confirmed) {
            wtx.hashBlock = chainActive.Tip()->GetBlockHash();
            wtx.nIndex = 1;
        }
        EXPECT_TRUE(wallet->AddToWallet(wtx, false, nullptr));
        return wallet->mapWallet.at(wtx.GetHash());
    }
    CTxOut Coins(CAmount amount, int64_t unlockHeight = 0) const
    {
        return CTxOut(amount, mine, unlockHeight);
    }
    CTxOut Units(CAmount amount, const uint256& asset,
                 PayloadClass code = PAYLOAD_TRANSFER_ASSET) const
    {
        CTxOut out(amount, mine);
        const CAppHeader header = {g_nAppHeaderVersion, uint256S(g_strKovaAssetId),
                                   static_cast<uint32_t>(code)};
        out.vReserve = code == PAYLOAD_GET_CANDY ? FillGetCandyData(header, {asset, amount, ""})
                                                 : FillCommonData(header, {asset, amount, ""});
        return out;
    }

    static void Disconnect(int height)
    {
        CValidationState state;
        LOCK(cs_main);
        ASSERT_TRUE(InvalidateBlock(state, Params().GetConsensus(), chainActive[height]));
    }

    CScript mine;  // a key of the wallet
    int nSpent = 0;
};
