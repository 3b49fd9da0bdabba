// JSON as it comes from clients, who may send anything. Values take many times the memory of their
// text, so there is a limit to how many are made at once.
#pragma once

#include <functional>
#include <string_view>

class UniValue;

// Both throw a JSONRPCError when the text is no JSON, or holds more than any command needs.
UniValue ReadJSON(std::string_view text);
// Reads the elements of an array one at a time. Some may be visited before a fault is found.
void ForEachElement(std::string_view array, const std::function<void(const UniValue&)>& visit);

// By its beginning.
bool IsArray(std::string_view text);
