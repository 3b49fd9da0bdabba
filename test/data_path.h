#pragma once

#include <string>

// The full path of a file below test/data.
std::string TestDataPath(const std::string& name);
