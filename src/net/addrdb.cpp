#include "net/addrdb.h"

#include <cstdio>
#include <system_error>

#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "net/addrman.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/paths.h"
#include "util/random.h"
#include "util/version.h"

namespace fs = std::filesystem;

namespace
{

CDataStream StartImage()
{
    CDataStream image(SER_DISK, CLIENT_VERSION);
    const auto& network = Params().MessageStart();
    image.write(network.data(), network.size());
    return image;
}

// Adds the checksum and replaces the file.
bool WriteImage(const fs::path& path, CDataStream& image)
{
    image << Hash(image.begin(), image.end());

    uint16_t suffix;
    GetRandBytes(reinterpret_cast<unsigned char*>(&suffix), sizeof(suffix));
    const fs::path pathTmp = path.string() + tinyformat::format(".%04x", suffix);
    CAutoFile file(std::fopen(pathTmp.c_str(), "wb"), SER_DISK, CLIENT_VERSION);
    if (file.IsNull()) {
        return LogPrintError("%s: Failed to open file %s", "Write", pathTmp.string());
    }
    bool fDone = false;
    try {
        file << image;
        if (!FileCommit(file.Get())) ThrowStreamFailure("commit failed");
        file.fclose();
        fDone = RenameOver(pathTmp, path);
        if (!fDone) LogPrintError("%s: Rename-into-place failed", "Write");
    } catch (const std::exception& e) {
        LogPrintError("%s: Serialize or I/O error - %s", "Write", e.what());
    }
    if (!fDone) {
        file.fclose();
        std::error_code ignored;
        fs::remove(pathTmp, ignored);
    }
    return fDone;
}

// Everything before the checksum, which fits.
bool ReadImage(const fs::path& path, CDataStream& image)
{
    CAutoFile file(std::fopen(path.c_str(), "rb"), SER_DISK, CLIENT_VERSION);
    if (file.IsNull()) return LogPrintError("%s: Failed to open file %s", "Read", path.string());
    uint256 checksum;
    try {
        const uintmax_t size = fs::file_size(path);
        image.resize(size > checksum.size() ? size - checksum.size() : 0);
        file.read(image.data(), image.size());
        file >> checksum;
    } catch (const std::exception& e) {
        return LogPrintError("%s: Deserialize or I/O error - %s", "Read", e.what());
    }
    if (checksum != Hash(image.begin(), image.end())) {
        return LogPrintError("%s: Checksum mismatch, data corrupted", "Read");
    }
    return true;
}

template <typename Parse>
bool ReadContents(CDataStream& image, Parse parse)
{
    try {
        std::array<unsigned char, 4> network;
        image.read(network.data(), network.size());
        if (network != Params().MessageStart()) {
            return LogPrintError("%s: Invalid network magic number", "Read");
        }
        parse(image);
        return true;
    } catch (const std::exception& e) {
        return LogPrintError("%s: Deserialize or I/O error - %s", "Read", e.what());
    }
}

}  // namespace

CBanDB::CBanDB() : path(GetDataDir() / "banlist.dat") {}

bool CBanDB::Write(const banmap_t& bans) const
{
    CDataStream image = StartImage();
    image << bans;
    return WriteImage(path, image);
}

bool CBanDB::Read(banmap_t& bans) const
{
    CDataStream image(SER_DISK, CLIENT_VERSION);
    return ReadImage(path, image) &&
           ReadContents(image, [&](CDataStream& stream) { stream >> bans; });
}

CAddrDB::CAddrDB() : path(GetDataDir() / "peers.dat") {}

bool CAddrDB::Write(const CAddrMan& addrman) const
{
    CDataStream image = StartImage();
    addrman.Serialize(image);
    return WriteImage(path, image);
}

bool CAddrDB::Read(CAddrMan& addrman) const
{
    CDataStream image(SER_DISK, CLIENT_VERSION);
    if (ReadImage(path, image)) return Read(addrman, image);
    addrman.Reset();
    return false;
}

bool CAddrDB::Read(CAddrMan& addrman, CDataStream& contents)
{
    if (ReadContents(contents, [&](CDataStream& stream) { addrman.Unserialize(stream); }))
        return true;
    addrman.Reset();
    return false;
}
