#pragma once

#include "util/largepages.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <type_traits>
#include <utility>
#include <vector>

// Records that never move and that have numbers, from 1 on, which take less room than pointers. For
// those that live as long as the program or until all of them go.
//
// One thread adds at a time. Threads that know the number of a record may read it meanwhile.
template <typename T>
class StableArray
{
    static_assert(std::is_trivially_destructible_v<T>);

public:
    size_t size() const { return count; }
    T& operator[](uint32_t number) const { return chunks[number / CHUNK][number % CHUNK]; }

    // Gives the number of the new record.
    template <typename... Args>
    uint32_t Add(Args&&... args)
    {
        const uint32_t number = count + 1;
        if (number / CHUNK == MAX_CHUNKS) throw std::length_error("StableArray: full");
        if (!chunks[number / CHUNK]) AddChunk(number / CHUNK);
        std::construct_at(&(*this)[number], std::forward<Args>(args)...);
        count = number;
        return number;
    }

    // Throws std::logic_error for a record that does not belong here.
    uint32_t NumberOf(const T* record) const
    {
        auto chunk = std::upper_bound(
            byAddress.begin(), byAddress.end(), record,
            [](const T* a, const auto& b) { return std::less<>()(a, b.first); });
        if (chunk == byAddress.begin() || record - (--chunk)->first >= std::ptrdiff_t{CHUNK}) {
            throw std::logic_error("StableArray: a record from elsewhere");
        }
        return chunk->second * CHUNK + uint32_t(record - chunk->first);
    }

    void Clear()
    {
        for (const auto& [chunk, place] : byAddress) {
            LargePages::Instance().deallocate(chunks[place], CHUNK * sizeof(T), alignof(T));
            chunks[place] = nullptr;
        }
        byAddress.clear();
        count = 0;
    }

private:
    static constexpr uint32_t CHUNK = 1 << 16;
    static constexpr uint32_t MAX_CHUNKS = 1 << 14;

    void AddChunk(uint32_t place)
    {
        void* const memory = LargePages::Instance().allocate(CHUNK * sizeof(T), alignof(T));
        T* const chunk = static_cast<T*>(memory);
        chunks[place] = chunk;
        byAddress.emplace_back(chunk, place);
        std::sort(byAddress.begin(), byAddress.end());
    }

    T* chunks[MAX_CHUNKS] = {};
    std::vector<std::pair<const T*, uint32_t>> byAddress;
    uint32_t count = 0;
};
