#include "storage/databases.h"

#include "storage/backgroundwriter.h"
#include "storage/blocktreedb.h"
#include "storage/coins.h"

BackgroundWriter indexWriter{"index"};  // the databases end before it
std::unique_ptr<CCoinsViewCache> pcoinsTip;
std::unique_ptr<CBlockTreeDB> pblocktree;

bool fTxIndex = true;
bool fAddressIndex = false;
bool fTimestampIndex = false;
bool fSpentIndex = false;
