// Long lists in the answers of commands.
#pragma once

#include <univalue.h>

#include <string>

// An array or an object that can become long. As values its rows take more than ten times the
// memory of their text, so each is written as soon as it is there.
class JSONRows
{
public:
    explicit JSONRows(UniValue::VType type);

    void Add(const UniValue& row);                          // to an array
    void Add(const std::string& key, const UniValue& row);  // to an object

    // The finished list, once. AppendJSON writes it as it stands, and nobody else can read it.
    UniValue Finish();

private:
    std::string text;
};
