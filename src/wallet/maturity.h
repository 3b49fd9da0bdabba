// The confirmations after which the wallet spends the reward of a block: one more than the chain
// demands, so that the next block may hold the payment.
#pragma once

inline constexpr int MINED_REWARD_DEPTH = 101;
inline constexpr int PRODUCED_REWARD_DEPTH = 501;
