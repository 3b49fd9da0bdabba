#pragma once

// A masternode that is announced, for the first time or anew, is not paid for so long for each one
// in the list: about five rounds of payments, once masternodes make the blocks.
inline constexpr double QUEUE_MINUTES_PER_MASTERNODE = 2.6;
