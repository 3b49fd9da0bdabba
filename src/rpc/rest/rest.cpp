#include "rpc/rest/rest.h"

#include <univalue.h>

#include <cstdlib>
#include <mutex>
#include <vector>

#include "chain/chain.h"
#include "consensus/chainparams.h"
#include "primitives/block.h"
#include "primitives/transaction.h"
#include "rpc/http/routes.h"
#include "rpc/json/blockjson.h"
#include "rpc/json/mempooljson.h"
#include "rpc/json/onetip.h"
#include "rpc/json/txjson.h"
#include "rpc/rest/restreply.h"
#include "rpc/rest/restutxos.h"
#include "serialize/streams.h"
#include "util/sync.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/headers.h"
#include "validation/lookups.h"

namespace
{
constexpr long MAX_REST_HEADERS_RESULTS = 2000;

template <typename T>
CDataStream Serialized(const T& value)
{
    CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
    stream << value;
    return stream;
}

bool rest_tx(HTTPRequest* req, const std::string& path)
{
    if (!CheckRESTWarmup(req)) return false;
    std::string text;
    const RESTFormat format = ParseRESTDataFormat(text, path);
    uint256 txid;
    if (!ParseRESTHash(text, txid)) return RESTErrorReply(req, 400, "Invalid hash: " + text);

    CTransaction tx;
    uint256 blockHash;
    if (!GetTransaction(txid, tx, Params().GetConsensus(), blockHash, true)) {
        return RESTErrorReply(req, 404, text + " not found");
    }
    const auto json = [&] {
        UniValue object(UniValue::VOBJ);
        TxToJSON(tx, blockHash, object);
        return object;
    };
    return RESTReply(
        req, format, [&] { return Serialized(tx); }, json);
}

// The block and its entry; otherwise why there is none.
const CBlockIndex* ReadBlock(const uint256& hash, CBlock& block, std::string& error)
{
    const CBlockIndex* index;
    error = " not found";
    {
        LOCK(cs_main);
        index = LookupBlockIndex(hash);
        if (!index) return nullptr;
        if (fHavePruned && !(index->nStatus & BLOCK_HAVE_DATA) && index->nTx > 0) {
            error = " not available (pruned data)";
            return nullptr;
        }
    }
    return ReadBlockFromDisk(block, index, Params().GetConsensus()) ? index : nullptr;
}

template <bool txDetails>
bool rest_block(HTTPRequest* req, const std::string& path)
{
    if (!CheckRESTWarmup(req)) return false;
    std::string text;
    const RESTFormat format = ParseRESTDataFormat(text, path);
    uint256 hash;
    if (!ParseRESTHash(text, hash)) return RESTErrorReply(req, 400, "Invalid hash: " + text);

    CBlock block;
    std::string error;
    const CBlockIndex* index = ReadBlock(hash, block, error);
    if (!index) return RESTErrorReply(req, 404, text + error);
    const auto json = [&] { return blockToJSON(block, index, txDetails); };
    return RESTReply(
        req, format, [&] { return Serialized(block); }, json);
}

// The entry of the hash and those that follow it in the active chain.
std::vector<const CBlockIndex*> FindHeaders(const uint256& hash, long count)
{
    std::vector<const CBlockIndex*> headers;
    LOCK(cs_main);
    const CBlockIndex* index = LookupBlockIndex(hash);
    while (index && chainActive.Contains(index)) {
        headers.push_back(index);
        if (static_cast<long>(headers.size()) == count) break;
        index = chainActive.Next(index);
    }
    return headers;
}

bool rest_headers(HTTPRequest* req, const std::string& path)
{
    if (!CheckRESTWarmup(req)) return false;
    std::string params;
    const RESTFormat format = ParseRESTDataFormat(params, path);
    const std::vector<std::string> parts = SplitPath(params);
    if (parts.size() != 2) {
        return RESTErrorReply(req, 400,
                              "No header count specified. Use /rest/headers/<count>/<hash>.<ext>.");
    }
    const long count = std::strtol(parts[0].c_str(), nullptr, 10);
    if (count < 1 || count > MAX_REST_HEADERS_RESULTS) {
        return RESTErrorReply(req, 400, "Header count out of range: " + parts[0]);
    }
    uint256 hash;
    if (!ParseRESTHash(parts[1], hash)) {
        return RESTErrorReply(req, 400, "Invalid hash: " + parts[1]);
    }

    const std::vector<const CBlockIndex*> headers = FindHeaders(hash, count);
    const auto bytes = [&] {
        CDataStream stream(SER_NETWORK, PROTOCOL_VERSION);
        for (const CBlockHeaderFields& header : ReadHeadersFromDisk(headers)) stream << header;
        return stream;
    };
    const auto json = [&] {
        // Other threads wait neither for the disk nor for the whole list.
        const std::vector<CBlockHeaderFields> fields = ReadHeadersFromDisk(headers);
        return ReadAtOneTip([&] {
            UniValue list(UniValue::VARR);
            for (size_t i = 0; i < headers.size(); ++i) {
                LOCK(cs_main);
                list.push_back(blockheaderToJSON(headers[i], fields[i]));
            }
            return list;
        });
    };
    return RESTReply(req, format, bytes, json);
}

// The routes that exist only as JSON.
template <typename Answer>
bool ReplyJSONOnly(HTTPRequest* req, const std::string& path, const Answer& answer)
{
    if (!CheckRESTWarmup(req)) return false;
    std::string params;
    if (ParseRESTDataFormat(params, path) != RESTFormat::JSON) {
        return RESTErrorReply(req, 404, "output format not found (available: json)");
    }
    return RESTJSONReply(req, answer);
}

bool rest_chaininfo(HTTPRequest* req, const std::string& path)
{
    return ReplyJSONOnly(req, path, [] {
        LOCK(cs_main);
        return chainInfoToJSON();
    });
}

bool rest_mempool_info(HTTPRequest* req, const std::string& path)
{
    return ReplyJSONOnly(req, path, mempoolInfoToJSON);
}

bool rest_mempool_contents(HTTPRequest* req, const std::string& path)
{
    // Strangers may ask for it, and that of a full pool takes several hundred megabytes.
    static std::mutex oneAtATime;
    const std::lock_guard lock(oneAtATime);
    return ReplyJSONOnly(req, path, [] { return mempoolToJSON(true); });
}

// The first that matches the beginning of the path wins.
const struct {
    const char* prefix;
    bool (*handler)(HTTPRequest* req, const std::string& path);
} routes[] = {
    {"/rest/tx/", rest_tx},
    {"/rest/block/notxdetails/", rest_block<false>},
    {"/rest/block/", rest_block<true>},
    {"/rest/chaininfo", rest_chaininfo},
    {"/rest/mempool/info", rest_mempool_info},
    {"/rest/mempool/contents", rest_mempool_contents},
    {"/rest/headers/", rest_headers},
    {"/rest/getutxos", rest_getutxos},
};
}  // namespace

bool StartREST()
{
    for (const auto& route : routes) RegisterHTTPHandler(route.prefix, false, route.handler);
    return true;
}

void InterruptREST() {}

void StopREST()
{
    for (const auto& route : routes) UnregisterHTTPHandler(route.prefix, false);
}
