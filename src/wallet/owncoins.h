// The wallet's unspent outputs, each with what is asked whenever coins are counted or chosen: that
// happens with every block, for a hundred thousand of them.
#pragma once

#include "keys/destination.h"
#include "primitives/amount.h"
#include "primitives/transaction.h"

#include <cstddef>
#include <iterator>
#include <utility>
#include <vector>

class CWalletTx;

// Nothing here changes while the output stays unspent, but for who owns it. CWallet::UpdateUnspent
// is the only place that makes one, and is called for both.
struct OwnCoin {
    const CWalletTx* tx;
    CAmount value;         // of coins, or units of an asset
    CTxDestination payee;  // CNoDestination when it is paid to no single one
    bool fSpendable;       // else it is only watched
    // Coins of an ordinary payment, without time lock and payload: they can be spent as soon as
    // their transaction counts.
    bool fPlain;
    // Only what the user gave up or the chain ruled out spends it, and that may count again:
    // CWallet::IsSpent knows.
    bool fDisputed;
};

// In the order of a map, but in short arrays by the first bits of the transaction's hash: a walk
// through a map waits for the memory at each step, and takes ten times as long.
class OwnCoins
{
public:
    using value_type = std::pair<COutPoint, OwnCoin>;

    class Iterator
    {
    public:
        using value_type = OwnCoins::value_type;
        using difference_type = std::ptrdiff_t;

        Iterator() = default;
        Iterator(const OwnCoins& coins, size_t part) : coins(&coins), part(part) { SkipEmpty(); }

        const value_type& operator*() const { return coins->parts[part][place]; }
        Iterator& operator++()
        {
            ++place;
            SkipEmpty();
            return *this;
        }
        Iterator operator++(int)
        {
            const Iterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const Iterator&) const = default;

    private:
        void SkipEmpty()
        {
            for (; part < PARTS && place == coins->parts[part].size(); ++part) place = 0;
        }

        const OwnCoins* coins = nullptr;
        size_t part = PARTS;
        size_t place = 0;
    };
    Iterator begin() const { return Iterator(*this, 0); }
    Iterator end() const { return Iterator(*this, PARTS); }

    size_t size() const { return count; }
    // Null when it is not there.
    const value_type* Find(const COutPoint& outpoint) const;

    void Set(const COutPoint& outpoint, const OwnCoin& coin);
    void Erase(const COutPoint& outpoint);
    void Clear() { *this = OwnCoins(); }

private:
    static constexpr size_t PARTS = 1 << 12;
    using Part = std::vector<value_type>;

    static size_t PartOf(const COutPoint& outpoint)
    {
        return outpoint.hash.begin()[0] << 4 | outpoint.hash.begin()[1] >> 4;
    }

    std::vector<Part> parts{PARTS};
    size_t count = 0;
};
