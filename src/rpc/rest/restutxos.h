// The REST query for unspent outputs.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "primitives/transaction.h"
#include "rpc/rest/restreply.h"

struct UTXOQuery {
    bool checkMempool = false;  // whether outputs of the pool's transactions count, too
    std::vector<COutPoint> outpoints;
};

// Reads the query from the path behind the route or from the body. On failure gives nothing and
// says why.
std::optional<UTXOQuery> ParseUTXOQuery(const std::string& params, RESTFormat format,
                                        const std::string& body, std::string& error);

bool rest_getutxos(HTTPRequest* req, const std::string& path);
