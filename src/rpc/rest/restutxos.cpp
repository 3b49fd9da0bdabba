#include "rpc/rest/restutxos.h"

#include <univalue.h>

#include <ios>

#include "chain/chain.h"
#include "consensus/chainrules.h"
#include "mempool/txmempool.h"
#include "rpc/json/txjson.h"
#include "rpc/util.h"
#include "serialize/streams.h"
#include "storage/coins.h"
#include "storage/databases.h"
#include "util/strencodings.h"
#include "util/sync.h"
#include "util/tinyformat.h"

namespace
{
constexpr size_t MAX_GETUTXOS_OUTPOINTS = 15;

struct CCoin {
    uint32_t nTxVer;
    uint32_t nHeight;
    CTxOut out;

    SERIALIZATION_OP { READ_WRITE(self.nTxVer, self.nHeight, self.out); }
};

struct UTXOAnswer {
    int32_t height = 0;
    uint256 tip;
    std::string hits;  // "1" for each outpoint that is unspent, else "0"
    std::vector<CCoin> coins;
};

// "txid-index"
bool ParseOutpoint(const std::string& text, COutPoint& outpoint)
{
    const size_t dash = text.find('-');
    const std::string txid = text.substr(0, dash);
    int32_t index;
    if (!ParseInt32(dash == std::string::npos ? text : text.substr(dash + 1), &index) ||
        !IsHex(txid)) {
        return false;
    }
    outpoint = COutPoint(uint256S(txid), index);
    return true;
}

UTXOAnswer FindUnspent(const UTXOQuery& query)
{
    UTXOAnswer answer;
    LOCK2(cs_main, mempool.cs_pool);
    const CCoinsViewMemPool poolView(pcoinsTip.get(), mempool);
    const CCoinsView& view = query.checkMempool ? static_cast<const CCoinsView&>(poolView)
                                                : static_cast<const CCoinsView&>(*pcoinsTip);
    for (const COutPoint& outpoint : query.outpoints) {
        CCoins coins;
        bool hit = false;
        if (view.GetCoins(outpoint.hash, coins)) {
            mempool.pruneSpent(outpoint.hash, coins);
            hit = coins.IsAvailable(outpoint.n);
        }
        answer.hits += hit ? '1' : '0';
        if (hit) {
            answer.coins.push_back({static_cast<uint32_t>(coins.nVersion),
                                    static_cast<uint32_t>(coins.nHeight), coins.vout[outpoint.n]});
        }
    }
    answer.height = chainActive.Height();
    answer.tip = chainActive.Tip()->GetBlockHash();
    return answer;
}

CDataStream ToBytes(const UTXOAnswer& answer)
{
    std::vector<unsigned char> bitmap((answer.hits.size() + 7) / 8);
    for (size_t i = 0; i < answer.hits.size(); ++i) {
        if (answer.hits[i] == '1') bitmap[i / 8] |= 1 << (i % 8);
    }
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << answer.height << answer.tip << bitmap << answer.coins;
    return stream;
}

UniValue ToJSON(const UTXOAnswer& answer)
{
    UniValue utxos(UniValue::VARR);
    TxLookups lookups;
    for (const CCoin& coin : answer.coins) {
        UniValue utxo(UniValue::VOBJ);
        PushKey(utxo, "txvers", coin.nTxVer);
        PushKey(utxo, "height", coin.nHeight);
        const int height = coin.nHeight == MEMPOOL_HEIGHT ? answer.height + 1 : coin.nHeight;
        UnspentToJSON(coin.out, coin.nTxVer, height, utxo, lookups);
        utxos.push_back(utxo);
    }
    UniValue object(UniValue::VOBJ);
    PushKey(object, "chainHeight", answer.height);
    PushKey(object, "chaintipHash", answer.tip.GetHex());
    PushKey(object, "bitmap", answer.hits);
    PushKey(object, "utxos", utxos);
    return object;
}
}  // namespace

std::optional<UTXOQuery> ParseUTXOQuery(const std::string& params, RESTFormat format,
                                        const std::string& body, std::string& error)
{
    const auto fail = [&](const std::string& reason) {
        error = reason;
        return std::nullopt;
    };
    const bool inPath = params.size() > 1;
    if (!inPath && body.empty()) return fail("Error: empty request");

    UTXOQuery query;
    if (inPath) {
        std::vector<std::string> parts = SplitPath(params.substr(1));
        query.checkMempool = parts[0] == "checkmempool";
        if (query.checkMempool) parts.erase(parts.begin());
        for (const std::string& part : parts) {
            if (!ParseOutpoint(part, query.outpoints.emplace_back())) return fail("Parse error");
        }
        if (parts.empty()) return fail("Error: empty request");
    }

    if (format == RESTFormat::JSON) {
        if (!inPath) return fail("Error: empty request");
    } else if (format != RESTFormat::UNDEF) {
        const std::vector<unsigned char> bytes =
            format == RESTFormat::HEX ? ParseHex(body)
                                      : std::vector<unsigned char>(body.begin(), body.end());
        if (!bytes.empty()) {
            if (inPath) {
                return fail("Combination of URI scheme inputs and raw post data is not allowed");
            }
            try {
                unsigned char checkMempool;
                CDataStream(bytes.begin(), bytes.end(), SER_NETWORK, PROTOCOL_VERSION) >>
                    checkMempool >> query.outpoints;
                query.checkMempool = checkMempool != 0;
            } catch (const std::ios_base::failure&) {
                return fail("Parse error");
            }
        }
    }
    if (format != RESTFormat::UNDEF && query.outpoints.size() > MAX_GETUTXOS_OUTPOINTS) {
        return fail(tinyformat::format("Error: max outpoints exceeded (max: %d, tried: %d)",
                                       MAX_GETUTXOS_OUTPOINTS, query.outpoints.size()));
    }
    return query;
}

bool rest_getutxos(HTTPRequest* req, const std::string& path)
{
    if (!CheckRESTWarmup(req)) return false;
    std::string params;
    const RESTFormat format = ParseRESTDataFormat(params, path);
    std::string error;
    const auto query = ParseUTXOQuery(params, format, req->ReadBody(), error);
    if (!query) return RESTErrorReply(req, 500, error);
    if (format == RESTFormat::UNDEF) return RESTFormatErrorReply(req);
    const UTXOAnswer answer = FindUnspent(*query);
    return RESTReply(
        req, format, [&] { return ToBytes(answer); }, [&] { return ToJSON(answer); });
}
