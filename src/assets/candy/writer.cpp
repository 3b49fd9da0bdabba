#include "assets/candy/writer.h"

#include "assets/candy/balances.h"
#include "assets/candy/changes.h"
#include "assets/candy/totals.h"
#include "assets/chainhooks.h"
#include "chain/chain.h"
#include "consensus/heights.h"
#include "primitives/block.h"
#include "storage/blocktreedb.h"
#include "storage/databases.h"
#include "util/endian.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/time.h"
#include "util/version.h"

#include <boost/thread/thread.hpp>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>
#include <set>

namespace fs = std::filesystem;

namespace
{
// Blocks that the files may lack, and milliseconds between two looks at that.
constexpr int LAG = 288;
constexpr int64_t LOOK_PAUSE = 600'000;
// Records of detail.dat that are made at a time, under cs_main.
constexpr int DETAILS_AT_ONCE = 10'000;
// Change files that are written at a time.
constexpr size_t FILES_AT_ONCE = 64;

// The block to which the files were brought last.
struct WrittenBlock {
    uint256 hash;
    int32_t nHeight = -1;

    bool operator==(const WrittenBlock&) const = default;
    SERIALIZATION_OP { READ_WRITE(self.hash, self.nHeight); }
};

std::string WrittenBlockKey()
{
    return "heightfiles";
}

WrittenBlock ReadWrittenBlock()
{
    WrittenBlock written;
    return pblocktree->Read(WrittenBlockKey(), written) ? written : WrittenBlock();
}

void StoreWrittenBlock(const WrittenBlock& written)
{
    CDBBatch batch(pblocktree->GetObfuscateKey());
    batch.Write(WrittenBlockKey(), written);
    pblocktree->WriteBatch(batch, true);
}

void MakeDetailFile()
{
    if (!fs::is_directory(GetHeightDir())) TryCreateDirectory(GetHeightDir());
    const fs::path path = GetHeightDir() / "detail.dat";
    const CAutoFile file(std::fopen(path.c_str(), "ab"), SER_DISK, CLIENT_VERSION);
    if (file.IsNull()) ThrowFileError(path);
}

// Opens detail.dat with the records up to a height, ready for the next one.
CAutoFile OpenDetailFile(int nKeptHeight)
{
    const fs::path path = GetHeightDir() / "detail.dat";
    const int nRecords = std::min(nKeptHeight, GetDetailFileLastHeight()) + 1 - g_nCriticalHeight;
    FILE* file = std::fopen(path.c_str(), "r+b");
    if (!file || !TruncateFile(file, std::max(nRecords, 0) * CBlockDetailRecord::SIZE) ||
        std::fseek(file, 0, SEEK_END) != 0) {
        const int error = errno;
        if (file) std::fclose(file);
        errno = error;
        ThrowFileError(path);
    }
    return CAutoFile(file, SER_DISK, CLIENT_VERSION);
}

void WriteDetailFile(const CConnectedChain& chain, int nKeptHeight)
{
    CAutoFile file = OpenDetailFile(nKeptHeight);
    const int nLast = chain.last->nHeight;
    int nFirst = g_nCriticalHeight + int(std::ftell(file.Get()) / CBlockDetailRecord::SIZE);
    for (; nFirst <= nLast; nFirst += DETAILS_AT_ONCE) {
        boost::this_thread::interruption_point();
        const int nEnd = std::min(nFirst + DETAILS_AT_ONCE - 1, nLast);
        for (const CBlockDetailRecord& record : GetBlockDetails(chain, nFirst, nEnd)) {
            file << record;
        }
    }
    if (!FileCommit(file.Get())) ThrowFileError(GetHeightDir() / "detail.dat");
}

void WriteAmountFiles(const CConnectedChain& chain, const std::vector<int>& changeFiles)
{
    const fs::path dir = GetHeightDir();
    size_t nDone = 0;
    do {
        std::optional<CAddressAmountFile> all;
        if (nDone == 0) all.emplace(dir / "all.dat");
        std::map<int, CAddressAmountFile> changes;
        for (; nDone < changeFiles.size() && changes.size() < FILES_AT_ONCE; ++nDone) {
            const int nHeight = changeFiles[nDone];
            changes.try_emplace(nHeight, dir / GetChangeFileName(nHeight));
        }
        ForEachBalance(*chain.records, [&](const std::string& address, int nHeight, CAmount nAmount,
                                           CAmount nNext) {
            if (nHeight == HEIGHT_NOW) {
                if (all) all->Write(address, nAmount);
            } else if (nNext != nAmount) {
                const auto file = changes.find(nHeight);
                if (file != changes.end()) file->second.Write(address, nNext - nAmount);
            }
        });
        if (all) all->Commit();
        for (auto& [nHeight, file] : changes) file.Commit();
    } while (nDone < changeFiles.size());
}

// Removes the change files of other heights, and what interrupted writes left.
void RemoveOldFiles(const std::set<int>& kept)
{
    for (const fs::directory_entry& entry : fs::directory_iterator(GetHeightDir())) {
        const std::string name = entry.path().filename();
        if (!entry.is_regular_file() || !std::isdigit(static_cast<unsigned char>(name[0])))
            continue;
        const int nHeight = std::atoi(name.c_str());
        const std::string ours = GetChangeFileName(nHeight);
        if (name.starts_with(ours) && !(name == ours && kept.count(nHeight))) {
            fs::remove(entry.path());
        }
    }
}

void BringFilesTo(const CConnectedChain& chain)
{
    const WrittenBlock last{chain.last->GetBlockHash(), chain.last->nHeight};
    const WrittenBlock written = ReadWrittenBlock();
    MakeDetailFile();
    if (written == last && GetDetailFileLastHeight() >= last.nHeight &&
        fs::exists(GetHeightDir() / "all.dat")) {
        return;
    }

    // The files are right up to the last block that they share with the chain.
    const CBlockIndex* shared;
    {
        LOCK(cs_main);
        shared = LookupBlockIndex(written.hash);
    }
    while (shared && chain.last->GetAncestor(shared->nHeight) != shared) shared = shared->pprev;
    const int nRight = shared ? shared->nHeight : -1;
    WrittenBlock begun;
    if (shared) begun = {shared->GetBlockHash(), nRight};
    if (begun != written) StoreWrittenBlock(begun);

    WriteDetailFile(chain, nRight);

    std::set<int> kept;
    std::vector<int> changed;
    for (size_t i = 0; i < chain.candyHeights.size(); ++i) {
        const int nHeight = chain.candyHeights[i];
        const bool fLast = i + 1 == chain.candyHeights.size();
        if (nHeight == chain.last->nHeight) break;
        if (!fLast && !IsWithinThreeMonths(nHeight, chain.last->nHeight)) continue;
        kept.insert(nHeight);
        if (fLast || chain.candyHeights[i + 1] > nRight ||
            !fs::exists(GetHeightDir() / GetChangeFileName(nHeight))) {
            changed.push_back(nHeight);
        }
    }
    WriteAmountFiles(chain, changed);
    RemoveOldFiles(kept);

    // Unless the records were replaced meanwhile.
    LOCK(cs_main);
    if (ReadWrittenBlock() == begun) StoreWrittenBlock(last);
}
}  // namespace

