// Makes kovad-lowheights of kovad: in force before main, and until the program ends.
#include "support/heights.h"

static const ScopedHeights lowHeights(LowHeights());
