/*
 * Builds asset and application transactions on a test chain, ready for tests to alter. The
 * constructor mines coins and splits them into lists, from which the drafts take their inputs.
 * Drafts are laid out by Begin, or by Move when an asset output is spent; Finish then writes
 * header and record into the first output, and Sign comes last because signatures cover the
 * outputs. Check and CheckAt apply the rules without sending anything, while ExpectBadBlock
 * submits a whole block. An asset output has to be in a block before a draft can spend it, as its
 * contents are read from the chain's coins.
 */
#include "app_chain.h"

#include "consensus/chainrules.h"
#include "consensus/validation_state.h"
#include "keys/address.h"
#include "mempool/txmempool.h"
#include "payload/names.h"
#include "script/sign.h"
#include "script/standard.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "storage/outputs.h"
#include "support/chainstate.h"
#include "validation/inputs.h"

namespace
{
// These coinbases together have to cover 25 * 502 + 50 + 50 = 12650 coins; what they hold beyond
// that is the fee of the funding transaction.
constexpr int FUNDED_BLOCKS = 30;
// Pays the burn of 500 coins and the half coin that Begin gives back, which leaves 1.5 for the
// first output and the fee.
constexpr CAmount FORTUNE = 502 * COIN;

// An output whose vReserve still equals that of a fresh CTxOut counts as untouched and gets the
// payload. Tests that plant an unreadable payload rely on the other case.
CTransaction WithPayload(CMutableTransaction tx, std::vector<unsigned char> payload)
{
    // A payload that the test has set stays.
    if (tx.vout[0].vReserve == CTxOut(0, CScript()).vReserve) {
        tx.vout[0].vReserve = std::move(payload);
    }
    return tx;
}

COutPoint TakeLast(std::vector<COutPoint>& outpoints)
{
    // On an empty list size() - 1 wraps to a huge index and at() throws, so a test that asks for
    // too many outputs stops here.
    const COutPoint last = outpoints.at(outpoints.size() - 1);
    outpoints.pop_back();
    return last;
}
}  // namespace

CTransaction Finish(Draft<CAppData> draft)
{
    // Header and record are serialised only now, so a test may change them until this call. The
    // administrator's address is passed on its own and can be made to disagree with the outputs.
    return WithPayload(draft.tx, FillRegisterData(draft.admin, draft.header, draft.record));
}

CTransaction Finish(Draft<CAuthData> draft)
{
    return WithPayload(draft.tx, FillAuthData(draft.admin, draft.header, draft.record));
}

CTransaction Finish(Draft<CExtendData> draft)
{
    return WithPayload(draft.tx, FillExtendData(draft.header, draft.record));
}

CTransaction Finish(Draft<CAssetData> draft)
{
    return WithPayload(draft.tx, FillIssueData(draft.header, draft.record));
}

CTransaction Finish(Draft<CCommonData> draft)
{
    return WithPayload(draft.tx, FillCommonData(draft.header, draft.record));
}

CTransaction Finish(Draft<CPutCandyData> draft)
{
    return WithPayload(draft.tx, FillPutCandyData(draft.header, draft.record));
}

CTransaction Finish(Draft<CGetCandyData> draft)
{
    return WithPayload(draft.tx, FillGetCandyData(draft.header, draft.record));
}

AppChain::User::User(unsigned char secret)
{
    // One repeated byte gives the same key, script and address in every run.
    const std::vector<unsigned char> bytes(CKey::SIZE, secret);
    key.Set(bytes.begin(), bytes.end(), true);
    const CKeyID id = key.GetPubKey().GetID();
    script = GetScriptForDestination(id);
    address = CQuenaryAddress(id).ToString();
}

// The heights are declared before the chain, so they are in force when it is built and outlive it.
AppChain::AppChain() : heights(MinedHeights())
{
    chain.keys.AddKey(other.key);
    // The extra 100 blocks bury the last coinbase that is spent below, since coinbase outputs have
    // to mature first.
    chain.Mine(100 + FUNDED_BLOCKS);
    CMutableTransaction funds;
    for (int height = 1; height <= FUNDED_BLOCKS; ++height) {
        funds.vin.emplace_back(chain.Coinbase(height).GetHash(), 0);
    }
    const auto fund = [&](int count, const CTxOut& out) {
        for (int i = 0; i < count; ++i) funds.vout.push_back(out);
    };
    fund(25, CoinsTo(admin, FORTUNE));
    fund(50, CoinsTo(admin, COIN));
    fund(50, CoinsTo(other, COIN));
    const CTransaction tx = Sign(funds);
    chain.Mine(1, {tx});
    // Follows the order of the fund calls: outputs 0 to 24 are fortunes, 25 to 74 the
    // administrator's coins, 75 to 124 the other user's. Changed counts there need changed bounds
    // here.
    for (uint32_t n = 0; n < tx.vout.size(); ++n) {
        (n < 25 ? fortunes : n < 75 ? adminCoins : otherCoins).emplace_back(tx.GetHash(), n);
    }
}

COutPoint AppChain::Fortune()
{
    return TakeLast(fortunes);
}