CConnectedChain GetConnectedChain()
{
    LOCK(cs_main);
    CConnectedChain chain;
    uint256 hash;
    int nHeight;
    // The genesis block has no records.
    chain.last = pblocktree->ReadLastIndexedBlock(hash, nHeight) ? LookupBlockIndex(hash)
                                                                 : chainActive.Genesis();
    pblocktree->Read_CandyHeight_Index(chain.candyHeights);
    std::sort(chain.candyHeights.begin(), chain.candyHeights.end());
    chain.records = pblocktree->NewIterator();
    return chain;
}

std::vector<CBlockDetailRecord> GetBlockDetails(const CConnectedChain& chain, int nFirst, int nLast)
{
    std::vector<CBlockDetailRecord> details(nLast - nFirst + 1);
    {
        LOCK(cs_main);
        const CBlockIndex* index = chain.last->GetAncestor(nLast);
        for (int i = nLast - nFirst; i >= 0; --i, index = index->pprev) {
            details[i].nHeight = index->nHeight;
            if (index->pprev) details[i].nReward = GetCreatedCoins(*index);
        }
    }
    const auto& heights = chain.candyHeights;
    auto candy = std::lower_bound(heights.begin(), heights.end(), nFirst);
    for (CBlockDetailRecord& record : details) {
        if (candy != heights.begin()) record.nPrevCandyHeight = *(candy - 1);
        record.fCandy = candy != heights.end() && *candy == record.nHeight;
        if (record.fCandy) ++candy;
    }
    for (const auto& [nHeight, nAmount] : ReadFilterAmounts(*chain.records, nFirst, nLast)) {
        details[nHeight - nFirst].nFilterAmount = nAmount;
    }
    return details;
}

bool VerifyDetailFile()
{
    try {
        if (!fs::is_directory(GetHeightDir()) && !TryCreateDirectory(GetHeightDir())) {
            return LogPrintError("1-specified data directory height cannot be created.");
        }
    } catch (const fs::filesystem_error&) {
        return LogPrintError("2-specified data directory height cannot be created.");
    }

    try {
        MakeDetailFile();
        CAutoFile file = OpenDetailFile(ReadWrittenBlock().nHeight);
        std::rewind(file.Get());
        const int nLast = GetDetailFileLastHeight();
        int nHeight = g_nCriticalHeight;
        std::vector<char> records;
        while (nHeight <= nLast) {
            records.resize(std::min(DETAILS_AT_ONCE, nLast - nHeight + 1) *
                           CBlockDetailRecord::SIZE);
            file.read(records.data(), records.size());
            size_t at = 0;
            while (at < records.size() && int(ReadLE<uint32_t>(&records[at])) == nHeight) {
                at += CBlockDetailRecord::SIZE;
                ++nHeight;
            }
            if (at < records.size()) {
                LogPrintMessage("detail.dat is damaged from block %d on and is made anew\n",
                                nHeight);
                OpenDetailFile(nHeight - 1);
                LOCK(cs_main);
                ForgetHeightFiles();
                return true;
            }
        }
    } catch (const std::exception& e) {
        return LogPrintError("%s: read detail.dat failed: %s", "VerifyDetailFile", e.what());
    }
    return true;
}

bool WriteHeightFiles()
{
    try {
        const CConnectedChain chain = GetConnectedChain();
        if (chain.last) BringFilesTo(chain);
        return true;
    } catch (const std::exception& e) {
        return LogPrintError("%s: %s", "WriteHeightFiles", e.what());
    }
}

void ForgetHeightFiles()
{
    StoreWrittenBlock({});
}

void ThreadWriteChangeInfo()
{
    const fs::path path = GetHeightDir() / "all.dat";
    std::error_code ignored;
    while (true) {
        const int nLag = std::abs(g_nChainHeight - ReadWrittenBlock().nHeight);
        if (nLag >= LAG || !fs::exists(path, ignored)) WriteHeightFiles();
        MilliSleep(LOOK_PAUSE);
    }
}
