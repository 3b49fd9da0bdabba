// JSON as it leaves the program.
#pragma once

#include <vector>

#include "rpc/longtext.h"

class UniValue;

// While one exists, what commands answer on this thread is only written as text.
class TextAnswers
{
public:
    TextAnswers();
    ~TextAnswers();
    TextAnswers(const TextAnswers&) = delete;
    TextAnswers& operator=(const TextAnswers&) = delete;

    static bool AreWanted();
    // Stands for JSON that is already written. Nobody but AppendJSON can read it, and only once.
    static UniValue Embed(LongText json);

private:
    friend void AppendJSON(const UniValue& value, LongText& text);

    std::vector<LongText> embedded;
    TextAnswers* const outer;
};

// Texts from the chain are any bytes that a stranger chose, and callers refuse a whole reply that
// is not UTF-8. Each byte that is no part of a character becomes U+FFFD.
void AppendJSON(const UniValue& value, LongText& text);
LongText WriteJSON(const UniValue& value);
// The same for people: each value on a line of its own.
LongText IndentJSON(LongText json);

// Throws a JSONRPCError when there is no room for more of a long answer.
void ThrowIfTooMuch(const LongText& text);
