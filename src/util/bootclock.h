// The clock for what must not last longer because the computer sleeps meanwhile.
#pragma once

#include <chrono>

// Goes on during a sleep, and nobody can set it back.
struct BootClock {
    using duration = std::chrono::nanoseconds;
    using rep = duration::rep;
    using period = duration::period;
    using time_point = std::chrono::time_point<BootClock>;
    static constexpr bool is_steady = true;

    static time_point now() noexcept;
    // That much later, but never past the last moment that can be told.
    static time_point in(std::chrono::milliseconds delay) noexcept;

    // Timers stand still during a sleep. A thread that waits for a moment of this clock looks
    // at it again after so long.
    static constexpr std::chrono::seconds LONGEST_WAIT{5};
};
