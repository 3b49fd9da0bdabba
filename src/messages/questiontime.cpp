#include "messages/questiontime.h"

#include <utility>

RefusedPayments refusedPayments;

bool RefusedPayments::MustWait(const CNode& from, size_t nBytes)
{
    constexpr int64_t MEMORY = 60000000;

    if (!TimeFor(nBytes).IsUp()) return false;
    if (from.fInbound && !from.fWhitelisted) return true;
    const auto charged = lastCharged.find(from.id);
    return charged != lastCharged.end() && GetSteadyMicros() < charged->second + MEMORY;
}

void RefusedPayments::Charge(NodeId from, size_t nBytes, int64_t nStart)
{
    // Most refusals take next to nothing, and a peer whose payment waits is looked at again only
    // when the thread wakes.
    constexpr int64_t FEW_MICROS = 5000;

    const int64_t now = GetSteadyMicros();
    nTaken += now - nStart;
    if (nTaken <= FEW_MICROS) return;
    lastCharged[from] = now;
    // What comes while the time is up, as from a chosen peer, is added to the next charge.
    QuestionTime& time = TimeFor(nBytes);
    if (!time.IsUp(now)) time.Charge(now - std::exchange(nTaken, 0));
}
