#include "rpc/client.h"

#include <set>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace
{
// The positions of the parameters that are JSON values; all others are plain text.
struct JSONParams {
    const char* method;
    std::initializer_list<int> positions;
};

const JSONParams RPCConvertParamArray[] = {
    {"stop", {0}},
    {"setmocktime", {0}},
    {"getaddednodeinfo", {0}},
    {"setgenerate", {0, 1}},
    {"generate", {0}},
    {"getnetworkhashps", {0, 1}},
    {"sendtoaddress", {1, 4, 5, 6}},
    {"sendwithlock", {1, 2}},
    {"quicklocktoaddress", {1, 4}},
    {"settxfee", {0}},
    {"getreceivedbyaddress", {1, 2}},
    {"getreceivedbyaccount", {1, 2}},
    {"listreceivedbyaddress", {0, 1, 2, 3}},
    {"listreceivedbyaccount", {0, 1, 2, 3}},
    {"getbalance", {1, 2, 3}},
    {"getchaintips", {0, 1}},
    {"getblockhash", {0}},
    {"getsuperblockbudget", {0}},
    {"move", {2, 3}},
    {"sendfrom", {2, 3, 4}},
    {"listtransactions", {1, 2, 3}},
    {"listaccounts", {0, 1, 2}},
    {"walletpassphrase", {1, 2}},
    {"getblocktemplate", {0}},
    {"listsinceblock", {1, 2}},
    {"sendmany", {1, 2, 3, 5, 6, 7}},
    {"addmultisigaddress", {0, 1}},
    {"createmultisig", {0, 1}},
    {"listunspent", {0, 1, 2}},
    {"getblock", {1}},
    {"getblockheader", {1}},
    {"getblockheaders", {1, 2}},
    {"gettransaction", {1}},
    {"getrawtransaction", {1}},
    {"createrawtransaction", {0, 1, 2}},
    {"signrawtransaction", {1, 2}},
    {"sendrawtransaction", {1, 2}},
    {"fundrawtransaction", {1}},
    {"gettxout", {1, 2}},
    {"gettxoutproof", {0}},
    {"freezeunspent", {0, 1}},
    {"importprivkey", {2}},
    {"importelectrumwallet", {1}},
    {"importaddress", {2, 3}},
    {"importpubkey", {2}},
    {"verifychain", {0, 1}},
    {"keypoolrefill", {0}},
    {"getrawmempool", {0}},
    {"estimatefee", {0}},
    {"estimatepriority", {0}},
    {"estimatesmartfee", {0}},
    {"estimatesmartpriority", {0}},
    {"prioritisetransaction", {1, 2}},
    {"setban", {2, 3}},
    {"setnetworkactive", {0}},
    {"spork", {1}},
    {"voteraw", {1, 5}},
    {"getblockhashes", {0, 1}},
    {"getspentinfo", {0}},
    {"getaddresstxids", {0}},
    {"getaddressbalance", {0}},
    {"getaddressdeltas", {0}},
    {"getaddressutxos", {0}},
    {"getaddressmempool", {0}},
    {"registerapp", {2}},
    {"setappauth", {0, 3}},
    {"createextenddatatx", {0, 3}},
    {"issueasset", {4, 5, 6, 7, 8, 9, 10}},
    {"addissueasset", {1}},
    {"transferasset", {2, 3}},
    {"destoryasset", {1}},
    {"putcandy", {1, 2}},
    {"getassetidtxids", {1}},
    {"getaddrassettxids", {2}},
    {"getaddrassetbalance", {2}},
    {"getaddressapptxids", {2, 3}},
    {"getapptxids", {1, 2}},
    {"getaddressamountbyheight", {0}},
    {"sendmanywithlock", {0}},
    {"transfermanyasset", {1}},
    {"getassetlocaltxlist", {1}},
};

class CRPCConvertTable
{
public:
    CRPCConvertTable()
    {
        for (const JSONParams& row : RPCConvertParamArray) {
            for (const int position : row.positions) pairs.emplace(row.method, position);
        }
    }
    bool HasJSONParam(std::string_view method, int position) const
    {
        return pairs.contains({method, position});
    }

private:
    std::set<std::pair<std::string_view, int>> pairs;
};

const CRPCConvertTable rpcConvertTable;
}  // namespace

UniValue ParseNonRFCJSONValue(const std::string& text)
{
    UniValue list;
    if (!list.read("[" + text + "]") || !list.isArray() || list.size() != 1) {
        throw std::runtime_error("Error parsing JSON:" + text);
    }
    return list[0];
}

UniValue RPCConvertValues(const std::string& method, const std::vector<std::string>& words)
{
    UniValue params(UniValue::VARR);
    for (std::size_t i = 0; i < words.size(); ++i) {
        params.push_back(rpcConvertTable.HasJSONParam(method, i) ? ParseNonRFCJSONValue(words[i])
                                                                 : UniValue(words[i]));
    }
    return params;
}
