#include "rpc/protocol.h"

#include "rpc/json/write.h"
#include "rpc/util.h"

UniValue JSONRPCError(int code, const std::string& message)
{
    UniValue error(UniValue::VOBJ);
    PushKey(error, "code", code);
    PushKey(error, "message", message);
    return error;
}

std::string JSONRPCReply(const UniValue& result, const UniValue& error, const UniValue& id)
{
    // A long result would be copied into an object.
    std::string reply = "{\"result\":";
    reply.reserve(EstimateJSON(result) + EstimateJSON(error) + EstimateJSON(id) + 64);
    AppendJSON(error.isNull() ? result : NullUniValue, reply);
    reply += ",\"error\":";
    AppendJSON(error, reply);
    reply += ",\"id\":";
    AppendJSON(id, reply);
    reply += "}\n";
    return reply;
}
