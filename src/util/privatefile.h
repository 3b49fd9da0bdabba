// Small files with secrets in them.
#pragma once

#include <filesystem>
#include <string_view>

// Only the owner can read the file. After a crash or a power failure it is the old or the new one.
bool WritePrivateFile(const std::filesystem::path& path, std::string_view content);
