#pragma once

#include <cstddef>

// Overwrites memory that held a secret. The optimiser cannot remove the write.
void memory_cleanse(void* ptr, size_t len);
