// The wallet's coins as the user chooses among them, copied so that no lock is needed to show them.
#pragma once

#include "primitives/amount.h"
#include "primitives/transaction.h"

#include <QString>

#include <vector>

class WalletModel;

struct ListedCoin {
    COutPoint outpoint;
    QString address;  // empty when the script names none
    CAmount amount = 0;
    int64_t time = 0;
    int depth = 0;
    int rounds = 0;  // of mixing; negative for what is no denomination
    bool frozen = false;
    bool timeLocked = false;
};

// The coins of an address, and the change that came from them.
struct CoinGroup {
    QString address;
    QString label;
    std::vector<ListedCoin> coins;
};

// In the order of the addresses. Waits for cs_main and the wallet.
std::vector<CoinGroup> listCoinGroups(const WalletModel& model);
