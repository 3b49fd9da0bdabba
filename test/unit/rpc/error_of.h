#pragma once

#include <univalue.h>

#include <string>

// The code and the message of the error that the function throws; empty when it throws none.
template <typename Function>
std::string ErrorOf(const Function& function)
{
    try {
        function();
    } catch (const UniValue& error) {
        return error["code"].getValStr() + " " + error["message"].getValStr();
    }
    return "";
}
