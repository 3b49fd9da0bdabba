#include "support/heights.h"

SwitchHeights LowHeights()
{
    SwitchHeights heights;
#define LOWER(name, global, low) heights.name = low;
    SWITCH_HEIGHTS(LOWER)
#undef LOWER
    return heights;
}

SwitchHeights MinedHeights()
{
    SwitchHeights heights = LowHeights();
    heights.startJpos = heights.forbidOldVersion = heights.adjustReward = 1000000;
    heights.firstProducedSuperblock = heights.startJpos;
    return heights;
}

static void PutInForce(const SwitchHeights& heights)
{
#define PUT_IN_FORCE(name, global, low) global = heights.name;
    SWITCH_HEIGHTS(PUT_IN_FORCE)
#undef PUT_IN_FORCE
}

ScopedHeights::ScopedHeights(const SwitchHeights& heights)
{
    PutInForce(heights);
}

ScopedHeights::~ScopedHeights()
{
    PutInForce(before);
}
