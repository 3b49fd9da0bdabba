// The rows of the wallet's history, and how a transaction becomes them.
#pragma once

#include "payload/records.h"
#include "primitives/amount.h"
#include "util/uint256.h"

#include <QList>
#include <QMap>
#include <QMetaType>
#include <QString>

#include <cstdint>
#include <map>
#include <string>
#include <vector>

class CWallet;
class CWalletTx;

// The five tables of the history. A record may stand in several.
enum class ModelKind { History, Locked, Candy, AssetDistribution, ApplicationRegistration };

struct AssetsDisplayInfo {
    std::string strAssetName;   // exactly as the chain has it
    bool bInMainChain = false;  // some transaction that names the asset is confirmed
    uint256 id = {};
};

// The assets that were met while transactions were decomposed, by exact name: a QString may lose
// what tells two names apart.
struct HistoryAssets {
    QMap<std::string, AssetsDisplayInfo> displayed;
    std::map<std::string, CAssetData> issued;  // by this wallet
};

// What changes about a record while blocks arrive.
struct TransactionRecordStatus {
    enum Code {
        Confirmed,
        OpenUntilDate,
        OpenUntilBlock,
        Unsent,   // no peer is known to have it
        Offline,  // no peer has asked for its block, which this node made
        Unconfirmed,
        Confirming,
        Conflicted,
        Abandoned,
        // Of mined coins:
        Immature,
        MaturesWarning,  // no peer has asked for the block
        NotAccepted,
    };

    bool countsForBalance = false;
    std::string sortKey;
    int maturesIn = 0;
    Code status = Offline;
    qint64 depth = 0;
    qint64 openFor = 0;  // the lock time, or the blocks that are left
    // When this was computed.
    int curNumBlocks = -1;
    int curNumQuicklockLocks = -1;
};

// One row: an output of a transaction, or a whole transaction that pays nobody else. A plain value.
class TransactionRecord
{
public:
    enum Type {
        Other,
        Mined,
        SentToAddress,
        SentToOther,
        ReceivedWithAddress,
        ReceivedFromOther,
        PaymentToSelf,
        ReceivedViaMixwell,
        MixwellDenominate,
        MixwellCollateralPayment,
        MixwellMakeCollateralInputs,
        MixwellCreateDenominations,
        Mixwell,
        FirstDistribute,
        AddDistribute,
        PutCandy,
        GetCandy,
    };

    static constexpr int RECOMMENDED_CONFIRMATIONS = 6;

    // The caller of these holds cs_main and the wallet's lock.

    // False for the reward of a block that is not in the chain.
    static bool showTransaction(const CWalletTx& wtx);
    // Whether no peer has asked for it, or for its block, although there was time to.
    static bool seemsOffline(const CWalletTx& wtx);
    // What the wallet noted about it under that key: "to", "comment" and so on. Empty for nothing.
    static std::string noteOf(const CWalletTx& wtx, const std::string& key);
    // The rows, by output and with their status. Throws when the wallet's sums or an index do.
    static QList<TransactionRecord> decomposeTransaction(const CWallet& wallet,
                                                         const CWalletTx& wtx,
                                                         HistoryAssets& assets);
    void updateStatus(const CWalletTx& wtx);

    // Needs no lock.
    bool statusUpdateNeeded() const;

    static QString formatSubTxId(const uint256& hash, int outputIndex);
    QString getTxID() const { return formatSubTxId(hash, idx); }
    // The height of the chain from which the output is free; 0 without a lock.
    qint64 getRealUnlockHeight() const;
    bool isStillLocked() const;
    bool belongsTo(ModelKind kind) const;
    // In coins for a coin record, else in units of its asset.
    CAmount netAmount() const { return coinRecord ? debit + credit : assetAmount + candyAmount; }

    uint256 hash;
    int idx = 0;  // of the output
    qint64 time = 0;
    qint64 orderPos = 0;  // in which order the wallet met transactions of the same second
    int txVersion = 0;
    qint64 txHeight = 0;  // of the next block while the transaction has none
    Type type = Other;
    std::vector<ModelKind> modelKinds = {ModelKind::History};
    TransactionRecordStatus status;

    std::string address;  // without one, what the wallet has noted about the other party
    bool involvesWatchAddress = false;
    bool sealed = false;  // unspent, and forbidden to be spent

    bool coinRecord = true;  // false for every row of an application, an asset or candy
    CAmount debit = 0;       // negative
    CAmount credit = 0;
    CAmount assetAmount = 0;
    CAmount candyAmount = 0;

    bool locked = false;
    CAmount lockedAmount = 0;   // negative in the wallet's own payments
    qint64 unlockedHeight = 0;  // as the output stores it
    int lockedMonth = 0;

    // Whether it is the coins that an application or an asset has cost.
    bool isBurnt() const;

    // The output's payload; of burnt coins, what they were for. Its texts are chosen by the sender.
    CAppHeader appHeader;
    uint256 payloadId;  // of the application that it registers, or of its asset
    CAppData appData;
    bool assetRecord = false;  // issues, adds, transfers or destroys
    CAssetData assetData;      // empty when the asset is unknown
    CCommonData commonData;
    CPutCandyData putCandyData;
    CGetCandyData getCandyData;
    CTransferKovaData transferKovaData;
};

// The rows of a transaction after a change.
struct NewTxData {
    QList<TransactionRecord> records;  // all its rows; none when it is gone or not shown
    bool announce = false;             // it has just arrived, and is worth a notice
};
using HistoryChanges = QMap<uint256, NewTxData>;

Q_DECLARE_METATYPE(AssetsDisplayInfo)
Q_DECLARE_METATYPE(TransactionRecord)
Q_DECLARE_METATYPE(HistoryChanges)
