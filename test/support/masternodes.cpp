#include "support/masternodes.h"

#include "chain/chain.h"
#include "connections/local.h"
#include "connections/role.h"
#include "crypto/hash.h"
#include "keys/message_signer.h"
#include "masternode/local.h"
#include "masternode/votes.h"
#include "messages/netfulfilled.h"
#include "net/netbase.h"
#include "net/timedata.h"
#include "script/standard.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "support/testpeer.h"
#include "util/tinyformat.h"

#include <algorithm>
#include <stdexcept>

namespace
{
constexpr int PING_HEIGHT = 12;
constexpr int LOCK_BLOCKS = 7 * 86400;

// The same in every run, so that ranks are too.
uint256 Derive(const std::string& purpose, size_t index)
{
    return SerializeHash(purpose + std::to_string(index));
}

CKey DeriveKey(const std::string& purpose, size_t index)
{
    const uint256 secret = Derive(purpose, index);
    CKey key;
    key.Set(secret.begin(), secret.end(), true);
    return key;
}
}  // namespace

void SetSyncStage(int stage)
{
    masternodeSync.Reset();
    while (masternodeSync.GetStage() < stage) masternodeSync.SwitchToNextStage(nullptr);
}

void ReadClocks(int64_t offset)
{
    for (int i = 0; i < 200; ++i) AddTimeData(std::to_string(i), offset);
}

CScript TestMasternode::Payee() const
{
    return GetScriptForDestination(collateralKey.GetPubKey().GetID());
}

CMasternodePing TestMasternode::Ping(int64_t offset) const
{
    CMasternodePing ping(outpoint);
    ping.sigTime += offset;
    Sign(ping);
    return ping;
}

CMasternodeBroadcast TestMasternode::Broadcast(int64_t offset) const
{
    CMasternodeBroadcast mnb(addr, outpoint, collateralKey.GetPubKey(), PubKey(), PROTOCOL_VERSION);
    mnb.sigTime += offset;
    mnb.lastPing = Ping();
    Sign(mnb);
    return mnb;
}

void TestMasternode::Sign(CMasternodePing& ping) const
{
    CMessageSigner::SignMessage(ping.GetSignedText(), ping.vchSig, key);
}

void TestMasternode::Sign(CMasternodeBroadcast& mnb) const
{
    CMessageSigner::SignMessage(mnb.GetSignedText(), mnb.vchSig, collateralKey);
}

CMasternode TestMasternode::Entry() const
{
    CMasternode entry;
    Edit([&](CMasternode& listed) { entry = listed; });
    return entry;
}

void TestMasternode::Edit(const std::function<void(CMasternode&)>& change) const
{
    LOCK2(cs_main, mnodeman.cs);
    CMasternode* entry = mnodeman.Find(outpoint);
    if (!entry) throw std::runtime_error("the masternode is not listed");
    change(*entry);
}

TestMasternodes::TestMasternodes(TestChain& chain, int count) : chain(chain)
{
    mnodeman.Clear();
    ReadClocks(0);
    if (chainActive.Height() < PING_HEIGHT) chain.Mine(PING_HEIGHT - chainActive.Height());
    SetSyncStage(MASTERNODE_SYNC_FINISHED);
    mnodeman.UpdatedBlockTip(chainActive.Tip());
    while (count-- > 0) Add();
}

TestMasternodes::~TestMasternodes()
{
    masternodeSync.Reset();
    fMasterNode = false;
    activeMasternode.Clear();
    activeMasternode.privKeyMasternode = CKey();
    activeMasternode.pubKeyMasternode = CPubKey();
    mnpayments.Clear();
    netfulfilledman.Clear();
    mnodeman.Clear();
}

TestMasternode& TestMasternodes::Make()
{
    const size_t index = all.size();
    TestMasternode& mn = all.emplace_back();
    mn.outpoint = COutPoint(Derive("transaction", index), index % 3);
    Lookup(tinyformat::format("11.0.%d.%d", index / 250, 1 + index % 250).c_str(), mn.addr, 9999,
           false);
    mn.collateralKey = DeriveKey("collateral", index);
    mn.key = DeriveKey("operator", index);
    SetCollateral(mn, Collateral(mn));
    return mn;
}

TestMasternode& TestMasternodes::Add()
{
    TestMasternode& mn = Make();
    if (!Announce(mn.Broadcast(-MN_MIN_PING_SECONDS))) throw std::runtime_error("refused");
    return mn;
}

bool TestMasternodes::Announce(const CMasternodeBroadcast& mnb)
{
    return mnodeman.CheckMnbAndUpdateMasternodeList(nullptr, mnb, nDos, connman);
}

CTxOut TestMasternodes::Collateral(const TestMasternode& mn)
{
    return CTxOut(MN_COLLATERAL_AMOUNT, mn.Payee(), LOCK_BLOCKS);
}

void TestMasternodes::SetCollateral(const TestMasternode& mn, const CTxOut& out, int height)
{
    LOCK(cs_main);
    auto coins = pcoinsTip->ModifyCoins(mn.outpoint.hash);
    coins->nHeight = height;
    coins->nVersion = CTransaction::CURRENT_VERSION;
    if (coins->vout.size() <= mn.outpoint.n) coins->vout.resize(mn.outpoint.n + 1);
    coins->vout[mn.outpoint.n] = out;
}

void TestMasternodes::Spend(const TestMasternode& mn)
{
    {
        LOCK(cs_main);
        pcoinsTip->ModifyCoins(mn.outpoint.hash)->Spend(mn.outpoint.n);
    }
    chain.Mine();
}

CTransaction TestMasternodes::TakeBack(const TestMasternode& mn)
{
    // Longer than any lock may be, which therefore locks nothing.
    SetCollateral(mn, CTxOut(MN_COLLATERAL_AMOUNT, chain.script, 240 * LOCK_BLOCKS));
    CMutableTransaction tx;
    tx.vin.emplace_back(mn.outpoint.hash, mn.outpoint.n);
    tx.vout.emplace_back(COIN, chain.script);
    return chain.Sign(tx);
}

void TestMasternodes::RunAs(TestMasternode& mn, CConnman& manager)
{
    // A masternode proves that it can be reached by connecting to itself.
    ownAddress = std::make_unique<TestListener>();
    mn.addr = ownAddress->address;
    mn.Edit([&](CMasternode& entry) { entry.addr = mn.addr; });
    {
        LOCK(cs_mapLocalHost);
        mapLocalHost[mn.addr] = {LOCAL_MANUAL, mn.addr.GetPort()};
    }
    const bool listened = fListen.exchange(true);
    fMasterNode = true;
    activeMasternode.Clear();
    activeMasternode.privKeyMasternode = mn.key;
    activeMasternode.pubKeyMasternode = mn.PubKey();
    activeMasternode.ManageState(manager);
    fListen = listened;
    RemoveLocal(mn.addr);
    if (activeMasternode.GetCollateralOutpoint() != mn.outpoint) {
        throw std::runtime_error("not started: " + activeMasternode.GetStatus());
    }
}

TestMasternode& TestMasternodes::AtRank(int rank, int height, int minProtocol)
{
    CMasternodeMan::rank_pair_vec_t ranks;
    mnodeman.GetMasternodeRanks(ranks, height, minProtocol);
    return *std::ranges::find(all, ranks.at(rank - 1).second.vin.prevout,
                              &TestMasternode::outpoint);
}
