// Precompiled for every test.
#include "../src/pch.h"

#include <gtest/gtest.h>
