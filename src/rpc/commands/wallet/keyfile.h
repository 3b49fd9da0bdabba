// Files with private keys. What passes through lies in memory that is wiped.
#pragma once

#include "util/allocators.h"

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

class KeyFileReader
{
public:
    // Opens regular files only: others may have no end, or keep the program waiting for ever.
    explicit KeyFileReader(const std::string& name);
    bool IsOpen() const { return file != nullptr; }

    // The next line, without its end. False when there is none, or when the file cannot be read:
    // ask HasFailed. Of a line beyond the limit only the beginning is given.
    static constexpr size_t MAX_LINE = 1 << 20;
    bool ReadLine(SecureString& line);
    // All that is left. False also when it is longer than the limit.
    bool ReadAll(SecureString& text, size_t limit);
    bool HasFailed() const { return std::ferror(file.get()); }
    // How much was read.
    int Percent() const;

private:
    SecureVector buffer;
    std::unique_ptr<FILE, int (*)(FILE*)> file{nullptr, std::fclose};
    int64_t size = 1;
};

// Makes a file that only its owner can read. Unless it is finished, it goes with the object.
class KeyFileWriter
{
public:
    // Replaces a file, or a link itself, only when asked to, and then in one step at the end. What
    // went wrong is in errno.
    KeyFileWriter(const std::string& path, bool replaces);
    ~KeyFileWriter();
    KeyFileWriter(const KeyFileWriter&) = delete;
    KeyFileWriter& operator=(const KeyFileWriter&) = delete;
    bool IsOpen() const { return file != nullptr; }

    void Write(std::string_view text);
    // True once everything is on the disk.
    bool Finish();

private:
    std::string target;
    std::string name;  // until it is finished
    SecureVector buffer;
    std::unique_ptr<FILE, int (*)(FILE*)> file{nullptr, std::fclose};
    bool written = true;
};
