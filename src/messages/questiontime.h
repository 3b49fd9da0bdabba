// Some questions cost this node far more than the peer: those that go over the whole pool, a block,
// the votes on an object or the masternode list. So all peers together get a quarter of the message
// thread's time for them. Meanwhile the messages of a peer that asks wait in its queue.
//
// Payments that are refused after long checks have such times of their own.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <string>

#include "connections/node.h"
#include "net/protocol.h"
#include "util/time.h"

class QuestionTime
{
public:
    bool IsUp(int64_t now = GetSteadyMicros()) const { return now < nNextStart; }
    // For a question that was taken up at that time, and is answered.
    void Charge(int64_t nStart)
    {
        const int64_t now = GetSteadyMicros();
        const int64_t nFirst = std::max<int64_t>(now, nNextStart);
        nNextStart = std::min(nFirst + 3 * (now - nStart), now + LONGEST_WAIT);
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

// Honest peers may pass on what this node refuses, since their policy can be another one. So that
// costs no points, but time: while that is used up, payments wait, and nothing else does.
//
// Strangers can connect anew for each payment, so all peers share it. Those that have had a payment
// taken since their last costly one was refused go before the others.
class RefusedPayments
{
public:
    // Behind so many that wait, a peer's other messages wait, too.
    static constexpr int MAX_PASSED = 100;

    static bool IsPayment(const std::string& command)
    {
        return command == NetMsgType::TX || command == NetMsgType::TXLOCKREQUEST ||
               command == NetMsgType::UBTX;
    }
    // Ordinary payments, whose checks never take long, have a time of their own.
    QuestionTime& TimeFor(size_t nBytes) { return nBytes <= ORDINARY_BYTES ? ordinary : large; }
    bool MustWait(const CNode& from, size_t nBytes, int64_t now = GetSteadyMicros())
    {
        // The message thread never sleeps so long. So nobody waits for a little, and whoever goes
        // first has a turn.
        constexpr int64_t TURN = 150000;
        const int64_t nAdvance = from.nLastTXTime != 0 ? 2 * TURN : TURN;
        return TimeFor(nBytes).IsUp(now + nAdvance);
    }

private:
    static constexpr size_t ORDINARY_BYTES = 2000;

    QuestionTime ordinary;
    QuestionTime large;
};

inline RefusedPayments refusedPayments;