COutPoint AppChain::Coin(const User& user)
{
    // Compares object addresses, so a copy of the administrator would be given the other user's
    // coins.
    return TakeLast(&user == &admin ? adminCoins : otherCoins);
}

// Fixes the layout that tests index into: input 0 is the given outpoint, output 0 carries the
// record and output 1 returns half a coin to the administrator, whoever pays. Callers append from
// output 2 on.
template <typename Record>
Draft<Record> AppChain::Begin(const uint256& appId, uint32_t payloadClass, Record record,
                              const COutPoint& from, CTxOut out)
{
    Draft<Record> draft{{g_nAppHeaderVersion, appId, payloadClass}, std::move(record), {}, {}};
    draft.admin = admin.address;
    draft.tx.vin.emplace_back(from);
    draft.tx.vout.push_back(std::move(out));
    draft.tx.vout.push_back(CoinsTo(admin, COIN / 2));
    return draft;
}

Draft<CAppData> AppChain::Register(const std::string& name)
{
    const CAppData app{name, "Keeps notes", 2, "Somebody", "", "", ""};
    // The id comes from the record. A test that changes the record has to set header.appId again,
    // or the two conflict.
    auto draft =
        Begin(app.GetId(), PAYLOAD_REGISTER_APP, app, Fortune(), CoinsTo(admin, APP_OUT_VALUE));
    draft.tx.vout.push_back(To(OnSelectedNetwork(g_strCancelledKovaAddress), 500 * COIN));
    return draft;
}

Draft<CAuthData> AppChain::SetAuthority(const uint256& appId, uint32_t auth,
                                        const std::string& user, bool grant)
{
    // The set type must agree with the payload class: 1 goes with adding, 2 with deleting.
    return Begin(appId, grant ? PAYLOAD_ADD_AUTH : PAYLOAD_DELETE_AUTH,
                 CAuthData{uint8_t(grant ? 1 : 2), user, auth}, Coin(admin),
                 CoinsTo(admin, APP_OUT_VALUE));
}

Draft<CExtendData> AppChain::Extend(const uint256& appId, uint32_t auth, const User& user)
{
    return Begin(appId, PAYLOAD_EXTEND_DATA, CExtendData{auth, "a note"}, Coin(user),
                 CoinsTo(user, APP_OUT_VALUE));
}

Draft<CAssetData> AppChain::Issue(const std::string& name, bool withCandy)
{
    CAssetData asset{name, name + " Share", "Shares", "share", 100000000, 50000000, 50000000, 4,
                     true, false,           0,        0,       "first"};
    if (withCandy) {
        asset.payCandy = true;
        asset.candyAmount = 10000000;
        asset.candyExpired = 1;
        // The candy is taken out of the first output, so that output and the candy output together
        // still carry the amount issued without candy.
        asset.firstActualAmount -= asset.candyAmount;
    }
    const uint256 appId = uint256S(g_strKovaAssetId);
    auto draft = Begin(appId, PAYLOAD_ISSUE_ASSET, asset, Fortune(),
                       CoinsTo(admin, asset.firstActualAmount));
    draft.tx.vout.push_back(To(OnSelectedNetwork(g_strCancelledKovaAddress), 500 * COIN));
    if (withCandy) {
        CTxOut put = To(OnSelectedNetwork(g_strPutCandyAddress), asset.candyAmount);
        // Takes the id from the record as it is now, after the candy fields are set; a later
        // change to draft.record does not reach this payload.
        put.vReserve = FillPutCandyData({g_nAppHeaderVersion, appId, PAYLOAD_PUT_CANDY},
                                        {asset.GetId(), asset.candyAmount, 1, ""});
        draft.tx.vout.push_back(put);
    }
    return draft;
}

template <typename Record>
Draft<Record> AppChain::Move(uint32_t payloadClass, Record record, const COutPoint& from,
                             CTxOut out)
{
    auto draft =
        Begin(uint256S(g_strKovaAssetId), payloadClass, std::move(record), from, std::move(out));
    // Pays for output 1 and the fee, as input 0 brings asset units.
    draft.tx.vin.emplace_back(Coin(admin));
    const CAmount held = pcoinsTip->AccessCoins(from.hash)->vout[from.n].nValue;
    const CAmount rest = held - draft.tx.vout[0].nValue;
    // Moving 10 of 50000000 units leaves 49999990 for output 2. An exact spend gets no change
    // output, and neither does an amount above what is held, which leaves a draft that spends too
    // much.
    if (rest > 0) draft.tx.vout.push_back(AssetChange(draft.record.assetId, rest));
    return draft;
}

// The asset of an output in the chain.
static uint256 AssetOf(const COutPoint& outpoint)
{
    CAppHeader header;
    std::vector<unsigned char> message;
    CAssetData issue;
    CCommonData data;
    ParseReserve(pcoinsTip->AccessCoins(outpoint.hash)->vout[outpoint.n].vReserve, header, message);
    // Transfers and change name their asset in the common data. An issue does not: when that parse
    // fails, the comma expression reads the issue record first and then derives the id from it.
    return ParseCommonData(message, data) ? data.assetId
                                          : (ParseIssueData(message, issue), issue.GetId());
}

