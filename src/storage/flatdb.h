// Keeps one manager's contents in a checksummed file of the network's data directory, so that a
// restarted node still knows what its peers told it.
//
// The file is a text that names the kind of contents, the network's message start, the serialized
// object and the double SHA-256 of all that. A new file replaces the old one in one step, so a
// failed write leaves the old one whole. One thread at a time uses a file; the object's
// serialization takes the object's own lock.
#pragma once

#include <cstdint>
#include <exception>
#include <filesystem>
#include <functional>
#include <string>
#include <utility>

#include "serialize/serialize.h"
#include "serialize/streams.h"
#include "util/log.h"
#include "util/time.h"
#include "util/version.h"

enum class FlatDBReadStatus {
    ReadOk,
    ReadCannotOpen,
    ReadCannotReadHash,
    ReadBadChecksum,
    ReadBadMagicMessage,
    ReadBadNetworkMagic,
    ReadBadFormat,  // the file is ours but its contents do not parse
};

// The part of the store that does not depend on the object's type.
class CFlatFile
{
protected:
    CFlatFile(std::string strFilename, std::string strMagicMessage);

    // Checks the file and leaves the stream at the object.
    FlatDBReadStatus ReadFrame(CDataStream& stream) const;
    // Puts what identifies the file into an empty stream; the object comes next.
    void StartFrame(CDataStream& stream) const;
    // Adds the checksum and replaces the file. On false the old one is still there.
    bool WriteFrame(CDataStream& stream) const;
    // Logs what the result of a read means for the file. False when it must not be replaced: then
    // the user has to look at it first.
    bool MayReplace(FlatDBReadStatus status, const char* operation) const;

    std::filesystem::path path;
    std::string strFilename;
    std::string strMagicMessage;
};

// T has a serialized form, Clear() and ToString().
template <typename T>
class CFlatDB : private CFlatFile
{
public:
    // cleanUp runs after a load: CFlatDB<CPeers>("peers.dat", "magicPeers", &CPeers::Expire).
    CFlatDB(std::string strFilename, std::string strMagicMessage,
            std::function<void(T&)> cleanUp = nullptr)
        : CFlatFile(std::move(strFilename), std::move(strMagicMessage)), cleanUp(std::move(cleanUp))
    {
    }

    FlatDBReadStatus Read(T& object) const
    {
        const int64_t nStart = GetSteadyMillis();
        CDataStream stream(SER_DISK, CLIENT_VERSION);
        FlatDBReadStatus status = ReadFrame(stream);
        if (status == FlatDBReadStatus::ReadOk) {
            try {
                stream >> object;
            } catch (const std::exception& e) {
                LogPrintError("%s: Deserialize or I/O error - %s", "Read", e.what());
                status = FlatDBReadStatus::ReadBadFormat;
            }
        }
        if (status == FlatDBReadStatus::ReadBadFormat) object.Clear();
        if (status != FlatDBReadStatus::ReadOk) return status;

        LogPrintMessage("Loaded info from %s  %dms\n", strFilename, GetSteadyMillis() - nStart);
        LogPrintMessage("     %s\n", object.ToString());
        LogPrintMessage("%s: Cleaning....\n", "Read");
        if (cleanUp) cleanUp(object);
        LogPrintMessage("     %s\n", object.ToString());
        return status;
    }

    bool Write(const T& object) const
    {
        const int64_t nStart = GetSteadyMillis();
        CDataStream stream(SER_DISK, CLIENT_VERSION);
        StartFrame(stream);
        stream << object;
        if (!WriteFrame(stream)) return false;
        LogPrintMessage("Written info to %s  %dms\n", strFilename, GetSteadyMillis() - nStart);
        LogPrintMessage("     %s\n", object.ToString());
        return true;
    }

    // False only when there is a file that must not be replaced. A missing file leaves the object
    // as it is, one whose contents do not parse leaves it empty.
    bool Load(T& object) const
    {
        LogPrintMessage("Reading info from %s...\n", strFilename);
        return MayReplace(Read(object), "Load");
    }

    // False when the object was not stored.
    bool Dump(const T& object) const
    {
        const int64_t nStart = GetSteadyMillis();
        LogPrintMessage("Verifying %s format...\n", strFilename);
        CDataStream old(SER_DISK, CLIENT_VERSION);
        if (!MayReplace(ReadFrame(old), "Dump")) return false;
        LogPrintMessage("Writing info to %s...\n", strFilename);
        if (!Write(object)) return false;
        LogPrintMessage("%s dump finished  %dms\n", strFilename, GetSteadyMillis() - nStart);
        return true;
    }

private:
    std::function<void(T&)> cleanUp;
};
