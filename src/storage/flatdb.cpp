#include "storage/flatdb.h"

#include <array>
#include <cstdio>
#include <limits>
#include <system_error>

#include "consensus/chainparams.h"
#include "crypto/hash.h"
#include "util/paths.h"

CFlatFile::CFlatFile(std::string strFilename, std::string strMagicMessage)
    : path(GetDataDir() / strFilename),
      strFilename(std::move(strFilename)),
      strMagicMessage(std::move(strMagicMessage))
{
}

FlatDBReadStatus CFlatFile::ReadFrame(CDataStream& stream) const
{
    CAutoFile file(std::fopen(path.c_str(), "rb"), SER_DISK, CLIENT_VERSION);
    if (file.IsNull()) {
        LogPrintError("%s: Failed to open file %s", "Read", path.string());
        return FlatDBReadStatus::ReadCannotOpen;
    }

    uint256 checksum;
    std::error_code ignored;
    const uintmax_t nFileSize = std::filesystem::file_size(path, ignored);
    const uintmax_t nDataSize = nFileSize > checksum.size() ? nFileSize - checksum.size() : 0;
    if (nDataSize <= std::numeric_limits<int32_t>::max()) {
        try {
            stream.resize(nDataSize);
            file.read(stream.data(), nDataSize);
            file >> checksum;
        } catch (const std::exception& e) {
            LogPrintError("%s: Deserialize or I/O error - %s", "Read", e.what());
            return FlatDBReadStatus::ReadCannotReadHash;
        }
    }
    file.fclose();
    if (checksum != Hash(stream.begin(), stream.end())) {
        LogPrintError("%s: Checksum mismatch, data corrupted", "Read");
        return FlatDBReadStatus::ReadBadChecksum;
    }

    try {
        std::string strMagic;
        stream >> strMagic;
        if (strMagic != strMagicMessage) {
            LogPrintError("%s: Invalid magic message", "Read");
            return FlatDBReadStatus::ReadBadMagicMessage;
        }
        std::array<unsigned char, 4> network;
        stream.read(network.data(), network.size());
        if (network != Params().MessageStart()) {
            LogPrintError("%s: Invalid network magic number", "Read");
            return FlatDBReadStatus::ReadBadNetworkMagic;
        }
    } catch (const std::exception& e) {
        LogPrintError("%s: Deserialize or I/O error - %s", "Read", e.what());
        return FlatDBReadStatus::ReadBadFormat;
    }
    return FlatDBReadStatus::ReadOk;
}

void CFlatFile::StartFrame(CDataStream& stream) const
{
    const auto& network = Params().MessageStart();
    stream << strMagicMessage;
    stream.write(network.data(), network.size());
}

bool CFlatFile::WriteFrame(CDataStream& stream) const
{
    stream << Hash(stream.begin(), stream.end());

    const std::filesystem::path pathNew = path.string() + ".new";
    CAutoFile file(std::fopen(pathNew.c_str(), "wb"), SER_DISK, CLIENT_VERSION);
    if (file.IsNull())
        return LogPrintError("%s: Failed to open file %s", "Write", pathNew.string());
    std::string strFailure;
    try {
        file << stream;
        if (!FileCommit(file.Get())) strFailure = "commit failed";
    } catch (const std::exception& e) {
        strFailure = e.what();
    }
    file.fclose();
    if (strFailure.empty() && !RenameOver(pathNew, path)) strFailure = "rename failed";
    if (strFailure.empty()) return true;

    std::error_code ignored;
    std::filesystem::remove(pathNew, ignored);
    return LogPrintError("%s: Serialize or I/O error - %s", "Write", strFailure);
}

bool CFlatFile::MayReplace(FlatDBReadStatus status, const char* operation) const
{
    if (status == FlatDBReadStatus::ReadOk) return true;
    if (status == FlatDBReadStatus::ReadCannotOpen) {
        LogPrintMessage("Missing file %s, will try to recreate\n", strFilename);
        return true;
    }
    const bool fOurs = status == FlatDBReadStatus::ReadBadFormat;
    LogPrintMessage("Error reading %s: %s: %s\n", strFilename, operation,
                    fOurs ? "Magic is ok but data has invalid format, will try to recreate"
                          : "File format is unknown or invalid, please fix it manually");
    return fOurs;
}
