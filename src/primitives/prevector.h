#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>
#include <stdexcept>
#include <utility>

// A vector of bytes that keeps up to N of them inside the object and moves to the heap beyond that.
//
// Most scripts are short and live in millions of records, so they should cost neither an allocation
// nor a second cache line. Shorter vectors sort before longer ones; equal lengths by their bytes.
template <uint32_t N>
class prevector
{
    static_assert(N >= sizeof(uint32_t) + sizeof(unsigned char*),
                  "a heap buffer's record must fit");

public:
    using value_type = unsigned char;
    using size_type = uint32_t;
    using difference_type = int32_t;
    using reference = unsigned char&;
    using const_reference = const unsigned char&;
    using iterator = unsigned char*;
    using const_iterator = const unsigned char*;

    prevector() = default;
    template <typename Iterator>
    prevector(Iterator first, Iterator last)
    {
        insert(end(), first, last);
    }
    prevector(const prevector& other) { *this = other; }
    prevector(prevector&& other) noexcept : word(std::exchange(other.word, 0))
    {
        std::memcpy(bytes, other.bytes, N);
    }
    ~prevector()
    {
        if (!is_inline()) std::free(heap());
    }

    prevector& operator=(const prevector& other)
    {
        if (this == &other) return *this;
        if (is_inline() && other.is_inline()) {
            word = other.word;
            std::memcpy(bytes, other.bytes, N);
            return *this;
        }
        resize(0);
        change_capacity(other.size());
        insert(end(), other.begin(), other.end());
        return *this;
    }
    prevector& operator=(prevector&& other) noexcept
    {
        swap(other);
        return *this;
    }
    void swap(prevector& other) noexcept
    {
        std::swap(word, other.word);
        unsigned char mine[N];
        std::memcpy(mine, bytes, N);
        std::memcpy(bytes, other.bytes, N);
        std::memcpy(other.bytes, mine, N);
    }

    size_type size() const { return is_inline() ? word : word - (N + 1); }
    bool empty() const { return size() == 0; }
    size_type capacity() const
    {
        if (is_inline()) return N;
        uint32_t result;
        std::memcpy(&result, bytes, sizeof(result));
        return result;
    }
    // What the vector holds on the heap, for those who account for memory.
    size_type allocated_memory() const { return is_inline() ? 0 : capacity(); }

    unsigned char* data() { return is_inline() ? bytes : heap(); }
    const unsigned char* data() const { return is_inline() ? bytes : heap(); }
    iterator begin() { return data(); }
    iterator end() { return data() + size(); }
    const_iterator begin() const { return data(); }
    const_iterator end() const { return data() + size(); }
    reference operator[](size_type pos) { return data()[pos]; }
    const_reference operator[](size_type pos) const { return data()[pos]; }
    reference front() { return *data(); }
    const_reference front() const { return *data(); }
    reference back() { return end()[-1]; }
    const_reference back() const { return end()[-1]; }

    // Grows to exactly n. Shrinking gives no memory back.
    void resize(size_type n, unsigned char added = 0)
    {
        const size_type old = size();
        if (n > capacity()) change_capacity(n);
        if (n > old) std::memset(data() + old, added, n - old);
        set_size(n);
    }
    void reserve(size_type n)
    {
        if (n > capacity()) change_capacity(n);
    }
    // Gives the heap buffer back as well.
    void clear()
    {
        if (!is_inline()) std::free(heap());
        word = 0;
    }

    void push_back(unsigned char byte) { *make_gap(size(), 1) = byte; }
    void pop_back() { set_size(size() - 1); }
    iterator insert(const_iterator pos, unsigned char byte)
    {
        unsigned char* gap = make_gap(pos - begin(), 1);
        *gap = byte;
        return gap;
    }
    // The range must not lie in this vector.
    template <typename Iterator>
    void insert(const_iterator pos, Iterator first, Iterator last)
    {
        const auto count = last - first;
        if (count > 0) std::copy(first, last, make_gap(pos - begin(), count));
    }
    iterator erase(const_iterator first, const_iterator last)
    {
        unsigned char* to = data() + (first - begin());
        std::memmove(to, last, end() - last);
        set_size(size() - (last - first));
        return to;
    }
    iterator erase(const_iterator pos) { return erase(pos, pos + 1); }

    friend bool operator==(const prevector& a, const prevector& b)
    {
        return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size()) == 0;
    }
    friend bool operator<(const prevector& a, const prevector& b)
    {
        if (a.size() != b.size()) return a.size() < b.size();
        return std::memcmp(a.data(), b.data(), a.size()) < 0;
    }

private:
    // Inside the object: the size, and the bytes themselves. On the heap: the size plus N + 1, and
    // the capacity and the address of the buffer, unaligned to keep the object small.
    uint32_t word = 0;
    unsigned char bytes[N] = {};

    bool is_inline() const { return word <= N; }
    unsigned char* heap() const
    {
        unsigned char* result;
        std::memcpy(&result, bytes + sizeof(uint32_t), sizeof(result));
        return result;
    }
    void set_heap(unsigned char* buffer, uint32_t capacity)
    {
        std::memcpy(bytes, &capacity, sizeof(capacity));
        std::memcpy(bytes + sizeof(capacity), &buffer, sizeof(buffer));
    }
    void set_size(size_type n) { word = is_inline() ? n : n + N + 1; }

    // Up to N, a heap buffer moves back into the object. Never called with less than the size.
    void change_capacity(uint64_t n)
    {
        if (n > UINT32_MAX - N - 1) throw std::length_error("prevector: too long");
        const size_type count = size();
        if (n > N) {
            auto* buffer =
                static_cast<unsigned char*>(std::realloc(is_inline() ? nullptr : heap(), n));
            if (!buffer) throw std::bad_alloc();
            if (is_inline()) {
                std::memcpy(buffer, bytes, count);
                word = count + N + 1;
            }
            set_heap(buffer, n);
        } else if (!is_inline()) {
            unsigned char* buffer = heap();
            std::memcpy(bytes, buffer, count);
            std::free(buffer);
            word = count;
        }
    }

    // Makes room for count bytes at a position and returns where they go.
    unsigned char* make_gap(size_type pos, uint64_t count)
    {
        const size_type old = size();
        const uint64_t grown = old + count;
        if (grown > capacity()) change_capacity(grown + grown / 2);
        set_size(grown);
        unsigned char* gap = data() + pos;
        std::memmove(gap + count, gap, old - pos);
        return gap;
    }
};
