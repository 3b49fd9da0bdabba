#pragma once

#include <filesystem>

// An empty directory that disappears with everything in it.
class TemporaryDirectory
{
public:
    TemporaryDirectory();
    ~TemporaryDirectory();
    TemporaryDirectory(const TemporaryDirectory&) = delete;
    TemporaryDirectory& operator=(const TemporaryDirectory&) = delete;

    const std::filesystem::path path;
};

// The program's data directory while it lives.
class TemporaryDataDir : public TemporaryDirectory
{
public:
    TemporaryDataDir();
    ~TemporaryDataDir();
};
