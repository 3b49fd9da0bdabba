#pragma once

#include <string>
#include <string_view>

// What a reader takes a UTF-8 text for: two texts that look alike give the same result. Letters are
// small Latin ones where they look like some; blanks, invisible characters, accents and ornaments
// are left out. Meant for comparing only.
std::u32string AsRead(std::string_view text);
