// The memory pool as JSON. The caller does not hold the pool's lock.
#pragma once

#include <univalue.h>

// The ids, or with verbose an object for each transaction.
UniValue mempoolToJSON(bool verbose = false);
UniValue mempoolInfoToJSON();
