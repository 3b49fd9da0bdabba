#include "data_path.h"

std::string TestDataPath(const std::string& name)
{
    return std::string(TEST_DATA "/") + name;
}
