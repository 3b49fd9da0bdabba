#include <gmock/gmock.h>

#include "chain/chain.h"
#include "chain_commands.h"
#include "connections/connman.h"
#include "keys/address.h"
#include "keys/key.h"
#include "mempool/txmempool.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "rpc/json/txjson.h"
#include "rpc/util.h"
#include "script/hex_text.h"
#include "script/standard.h"
#include "storage/databases.h"
#include "util/strencodings.h"
#include "validation/disk/flush.h"

namespace
{
CKey TestKey(unsigned char number)
{
    const std::vector<unsigned char> secret(CKey::SIZE, number);
    CKey key;
    key.Set(secret.begin(), secret.end(), true);
    return key;
}

std::string AddressOf(const CTxDestination& destination)
{
    return CQuenaryAddress(destination).ToString();
}

class TransactionCommands : public CommandTest
{
protected:
    TransactionCommands() { g_connman = std::make_unique<CConnman>(); }
    ~TransactionCommands()
    {
        g_connman.reset();
        mempool.clear();
    }

    static std::string Hex(const CTransaction& tx) { return '"' + EncodeHexTx(tx) + '"'; }
    static UniValue Decode(const CTransaction& tx) { return Run("decoderawtransaction", Hex(tx)); }

    // A transaction with one output of an asset, known to the pool. It spends the coinbase.
    CTransaction IssueAsset(const CAssetData& asset)
    {
        CMutableTransaction tx(chain.Spend(chain.Coinbase(1)));
        tx.vout[0].nValue = 123456789;
        tx.vout[0].vReserve = FillIssueData(Header(PAYLOAD_ISSUE_ASSET), asset);
        const CTransaction issue = chain.Sign(tx);
        chain.ForceIntoPool(issue);
        LOCK(mempool.cs_pool);
        mempool.addIndexes(*mempool.mapTx.find(issue.GetHash()), *pcoinsTip);
        return issue;
    }
    static CAppHeader Header(uint32_t payloadClass) { return {1, uint256S("a"), payloadClass}; }
};

TEST_F(TransactionCommands, CoinsInAndOut)
{
    chain.Mine(101);
    const CTransaction coinbase = chain.Coinbase(1);
    const CTransaction tx = chain.Spend(coinbase);
    const UniValue json = Decode(tx);
    EXPECT_EQ(Keys(json), "txid size version locktime vin vout ");
    EXPECT_EQ(json["size"].get_int(), int(tx.GetTotalSize()));
    EXPECT_EQ(Keys(json["vin"][0]), "txid vout scriptSig is_asset sequence ");
    EXPECT_EQ(Keys(json["vout"][0]),
              "value valueSat n scriptPubKey unlockedHeight reserve txType ");
    EXPECT_EQ(Keys(json["vout"][0]["scriptPubKey"]), "asm hex reqSigs type addresses ");
    EXPECT_EQ(json["vout"][0]["txType"].get_int(), 1);

    const UniValue mined = Run("getrawtransaction", Quote(coinbase.GetHash()) + ",1");
    EXPECT_EQ(Keys(mined),
              "hex txid size version locktime vin vout blockhash height confirmations time "
              "blocktime ");
    EXPECT_EQ(Keys(mined["vin"][0]), "coinbase sequence ");
    EXPECT_EQ(mined["confirmations"].get_int(), 101);

    CMutableTransaction old(tx);
    old.nVersion = 100;
    EXPECT_EQ(Keys(Decode(CTransaction(old))["vout"][0]), "value valueSat n scriptPubKey txType ");

    UniValue unknown(UniValue::VOBJ);
    TxToJSON(tx, uint256S("77"), unknown);
    EXPECT_EQ(Keys(unknown), "txid size version locktime vin vout blockhash ");
    chain.Mine(1);
    const CBlockIndex* stale = chain.MineOn(chainActive[100], 1);
    UniValue lost(UniValue::VOBJ);
    TxToJSON(tx, stale->GetBlockHash(), lost);
    EXPECT_EQ(lost["height"].get_int(), -1);
    EXPECT_EQ(lost["confirmations"].get_int(), 0);
    EXPECT_FALSE(lost.exists("time"));
}

TEST_F(TransactionCommands, AssetsHaveTheirOwnDecimals)
{
    chain.Mine(101);
    CAssetData asset;
    asset.shortName = "LEAF";
    asset.decimals = 4;
    const CTransaction issue = IssueAsset(asset);
    const std::string id = asset.GetId().GetHex();
    const UniValue issued = Decode(issue)["vout"][0];
    EXPECT_EQ(issued["value"].get_str(), "12345.6789");
    EXPECT_EQ(issued["txType"].get_int(), 2);
    EXPECT_EQ(issued["assetId"].get_str(), id);

    CMutableTransaction tx;
    tx.vin.emplace_back(issue.GetHash(), 0);
    const auto add = [&](std::vector<unsigned char> payload, CScript script) {
        tx.vout.emplace_back(123456789, script);
        tx.vout.back().vReserve = std::move(payload);
    };
    const auto transfer = [](const uint256& assetId) {
        return FillCommonData(Header(PAYLOAD_TRANSFER_ASSET), {assetId, 123456789, ""});
    };
    add(transfer(asset.GetId()), chain.script);
    add(transfer(uint256S("b")), chain.script);            // 1: an unknown asset
    add(transfer(asset.GetId()), CScript() << OP_RETURN);  // 2: to no address
    add(transfer(asset.GetId()), chain.script);            // 3: no message
    tx.vout[3].vReserve.resize(PAYLOAD_HEADER_BYTES);
    add(FillRegisterData("", Header(PAYLOAD_REGISTER_APP), {}), chain.script);  // 4
    add(FillTransferKovaData(Header(PAYLOAD_COIN_REMARK), {"hi"}), chain.script);
    const UniValue json = Decode(tx);
    std::string outputs;
    for (const UniValue& out : json["vout"].getValues()) {
        outputs += out["n"].getValStr() + " " + out["txType"].getValStr() + " " +
                   out["value"].write() + "; ";
    }
    EXPECT_EQ(outputs, "0 2 \"12345.6789\"; 3 2 null; 4 3 1.23456789; 5 1 1.23456789; ");
    EXPECT_EQ(json["vout"][1]["assetId"].get_str(), uint256().GetHex());
    EXPECT_EQ(json["vout"][2]["appId"].get_str(), uint256S("a").GetHex());
    EXPECT_TRUE(json["vin"][0]["is_asset"].get_bool()) << "though it waits for its block";
    const UniValue unspent = Run("gettxout", Quote(issue.GetHash()) + ",0");
    EXPECT_EQ(unspent["value"].get_str(), "12345.6789");
    EXPECT_EQ(unspent["assetId"].get_str(), id);
}

TEST_F(TransactionCommands, OnlyCoinsThatCanBeSpentAreAValue)
{
    chain.Mine(101);
    CMutableTransaction tx(chain.Spend(chain.Coinbase(1), 100000, 0, 3));
    tx.vout[0].vReserve = FillTransferKovaData(Header(301), {"no rule knows this class"});
    tx.vout[1].vReserve = tx.vout[0].vReserve;
    tx.vout[1].vReserve.resize(PAYLOAD_HEADER_BYTES);
    tx.vout[2].vReserve = FillRegisterData("", Header(PAYLOAD_REGISTER_APP), {});
    tx.vout[2].vReserve.resize(PAYLOAD_HEADER_BYTES);
    const std::string amount = ValueFromAmount(tx.vout[0].nValue).write();
    const CTransaction sent = chain.Sign(tx);
    ASSERT_TRUE(chain.Send(sent)) << chain.RejectReason();

    const UniValue before = Run("gettxoutsetinfo")["total_amount"];
    const UniValue outputs = Decode(sent)["vout"];
    ASSERT_EQ(outputs.size(), 3u);
    for (int n = 0; n < 3; ++n) {
        const bool lost = n == 0;
        const std::string outpoint = Quote(sent.GetHash()) + "," + std::to_string(n);
        for (const UniValue& out : {outputs[n], Run("gettxout", outpoint)}) {
            EXPECT_EQ(out["value"].write(), lost ? "0.00000000" : amount) << n;
            EXPECT_EQ(out["unspendable"].write(), lost ? amount : "null") << n;
            EXPECT_EQ(out["txType"].get_int(), 1) << n;
        }
        EXPECT_EQ(outputs[n]["valueSat"].get_int64(), lost ? 0 : tx.vout[n].nValue);
    }
    chain.Mine(1, {sent});
    const UniValue after = Run("gettxoutsetinfo")["total_amount"];
    const CAmount subsidy = chain.Coinbase(102).vout[0].nValue;
    EXPECT_EQ(AmountFromValue(after) - AmountFromValue(before),
              subsidy - chain.Coinbase(1).vout[0].nValue + 2 * tx.vout[0].nValue);
}

TEST_F(TransactionCommands, SpendersAreShownWithTheIndex)
{
    fSpentIndex = true;
    chain.Mine(101);
    const CTransaction coinbase = chain.Coinbase(1);
    const CTransaction tx = chain.Spend(coinbase);
    ASSERT_TRUE(chain.Send(tx)) << chain.RejectReason();
    const std::string outpoint = "{\"txid\":" + Quote(coinbase.GetHash()) + ",\"index\":0}";
    EXPECT_EQ(Call("getspentinfo", outpoint),
              "{\"txid\":" + Quote(tx.GetHash()) + ",\"index\":0,\"height\":-1}");
    chain.Mine(1, {tx});
    EXPECT_EQ(Run("getspentinfo", outpoint)["height"].get_int(), 102);
    const UniValue in = Decode(tx)["vin"][0];
    EXPECT_EQ(Keys(in), "txid vout scriptSig is_asset value valueSat address sequence ");
    EXPECT_EQ(in["valueSat"].get_int64(), coinbase.vout[0].nValue);
    EXPECT_EQ(Decode(coinbase)["vout"][0]["spentTxId"].get_str(), tx.GetHash().GetHex());
    fSpentIndex = false;
    EXPECT_EQ(Call("getspentinfo", outpoint), "-5 Unable to get spent info");
}

TEST_F(TransactionCommands, TransactionsAreMadeSignedAndSent)
{
    chain.Mine(101);
    const CTransaction coinbase = chain.Coinbase(1);
    const std::string input = "[{\"txid\":" + Quote(coinbase.GetHash()) + ",\"vout\":0}]";
    const std::string to = AddressOf(TestKey(2).GetPubKey().GetID());
    const std::string hex =
        Run("createrawtransaction", input + ",{\"" + to + "\":10,\"data\":\"0102\"},7").get_str();
    CTransaction made;
    ASSERT_TRUE(DecodeHexTx(made, hex));
    EXPECT_EQ(made.nVersion, 103);
    EXPECT_EQ(made.vin[0].nSequence, 0xFFFFFFFE);
    EXPECT_EQ(made.vout[0].nValue, 10 * COIN);
    EXPECT_EQ(made.vout[1].scriptPubKey, CScript() << OP_RETURN << ParseHex("0102"));

    EXPECT_EQ(Run("signrawtransaction", '"' + hex + '"')["errors"][0]["error"].get_str(),
              "Operation not valid with the current stack size");
    const std::string secret = CQuenarySecret(TestKey(1)).ToString();
    const std::string keys = "\"" + hex + "\",null,[\"" + secret + "\"]";
    const UniValue done = Run("signrawtransaction", keys);
    EXPECT_EQ(Keys(done), "hex complete ");
    const std::string ready = '"' + done["hex"].get_str() + '"';
    EXPECT_THAT(Call("sendrawtransaction", ready),
                testing::StartsWith("-26 256: absurdly-high-fee"));
    const std::string txid = Run("sendrawtransaction", ready + ",true").get_str();
    EXPECT_EQ(Call("getrawmempool"), "[\"" + txid + "\"]");
    EXPECT_EQ(Run("sendrawtransaction", ready + ",false,true").get_str(), txid) << "once more";

    CTransaction tx;
    ASSERT_TRUE(DecodeHexTx(tx, done["hex"].get_str()));
    chain.Mine(7, {tx});
    EXPECT_EQ(Call("sendrawtransaction", ready + ",true,true"),
              "-27 transaction already in block chain");
}

TEST_F(TransactionCommands, SeveralSignersShareATransaction)
{
    std::vector<CPubKey> pubkeys;
    std::string secrets[2];
    for (int i = 0; i < 2; ++i) {
        pubkeys.push_back(TestKey(i + 2).GetPubKey());
        secrets[i] = "[\"" + CQuenarySecret(TestKey(i + 2)).ToString() + "\"]";
    }
    const CScript redeem = GetScriptForMultisig(2, pubkeys);
    CMutableTransaction tx;
    tx.vin.emplace_back(uint256S("77"), 2147483647);
    tx.vout.emplace_back(COIN, chain.script);
    const std::string hex = EncodeHexTx(tx);
    const std::string spent = ",[{\"txid\":\"77\",\"vout\":2147483647,\"scriptPubKey\":\"" +
                              HexStr(GetScriptForDestination(CScriptID(redeem))) +
                              "\",\"redeemScript\":\"" + HexStr(redeem) + "\"}],";
    const UniValue first = Run("signrawtransaction", "\"" + hex + "\"" + spent + secrets[0]);
    const UniValue second = Run("signrawtransaction", "\"" + hex + "\"" + spent + secrets[1]);
    EXPECT_FALSE(first["complete"].get_bool());
    EXPECT_EQ(Keys(first["errors"][0]), "txid vout scriptSig sequence error ");
    const UniValue joined =
        Run("signrawtransaction",
            "\"" + first["hex"].get_str() + second["hex"].get_str() + "\"" + spent + "[]");
    EXPECT_TRUE(joined["complete"].get_bool()) << joined.write();
}

TEST_F(TransactionCommands, Errors)
{
    chain.Mine(1);
    const std::string hex = Hex(chain.Coinbase(1));
    const std::string address = AddressOf(TestKey(1).GetPubKey().GetID());
    const std::string txid = Quote(chain.Coinbase(1).GetHash());
    const std::string zero(64, '0');
    const CallCase cases[] = {
        {"getrawtransaction", "\"zz\"", "-8 parameter 1 must be hexadecimal string (not 'zz')"},
        {"getrawtransaction", txid + ",true", "-1 JSON value is not an integer as expected"},
        {"getrawtransaction", "\"77\"", "-5 No information available about transaction"},
        {"getrawtransaction", txid, hex},
        {"decoderawtransaction", "\"\"", "-22 TX decode failed"},
        {"decoderawtransaction", "\"0\"", "-22 TX decode failed"},
        {"decoderawtransaction", "5", "-3 Expected type string, got number"},
        {"decodescript", "\"x\"", "-8 argument must be hexadecimal string (not 'x')"},
        {"createrawtransaction", "null,{}",
         "-8 Invalid parameter, arguments 1 and 2 must be non-null"},
        {"createrawtransaction", "[],{},4294967296", "-8 Invalid parameter, locktime out of range"},
        {"createrawtransaction", "[],{},-1", "-8 Invalid parameter, locktime out of range"},
        {"createrawtransaction", "[1],{}", "-1 JSON value is not an object as expected"},
        {"createrawtransaction", R"([{"txid":"77"}],{})", "-8 Invalid parameter, missing vout key"},
        {"createrawtransaction", R"([{"txid":"77","vout":-1}],{})",
         "-8 Invalid parameter, vout must be positive"},
        {"createrawtransaction", R"([],{"data":"x"})",
         "-8 Data must be hexadecimal string (not 'x')"},
        {"createrawtransaction", R"([],{"me":1})", "-5 Invalid Kova address: me"},
        {"createrawtransaction", "[],{\"" + address + "\":1,\"" + address + "\":2}",
         "-8 Invalid parameter, duplicated address: " + address},
        {"createrawtransaction", "[],{\"" + address + "\":37000000.1}",
         "-3 Kova amount out of range"},
        {"signrawtransaction", "\"00\"", "-22 TX decode failed"},
        {"signrawtransaction", hex.substr(0, hex.size() - 1) + "00\"", "-22 TX decode failed"},
        {"signrawtransaction", hex + ",null,[\"key\"]", "-5 Invalid private key"},
        {"signrawtransaction", hex + ",[1]",
         "-22 expected object with {\"txid'\",\"vout\",\"scriptPubKey\"}"},
        {"signrawtransaction", hex + R"(,[{"txid":"77","vout":0}])", "-3 Missing scriptPubKey"},
        {"signrawtransaction", hex + R"(,[{"txid":"77","vout":-1,"scriptPubKey":"00"}])",
         "-22 vout must be positive"},
        {"signrawtransaction", hex + ",null,null,\"MOST\"", "-8 Invalid sighash param"},
        {"sendrawtransaction", "\"00\"", "-22 TX decode failed"},
        {"sendrawtransaction", hex + ",null", "-3 Expected type bool, got null"},
        {"gettxoutproof", "1", "-1 JSON value is not an array as expected"},
        {"gettxoutproof", "[\"77\"]", "-8 Invalid txid 77"},
        {"gettxoutproof", "[" + txid + "," + txid + "]",
         "-8 Invalid parameter, duplicated txid: " + txid.substr(1, 64)},
        {"gettxoutproof", "[]", "-5 Transaction not yet in block"},
        {"gettxoutproof", "[\"" + zero + "\"]", "-5 Transaction not yet in block"},
        {"gettxoutproof", "[],\"77\"", "-5 Block not found"},
        {"gettxoutproof", "[" + txid + "]," + Quote(chainActive.Genesis()->GetBlockHash()),
         "-5 (Not all) transactions not found in specified block"},
    };
    for (const auto& c : cases) EXPECT_EQ(Call(c.method, c.params), c.answer) << c.params;
    EXPECT_THAT(Call("verifytxoutproof", "\"00\""),
                testing::StartsWith("-1 CDataStream::read(): end of data"));
}

TEST_F(TransactionCommands, RefusedTransactions)
{
    chain.Mine(101);
    const CTransaction tx = chain.Spend(chain.Coinbase(1));
    CMutableTransaction lost(tx);
    lost.vin[0].prevout.hash = uint256S("77");
    EXPECT_EQ(Call("sendrawtransaction", Hex(lost)), "-25 Missing inputs");
    CMutableTransaction empty(tx);
    empty.vout.clear();
    EXPECT_EQ(Call("sendrawtransaction", Hex(empty)), "-26 16: bad-txns-vout-empty");
    g_connman.reset();
    EXPECT_EQ(Call("sendrawtransaction", Hex(tx) + ",false,true"),
              "-31 Error: Peer-to-peer functionality missing or disabled");
    EXPECT_EQ(Call("getrawmempool"), "[]") << "nothing was done before";
}

TEST_F(TransactionCommands, WhatLostItsBlockCanBeSentAgain)
{
    chain.Mine(101);
    const CTransaction tx = chain.Spend(chain.Coinbase(1));
    const CBlockIndex* block = chain.Mine(1, {tx});
    FlushStateToDisk();
    EXPECT_EQ(Call("sendrawtransaction", Hex(tx)), "-27 transaction already in block chain");
    ASSERT_EQ(Call("invalidateblock", Quote(block->GetBlockHash())), "null");
    EXPECT_EQ(Call("sendrawtransaction", Hex(tx)), Quote(tx.GetHash()));
}

TEST_F(TransactionCommands, KnownOutputsCannotBeDescribedOtherwise)
{
    chain.Mine(101);
    const CTransaction coinbase = chain.Coinbase(1);
    const std::string tx = Hex(chain.Spend(coinbase));
    const auto describe = [&](const CScript& script) {
        return tx + ",[{\"txid\":" + Quote(coinbase.GetHash()) + ",\"vout\":0,\"scriptPubKey\":\"" +
               HexStr(script) + "\"}]";
    };
    EXPECT_EQ(
        Call("signrawtransaction", describe(CScript() << OP_1)),
        "-22 Previous output scriptPubKey mismatch:\n" + ScriptToAsmStr(chain.script) + "\nvs:\n1");
    EXPECT_TRUE(Run("signrawtransaction", describe(chain.script))["complete"].get_bool());
}

TEST_F(TransactionCommands, ScriptsAreDescribed)
{
    const UniValue empty = Run("decodescript", "\"\"");
    EXPECT_EQ(Keys(empty), "asm type p2sh ");
    EXPECT_EQ(empty["type"].get_str(), "nonstandard");
    const UniValue pay = Run("decodescript", "\"" + HexStr(chain.script) + "\"");
    EXPECT_EQ(Keys(pay), "asm reqSigs type addresses p2sh ");
    CScript longPush = chain.script;
    longPush.insert(longPush.begin() + 2, OP_PUSHDATA1);
    EXPECT_EQ(Keys(Run("decodescript", "\"" + HexStr(longPush) + "\"")), "asm type p2sh ")
        << "no pool takes what would spend it";
    const CScript toScript = GetScriptForDestination(CScriptID(chain.script));
    EXPECT_EQ(Keys(Run("decodescript", "\"" + HexStr(toScript) + "\"")),
              "asm reqSigs type addresses ");
}

TEST_F(TransactionCommands, ProofsOfInclusion)
{
    chain.Mine(102);
    const CTransaction first = chain.Spend(chain.Coinbase(1));
    const CTransaction second = chain.Spend(chain.Coinbase(2));
    const CBlockIndex* block = chain.Mine(1, {first, second});
    const std::string ids = "[" + Quote(first.GetHash()) + "," + Quote(second.GetHash()) + "]";
    std::string proof = Run("gettxoutproof", ids).get_str();
    EXPECT_EQ(Call("verifytxoutproof", '"' + proof + '"'), ids);
    EXPECT_EQ(Run("gettxoutproof", ids + "," + Quote(block->GetBlockHash())).get_str(), proof);
    const std::string nothing =
        Run("gettxoutproof", "[]," + Quote(block->GetBlockHash())).get_str();
    EXPECT_EQ(Call("verifytxoutproof", '"' + nothing + '"'), "[]");

    std::string forged = proof;
    char& digit = forged[forged.size() - 10];
    digit = digit == '0' ? '1' : '0';
    EXPECT_EQ(Call("verifytxoutproof", '"' + forged + '"'), "[]");
    // The true header, and a tree of one transaction whose id is the root.
    const std::string root = proof.substr(0, 160) + "0100000001" + proof.substr(72, 64) + "0101";
    EXPECT_EQ(Call("verifytxoutproof", '"' + root + '"'), "[]");
    ASSERT_EQ(Call("invalidateblock", Quote(block->GetBlockHash())), "null");
    EXPECT_EQ(Call("verifytxoutproof", '"' + proof + '"'), "-5 Block not found in chain");
}
}  // namespace
