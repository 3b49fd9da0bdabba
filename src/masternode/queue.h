#pragma once

// A masternode that is announced, for the first time or anew, is not paid for about one round of
// payments: this long for each one in the list.
inline constexpr double QUEUE_MINUTES_PER_MASTERNODE = 2.6;
