// Some questions cost this node far more than the peer: those that go over the whole pool, a block,
// the votes on an object or the masternode list. So all peers together get a quarter of the message
// thread's time for them. Meanwhile the messages of a peer that asks wait in its queue.
//
// So do payments that are refused after long checks. Honest peers may pass them on, since their
// policy can be another one, so this costs no points. A peer whose payments are taken never waits.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>

#include "util/time.h"

class QuestionTime
{
public:
    bool IsUp(int64_t now = GetSteadyMicros()) const { return now < nNextStart; }
    // For a question that was taken up at that time, and is answered.
    void Charge(int64_t nStart)
    {
        const int64_t now = GetSteadyMicros();
        nNextStart = now + std::min(3 * (now - nStart), LONGEST_WAIT);
    }

private:
    // The question may have waited for a lock, or the machine slept. A peer whose question waits is
    // not heard at all, not even with a block.
    static constexpr int64_t LONGEST_WAIT = 10000000;

    std::atomic<int64_t> nNextStart{0};
};

inline QuestionTime questionTime;
// As much time again for the peers that ask seldom, as honest nodes do. If they had to wait behind
// peers that ask all the time, their blocks would wait too.
inline QuestionTime seldomQuestionTime;
