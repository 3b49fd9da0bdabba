#include "util/tinyformat.h"

#include <gtest/gtest.h>

#include <atomic>
#include <iomanip>
#include <limits>
#include <sstream>

using tinyformat::format;

namespace
{
enum class Fruit : unsigned char { Apple = 7 };

std::string errorOf(const std::function<void()>& call)
{
    try {
        call();
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "no error";
}
}  // namespace

TEST(TinyFormat, Conversions)
{
    const std::string text = "abcdef";
    const std::pair<std::string, const char*> cases[] = {
        {format("100%% done: %d", 7), "100% done: 7"},
        {format("%d%%", 50), "50%"},
        {format("%5d|", 42), "   42|"},
        {format("%-5d|", 42), "42   |"},
        {format("%05d", -42), "-0042"},
        {format("%-05d|", 42), "42   |"},
        {format("%0-5d|", 42), "42   |"},
        {format("%+d", 5), "+5"},
        {format("% d", 5), " 5"},
        {format("% d", -5), "-5"},
        {format("% +d", 5), "+5"},
        {format("%+ d", 5), "+5"},
        {format("% 05d", 42), " 0042"},
        {format("% 5d", 42), "   42"},
        {format("% e", 1.5e10), " 1.500000e+10"},
        {format("% s", "+1"), "+1"},
        {format("% c", 43), "+"},
        {format("%x %X %#x", 255, 255, 255), "ff FF 0xff"},
        {format("%o %#o", 8, 8), "10 010"},
        {format("%.3d %.3d", 7, -7), "007 -07"},
        {format("%5.3d", 7), "    7"},
        {format("%d", std::numeric_limits<uint64_t>::max()), "18446744073709551615"},
        {format("%u", -1), "-1"},
        {format("%d", 2.5), "2.5"},
        {format("%f", 42), "42"},
        {format("%s", 1234567.0), "1.23457e+06"},
        {format("%.2f", 3.14159), "3.14"},
        {format("%10.3f|", 3.14159), "     3.142|"},
        {format("%e %E", 1234.5, 1234.5), "1.234500e+03 1.234500E+03"},
        {format("%#.0f", 3.0), "3."},
        {format("%c", 65), "A"},
        {format("%d %x %s", 'A', 'A', 'A'), "65 41 A"},
        {format("%c", text), "abcdef"},
        {format("%s %d", true, true), "true 1"},
        {format("%6s|", false), " false|"},
        {format("%lld %lu %zu %hhx", 1, 2, 3, 255), "1 2 3 ff"},
        {format("%.3s %5.3s %-5.3s|", "abcdef", "abcdef", "abcdef"), "abc   abc abc  |"},
        {format("%.3s %5.3s %-5.3s|", text, text, text), "abc   abc abc  |"},
        {format("%.2s", 12345), "12"},
        {format("%.s%.-2s", "abc", "abc"), ""},
        {format("%*d", 5, 42), "   42"},
        {format("%*d|", -5, 42), "42   |"},
        {format("%.*f", 2, 3.14159), "3.14"},
        {format("%*.*f", 8, 2, 3.14159), "    3.14"},
        {format("%.*s", -1, "abc"), "abc"},
        {format("%y", 5), "5"},
        {format("%5%", 5), "    5"},
        {format("%qd", 5), "5d"},
        {format(std::string("%s of %s"), 1, text), "1 of abcdef"},
        {format("%d %d", Fruit::Apple, std::atomic<int>(3)), "7 3"},
        {format("%s", static_cast<const char*>(nullptr)), "(null)"},
        {format("nothing"), "nothing"},
    };
    for (const auto& [actual, expected] : cases) EXPECT_EQ(actual, expected);
}

TEST(TinyFormat, PointerConversionGivesTheAddressOfAText)
{
    const char* text = "text";
    std::ostringstream address;
    address << static_cast<const void*>(text);
    EXPECT_EQ(format("%p", text), address.str());
}

TEST(TinyFormat, CutTextNeedNotEnd)
{
    const char open[3] = {'a', 'b', 'c'};
    EXPECT_EQ(format("%.3s", static_cast<const char*>(open)), "abc");
}

TEST(TinyFormat, FailuresHaveTheirTexts)
{
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[] { format("%d %d", 1); }, "Too many conversion specifiers in format string"},
        {[] { format("%d %n", 1); }, "Too many conversion specifiers in format string"},
        {[] { format("%d", 1, 2); }, "Not enough conversion specifiers in format string"},
        {[] { format("abc%", 1); }, "Conversion spec incorrectly terminated by end of string"},
        {[] { format("%n", 1); }, "%n conversion spec not supported"},
        {[] { format("%a", 1.0); }, "the %a and %A conversion specs are not supported"},
        {[] { format("%*d", "5", 42); },
         "Cannot convert from argument type to integer for use as variable width or precision"},
    };
    for (const auto& [call, text] : cases)
        EXPECT_EQ(errorOf(call), std::string("tinyformat: ") + text);
}

TEST(TinyFormat, StreamKeepsItsState)
{
    std::ostringstream out;
    out << std::setprecision(3) << std::setfill('*') << std::left << std::setw(10);
    const auto flags = out.flags();
    const auto check = [&] {
        EXPECT_EQ(out.width(), 10);
        EXPECT_EQ(out.precision(), 3);
        EXPECT_EQ(out.fill(), '*');
        EXPECT_EQ(out.flags(), flags);
    };
    format(out, "%05x|", 255);
    check();
    EXPECT_THROW(format(out, "%+d %d", 1), std::runtime_error);
    check();
    EXPECT_EQ(out.str(), "000ff|+1 ");
}