Draft<CCommonData> AppChain::Transfer(const COutPoint& from, CAmount amount, const User& to)
{
    return Move(PAYLOAD_TRANSFER_ASSET, CCommonData{AssetOf(from), amount, ""}, from,
                CoinsTo(to, amount));
}

Draft<CCommonData> AppChain::Destroy(const COutPoint& from, CAmount amount)
{
    return Move(PAYLOAD_DESTROY_ASSET, CCommonData{AssetOf(from), amount, ""}, from,
                To(OnSelectedNetwork(g_strCancelledAssetAddress), amount));
}

Draft<CPutCandyData> AppChain::PutCandy(const COutPoint& from, CAmount amount)
{
    return Move(PAYLOAD_PUT_CANDY, CPutCandyData{AssetOf(from), amount, 1, ""}, from,
                To(OnSelectedNetwork(g_strPutCandyAddress), amount));
}

Draft<CCommonData> AppChain::AddIssue(const uint256& assetId, CAmount amount)
{
    // Uses Begin and not Move because the units are new: no asset output is spent and there is no
    // change.
    return Begin(uint256S(g_strKovaAssetId), PAYLOAD_ADD_ISSUE, CCommonData{assetId, amount, ""},
                 Coin(admin), CoinsTo(admin, amount));
}

Draft<CGetCandyData> AppChain::GetCandy(const COutPoint& put, CAmount amount, const User& user)
{
    CPutCandyData record;
    CAppHeader header;
    std::vector<unsigned char> message;
    ParseReserve(pcoinsTip->AccessCoins(put.hash)->vout[put.n].vReserve, header, message);
    ParsePutCandyData(message, record);
    auto draft =
        Begin(uint256S(g_strKovaAssetId), PAYLOAD_GET_CANDY,
              CGetCandyData{record.assetId, amount, ""}, Coin(user), CoinsTo(user, amount));
    // The put comes second, behind the coin that pays, and Sign leaves this input without a
    // signature.
    draft.tx.vin.emplace_back(put);
    return draft;
}

std::string AppChain::Check(const CTransaction& tx, bool inPool) const
{
    LOCK(cs_main);
    // Lays the pool over the chain, so inputs may come from waiting transactions, even when the
    // rules for a block are asked for.
    CCoinsViewMemPool poolView(pcoinsTip.get(), mempool);
    const CCoinsViewCache view(&poolView);
    CValidationState state;
    CPayloadsSoFar soFar;
    const bool passed =
        CheckAppTransaction(tx, state, view, soFar, chainActive.Height() + 1, inPool);
    EXPECT_EQ(passed, state.IsValid());
    int score = 0;
    // Gives, for instance, "50 register_app: need cancel kova", the form that the expected
    // outcomes are written in.
    return state.IsInvalid(score) ? std::to_string(score) + " " + state.GetRejectReason() : "";
}

std::string AppChain::CheckAt(const CTransaction& tx, int height) const
{
    LOCK(cs_main);
    CValidationState state;
    CPayloadsSoFar soFar;
    // Looks at the chain's coins alone, so the inputs have to be confirmed.
    CheckAppTransaction(tx, state, *pcoinsTip, soFar, height, false);
    return state.GetRejectReason();
}

CTransaction AppChain::Sign(const CTransaction& tx) const
{
    LOCK(cs_main);
    CCoinsViewMemPool poolView(pcoinsTip.get(), mempool);
    const CCoinsViewCache view(&poolView);
    CMutableTransaction result(tx);
    for (unsigned int i = 0; i < tx.vin.size(); ++i) {
        if (IsCandyClaim(tx.vin[i], view)) continue;
        // Hashes the unsigned tx and stores the script in result. SIGHASH_ALL covers all outputs,
        // so any change to them after this needs new signatures.
        const TransactionSignatureCreator creator(&chain.keys, &tx, i, SIGHASH_ALL);
        EXPECT_TRUE(ProduceSignature(creator, view.GetOutputFor(tx.vin[i]).scriptPubKey,
                                     result.vin[i].scriptSig));
    }
    return result;
}

void AppChain::ExpectBadBlock(const std::vector<CTransaction>& txs, const std::string& reason)
{
    // Taken before the block is built and compared afterwards, so a refusal that leaves a partial
    // change behind fails the test.
    const ChainState before = ChainState::Now();
    EXPECT_FALSE(chain.Submit(chain.MakeBlock(txs)));
    EXPECT_THAT(chain.RejectReason(), testing::StartsWith(reason));
    EXPECT_EQ(ChainState::Now(), before);
}

CTxOut AppChain::AssetChange(const uint256& assetId, CAmount amount) const
{
    CTxOut out = CoinsTo(admin, amount);
    // The payload marks the amount as units of the asset; without it this would be a plain payment
    // of coins.
    out.vReserve =
        FillCommonData({g_nAppHeaderVersion, uint256S(g_strKovaAssetId), PAYLOAD_CHANGE_ASSET},
                       {assetId, amount, ""});
    return out;
}

CTxOut AppChain::To(const std::string& address, CAmount amount)
{
    return {amount, GetScriptForDestination(CQuenaryAddress(address).Get())};
}
