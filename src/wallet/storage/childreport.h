// Reading a file that may be damaged in a way on which the database crashes or never ends.
#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <ostream>
#include <string_view>

// What a child process writes about a file. It is a copy of this process with the calling thread
// only, and ends with the work. The report is never in a file, and is wiped: it may hold keys.
class CChildReport
{
public:
    // Waits for the end of the work, which may not write zero bytes. Throws std::runtime_error when
    // no child can be started, or when another process killed it: that says nothing about the file.
    CChildReport(const std::filesystem::path& file,
                 const std::function<void(std::ostream& report)>& work);
    ~CChildReport();
    CChildReport(const CChildReport&) = delete;
    CChildReport& operator=(const CChildReport&) = delete;

    // False when the work broke off: it crashed, wrote without end, or took far longer than a sound
    // file of that size does. The text then ends where the work did.
    bool IsComplete() const { return memory[capacity - 1]; }
    std::string_view Text() const;

private:
    void WipeAndUnmap();

    const size_t capacity;
    // Shared with the child: the text, zeros, and in the last byte whether it is complete.
    char* const memory;
};
