// Which options hold secrets.
#pragma once

#include <algorithm>
#include <iterator>
#include <string_view>

// Whether who knows the value of the option ("-rpcpassword") can open something with it.
inline bool IsSecretOption(std::string_view name)
{
    constexpr std::string_view SECRETS[] = {
        "-hdseed",      "-keepasskey", "-masternodeprivkey", "-mnemonic", "-mnemonicpassphrase",
        "-rpcpassword", "-sporkkey",   "-torpassword"};
    return std::ranges::find(SECRETS, name) != std::end(SECRETS);
}
