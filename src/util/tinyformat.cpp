#include "util/tinyformat.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <limits>
#include <sstream>
#include <stdexcept>

#include "util/strencodings.h"

namespace tinyformat::detail
{
namespace
{
[[noreturn]] void fail(const char* reason)
{
    throw std::runtime_error(std::string("tinyformat: ") + reason);
}

bool isIntegerConversion(char c)
{
    return c != '\0' && std::strchr("diuoxX", c) != nullptr;
}

int parseNumber(const char*& at)
{
    int64_t number = 0;
    for (; IsDigit(*at); ++at)
        number = std::min<int64_t>(number * 10 + (*at - '0'), std::numeric_limits<int>::max());
    return static_cast<int>(number);
}

// Serves the arguments of one call in turn and puts the stream's state back at its end.
class FormatIterator
{
public:
    FormatIterator(std::ostream& out, const char* fmt)
        : m_out(out),
          m_at(fmt),
          m_savedWidth(out.width()),
          m_savedPrecision(out.precision()),
          m_savedFlags(out.flags()),
          m_savedFill(out.fill())
    {
    }
    FormatIterator(const FormatIterator&) = delete;
    FormatIterator& operator=(const FormatIterator&) = delete;

    ~FormatIterator()
    {
        m_out.width(m_savedWidth);
        m_out.precision(m_savedPrecision);
        m_out.flags(m_savedFlags);
        m_out.fill(m_savedFill);
    }

    void accept(const Argument& argument);
    void finish();

private:
    // What a conversion asks for beyond the state of the stream.
    struct Extras {
        bool cutToPrecision = false;
        bool spaceForPlus = false;
        bool widthFromArgument = false;
        bool precisionFromArgument = false;
    };

    void writeLiteral();
    static const char* streamStateFromFormat(std::ostream& out, Extras& extras, const char* at,
                                             int argumentWidth, int argumentPrecision);
    void writeSpecial(const Argument& argument, char conversion);

