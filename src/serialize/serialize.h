#pragma once

#include <algorithm>
#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <limits>
#include <type_traits>
#include <utility>

#include "util/endian.h"

// The one way in which records become bytes: in messages, files, databases and under hashes.
//
// A record declares its fields once, in the public part of its class:
//
//     SERIALIZATION_OP
//     {
//         READ_WRITE(self.prevout, self.scriptSig, self.nSequence);
//     }
//
// and gets Serialize, Unserialize and GetSerializeSize from it. `self` is the record, const when it
// is written. The body also sees the stream `s` and the numbers `nType` and `nVersion`, may test or
// change these for the fields that follow, and may run code for one direction only:
//
//     if constexpr (action.ForRead()) self.UpdateHash();
//
// Fields of a base class: READ_WRITE(AsBase<CService>(self)). Wrappers choose another encoding of a
// field: CVarInt(self.n), CFlatData(self.ip), LimitedString<256>(self.text). A record whose two
// sides differ has its own Serialize(s, nType, nVersion) const and Unserialize(s, nType,
// nVersion).
//
// A stream has write(const void*, size_t) or read(void*, size_t). Reading fails by throwing
// std::ios_base::failure and leaves the record partly filled: discard it. A count read from outside
// claims no more memory than the data that is there can fill, or MAX_STEP_BYTES where the stream
// does not know how much that is.

// The protocol version of this client: on network streams, in hex texts, and under SerializeHash.
inline constexpr int PROTOCOL_VERSION = 70210;

enum SerializationType : int {
    SER_NETWORK = 1,
    SER_DISK = 2,
    SER_GETHASH = 4,
};

// The largest count that is accepted when it is read.
inline constexpr uint64_t MAX_SIZE = 0x02000000;
inline constexpr size_t MAX_STEP_BYTES = 5000000;

struct CSerActionSerialize {
    static constexpr bool ForRead() { return false; }
};
struct CSerActionUnserialize {
    static constexpr bool ForRead() { return true; }
};

#define SERIALIZATION_OP                                                                          \
    template <typename Stream>                                                                    \
    void Serialize(Stream& s, int nType, int nVersion) const                                      \
    {                                                                                             \
        SerializationOp(*this, s, CSerActionSerialize(), nType, nVersion);                        \
    }                                                                                             \
    template <typename Stream>                                                                    \
    void Unserialize(Stream& s, int nType, int nVersion)                                          \
    {                                                                                             \
        SerializationOp(*this, s, CSerActionUnserialize(), nType, nVersion);                      \
    }                                                                                             \
    size_t GetSerializeSize(int nType, int nVersion) const                                        \
    {                                                                                             \
        return ::GetSerializeSize(*this, nType, nVersion);                                        \
    }                                                                                             \
    template <typename Self, typename Stream, typename Action>                                    \
    static void SerializationOp(Self& self, Stream& s, [[maybe_unused]] Action action,            \
                                [[maybe_unused]] int nType, [[maybe_unused]] int nVersion)

#define READ_WRITE(...) ::SerializeFields(s, action, nType, nVersion, __VA_ARGS__)

// Throws std::ios_base::failure.
[[noreturn]] void ThrowStreamFailure(const char* text);

// Counts the bytes that a value would take, without producing them.
class CSizeComputer
{
public:
    CSizeComputer(int nType, int nVersion) : nType(nType), nVersion(nVersion) {}

    void write(const void*, size_t length) { count += length; }
    // For serializers that know a length without walking over the bytes.
    void Add(size_t length) { count += length; }
    size_t size() const { return count; }
    int GetType() const { return nType; }
    int GetVersion() const { return nVersion; }

    template <typename T>
    CSizeComputer& operator<<(const T& value);

private:
    size_t count = 0;
    int nType;
    int nVersion;
};

constexpr size_t GetSizeOfCompactSize(uint64_t n)
{
    return n <= 252 ? 1 : n <= 0xFFFF ? 3 : n <= 0xFFFFFFFF ? 5 : 9;
}

template <typename Stream>
void WriteCompactSize(Stream& s, uint64_t n)
{
    unsigned char bytes[9];
    const size_t length = GetSizeOfCompactSize(n);
    bytes[0] = length == 1 ? n : length == 3 ? 253 : length == 5 ? 254 : 255;
    if (length > 1) {
        const uint64_t little = std::endian::native == std::endian::little ? n : ByteSwap(n);
        std::memcpy(bytes + 1, &little, 8);
    }
    s.write(bytes, length);
}

// Refuses a number that is not in its shortest form or is above MAX_SIZE.
template <typename Stream>
uint64_t ReadCompactSize(Stream& s)
{
    unsigned char bytes[8] = {};
    s.read(bytes, 1);
    uint64_t n = bytes[0];
    if (n >= 253) {
        const size_t length = size_t(2) << (n - 253);
        s.read(bytes, length);
        n = ReadLE<uint64_t>(bytes);
        if (GetSizeOfCompactSize(n) != length + 1) {
            ThrowStreamFailure("non-canonical ReadCompactSize()");
        }
    }
    if (n > MAX_SIZE) ThrowStreamFailure("ReadCompactSize(): size too large");
    return n;
}

