#include "util/allocators.h"
#include "util/pagelocker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <memory>
#include <set>
#include <thread>

namespace
{
// Records what the manager asks of the system.
struct RecordingLocker {
    static inline std::multiset<uintptr_t> locked;
    static inline int calls;

    bool Lock(const void* address, size_t length)
    {
        EXPECT_EQ(length, 4096u);
        locked.insert(reinterpret_cast<uintptr_t>(address));
        ++calls;
        return false;  // a page that cannot be locked is counted all the same
    }
    bool Unlock(const void* address, size_t)
    {
        EXPECT_EQ(locked.erase(reinterpret_cast<uintptr_t>(address)), 1u);
        ++calls;
        return true;
    }
};

void* At(uintptr_t address)
{
    return reinterpret_cast<void*>(address);
}

bool AllZero(const unsigned char* bytes, size_t length)
{
    return std::all_of(bytes, bytes + length, [](unsigned char byte) { return byte == 0; });
}
}  // namespace

TEST(LockedPages, AreNotInCoreDumps)
{
    // Whether the system leaves out the mapping that the address lies in.
    const auto isLeftOut = [](const void* address) {
        const auto wanted = reinterpret_cast<uintptr_t>(address);
        std::ifstream mappings("/proc/self/smaps");
        bool inside = false;
        for (std::string line; std::getline(mappings, line);) {
            uintptr_t begin, end;
            if (std::sscanf(line.c_str(), "%lx-%lx ", &begin, &end) == 2) {
                inside = begin <= wanted && wanted < end;
            } else if (inside && line.starts_with("VmFlags:")) {
                return line.find(" dd") != std::string::npos;
            }
        }
        ADD_FAILURE() << "no such mapping";
        return false;
    };
    for (const size_t size : {10, 5000}) {
        const SecureVector secret(size);
        EXPECT_TRUE(isLeftOut(secret.data()));
    }
    EXPECT_FALSE(isLeftOut(std::make_unique<char[]>(1 << 20).get()));
}

TEST(LockedPages, StayLockedUntilTheLastSecretIsGone)
{
    RecordingLocker::locked.clear();
    RecordingLocker::calls = 0;
    LockedPageManagerBase<RecordingLocker> manager(4096);

    manager.LockRange(At(0x10000 + 4090), 10);  // across two pages
    manager.LockRange(At(0x10000), 1);
    manager.LockRange(At(0x10000), 0);
    EXPECT_EQ(RecordingLocker::locked, (std::multiset<uintptr_t>{0x10000, 0x11000}));
    EXPECT_EQ(manager.GetLockedPageCount(), 2);

    manager.UnlockRange(At(0x10000 + 4090), 10);
    EXPECT_EQ(RecordingLocker::locked, (std::multiset<uintptr_t>{0x10000}));
    manager.UnlockRange(At(0x10000), 1);
    manager.UnlockRange(At(0x10000), 0);
    EXPECT_TRUE(RecordingLocker::locked.empty());
    EXPECT_EQ(RecordingLocker::calls, 4);
}

TEST(LockedPagesDeathTest, RefuseWhatWouldBreakTheCount)
{
    using Manager = LockedPageManagerBase<RecordingLocker>;
    EXPECT_DEATH(Manager(4095), "page_size");
    EXPECT_DEATH(Manager(4096).UnlockRange(At(0x10000), 1), "histogram.end");
}

TEST(LockedPages, UnlockedObjectIsWiped)
{
    std::array<unsigned char, 32> key;
    key.fill(0x5a);
    LockObject(key);
    EXPECT_EQ(key.front(), 0x5a);
    UnlockObject(key);
    EXPECT_TRUE(AllZero(key.data(), key.size()));
}

TEST(LockedMemory, SmallBlocksAreDistinctWipedAndReused)
{
    for (size_t length : {0, 1, 32, 33, 64, 65, 512, 513, 1024}) {
        SCOPED_TRACE(length);
        auto* first = static_cast<unsigned char*>(LockedAllocate(length));
        auto* second = static_cast<unsigned char*>(LockedAllocate(length));
        std::fill_n(first, length, 0x11);
        std::fill_n(second, length, 0x22);
        EXPECT_TRUE(std::all_of(first, first + length, [](int byte) { return byte == 0x11; }));

        LockedFree(first, length);
        // The pool keeps a pointer in the first bytes of a free block.
        EXPECT_TRUE(length <= 8 || AllZero(first + 8, length - 8));
        EXPECT_EQ(LockedAllocate(length), first);
        LockedFree(first, length);
        LockedFree(second, length);
    }
}

TEST(LockedMemory, LargeBlocksUnlockTheirPages)
{
    LockedPageManager& manager = LockedPageManager::Instance();
    const int before = manager.GetLockedPageCount();
    void* block = LockedAllocate(100000);
    EXPECT_GE(manager.GetLockedPageCount(), before + 24);
    LockedFree(block, 100000);
    EXPECT_EQ(manager.GetLockedPageCount(), before);
}

TEST(LockedMemory, ServesManyThreads)
{
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([i] {
            for (int round = 0; round < 2000; ++round) {
                const SecureVector secret(1 + round % 1500, static_cast<unsigned char>(i));
                ASSERT_EQ(std::count(secret.begin(), secret.end(), i),
                          static_cast<ptrdiff_t>(secret.size()));
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
}

TEST(SecureString, HoldsTextLikeAString)
{
    SecureString text;
    EXPECT_TRUE(text.empty());
    EXPECT_STREQ(text.c_str(), "");

    std::string expected;
    for (int i = 0; i < 300; ++i) {
        text += static_cast<char>('a' + i % 26);
        expected += static_cast<char>('a' + i % 26);
    }
    EXPECT_EQ(text, expected);
    EXPECT_EQ(text.c_str()[text.size()], '\0');

    text.resize(3);
    text.append(text);
    EXPECT_EQ(text, "abcabc");
    text.resize(7, 'x');
    EXPECT_EQ(text, "abcabcx");
    EXPECT_EQ(text.substr(2, 3), "cab");
    EXPECT_EQ(text.view().find("bcx"), 4u);
    text.assign(text.view().substr(4));
    EXPECT_EQ(text, "bcx");

    SecureString moved = std::move(text);
    EXPECT_EQ(moved + "!", "bcx!");
    text = "new";
    EXPECT_LT(moved, text);
    text.clear();
    EXPECT_EQ(text.size(), 0u);
    EXPECT_EQ(std::string(text.begin(), text.end()), "");
}

TEST(SecureString, KeepsShortTextOutOfTheObject)
{
    const SecureString text("passphrase");
    const char* object = reinterpret_cast<const char*>(&text);
    EXPECT_TRUE(text.c_str() < object || text.c_str() >= object + sizeof(text));
}
