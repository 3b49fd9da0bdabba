// Commands typed as words: which of them are JSON values and which plain text.
#pragma once

#include <univalue.h>

#include <string>
#include <vector>

// The words as positional parameters. Throws std::runtime_error when a word that has to be a JSON
// value is none.
UniValue RPCConvertValues(const std::string& method, const std::vector<std::string>& words);

// A JSON value on its own, not only an object or array. Throws std::runtime_error.
UniValue ParseNonRFCJSONValue(const std::string& text);