namespace serialize_detail {

template <typename T>
concept Writable = requires(const T& value, CSizeComputer& s) { value.Serialize(s, 0, 0); };

template <typename T>
concept Map = requires { typename T::key_compare; typename T::mapped_type; };

template <typename T>
concept Set = requires { typename T::key_compare; } && !Map<T>;

// Vectors, lists, strings and whatever else grows by resize().
template <typename T>
concept Sequence = requires(T& value) {
    typename T::value_type;
    value.begin();
    value.clear();
    value.resize(size_t());
};

// Those of them that move as one block of bytes.
template <typename T>
concept Bytes = Sequence<T> && sizeof(typename T::value_type) == 1 &&
                std::is_integral_v<typename T::value_type> && requires(T& value) { value.data(); };

template <typename T>
concept Pair = requires(T& value) {
    typename T::first_type;
    value.first;
    value.second;
};

template <typename T>
inline constexpr bool UNKNOWN = false;

}  // namespace serialize_detail

template <typename Stream, typename T>
void Serialize(Stream& s, const T& value, int nType, int nVersion)
{
    using namespace serialize_detail;
    if constexpr (Writable<T>) {
        value.Serialize(s, nType, nVersion);
    } else if constexpr (std::is_integral_v<T>) {
        unsigned char bytes[sizeof(T)];
        if constexpr (sizeof(T) == 1) {
            bytes[0] = static_cast<unsigned char>(value);
        } else {
            WriteLE(bytes, static_cast<std::make_unsigned_t<T>>(value));
        }
        s.write(bytes, sizeof(T));
    } else if constexpr (std::is_same_v<T, double>) {
        Serialize(s, std::bit_cast<uint64_t>(value), nType, nVersion);
    } else if constexpr (Pair<T>) {
        Serialize(s, value.first, nType, nVersion);
        Serialize(s, value.second, nType, nVersion);
    } else if constexpr (Bytes<T>) {
        WriteCompactSize(s, value.size());
        if (value.size() != 0) s.write(value.data(), value.size());
    } else if constexpr (Map<T> || Set<T> || Sequence<T>) {
        WriteCompactSize(s, value.size());
        for (const auto& element : value) Serialize(s, element, nType, nVersion);
    } else {
        static_assert(UNKNOWN<T>, "this type has no serialized form");
    }
}

// What can still be read; only streams with a size() know.
template <typename Stream>
size_t GetBytesLeft(const Stream& s)
{
    if constexpr (requires { s.size(); }) {
        return s.size();
    } else {
        return SIZE_MAX;
    }
}

// For how many elements memory is taken next, when so many have been read.
template <typename Value, typename Stream>
size_t GetStep(const Stream& s, size_t done)
{
    // No record but an empty one takes so much more memory than bytes.
    constexpr size_t GROWTH = 16;
    constexpr size_t MAX_STEP = std::max<size_t>(1, MAX_STEP_BYTES / sizeof(Value));
    const size_t memory = std::min(GetBytesLeft(s), MAX_STEP_BYTES / GROWTH) * GROWTH;
    return std::clamp<size_t>(std::max(done, memory / sizeof(Value)), 1, MAX_STEP);
}

// Fills a container with so many bytes, whose count came from outside.
template <typename Stream, typename Container>
void ReadBytes(Stream& s, Container& target, size_t size)
{
    target.clear();
    for (size_t done = 0; done < size;) {
        const size_t step = std::min(MAX_STEP_BYTES, size - done);
        // To zero memory in vain takes a while.
        if constexpr (requires { s.Require(step); }) s.Require(step);
        target.resize(done + step);
        s.read(target.data() + done, step);
        done += step;
    }
}

// Takes temporaries too, since the wrappers are.
template <typename Stream, typename T>
void Unserialize(Stream& s, T&& target, int nType, int nVersion)
{
    using namespace serialize_detail;
    using Value = std::remove_reference_t<T>;
    if constexpr (requires { target.Unserialize(s, nType, nVersion); }) {
        target.Unserialize(s, nType, nVersion);
    } else if constexpr (std::is_same_v<Value, bool>) {
        unsigned char byte;
        s.read(&byte, 1);
        target = byte != 0;
    } else if constexpr (std::is_integral_v<Value>) {
        unsigned char bytes[sizeof(Value)];
        s.read(bytes, sizeof(Value));
        target = static_cast<Value>(ReadLE<std::make_unsigned_t<Value>>(bytes));
    } else if constexpr (std::is_same_v<Value, double>) {
        uint64_t bits;
        Unserialize(s, bits, nType, nVersion);
        target = std::bit_cast<double>(bits);
    } else if constexpr (Pair<Value>) {
        Unserialize(s, target.first, nType, nVersion);
        Unserialize(s, target.second, nType, nVersion);
    } else if constexpr (Sequence<Value>) {
        target.clear();
        const uint64_t size = ReadCompactSize(s);
        if constexpr (Bytes<Value>) {
            ReadBytes(s, target, size);
        } else {
            auto next = target.begin();
            for (size_t done = 0; done < size; ++done, ++next) {
                if (done == target.size()) {
                    const size_t step = GetStep<typename Value::value_type>(s, done);
                    target.resize(std::min<size_t>(size, done + step));
                    next = std::next(target.begin(), done);
                }
                Unserialize(s, *next, nType, nVersion);
            }
        }
    } else if constexpr (Map<Value>) {
        target.clear();
        for (uint64_t left = ReadCompactSize(s); left > 0; --left) {
            std::pair<typename Value::key_type, typename Value::mapped_type> element;
            Unserialize(s, element, nType, nVersion);
            target.emplace_hint(target.end(), std::move(element));
        }
    } else if constexpr (Set<Value>) {
        target.clear();
        for (uint64_t left = ReadCompactSize(s); left > 0; --left) {
            typename Value::key_type element;
            Unserialize(s, element, nType, nVersion);
            target.emplace_hint(target.end(), std::move(element));
        }
    } else {
        static_assert(UNKNOWN<Value>, "this type has no serialized form");
    }
}

