#include "jpos/selection.h"

#include "consensus/heights.h"
#include "util/strencodings.h"

#include <algorithm>

bool SplitJposSpork(int64_t value, int& height, int& officialSeats)
{
    const std::string text = std::to_string(value);
    officialSeats = text.back() - '0';
    return ParseInt32(text.substr(0, text.size() - 1), &height);
}

void updateForwardHeightAndScoreHeight(int height, int timeouts, int& forwardHeight,
                                       int& scoreHeight)
{
    const int earlier = height - g_nPushForwardHeight;
    forwardHeight = earlier > g_nStartJPOSHeight ? earlier : height;
    scoreHeight =
        timeouts > 0 ? std::max(0, height - timeouts * g_nTimeoutPushForwardHeight) : forwardHeight;
}
