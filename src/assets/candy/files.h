// The files of the directory "height" in the network's data directory, for other programs: what
// every address holds ("all.dat"), by how much that changed from one candy height to the next
// ("<candy height>.change"), and one record for each block ("detail.dat").
#pragma once

#include "primitives/amount.h"
#include "serialize/serialize.h"
#include "serialize/streams.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <tuple>

// Of all.dat and the change files, in the order of the addresses' bytes. The amount is never 0.
struct CAddressAmountRecord {
    static constexpr size_t SIZE = 48;

    char szAddress[36] = {};  // ends in a null
    char padding[4] = {};
    CAmount nAmount = 0;

    SERIALIZATION_OP
    {
        READ_WRITE(CFlatData(self.szAddress), CFlatData(self.padding), self.nAmount);
    }
};

// Of detail.dat, for each block from g_nCriticalHeight on.
struct CBlockDetailRecord {
    static constexpr size_t SIZE = 32;

    int32_t nHeight = 0;
    int32_t nPrevCandyHeight = 0;  // the last candy height below; 0 when there is none
    CAmount nReward = 0;           // new coins, without fees
    CAmount nFilterAmount = 0;     // see GetFilterAmount
    bool fCandy = false;
    char padding[7] = {};

    bool operator==(const CBlockDetailRecord& other) const
    {
        return std::tie(nHeight, nPrevCandyHeight, nReward, nFilterAmount, fCandy) ==
               std::tie(other.nHeight, other.nPrevCandyHeight, other.nReward, other.nFilterAmount,
                        other.fCandy);
    }
    SERIALIZATION_OP
    {
        READ_WRITE(self.nHeight, self.nPrevCandyHeight, self.nReward, self.nFilterAmount,
                   self.fCandy, CFlatData(self.padding));
    }
};

std::filesystem::path GetHeightDir();
std::string GetChangeFileName(int nCandyHeight);

// Writes all.dat or a change file anew, the records in their order. What was there before stays
// until Commit replaces it in one step. Failures throw, and leave nothing behind.
class CAddressAmountFile
{
public:
    explicit CAddressAmountFile(std::filesystem::path path);
    ~CAddressAmountFile();

    void Write(const std::string& address, CAmount nAmount);
    void Commit();

private:
    const std::filesystem::path path;
    const std::filesystem::path temporary;
    CAutoFile file;
};

// The height of the last record in detail.dat; g_nCriticalHeight - 1 when there is none. Throws a
// file-system error when it cannot be told.
int GetDetailFileLastHeight(const std::filesystem::path& dir = GetHeightDir());

// Throws the error that errno tells.
[[noreturn]] void ThrowFileError(const std::filesystem::path& path);
