// What the wallet's payments come to by account. An account is a label of the address book.
//
// Services ask for this all the time. What lies deep in the chain no longer changes, so it is added
// up once, and each question looks only at the newer payments. The address book does not matter to
// these sums: they are kept by address, and each question turns addresses into accounts.
//
// The wallet owns it and guards it with cs_wallet.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"
#include "script/ismine.h"
#include "util/uint256.h"

#include <map>
#include <set>
#include <string>
#include <utility>

class CBlockIndex;
class CWallet;
class CWalletTx;

using AccountBalances = std::map<std::string, CAmount>;

class AccountSums
{
public:
    // What each account received less what it spent, without moves between accounts. Received
    // coins count from a depth on, to which a Quicklock lock adds when fAddLocked is set. Of the
    // filters it takes MINE_SPENDABLE and MINE_ALL. The caller holds cs_main and cs_wallet.
    AccountBalances Count(const CWallet& wallet, int nMinDepth, bool fAddLocked,
                          isminefilter filter);

    // A transaction came to the wallet, one of it changed, or it is gone.
    void Add(const uint256& txid);
    void Change(const uint256& txid);
    void Remove(const uint256& txid);
    // The wallet owns other outputs than before, since keys were added or lost.
    void Forget() { known.clear(); }

private:
    struct Sums {
        void Add(const CWalletTx& wtx, bool fArrived, isminefilter filter);
        void AddTo(AccountBalances& balances, const CWallet& wallet) const;

        // The inputs of the wallet's own payments, less what these gave back.
        AccountBalances spent;
        std::map<CTxDestination, CAmount> received;
        // What own payments paid to the wallet itself, by the account that paid and the address.
        // An address in the address book has received it; else it is change.
        struct Returned {
            CAmount change = 0;
            CAmount received = 0;
        };
        std::map<std::pair<std::string, CTxDestination>, Returned> returned;
    };
    struct Known {
        Sums settled;
        const CBlockIndex* newest = nullptr;  // the highest block with one of these
        std::set<uint256> open;               // all others
    };

    std::map<isminefilter, Known> known;
};

// Whether it takes part in the sums of accounts: coins still to mature, payments that the chain has
// ruled out and those that the user gave up do not. One that was sent stays charged while blocks
// are taken back and its lock time keeps it waiting. The caller holds cs_main.
bool CountsForAccounts(const CWalletTx& wtx);
// Whether what it brings counts from that depth on. The caller holds cs_main.
bool HasArrived(const CWalletTx& wtx, int nMinDepth, bool fAddLocked);
