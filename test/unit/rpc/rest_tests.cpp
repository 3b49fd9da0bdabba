#include "rpc/rest/rest.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <univalue.h>

#include <atomic>
#include <thread>

#include "chain/chain.h"
#include "http_client.h"
#include "rpc/http/httpserver.h"
#include "rpc/json/blockjson.h"
#include "rpc/json/mempooljson.h"
#include "rpc/protocol.h"
#include "rpc/rest/restreply.h"
#include "serialize/streams.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "support/ports.h"
#include "support/testchain.h"
#include "test_commands.h"
#include "util/args.h"
#include "util/strencodings.h"

namespace
{
const std::string ZERO(64, '0');

template <typename T>
std::string NetworkForm(const T& value)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << value;
    return {stream.begin(), stream.end()};
}

class RESTTest : public ChainTest
{
protected:
    RESTTest()
    {
        FinishWarmup();
        port = FreePort();
        SetArg("-rpcport", std::to_string(port));
        EXPECT_TRUE(InitHTTPServer() && StartREST() && StartHTTPServer());
    }
    ~RESTTest()
    {
        InterruptHTTPServer();
        InterruptREST();
        StopREST();
        StopHTTPServer();
        EraseArg("-rpcport");
    }

    HTTPClient::Response Get(const std::string& path, const std::string& body = "")
    {
        return HTTPClient(port).Request(body.empty() ? "GET" : "POST", "/rest/" + path, "", body);
    }
    UniValue GetJSON(const std::string& path)
    {
        const auto response = Get(path + ".json");
        EXPECT_EQ(response.status, 200) << path;
        EXPECT_EQ(response.body.back(), '\n');
        UniValue value;
        EXPECT_TRUE(value.read(response.body)) << response.body;
        return value;
    }
    // The answer as bytes, which must agree with that in hex.
    std::string GetBytes(const std::string& path)
    {
        const std::string bytes = Get(path + ".bin").body;
        EXPECT_EQ(Get(path + ".hex").body, HexStr(bytes) + "\n") << path;
        return bytes;
    }

    uint16_t port;
};

TEST_F(RESTTest, BlocksHeadersAndTransactions)
{
    const CBlockIndex* first = chain.Mine();
    const CBlock block = chain.MakeBlock();
    ASSERT_TRUE(chain.Submit(block));
    const std::string hash = block.GetHash().GetHex();
    const std::string txid = block.vtx[0].GetHash().GetHex();

    EXPECT_EQ(GetBytes("block/" + hash), NetworkForm(block));
    EXPECT_EQ(GetBytes("block/notxdetails/" + hash), NetworkForm(block));
    EXPECT_EQ(GetJSON("block/" + hash)["tx"][0]["txid"].get_str(), txid);
    EXPECT_EQ(GetJSON("block/notxdetails/" + hash)["tx"][0].get_str(), txid);

    EXPECT_EQ(GetBytes("tx/" + txid), NetworkForm(block.vtx[0]));
    const UniValue tx = GetJSON("tx/" + txid);
    EXPECT_EQ(tx["txid"].get_str(), txid);
    EXPECT_EQ(tx["blockhash"].get_str(), hash);

    const std::string from = first->GetBlockHash().GetHex();
    EXPECT_EQ(GetBytes("headers/10/" + from),
              NetworkForm(pblocktree->ReadHeader(*first)) + NetworkForm<CBlockHeader>(block));
    EXPECT_EQ(GetBytes("headers/1x/" + from), NetworkForm(pblocktree->ReadHeader(*first)));
    EXPECT_EQ(GetJSON("headers/10/" + hash).size(), 1u);
    EXPECT_EQ(Get("headers/10/" + ZERO + ".json").body, "[]\n");
}

TEST_F(RESTTest, ABlockThatComesMeanwhileCountsForAllHeadersOrNone)
{
    chain.Mine(300);
    const std::string path = "headers/300/" + chainActive[1]->GetBlockHash().GetHex();
    std::atomic<bool> done{false};
    std::thread miner([&] {
        chain.Mine(200);
        done = true;
    });
    while (!done) {
        const UniValue headers = GetJSON(path);
        EXPECT_EQ(headers[0]["confirmations"].get_int(),
                  headers[299]["confirmations"].get_int() + 299);
    }
    miner.join();
}

