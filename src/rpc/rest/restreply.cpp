#include "rpc/rest/restreply.h"

#include <univalue.h>

#include <utility>

#include "rpc/json/write.h"
#include "rpc/server.h"
#include "serialize/streams.h"
#include "util/strencodings.h"
#include "util/uint256.h"

namespace
{
const struct {
    RESTFormat format;
    const char* name;
} formats[] = {
    {RESTFormat::UNDEF, ""},
    {RESTFormat::BINARY, "bin"},
    {RESTFormat::HEX, "hex"},
    {RESTFormat::JSON, "json"},
};

bool Reply(HTTPRequest* req, const char* type, std::string body)
{
    req->WriteHeader("Content-Type", type);
    req->WriteReply(200, std::move(body));
    return true;
}
}  // namespace

RESTFormat ParseRESTDataFormat(std::string& params, const std::string& path)
{
    const size_t dot = path.rfind('.');
    if (dot != std::string::npos) {
        for (const auto& [format, name] : formats) {
            if (path.compare(dot + 1, std::string::npos, name) != 0) continue;
            params = path.substr(0, dot);
            return format;
        }
    }
    params = path;
    return RESTFormat::UNDEF;
}

std::string AvailableRESTDataFormats()
{
    std::string list;
    for (const auto& [format, name] : formats) {
        if (format == RESTFormat::UNDEF) continue;
        list += (list.empty() ? "." : ", .") + std::string(name);
    }
    return list;
}

std::vector<std::string> SplitPath(const std::string& path)
{
    std::vector<std::string> parts;
    size_t from = 0;
    for (size_t slash; (slash = path.find('/', from)) != std::string::npos; from = slash + 1) {
        parts.push_back(path.substr(from, slash - from));
    }
    parts.push_back(path.substr(from));
    return parts;
}

bool ParseRESTHash(const std::string& text, uint256& hash)
{
    if (text.size() != 64 || !IsHex(text)) return false;
    hash.SetHex(text);
    return true;
}

bool RESTErrorReply(HTTPRequest* req, int status, const std::string& message)
{
    req->WriteHeader("Content-Type", "text/plain");
    req->WriteReply(status, message + "\r\n");
    return false;
}

bool RESTFormatErrorReply(HTTPRequest* req)
{
    return RESTErrorReply(
        req, 404, "output format not found (available: " + AvailableRESTDataFormats() + ")");
}

bool RESTJSONReply(HTTPRequest* req, const std::function<UniValue()>& json)
{
    std::string text = WriteJSON(json());
    text += '\n';
    return Reply(req, "application/json", std::move(text));
}

bool RESTReply(HTTPRequest* req, RESTFormat format, const std::function<CDataStream()>& bytes,
               const std::function<UniValue()>& json)
{
    switch (format) {
        case RESTFormat::BINARY: {
            const CDataStream data = bytes();
            return Reply(req, "application/octet-stream", {data.begin(), data.end()});
        }
        case RESTFormat::HEX:
            return Reply(req, "text/plain", HexStr(bytes()) + "\n");
        case RESTFormat::JSON:
            return RESTJSONReply(req, json);
        case RESTFormat::UNDEF:
            break;
    }
    return RESTFormatErrorReply(req);
}

bool CheckRESTWarmup(HTTPRequest* req)
{
    std::string status;
    if (!RPCIsInWarmup(&status)) return true;
    return RESTErrorReply(req, 503, "Service temporarily unavailable: " + status);
}
