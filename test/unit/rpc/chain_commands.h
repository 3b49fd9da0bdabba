#pragma once

#include "error_of.h"
#include "rpc/client.h"
#include "rpc/json/write.h"
#include "rpc/server.h"
#include "support/testchain.h"
#include "test_commands.h"

#include <stdexcept>
#include <string>
#include <vector>

// Runs commands on a test chain.
class CommandTest : public ChainTest
{
protected:
    CommandTest()
    {
        FinishWarmup();
        StartRPC();
    }

    // The parameters are the elements of a JSON array.
    static UniValue Run(const std::string& method, const std::string& params = "")
    {
        UniValue list;
        if (!list.read("[" + params + "]")) throw std::runtime_error("no JSON: " + params);
        return ParseNonRFCJSONValue(WriteJSON(tableRPC.execute(method, list)));
    }
    // The result as JSON text, or the code and the message of the error. Of a help text only the
    // first line is left.
    static std::string Call(const std::string& method, const std::string& params = "")
    {
        std::string result;
        const std::string error = ErrorOf([&] { result = Run(method, params).write(); });
        const size_t help = error.find("\n\n");
        return result + error.substr(0, help);
    }
    static std::string Quote(const uint256& hash) { return '"' + hash.GetHex() + '"'; }

    // The names of an object's members, with a space behind each.
    static std::string Keys(const UniValue& object)
    {
        std::string keys;
        for (const std::string& key : object.getKeys()) keys += key + " ";
        return keys;
    }
};

struct CallCase {
    std::string method;
    std::string params;
    std::string answer;
};
