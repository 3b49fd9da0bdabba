#include "util/sanity.h"

#include <array>
#include <cstdint>
#include <cstring>
#include <list>
#include <locale>
#include <numeric>
#include <stdexcept>
#include <string>

bool glibc_sanity_test()
{
    std::array<uint32_t, 1025> from;
    std::iota(from.begin(), from.end(), 0);
    std::array<uint32_t, 1025> to{};
    // Through a pointer that the compiler cannot see through, so that the library does the work.
    void* (*volatile copy)(void*, const void*, size_t) = std::memcpy;
    copy(to.data(), from.data(), sizeof(from));
    return to == from;
}

static bool LocaleConvertsCharacters()
{
    const std::locale locale;
    const auto& facet = std::use_facet<std::ctype<char>>(locale);
    return facet.narrow(facet.widen('a'), 'b') == 'a';
}

static bool ListKeepsCount()
{
    std::list<unsigned int> list;
    for (unsigned int i = 1; i <= 100; ++i) list.push_back(i);
    if (list.size() != 100) return false;
    while (!list.empty()) {
        if (list.back() != list.size()) return false;
        list.pop_back();
    }
    return true;
}

static bool RangeErrorIsThrown()
{
    try {
        static_cast<void>(std::string().at(1));
    } catch (const std::out_of_range&) {
        return true;
    } catch (...) {
    }
    return false;
}

bool glibcxx_sanity_test()
{
    return LocaleConvertsCharacters() && ListKeepsCount() && RangeErrorIsThrown();
}
