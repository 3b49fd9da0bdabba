#include "rpc/protocol.h"

#include "rpc/json/write.h"
#include "rpc/longtext.h"
#include "rpc/util.h"

UniValue JSONRPCError(int code, const std::string& message)
{
    UniValue error(UniValue::VOBJ);
    PushKey(error, "code", code);
    PushKey(error, "message", message);
    return error;
}

LongText JSONRPCReply(const UniValue& result, const UniValue& error, const UniValue& id,
                      bool secret)
{
    // A long result would be copied into an object.
    LongText reply = "{\"result\":";
    if (secret) reply.KeepSecret();
    AppendJSON(error.isNull() ? result : NullUniValue, reply);
    reply.Append(",\"error\":");
    AppendJSON(error, reply);
    reply.Append(",\"id\":");
    AppendJSON(id, reply);
    reply.Append("}");
    return reply;
}
