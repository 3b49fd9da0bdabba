#pragma once

#include <array>
#include <string_view>

// The words of mnemonics. A word's place is the number that it stands for.
extern const std::array<std::string_view, 2048> mnemonicWords;
