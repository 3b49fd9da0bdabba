// Makes kovad-lowheights of kovad: in force before main, and until the program ends.
#include "support/heights.h"

#include <cstdlib>

// Until the masternodes produce blocks nobody can make a long chain, so a test can do without them.
static const ScopedHeights lowHeights(std::getenv("KOVA_TEST_MINED") ? MinedHeights()
                                                                     : LowHeights());
