// Sets the clock of the day, as its user may at any time, for this process only. This object
// replaces the system's functions that read it, for the whole program that it is linked into.
#pragma once

#include <cstdint>

// So many seconds ahead of the real one.
void SetDayClock(int64_t secondsAhead);
