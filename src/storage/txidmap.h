#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "util/uint256.h"

// Salted, so that nobody can craft transactions that all lie in one place.
uint32_t HashTxid(const uint256& txid);

// Values by the id of a transaction, for hundreds of thousands of them. What costs there is memory
// that lies apart: here one look at the index tells, as a rule, that there is no such value, and a
// new one needs no allocation of its own. Values never move.
template <typename T>
class TxidMap
{
public:
    TxidMap() = default;
    ~TxidMap() { Clear(); }
    TxidMap(const TxidMap&) = delete;
    TxidMap& operator=(const TxidMap&) = delete;

    size_t size() const { return count; }
    // Heap memory, without that inside the values.
    size_t MemoryUsage() const { return slots.size() * sizeof(Slot) + places * sizeof(Record); }

    // Null when there is none.
    T* Find(const uint256& txid) const
    {
        if (count == 0) return nullptr;
        const Slot& slot = slots[Locate(txid, HashTxid(txid))];
        return slot.place == NONE ? nullptr : &At(slot.place).value;
    }

    // The second tells whether the value is new.
    std::pair<T*, bool> Add(const uint256& txid)
    {
        if ((count + 1) * 8 > slots.size() * MOST_IN_EIGHT) Grow();
        const uint32_t hash = HashTxid(txid);
        Slot& slot = slots[Locate(txid, hash)];
        if (slot.place != NONE) return {&At(slot.place).value, false};
        const uint32_t place = TakePlace();
        Record* const record = std::construct_at(&At(place), txid, hash);
        slot = {hash, place};
        ++count;
        return {&record->value, true};
    }

    void Erase(const uint256& txid)
    {
        if (count == 0) return;
        const size_t mask = slots.size() - 1;
        size_t gap = Locate(txid, HashTxid(txid));
        const uint32_t place = slots[gap].place;
        if (place == NONE) return;
        // A record that was put further on because of this one moves up.
        for (size_t i = (gap + 1) & mask; slots[i].place != NONE; i = (i + 1) & mask) {
            if (((i - slots[i].hash) & mask) < ((i - gap) & mask)) continue;
            slots[gap] = slots[i];
            gap = i;
        }
        slots[gap].place = NONE;
        --count;
        At(place).value = T();
        At(place).nextFree = std::exchange(firstFree, place);
    }

    void Clear()
    {
        for (uint32_t place = 0; place < places; ++place) std::destroy_at(&At(place));
        for (size_t i = 0; i < chunks.size() && chunks[i]; ++i) {
            std::allocator<Record>().deallocate(std::exchange(chunks[i], nullptr), FIRST << i);
        }
        std::vector<Slot>().swap(slots);
        count = places = 0;
        firstFree = NONE;
    }

    void swap(TxidMap& other)
    {
        std::swap(slots, other.slots);
        std::swap(chunks, other.chunks);
        std::swap(count, other.count);
        std::swap(places, other.places);
        std::swap(firstFree, other.firstFree);
    }

    // Calls function(txid, value) for each, in the order of the memory.
    template <typename Function>
    void ForEach(const Function& function) const
    {
        for (uint32_t place = 0; place < places; ++place) {
            Record& record = At(place);
            if (record.nextFree == IN_USE) function(std::as_const(record.txid), record.value);
        }
    }

    // The same for a function that looks for each id in another map: the processor fetches ahead
    // what that takes.
    template <typename Function>
    void ForEachToFindIn(const TxidMap& other, const Function& function) const
    {
        constexpr uint32_t AHEAD = 8;
        for (uint32_t place = 0; place < places; ++place) {
            if (place + 2 * AHEAD < places) other.FetchSlot(At(place + 2 * AHEAD).hash);
            if (place + AHEAD < places) other.FetchRecord(At(place + AHEAD).hash);
            Record& record = At(place);
            if (record.nextFree == IN_USE) function(std::as_const(record.txid), record.value);
        }
    }

private:
    static constexpr uint32_t NONE = -1;
    static constexpr uint32_t IN_USE = -2;
    static constexpr size_t FIRST = 4;  // records in the first chunk; the next has 8, then 16
    static constexpr size_t MOST_IN_EIGHT = 5;  // slots that are taken

    struct Record {
        Record(const uint256& txid, uint32_t hash) : txid(txid), hash(hash) {}

        uint256 txid;
        uint32_t hash;
        uint32_t nextFree = IN_USE;
        T value;
    };
    struct Slot {
        uint32_t hash = 0;
        uint32_t place = NONE;
    };

    Record& At(uint32_t place) const
    {
        const uint32_t group = place / FIRST + 1;
        const int chunk = std::bit_width(group) - 1;
        return chunks[chunk][place - FIRST * ((size_t{1} << chunk) - 1)];
    }

    void FetchSlot(uint32_t hash) const
    {
        if (!slots.empty()) __builtin_prefetch(&slots[hash & (slots.size() - 1)]);
    }
    void FetchRecord(uint32_t hash) const
    {
        if (slots.empty()) return;
        const uint32_t place = slots[hash & (slots.size() - 1)].place;
        if (place != NONE) __builtin_prefetch(&At(place).value);
    }

    // Its slot, or the one that it would take.
    size_t Locate(const uint256& txid, uint32_t hash) const
    {
        const size_t mask = slots.size() - 1;
        size_t i = hash & mask;
        while (slots[i].place != NONE &&
               (slots[i].hash != hash || At(slots[i].place).txid != txid)) {
            i = (i + 1) & mask;
        }
        return i;
    }

    void Grow()
    {
        std::vector<Slot> old(std::max<size_t>(8, slots.size() * 2));
        old.swap(slots);
        const size_t mask = slots.size() - 1;
        for (const Slot& slot : old) {
            if (slot.place == NONE) continue;
            size_t i = slot.hash & mask;
            while (slots[i].place != NONE) i = (i + 1) & mask;
            slots[i] = slot;
        }
    }

    uint32_t TakePlace()
    {
        if (firstFree != NONE) {
            const uint32_t place = firstFree;
            firstFree = At(place).nextFree;
            std::destroy_at(&At(place));
            return place;
        }
        const int chunk = std::bit_width(places / FIRST + 1) - 1;
        if (!chunks[chunk]) chunks[chunk] = std::allocator<Record>().allocate(FIRST << chunk);
        return places++;
    }

    std::vector<Slot> slots;  // a power of two, never full; hashes say where to begin the search
    std::array<Record*, 30> chunks{};
    uint32_t count = 0;
    uint32_t places = 0;  // records that were made, erased ones included
    uint32_t firstFree = NONE;
};
