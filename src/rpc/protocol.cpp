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
    // A long result would be copied into an object, and once more while the text grows.
    constexpr size_t REST = 1024;
    std::string reply = "{\"result\":";
    reply.reserve(result.getValStr().size() + REST);
    AppendJSON(error.isNull() ? result : NullUniValue, reply);
    reply += ",\"error\":";
    AppendJSON(error, reply);
    reply += ",\"id\":";
    AppendJSON(id, reply);
    reply += '}';
    return reply;
}