template <typename T>
size_t GetSerializeSize(const T& value, int nType, int nVersion)
{
    CSizeComputer s(nType, nVersion);
    Serialize(s, value, nType, nVersion);
    return s.size();
}

template <typename T>
CSizeComputer& CSizeComputer::operator<<(const T& value)
{
    ::Serialize(*this, value, nType, nVersion);
    return *this;
}

template <typename Stream, typename... T>
void SerializeMany(Stream& s, int nType, int nVersion, const T&... values)
{
    (Serialize(s, values, nType, nVersion), ...);
}

template <typename Stream, typename... T>
void SerializeFields(Stream& s, CSerActionSerialize, int nType, int nVersion, const T&... fields)
{
    (Serialize(s, fields, nType, nVersion), ...);
}

template <typename Stream, typename... T>
void SerializeFields(Stream& s, CSerActionUnserialize, int nType, int nVersion, T&&... fields)
{
    (Unserialize(s, fields, nType, nVersion), ...);
}

// The part of a record that it has from Base, const when the record is.
template <typename Base, typename Record>
auto& AsBase(Record& record)
{
    return static_cast<std::conditional_t<std::is_const_v<Record>, const Base, Base>&>(record);
}

// A number in base 128, most significant group first; small numbers take one byte. Every number has
// one encoding. A negative one becomes one byte with its low seven bits and does not read back.
template <std::integral Number>
class CVarInt
{
public:
    explicit CVarInt(Number& n) : n(n) {}

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        unsigned char bytes[(sizeof(Number) * 8 + 6) / 7];
        size_t first = sizeof(bytes) - 1;
        std::remove_const_t<Number> rest = n;
        bytes[first] = rest & 0x7F;
        while (rest > 0x7F) {
            rest = (rest >> 7) - 1;
            bytes[--first] = (rest & 0x7F) | 0x80;
        }
        s.write(bytes + first, sizeof(bytes) - first);
    }

    // Refuses a number that does not fit.
    template <typename Stream>
    void Unserialize(Stream& s, int, int)
        requires(!std::is_const_v<Number>)
    {
        constexpr uint64_t MAX = std::numeric_limits<Number>::max();
        uint64_t value = 0;
        while (true) {
            unsigned char byte;
            s.read(&byte, 1);
            if (value > MAX >> 7) ThrowStreamFailure("CVarInt: number too large");
            value = value << 7 | (byte & 0x7F);
            if ((byte & 0x80) == 0) break;
            if (value == MAX) ThrowStreamFailure("CVarInt: number too large");
            ++value;
        }
        n = static_cast<Number>(value);
    }

private:
    Number& n;
};

// A fixed range of bytes, without a length.
template <typename Byte>
class CFlatData
{
public:
    CFlatData(Byte* begin, Byte* end) : first(begin), length(end - begin) {}
    template <size_t N>
    explicit CFlatData(Byte (&array)[N]) : first(array), length(N)
    {
    }

    template <typename Stream>
    void Serialize(Stream& s, int, int) const
    {
        s.write(first, length);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int, int)
        requires(!std::is_const_v<Byte>)
    {
        s.read(first, length);
    }

private:
    static_assert(sizeof(Byte) == 1);
    Byte* first;
    size_t length;
};

template <size_t LIMIT, typename String>
class LimitedStringField
{
public:
    explicit LimitedStringField(String& text) : text(text) {}

    template <typename Stream>
    void Serialize(Stream& s, int nType, int nVersion) const
    {
        ::Serialize(s, text, nType, nVersion);
    }
    template <typename Stream>
    void Unserialize(Stream& s, int, int)
        requires(!std::is_const_v<String>)
    {
        const uint64_t size = ReadCompactSize(s);
        if (size > LIMIT) ThrowStreamFailure("String length limit exceeded");
        ReadBytes(s, text, size);
    }

private:
    String& text;
};

// A string that is refused, before any of it is read, when it claims more than LIMIT characters.
template <size_t LIMIT, typename String>
LimitedStringField<LIMIT, String> LimitedString(String& text)
{
    return LimitedStringField<LIMIT, String>(text);
}
