#include "assemble.h"

#include "util/strencodings.h"

#include <map>
#include <sstream>

CScript Assemble(const std::string& text)
{
    static const std::map<std::string, opcodetype> opcodes = [] {
        std::map<std::string, opcodetype> result;
        for (int value = OP_NOP; value <= OP_NOP10; ++value) {
            result[std::string(GetOpName(opcodetype(value))).substr(3)] = opcodetype(value);
        }
        result["RESERVED"] = OP_RESERVED;
        return result;
    }();

    CScript script;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        if (word.starts_with("0x")) {
            const std::vector<unsigned char> bytes = ParseHex(word.substr(2));
            script.insert(script.end(), bytes.begin(), bytes.end());
        } else if (word.front() == '\'') {
            script << std::vector<unsigned char>(word.begin() + 1, word.end() - 1);
        } else if (const auto found = opcodes.find(word); found != opcodes.end()) {
            script << found->second;
        } else {
            script << int64_t(std::stoll(word));
        }
    }
    return script;
}
