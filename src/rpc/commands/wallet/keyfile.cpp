#include "rpc/commands/wallet/keyfile.h"

#include "util/paths.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

static constexpr size_t BUFFER_SIZE = 1 << 16;

KeyFileReader::KeyFileReader(const std::string& name) : buffer(BUFFER_SIZE)
{
    if (name.find('\0') != std::string::npos) return;  // the system would cut it there
    const int descriptor = open(name.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    struct stat status;
    if (descriptor == -1) return;
    if (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode)) {
        file.reset(fdopen(descriptor, "r"));
    }
    if (!file) {
        close(descriptor);
        return;
    }
    std::setvbuf(file.get(), reinterpret_cast<char*>(buffer.data()), _IOFBF, buffer.size());
    size = std::max<int64_t>(status.st_size, 1);
}

bool KeyFileReader::ReadLine(SecureString& line)
{
    line.clear();
    int c;
    while ((c = getc_unlocked(file.get())) != EOF && c != '\n') {
        if (line.size() < MAX_LINE) line += static_cast<char>(c);
    }
    if (!line.empty() && line.back() == '\r') line.resize(line.size() - 1);
    return c != EOF || (!line.empty() && !HasFailed());
}

bool KeyFileReader::ReadAll(SecureString& text, size_t limit)
{
    text.clear();
    int c;
    while ((c = getc_unlocked(file.get())) != EOF && text.size() < limit) {
        text += static_cast<char>(c);
    }
    return c == EOF && !HasFailed();
}

int KeyFileReader::Percent() const
{
    return static_cast<int>(std::min<int64_t>(ftello(file.get()) * 100 / size, 100));
}

KeyFileWriter::KeyFileWriter(const std::string& path, bool replaces)
    : target(path), name(path), buffer(BUFFER_SIZE)
{
    if (name.find('\0') != std::string::npos) return;
    if (replaces) {
        name += ".unfinished";
        unlink(name.c_str());
    }
    const int descriptor =
        open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (descriptor == -1) return;
    file.reset(fdopen(descriptor, "w"));
    if (!file) {
        close(descriptor);
        unlink(name.c_str());
        return;
    }
    std::setvbuf(file.get(), reinterpret_cast<char*>(buffer.data()), _IOFBF, buffer.size());
}

KeyFileWriter::~KeyFileWriter()
{
    if (!file) return;
    file.reset();
    unlink(name.c_str());
}

void KeyFileWriter::Write(std::string_view text)
{
    written &= std::fwrite(text.data(), 1, text.size(), file.get()) == text.size();
}

bool KeyFileWriter::Finish()
{
    if (!written || !FileCommit(file.get())) return false;
    if (std::fclose(file.release()) != 0 || std::rename(name.c_str(), target.c_str()) != 0) {
        unlink(name.c_str());
        return false;
    }
    CommitDirectory(std::filesystem::absolute(target).parent_path());
    return true;
}
