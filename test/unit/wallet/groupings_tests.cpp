#include "wallet_fixture.h"

#include "chain/chain.h"
#include "primitives/payload_class.h"
#include "wallet/groupings.h"

namespace
{

class GroupingsTest : public WalletTest
{
protected:
    GroupingsTest()
    {
        SetArg("-keypool", "10");
        chain.Mine(3);
        for (CTxDestination& address : own) {
            CPubKey pubkey;
            EXPECT_TRUE(wallet->GetKeyFromPool(pubkey, false));
            address = pubkey.GetID();
            wallet->SetAddressBook(address, "", "receive");
        }
    }

    // A transaction in the chain's second block. Inputs name earlier transactions and outputs.
    uint256 Add(const std::vector<COutPoint>& from, const std::vector<CTxDestination>& to,
                uint32_t payloadClass = 0)
    {
        CMutableTransaction tx;
        tx.nLockTime = 0;
        for (const COutPoint& outpoint : from) tx.vin.emplace_back(outpoint, CScript() << OP_0);
        if (from.empty()) tx.vin.emplace_back(uint256S(std::to_string(++stranger)), 0);
        for (const CTxDestination& address : to) {
            tx.vout.emplace_back(COIN, GetScriptForDestination(address));
            if (payloadClass == 0) continue;
            PayloadBytes& payload = tx.vout.back().vReserve;
            payload.resize(PAYLOAD_HEADER_BYTES);
            payload[PAYLOAD_HEADER_BYTES - 4] = payloadClass & 0xFF;
            payload[PAYLOAD_HEADER_BYTES - 3] = payloadClass >> 8;
        }
        CWalletTx wtx(wallet.get(), tx);
        wtx.hashBlock = chainActive[2]->GetBlockHash();
        wtx.nIndex = 1;
        LOCK2(cs_main, wallet->cs_wallet);
        EXPECT_TRUE(wallet->AddToWallet(wtx, false, nullptr));
        return wtx.GetHash();
    }

    CTxDestination own[6];
    int stranger = 0;
};

TEST_F(GroupingsTest, BalancesAreThoseOfUnspentCoins)
{
    const uint256 first = Add({}, {own[0], own[1]});
    Add({{first, 0}}, {own[1]});
    Add({}, {own[2]}, PAYLOAD_TRANSFER_ASSET);
    Add({}, {own[3]}, PAYLOAD_COIN_REMARK);
    LOCK2(cs_main, wallet->cs_wallet);
    const std::map<CTxDestination, CAmount> expected = {
        {own[0], 0}, {own[1], 2 * COIN}, {own[3], COIN}};
    EXPECT_EQ(GetAddressBalances(*wallet), expected);
}

TEST_F(GroupingsTest, AddressesSpentTogetherBelongTogether)
{
    const uint256 a = Add({}, {own[0]});
    const uint256 b = Add({}, {own[1]});
    const uint256 c = Add({}, {own[2]});
    Add({}, {own[3]});
    Add({}, {own[4]}, PAYLOAD_TRANSFER_ASSET);
    CPubKey change;
    ASSERT_TRUE(wallet->GetKeyFromPool(change, true));  // not in the address book
    const uint256 spend = Add({{a, 0}, {b, 0}}, {CKeyID(), change.GetID()});
    Add({{spend, 1}, {c, 0}}, {CKeyID()});
    using Group = std::set<CTxDestination>;
    LOCK2(cs_main, wallet->cs_wallet);
    const std::set<Group> expected = {{own[0], own[1], own[2], change.GetID()}, {own[3]}};
    EXPECT_EQ(GetAddressGroupings(*wallet), expected);
}

}  // namespace
