// The path of a REST request and, after a line end, the body of the query for unspent outputs.
#include <cstdint>
#include <cstdlib>
#include <string>

#include "rpc/rest/restreply.h"
#include "rpc/rest/restutxos.h"
#include "util/uint256.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::string text(data, data + size);
    const size_t end = text.find('\n');
    const std::string path = text.substr(0, end);
    const std::string body = end == std::string::npos ? "" : text.substr(end + 1);

    std::string params;
    const RESTFormat format = ParseRESTDataFormat(params, path);
    if (!path.starts_with(params)) std::abort();
    uint256 hash;
    for (const std::string& part : SplitPath(params)) ParseRESTHash(part, hash);

    std::string error;
    const auto query = ParseUTXOQuery(params, format, body, error);
    if (query.has_value() != error.empty()) std::abort();
    if (query && format != RESTFormat::UNDEF && query->outpoints.size() > 15) std::abort();
    return 0;
}
