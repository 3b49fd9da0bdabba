// The body of a JSON-RPC request, and its parts as parameters of commands.
#include <cstdint>
#include <cstdlib>
#include <string>

#include "rpc/client.h"
#include "rpc/protocol.h"
#include "rpc/server.h"
#include "rpc/util.h"
#include "util/uint256.h"

static UniValue echo(const UniValue& params, bool)
{
    return params;
}

static const CRPCCommand commands[] = {{"testing", "echo", echo, true}};
static const RPCCommandRegistration registration(commands);

// A bad value ends in an error object and nothing else.
template <typename Function>
static void Try(const Function& function)
{
    try {
        function();
    } catch (const UniValue& error) {
        if (!error["code"].isNum() || !error["message"].isStr()) std::abort();
    }
}

static void ReadParameter(const UniValue& value)
{
    for (const bool asset : {false, true}) {
        Try([&] {
            const CAmount amount = AmountFromValue(value, 8, asset);
            if (AmountFromValue(ValueFromAmount(amount, 8), 8, asset) != amount) std::abort();
        });
    }
    Try([&] { ParseHashV(value, "hash"); });
    Try([&] { ParseHexV(value, "hex"); });
    Try([&] { RPCTypeCheckObj(value, {{"id", UniValue::VNUM}, {"method", UniValue::VSTR}}); });
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (RPCIsInWarmup(nullptr)) SetRPCWarmupFinished();
    const std::string body(data, data + size);
    try {
        RPCConvertValues("getblockhash", {body});
    } catch (const std::runtime_error&) {
        // The answer to a word that is no JSON value.
    }

    UniValue value;
    if (!value.read(body)) return 0;
    if (value.isArray()) {
        UniValue replies;
        if (!replies.read(JSONRPCExecBatch(value)) || replies.size() != value.size()) std::abort();
    }
    ReadParameter(value);
    if (value.isArray() || value.isObject()) {
        for (const UniValue& part : value.getValues()) ReadParameter(part);
    }
    return 0;
}