    std::ostream& m_out;
    const char* m_at;
    Extras m_extras;
    bool m_insideConversion = false;  // its '*' arguments are being collected
    bool m_widthWanted = false;
    bool m_precisionWanted = false;
    int m_argumentWidth = 0;
    int m_argumentPrecision = 0;
    const std::streamsize m_savedWidth;
    const std::streamsize m_savedPrecision;
    const std::ios::fmtflags m_savedFlags;
    const char m_savedFill;
};

// Writes the text up to the next conversion or the end; "%%" stands for one '%'.
void FormatIterator::writeLiteral()
{
    for (;;) {
        const char* end = m_at + std::strcspn(m_at, "%");
        const bool escaped = end[0] == '%' && end[1] == '%';
        m_out.write(m_at, end - m_at + (escaped ? 1 : 0));
        m_at = escaped ? end + 2 : end;
        if (!escaped) return;
    }
}

const char* FormatIterator::streamStateFromFormat(std::ostream& out, Extras& extras, const char* at,
                                                  int argumentWidth, int argumentPrecision)
{
    if (*at != '%') fail("Not enough conversion specifiers in format string");
    ++at;

    out.width(0);
    out.precision(6);
    out.fill(' ');
    out.flags(out.flags() & (std::ios::skipws | std::ios::unitbuf));
    extras = {};

    for (;; ++at) {
        if (*at == '#') {
            out.setf(std::ios::showpoint | std::ios::showbase);
        } else if (*at == '0') {
            if (!(out.flags() & std::ios::left)) {
                out.fill('0');
                out.setf(std::ios::internal, std::ios::adjustfield);
            }
        } else if (*at == '-') {
            out.fill(' ');
            out.setf(std::ios::left, std::ios::adjustfield);
        } else if (*at == ' ') {
            if (!(out.flags() & std::ios::showpos)) extras.spaceForPlus = true;
        } else if (*at == '+') {
            out.setf(std::ios::showpos);
            extras.spaceForPlus = false;
        } else {
            break;
        }
    }

    bool hasWidth = IsDigit(*at);
    if (hasWidth) out.width(parseNumber(at));
    if (*at == '*') {
        ++at;
        hasWidth = true;
        extras.widthFromArgument = true;
        std::streamsize width = argumentWidth;
        if (width < 0) {
            width = -width;
            out.fill(' ');
            out.setf(std::ios::left, std::ios::adjustfield);
        }
        out.width(width);
    }

    bool hasPrecision = *at == '.';
    if (hasPrecision) {
        ++at;
        int precision = 0;
        if (*at == '*') {
            ++at;
            extras.precisionFromArgument = true;
            precision = argumentPrecision;
        } else if (*at == '-') {
            ++at;
            parseNumber(at);
        } else {
            precision = parseNumber(at);
        }
        // As in C, a negative precision from an argument counts as none.
        hasPrecision = precision >= 0;
        if (hasPrecision) out.precision(precision);
    }

    while (*at != '\0' && std::strchr("hlLjzt", *at)) ++at;

    const auto base = [&out](std::ios::fmtflags flag) { out.setf(flag, std::ios::basefield); };
    const auto notation = [&out](std::ios::fmtflags flag) { out.setf(flag, std::ios::floatfield); };
    const char conversion = *at;
    switch (conversion) {
        case 'd':
        case 'i':
        case 'u':
            base(std::ios::dec);
            break;
        case 'o':
            base(std::ios::oct);
            break;
        case 'X':
            out.setf(std::ios::uppercase);
            [[fallthrough]];
        case 'x':
        case 'p':
            base(std::ios::hex);
            break;
        case 'E':
            out.setf(std::ios::uppercase);
            [[fallthrough]];
        case 'e':
            base(std::ios::dec);
            notation(std::ios::scientific);
            break;
        case 'F':
            out.setf(std::ios::uppercase);
            [[fallthrough]];
        case 'f':
            notation(std::ios::fixed);
            break;
        case 'G':
            out.setf(std::ios::uppercase);
            [[fallthrough]];
        case 'g':
            base(std::ios::dec);
            break;
        case 's':
            out.setf(std::ios::boolalpha);
            extras.cutToPrecision = hasPrecision;
            break;
        case 'a':
        case 'A':
            fail("the %a and %A conversion specs are not supported");
        case 'n':
            fail("%n conversion spec not supported");
        case '\0':
            fail("Conversion spec incorrectly terminated by end of string");
        default:
            break;
    }

    // The precision of an integer is its least number of digits, which a stream knows as a width.
    if (hasPrecision && !hasWidth && (isIntegerConversion(conversion) || conversion == 'p')) {
        out.width(out.precision());
        out.fill('0');
        out.setf(std::ios::internal, std::ios::adjustfield);
    }
    return at + 1;
}

void FormatIterator::accept(const Argument& argument)
{
    const char* end = nullptr;
    if (!m_insideConversion) {
        writeLiteral();
        end = streamStateFromFormat(m_out, m_extras, m_at, 0, 0);
        m_widthWanted = m_extras.widthFromArgument;
        m_precisionWanted = m_extras.precisionFromArgument;
        m_argumentWidth = m_argumentPrecision = 0;
        m_insideConversion = true;
    }
    if (m_widthWanted) {
        m_argumentWidth = argument.toInt(argument.value);
        m_widthWanted = false;
        return;
    }
    if (m_precisionWanted) {
        m_argumentPrecision = argument.toInt(argument.value);
        m_precisionWanted = false;
        return;
    }
    if (m_extras.widthFromArgument || m_extras.precisionFromArgument)
        end = streamStateFromFormat(m_out, m_extras, m_at, m_argumentWidth, m_argumentPrecision);

    if (m_extras.spaceForPlus || m_extras.cutToPrecision)
        writeSpecial(argument, end[-1]);
    else
        argument.write(m_out, end[-1], argument.value);
    m_at = end;
    m_insideConversion = false;
}

// What the state of a stream cannot express is made as text first.
void FormatIterator::writeSpecial(const Argument& argument, char conversion)
{
    const auto precision = static_cast<std::size_t>(m_out.precision());
    std::string text;
    if (m_extras.cutToPrecision && argument.kind == Kind::Text && argument.value) {
        // The characters need not end within the precision.
        const char* characters = static_cast<const char*>(argument.value);
        text.assign(characters, strnlen(characters, precision));
    } else {
        std::ostringstream out;
        out.copyfmt(m_out);
        if (m_extras.spaceForPlus) out.setf(std::ios::showpos);
        if (m_extras.cutToPrecision) out.width(0);
        argument.write(out, conversion, argument.value);
        text = std::move(out).str();

        const bool isNumber = argument.kind == Kind::Character
                                  ? isIntegerConversion(conversion)
                                  : argument.kind == Kind::Number && conversion != 'c';
        const std::size_t sign = text.find_first_not_of(' ');
        if (m_extras.spaceForPlus && isNumber && sign != std::string::npos && text[sign] == '+')
            text[sign] = ' ';
        if (m_extras.cutToPrecision) text.resize(std::min(text.size(), precision));
    }
    m_out << text;
}

void FormatIterator::finish()
{
    writeLiteral();
    if (*m_at != '\0') fail("Too many conversion specifiers in format string");
}
}  // namespace

void throwNotAnInteger()
{
    fail("Cannot convert from argument type to integer for use as variable width or precision");
}

void writeText(std::ostream& out, char conversion, const void* text)
{
    if (conversion == 'p')
        out << text;
    else
        out << (text ? static_cast<const char*>(text) : "(null)");
}

void format(std::ostream& out, const char* fmt, const Argument* arguments, std::size_t count)
{
    FormatIterator iterator(out, fmt);
    for (std::size_t i = 0; i < count; ++i) iterator.accept(arguments[i]);
    iterator.finish();
}

std::string format(const char* fmt, const Argument* arguments, std::size_t count)
{
    std::ostringstream out;
    format(out, fmt, arguments, count);
    return std::move(out).str();
}
}  // namespace tinyformat::detail
