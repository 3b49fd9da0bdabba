#include "messages/questiontime.h"

#include <utility>

RefusedPayments refusedPayments;

bool RefusedPayments::MustWait(const CNode& from, size_t nBytes)
{
    constexpr int64_t MEMORY = 60000000;
    // The message thread never sleeps so long.
    constexpr int64_t TURN = 150000;

    const int64_t now = GetSteadyMicros();
    const auto charged = lastCharged.find(from.id);
    const bool fCharged = charged != lastCharged.end() && now < charged->second + MEMORY;
    if (!fCharged && (!from.fInbound || from.fWhitelisted)) return false;
    const int nTurn = fCharged ? 2 : from.nLastTXTime == 0 ? 1 : 0;
    return TimeFor(nBytes).IsUp(now - nTurn * TURN);
}

void RefusedPayments::Charge(NodeId from, size_t nBytes, int64_t nStart)
{
    // So much is normal, on slow computers too.
    constexpr int64_t FREE_MICROS = 100000;

    const int64_t now = GetSteadyMicros();
    nTaken += now - nStart;
    if (nTaken <= FREE_MICROS) return;
    lastCharged[from] = now;
    // What comes while the time is up, as from a chosen peer, is added to the next charge.
    QuestionTime& time = TimeFor(nBytes);
    if (!time.IsUp(now)) time.Charge(now - std::exchange(nTaken, 0));
}
