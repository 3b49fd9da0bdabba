// Long lists in the answers of commands.
#pragma once

#include <univalue.h>

#include <string>

#include "rpc/longtext.h"

// An array or an object that can become long. As values its rows take more than ten times the
// memory of their text, so each is written as soon as it is there, where the answer leaves as text
// anyway.
class JSONRows
{
public:
    explicit JSONRows(UniValue::VType type);

    // These throw a JSONRPCError when there is no room for another long answer.
    void Add(const UniValue& row);                          // to an array
    void Add(const std::string& key, const UniValue& row);  // to an object

    // The finished list, once.
    UniValue Finish();

private:
    void Begin();

    const bool asText;
    UniValue values;
    const char* next;  // stands before the next row
    LongText text;
};
