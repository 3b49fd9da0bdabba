// Memory for secrets: SecureString and SecureVector lie in locked pages and are wiped on release;
// zero_after_free_allocator only wipes.
#pragma once

#include "util/cleanse.h"
#include "util/pagelocker.h"

#include <compare>
#include <cstddef>
#include <iterator>
#include <limits>
#include <memory>
#include <new>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

template <typename T>
struct secure_allocator {
    using value_type = T;

    secure_allocator() = default;
    template <typename U>
    secure_allocator(const secure_allocator<U>&) noexcept
    {
    }

    T* allocate(size_t n)
    {
        if (n > std::numeric_limits<size_t>::max() / sizeof(T)) throw std::bad_array_new_length();
        return static_cast<T*>(LockedAllocate(n * sizeof(T)));
    }
    void deallocate(T* pointer, size_t n) noexcept { LockedFree(pointer, n * sizeof(T)); }

    template <typename U>
    bool operator==(const secure_allocator<U>&) const noexcept
    {
        return true;
    }
};

template <typename T>
struct zero_after_free_allocator {
    using value_type = T;

    zero_after_free_allocator() = default;
    template <typename U>
    zero_after_free_allocator(const zero_after_free_allocator<U>&) noexcept
    {
    }

    T* allocate(size_t n) { return std::allocator<T>().allocate(n); }
    void deallocate(T* pointer, size_t n) noexcept
    {
        memory_cleanse(pointer, n * sizeof(T));
        std::allocator<T>().deallocate(pointer, n);
    }

    template <typename U>
    bool operator==(const zero_after_free_allocator<U>&) const noexcept
    {
        return true;
    }
};

using SecureVector = std::vector<unsigned char, secure_allocator<unsigned char>>;

// The buffer of memory streams and of queued network messages.
using CSerializeData = std::vector<char, zero_after_free_allocator<char>>;

// A text whose characters always lie in locked memory. The standard string would keep short ones,
// such as most passphrases, inside the object. Whatever else a string can do, view() does.
class SecureString
{
public:
    using value_type = char;
    using const_iterator = const char*;
    using iterator = char*;
    static constexpr size_t npos = std::string_view::npos;

    SecureString() = default;
    SecureString(const char* from) : SecureString(std::string_view(from)) {}
    SecureString(const char* from, size_t length) : SecureString(std::string_view(from, length)) {}
    explicit SecureString(std::string_view from) { assign(from); }
    explicit SecureString(const std::string& from) { assign(from); }
    SecureString(size_t count, char c) { resize(count, c); }
    template <std::input_iterator Iterator>
    SecureString(Iterator first, Iterator last)
    {
        for (; first != last; ++first) push_back(*first);
    }

    std::string_view view() const { return {c_str(), size()}; }
    operator std::string_view() const { return view(); }
    const char* c_str() const { return text.empty() ? NOTHING : text.data(); }
    const char* data() const { return c_str(); }
    char* data() { return text.data(); }
    size_t size() const { return text.empty() ? 0 : text.size() - 1; }
    bool empty() const { return size() == 0; }
    const_iterator begin() const { return c_str(); }
    const_iterator end() const { return c_str() + size(); }
    iterator begin() { return text.data(); }
    iterator end() { return text.data() + size(); }
    char operator[](size_t i) const { return text[i]; }
    char& operator[](size_t i) { return text[i]; }
    char back() const { return text[size() - 1]; }

    void reserve(size_t count) { text.reserve(count + 1); }
    void resize(size_t count, char c = '\0')
    {
        if (!text.empty()) text.pop_back();
        text.resize(count, c);
        text.push_back('\0');
    }
    void clear() { text.clear(); }
    void push_back(char c) { append({&c, 1}); }
    SecureString& assign(std::string_view from) { return *this = SecureString().append(from); }
    SecureString& append(std::string_view more)
    {
        // The new buffer is complete before the old one goes: the text may be a part of this one.
        std::vector<char, secure_allocator<char>> grown;
        if (size() + more.size() + 1 > text.capacity()) {
            grown.reserve(2 * size() + more.size() + 1);
            grown.assign(begin(), end());
            grown.insert(grown.end(), more.begin(), more.end());
            grown.push_back('\0');
            text.swap(grown);
        } else {
            const size_t old = size();
            text.resize(old + more.size() + 1);
            std::char_traits<char>::move(text.data() + old, more.data(), more.size());
            text.back() = '\0';
        }
        return *this;
    }
    SecureString& operator+=(std::string_view more) { return append(more); }
    SecureString& operator+=(char c) { return append({&c, 1}); }
    SecureString substr(size_t pos, size_t count = npos) const
    {
        return SecureString(view().substr(pos, count));
    }

    friend SecureString operator+(SecureString a, std::string_view b) { return std::move(a += b); }
    friend bool operator==(const SecureString& a, const SecureString& b)
    {
        return a.view() == b.view();
    }
    friend bool operator==(const SecureString& a, std::string_view b) { return a.view() == b; }
    friend bool operator==(const SecureString& a, const char* b) { return a.view() == b; }
    friend auto operator<=>(const SecureString& a, const SecureString& b)
    {
        return a.view() <=> b.view();
    }

private:
    // Of a literal begin() and end() might see two copies.
    static constexpr char NOTHING[] = "";

    std::vector<char, secure_allocator<char>> text;  // ends in a zero unless it is empty
};
