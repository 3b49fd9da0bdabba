// Type-safe printf-style formatting.
//
// An argument is always written by its own stream insertion. The conversion in the format text only
// sets base, notation, alignment, fill, width and precision, so "%d" of a 64-bit value or of a text
// is right as it stands. A format text that does not fit its arguments throws std::runtime_error
// with a text that begins "tinyformat: ".
#pragma once

#include <cstddef>
#include <ostream>
#include <string>
#include <type_traits>

namespace tinyformat
{
namespace detail
{
// Writes a value as the conversion character asks, under the state that the stream already has.
using Writer = void (*)(std::ostream& out, char conversion, const void* value);
// The value as a width or precision; throws when its type has no conversion to int.
using IntReader = int (*)(const void* value);

// What kind of value an argument is, as far as the formatter treats it differently.
enum class Kind { Text, Character, Number, Other };

[[noreturn]] void throwNotAnInteger();
void writeText(std::ostream& out, char conversion, const void* text);

template <typename T>
inline constexpr bool isCharacter =
    std::is_same_v<T, char> || std::is_same_v<T, signed char> || std::is_same_v<T, unsigned char>;

template <typename T>
constexpr Kind kindOf()
{
    if constexpr (isCharacter<T>)
        return Kind::Character;
    else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>)
        return Kind::Number;
    else
        return Kind::Other;
}

template <typename T>
int convertToInt(const void* value)
{
    if constexpr (std::is_enum_v<T> || std::is_convertible_v<const T&, int>)
        return static_cast<int>(*static_cast<const T*>(value));
    else
        throwNotAnInteger();
}

template <typename T>
void writeValue(std::ostream& out, char conversion, const void* value)
{
    const T& v = *static_cast<const T*>(value);
    if constexpr (isCharacter<T>) {
        const bool asNumber = conversion == 'd' || conversion == 'i' || conversion == 'o' ||
                              conversion == 'u' || conversion == 'x' || conversion == 'X';
        if (asNumber)
            out << static_cast<int>(v);
        else
            out << v;
    } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
        if (conversion == 'c')
            out << static_cast<char>(v);
        else if constexpr (std::is_enum_v<T>)
            out << +static_cast<std::underlying_type_t<T>>(v);
        else
            out << v;
    } else if constexpr (std::is_pointer_v<T> || std::is_array_v<T>) {
        out << static_cast<const void*>(v);
    } else {
        out << v;
    }
}

// A reference to one argument with the operations of its type. It keeps the formatter itself out of
// the templates: a new list of argument types costs the compiler almost nothing.
struct Argument {
    template <typename T>
    Argument(const T& v)
        : value(&v), write(&writeValue<T>), toInt(&convertToInt<T>), kind(kindOf<T>())
    {
    }
    Argument(const char* const& text)
        : value(text), write(&writeText), toInt(&convertToInt<std::string>), kind(Kind::Text)
    {
    }
    Argument(char* const& text) : Argument(static_cast<const char* const&>(text)) {}
    template <std::size_t N>
    Argument(const char (&text)[N]) : Argument(static_cast<const char* const&>(text))
    {
    }

    const void* value;
    Writer write;
    IntReader toInt;
    Kind kind;
};

void format(std::ostream& out, const char* fmt, const Argument* arguments, std::size_t count);
std::string format(const char* fmt, const Argument* arguments, std::size_t count);
}  // namespace detail

// Writes into the stream, whose format state is the same afterwards, also when this throws.
template <typename... Args>
void format(std::ostream& out, const char* fmt, const Args&... args)
{
    if constexpr (sizeof...(Args) == 0) {
        detail::format(out, fmt, nullptr, 0);
    } else {
        const detail::Argument list[] = {detail::Argument(args)...};
        detail::format(out, fmt, list, sizeof...(Args));
    }
}

template <typename... Args>
std::string format(const char* fmt, const Args&... args)
{
    if constexpr (sizeof...(Args) == 0) {
        return detail::format(fmt, nullptr, 0);
    } else {
        const detail::Argument list[] = {detail::Argument(args)...};
        return detail::format(fmt, list, sizeof...(Args));
    }
}

// For format texts made at run time, such as translated ones.
template <typename... Args>
std::string format(const std::string& fmt, const Args&... args)
{
    return format(fmt.c_str(), args...);
}
}  // namespace tinyformat
