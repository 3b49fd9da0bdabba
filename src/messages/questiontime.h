// Some questions cost this node far more than the peer: those that go over the whole pool, a block,
// the votes on an object or the masternode list. So all peers together get a quarter of the message
// thread's time for them; the others wait for their turn.
#pragma once

#include <atomic>
#include <cstdint>

#include "util/time.h"

class QuestionTime
{
public:
    bool IsUp() const { return GetTimeMicros() < nNextStart && GetTimeMicros() >= nLastEnd; }
    // For a question that was taken up at that time, and is answered.
    void Charge(int64_t nStart)
    {
        const int64_t now = GetTimeMicros();
        nLastEnd = now;
        nNextStart = now + 3 * (now - nStart);
    }

private:
    std::atomic<int64_t> nLastEnd{0};
    std::atomic<int64_t> nNextStart{0};
};

inline QuestionTime questionTime;
