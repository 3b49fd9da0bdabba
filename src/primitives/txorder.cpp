#include "primitives/txorder.h"

#include <algorithm>
#include <iterator>

#include "primitives/transaction.h"

bool CompareInputBIP69::operator()(const CTxIn& a, const CTxIn& b) const
{
    const uint256& first = a.prevout.hash;
    const uint256& second = b.prevout.hash;
    if (first == second) return a.prevout.n < b.prevout.n;
    return std::lexicographical_compare(
        std::make_reverse_iterator(first.end()), std::make_reverse_iterator(first.begin()),
        std::make_reverse_iterator(second.end()), std::make_reverse_iterator(second.begin()));
}

bool CompareOutputBIP69::operator()(const CTxOut& a, const CTxOut& b) const
{
    if (a.nValue != b.nValue) return a.nValue < b.nValue;
    const CScript& first = a.scriptPubKey;
    const CScript& second = b.scriptPubKey;
    if (first.size() != second.size()) return first.size() < second.size();
    return std::lexicographical_compare(first.begin(), first.end(), second.begin(), second.end());
}
