// Network-wide switches: numbered values that the holder of the spork key signs. Any thread may
// ask. Governance keeps them, and defines these functions.
#pragma once

#include <cstdint>

enum SporkId : int {
    SPORK_2_QUICKLOCK_ENABLED = 10001,
    SPORK_3_QUICKLOCK_BLOCK_FILTERING = 10002,
    SPORK_5_QUICKLOCK_MAX_VALUE = 10004,
    SPORK_6_JPOS_ENABLED = 10005,
    SPORK_8_MASTERNODE_PAYMENT_ENFORCEMENT = 10007,
    SPORK_9_SUPERBLOCKS_ENABLED = 10008,
    SPORK_10_MASTERNODE_PAY_UPDATED_NODES = 10009,
    SPORK_12_RECONSIDER_BLOCKS = 10011,
    SPORK_13_OLD_SUPERBLOCK_FLAG = 10012,
    SPORK_14_REQUIRE_SENTINEL_FLAG = 10013,
    SPORK_101_DEV_TYPE_MAX_VALUE = 10100,
    SPORK_102_SET_TYPE_MAX_VALUE = 10101,
    SPORK_103_AUTH_CMD_MAX_VALUE = 10102,
    SPORK_104_APP_TX_TYPE_MAX_VALUE = 10103,
    SPORK_105_TX_CLASS_MAX_VALUE = 10104,
};

// On when the value, a time, lies in the past.
bool IsSporkActive(SporkId id);
// The value received last, else the default.
int64_t GetSporkValue(SporkId id);
// When it was signed; 0 for the default.
int64_t GetSporkTime(SporkId id);
