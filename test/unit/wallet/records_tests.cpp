#include "serialize/streams.h"
#include "util/strencodings.h"
#include "util/version.h"
#include "wallet/types.h"
#include "wallet/wallettx.h"

#include <gtest/gtest.h>

namespace
{

template <typename Record>
CDataStream Stored(const Record& record)
{
    CDataStream stream(SER_DISK, CLIENT_VERSION);
    stream << record;
    return stream;
}

TEST(WalletRecord, ATransactionCarriesItsFieldsInTheMap)
{
    CMutableTransaction tx;
    tx.vout.emplace_back(5, CScript() << OP_1, 7);
    CWalletTx wtx(nullptr, tx);
    wtx.hashBlock = uint256S("ab");
    wtx.nIndex = 3;
    wtx.mapValue = {{"comment", "rent"}, {"spent", "1"}, {"n", "9"}};
    wtx.vOrderForm = {{"Message", "b"}, {"Message", "a"}};
    wtx.nTimeReceived = 100;
    wtx.fFromMe = true;

    using Values = std::map<std::string, std::string>;
    for (const bool known : {false, true}) {
        wtx.nOrderPos = known ? 12 : -1;
        wtx.nTimeSmart = known ? 90 : 0;
        wtx.strFromAccount = known ? "home" : "";
        CDataStream stream = Stored(wtx);

        CMerkleTx base;
        std::vector<CMerkleTx> parents;
        Values stored;
        CDataStream(stream) >> base >> parents >> stored;
        EXPECT_EQ(stored, known ? (Values{{"comment", "rent"},
                                          {"fromaccount", "home"},
                                          {"n", "12"},
                                          {"timesmart", "90"}})
                                : (Values{{"comment", "rent"}, {"fromaccount", ""}}));

        CWalletTx read;
        stream >> read;
        EXPECT_TRUE(stream.empty());
        EXPECT_EQ(read.GetHash(), wtx.GetHash());
        EXPECT_EQ(read.hashBlock, wtx.hashBlock);
        EXPECT_EQ(read.nIndex, 3);
        EXPECT_EQ(read.mapValue, (Values{{"comment", "rent"}}));
        EXPECT_EQ(read.vOrderForm, wtx.vOrderForm);
        EXPECT_EQ(read.nOrderPos, wtx.nOrderPos);
        EXPECT_EQ(read.GetTxTime(), known ? 90 : 100);
        EXPECT_EQ(read.strFromAccount, wtx.strFromAccount);
        EXPECT_TRUE(read.fFromMe);
    }
}

TEST(WalletRecord, AnAccountingEntryHidesItsFieldsBehindTheComment)
{
    CAccountingEntry entry;
    entry.nCreditDebit = -5;
    entry.nTime = 1333333333;
    entry.strOtherAccount = "b";
    entry.strComment = "text";
    const size_t bare = Stored(entry).size();
    entry.nOrderPos = 5;
    // A zero byte, one pair, and the two strings of it.
    EXPECT_EQ(Stored(entry).size(), bare + 1 + 1 + 2 + 2);

    entry.mapValue["key"] = "value";
    entry.vchExtra = {'x', '\0', 'y'};
    CAccountingEntry read;
    CDataStream(Stored(entry)) >> read;
    EXPECT_EQ(read.strComment, "text");
    EXPECT_EQ(read.nOrderPos, 5);
    EXPECT_EQ(read.mapValue, entry.mapValue);
    EXPECT_EQ(read.vchExtra, entry.vchExtra);
    EXPECT_EQ(HexStr(Stored(read)), HexStr(Stored(entry)));
}

TEST(WalletRecord, AnOldPoolEntryIsExternal)
{
    CKeyPool entry(CPubKey(), true);
    entry.nTime = 77;
    CDataStream stream = Stored(entry);
    CKeyPool read;
    CDataStream(stream) >> read;
    EXPECT_TRUE(read.fInternal);
    stream.resize(stream.size() - 1);
    stream >> read;
    EXPECT_FALSE(read.fInternal);
    EXPECT_EQ(read.nTime, 77);
}

}  // namespace
