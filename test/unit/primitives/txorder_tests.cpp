#include "primitives/transaction.h"
#include "primitives/txorder.h"

#include <gtest/gtest.h>

TEST(TransactionOrder, InputsGoByTheDisplayedId)
{
    const CTxIn sorted[] = {
        CTxIn(uint256S("01ff"), 7),
        CTxIn(uint256S("0200"), 0),
        CTxIn(uint256S("0200"), 300),
        CTxIn(uint256S("010000"), 1),
    };
    EXPECT_TRUE(std::is_sorted(std::begin(sorted), std::end(sorted), CompareInputBIP69()));
    EXPECT_FALSE(CompareInputBIP69()(sorted[1], sorted[0]));
    EXPECT_FALSE(CompareInputBIP69()(sorted[1], sorted[1]));
}

TEST(TransactionOrder, OutputsGoByValueThenByTheLengthOfTheScript)
{
    const CTxOut sorted[] = {
        CTxOut(1, CScript() << OP_3 << OP_3),
        CTxOut(2, CScript() << OP_3),
        CTxOut(2, CScript() << OP_1 << OP_1),
        CTxOut(2, CScript() << OP_1 << OP_2),
    };
    EXPECT_TRUE(std::is_sorted(std::begin(sorted), std::end(sorted), CompareOutputBIP69()));
    EXPECT_FALSE(CompareOutputBIP69()(sorted[2], sorted[1]));
    // Locks do not matter.
    EXPECT_FALSE(CompareOutputBIP69()(CTxOut(1, CScript(), 5), CTxOut(1, CScript(), 9)));
}
