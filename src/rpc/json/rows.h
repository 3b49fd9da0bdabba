// Long lists in the answers of commands.
#pragma once

#include <univalue.h>

#include <cstddef>
#include <string>

// While one exists, what this thread answers leaves the program as text.
class TextAnswers
{
public:
    TextAnswers();
    ~TextAnswers();
    TextAnswers(const TextAnswers&) = delete;
    TextAnswers& operator=(const TextAnswers&) = delete;
};

// An array or an object that can become long. As values its rows take more than ten times the
// memory of their text, so each is written as soon as it is there, where the answer leaves as text
// anyway.
class JSONRows
{
public:
    // Who knows about how many rows there will be saves the memory that growing takes.
    explicit JSONRows(UniValue::VType type, std::size_t expected = 0);

    void Add(const UniValue& row);                          // to an array
    void Add(const std::string& key, const UniValue& row);  // to an object

    // The finished list, once. Where it is text, WriteJSON puts it into the answer as it stands,
    // and nothing else can read it.
    UniValue Finish();

private:
    void Begin();

    const bool asText;
    const std::size_t expected;
    std::size_t count = 0;
    UniValue values;
    std::string text;
};