TEST_F(RESTTest, UnspentOutputsOfChainAndPool)
{
    chain.Mine(101);
    const CTransaction spent = chain.Coinbase(1);
    const CTransaction unspent = chain.Coinbase(2);
    const CTransaction inPool = chain.Spend(spent, 100000, 0, 2);
    ASSERT_TRUE(chain.Send(inPool)) << chain.RejectReason();
    std::string outs;
    for (const auto& [tx, n] : std::vector<std::pair<const CTransaction*, int>>{
             {&unspent, 0}, {&spent, 0}, {&inPool, 1}, {&unspent, -1}, {&unspent, 0}}) {
        outs += "/" + tx->GetHash().GetHex() + "-" + std::to_string(n);
    }

    EXPECT_EQ(GetJSON("getutxos" + outs)["bitmap"].get_str(), "10001");
    const UniValue answer = GetJSON("getutxos/checkmempool" + outs);
    EXPECT_EQ(answer["bitmap"].get_str(), "10101");
    EXPECT_EQ(answer["chainHeight"].get_int(), 101);
    const std::string tip = chainActive.Tip()->GetBlockHash().GetHex();
    EXPECT_EQ(answer["chaintipHash"].get_str(), tip);
    EXPECT_EQ(answer["utxos"].size(), 3u);
    EXPECT_EQ(answer["utxos"][0]["height"].get_int(), 2);
    EXPECT_EQ(answer["utxos"][1]["height"].get_int(), 2147483647);

    // The plain transaction's output too has an unlock height and a payload here.
    const std::string coin = NetworkForm(uint32_t(unspent.nVersion)) + NetworkForm(uint32_t(2)) +
                             NetworkForm(unspent.vout[0]);
    const std::string bytes = GetBytes("getutxos" + outs);
    EXPECT_EQ(bytes, NetworkForm(int32_t(101)) + NetworkForm(chainActive.Tip()->GetBlockHash()) +
                         "\x01\x11\x02" + coin + coin);
    const std::string body = std::string(2, '\1') + NetworkForm(COutPoint(unspent.GetHash(), 0));
    EXPECT_EQ(Get("getutxos.bin", body).body, bytes.substr(0, 36) + "\x01\x01\x01" + coin);

    EXPECT_TRUE(GetJSON("mempool/contents").exists(inPool.GetHash().GetHex()));
    EXPECT_EQ(GetJSON("mempool/info").write(), mempoolInfoToJSON().write());
    EXPECT_EQ(GetJSON("chaininfo")["bestblockhash"].get_str(), tip);
}

TEST_F(RESTTest, Errors)
{
    const std::string tip = chain.Mine()->GetBlockHash().GetHex();
    const std::string txid = chain.Coinbase(1).GetHash().GetHex();
    const std::string format = "output format not found (available: .bin, .hex, .json)";
    const struct {
        std::string path;
        int status;
        std::string message;
    } cases[] = {
        {"tx/" + ZERO + ".json", 404, ZERO + " not found"},
        {"tx/" + txid, 404, format},
        {"tx/" + txid + ".xml", 400, "Invalid hash: " + txid + ".xml"},
        {"tx/abc.json", 400, "Invalid hash: abc"},
        {"block/" + ZERO + ".json", 404, ZERO + " not found"},
        {"block/" + tip + ".", 404, format},
        {"headers/" + tip + ".json", 400,
         "No header count specified. Use /rest/headers/<count>/<hash>.<ext>."},
        {"headers/2001/" + tip + ".json", 400, "Header count out of range: 2001"},
        {"headers/0/" + tip + ".json", 400, "Header count out of range: 0"},
        {"headers/99999999999999999999/" + tip + ".json", 400,
         "Header count out of range: 99999999999999999999"},
        {"headers/1/abc.json", 400, "Invalid hash: abc"},
        {"chaininfo", 404, "output format not found (available: json)"},
        {"mempool/info.bin", 404, "output format not found (available: json)"},
        {"getutxos.json", 500, "Error: empty request"},
        {"getutxos/" + txid + "-0", 404, format},
    };
    for (const auto& c : cases) {
        const auto response = Get(c.path);
        EXPECT_EQ(response.status, c.status) << c.path;
        EXPECT_EQ(response.body, c.message + "\r\n");
        EXPECT_THAT(response.headers, testing::HasSubstr("Content-Type: text/plain"));
    }
}
}  // namespace
