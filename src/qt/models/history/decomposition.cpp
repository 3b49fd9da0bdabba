// How a transaction of the wallet becomes rows of the history.

#include "qt/models/history/transactionrecord.h"

#include "assets/queries.h"
#include "consensus/chainrules.h"
#include "keys/address.h"
#include "payload/payload.h"
#include "primitives/payload_class.h"
#include "script/standard.h"
#include "storage/indexrecords.h"
#include "wallet/mixing/denominations.h"
#include "wallet/wallet.h"

#include <algorithm>
#include <optional>

namespace
{
using Record = TransactionRecord;

// Its payload is more than a remark on coins.
bool IsApplicationOutput(const CTxOut& out)
{
    return GetPayloadClass(out).value_or(PAYLOAD_COIN_REMARK) != PAYLOAD_COIN_REMARK;
}

// Empty for a script without an extractable destination; callers then fall back to a wallet note
// or to an empty address.
std::optional<std::string> AddressOf(const CTxOut& out)
{
    CTxDestination dest;
    if (!ExtractDestination(out.scriptPubKey, dest)) return std::nullopt;
    return CQuenaryAddress(dest).ToString();
}

// The header is taken from a readable payload of whatever kind, the remark only if that is what it
// holds. When called for several outputs on one record, later ones overwrite earlier ones.
void ReadRemarks(const CTxOut& out, Record& record)
{
    const std::optional<Payload> payload = ReadPayload(out.vReserve);
    if (!payload) return;
    record.appHeader = payload->header;
    if (const auto* remark = payload->Get<CTransferKovaData>()) record.transferKovaData = *remark;
}

// Whose the inputs of a transaction are, or its outputs.
struct Ownership {
    // The flags start at the answer for an empty list, so all and ownAreDenominated hold when
    // nothing was added. That is why run() also asks for any before it settles on a denomination.
    bool all = true;
    bool any = false;
    bool watched = false;
    bool ownAreDenominated = true;

    // What belongs to strangers does not spoil ownAreDenominated: an own denominated input and a
    // stranger's odd one give all = false, any = true, ownAreDenominated = true.
    void add(isminetype mine, bool denominated)
    {
        all &= mine != MINE_NO;
        any |= mine != MINE_NO;
        watched |= (mine & MINE_WATCH_ONLY) != 0;
        ownAreDenominated &= mine == MINE_NO || denominated;
    }
};

// For one transaction, under cs_main and the wallet's lock.
class Decomposition
{
public:
    Decomposition(const CWallet& wallet, const CWalletTx& wtx, HistoryAssets& assets);
    QList<Record> run();

private:
    // One of these makes the rows.
    void receipt();
    void applicationOutputs();
    void denomination();
    void paymentToSelf();
    void payment();
    void mixedOwners();

    void addOwnLocks();
    void addPayloadRow(int n);
    void addCoinsBurntWith(const Record& payload);
    bool readPayload(const CTxOut& out, Record& record);
    void readAssetMovement(const Payload& payload, Record& record);
    void lookUpAsset(const uint256& assetId, Record& record);
    void addAssetDisplay(const CAssetData& asset);
    Record::Type typeOfPaymentToSelf() const;

    Record newRecord(Record::Type type = Record::Other) const;
    Record outputRecord(int n) const;
    void setOtherParty(const CTxOut& out, Record& record) const;
    void setSender(const CTxOut& out, Record& record) const;
    void setRecipient(const CTxOut& out, Record& record) const;
    // A payment of the wallet to itself neither leaves nor enters it.
    bool staysInWallet(const Record& record) const
    {
        return inputs.all && mine[record.idx] != MINE_NO;
    }
    // False for an output without a lock.
    bool readLock(const CTxOut& out, Record& record) const;
    // An output of a forbidden transaction counts as sealed until it is spent.
    bool isSealed(int n) const { return wtx.IsForbid() && !wallet.IsSpent(wtx.GetHash(), n); }
    bool isAnySealed() const;
    std::string note(const std::string& key) const { return Record::noteOf(wtx, key); }
    bool isMixwellPayment() const { return note("UB") == "1"; }
    // Cut off at zero, because outputs can exceed the wallet's own debit when others paid in too:
    // 100 spent with outputs of 98 gives 2, with outputs of 120 gives 0.
    CAmount fee() const { return std::max<CAmount>(0, debit - wtx.GetValueOut(false)); }
    int outputCount() const { return static_cast<int>(wtx.vout.size()); }

    const CWallet& wallet;
    const CWalletTx& wtx;
    HistoryAssets& assets;
    const CAmount credit;
    const CAmount debit;
    Ownership inputs;
    Ownership outputs;
    std::vector<isminetype> mine;  // of each output
    QList<Record> records;
};

Decomposition::Decomposition(const CWallet& wallet, const CWalletTx& wtx, HistoryAssets& assets)
    : wallet(wallet),
      wtx(wtx),
      assets(assets),
      credit(wtx.GetCredit(MINE_ALL)),
      debit(wtx.GetDebit(MINE_ALL))
{
    for (const CTxIn& in : wtx.vin) {
        inputs.add(wallet.IsMine(in), IsDenominatedAmount(wallet.GetDebit(in, MINE_ALL)));
    }
    for (const CTxOut& out : wtx.vout) {
        mine.push_back(wallet.IsMine(out));
        outputs.add(mine.back(), IsDenominatedAmount(out.nValue));
    }
}

QList<Record> Decomposition::run()
{
    // The order decides, since the conditions overlap. A net gain is a receipt even if it carries
    // payloads; payloads come before the coin cases; denominations come before a payment to self,
    // which own denominated outputs would match as well. What remains has a stranger's input and
    // no net gain.
    if (credit > debit || wtx.IsCoinBase()) {
        receipt();
    } else if (std::ranges::any_of(wtx.vout, IsApplicationOutput)) {
        applicationOutputs();
    } else if (inputs.any && inputs.ownAreDenominated && outputs.any && outputs.ownAreDenominated) {
        denomination();
    } else if (inputs.all && outputs.all) {
        paymentToSelf();
    } else if (inputs.all) {
        payment();
    } else {
        mixedOwners();
    }
    // Runs after the branch has made its rows, because it skips outputs that already have a locked
    // row.
    addOwnLocks();
    // Stable, so that rows with the same output number keep the order in which they were made.
    std::stable_sort(records.begin(), records.end(),
                     [](const Record& a, const Record& b) { return a.idx < b.idx; });
    for (Record& record : records) record.updateStatus(wtx);
    return records;
}

void Decomposition::receipt()
{
    for (int n = 0; n < outputCount(); ++n) {
        if (mine[n] == MINE_NO) continue;
        const CTxOut& out = wtx.vout[n];
        // Units of an asset are no coins, also when they come together with some.
        if (IsAssetOutput(out)) {
            addPayloadRow(n);
            continue;
        }
        Record record = outputRecord(n);
        record.credit = out.nValue;
        setSender(out, record);
        // Must follow setSender(), which sets the type as well.
        if (wtx.IsCoinBase()) record.type = Record::Mined;
        record.sealed = isSealed(n);
        readLock(out, record);
        ReadRemarks(out, record);
        records.append(record);
    }
}

void Decomposition::applicationOutputs()
{
    for (int n = 0; n < outputCount(); ++n) {
        // A payment between strangers is not this wallet's history.
        if (IsApplicationOutput(wtx.vout[n]) && (inputs.all || mine[n] != MINE_NO)) {
            addPayloadRow(n);
        }
    }
    // Coins paid out beside a registration or an issue get rows that borrow the data of the first
    // such payload.
    const auto payload = std::find_if(records.cbegin(), records.cend(), [](const Record& record) {
        const PayloadClass code = record.appHeader.GetClass();
        return code == PAYLOAD_REGISTER_APP || code == PAYLOAD_ISSUE_ASSET;
    });
    // The copy matters: addCoinsBurntWith() appends to records, which may move the elements, and a
    // reference into the list would then dangle.
    if (payload != records.cend() && inputs.all) addCoinsBurntWith(Record(*payload));
}

void Decomposition::denomination()
{
    // One row stands for the whole transaction, with both sides in full: 10 in and 10 out show as
    // -10 and +10. No output number is set on it.
    Record record = newRecord(Record::MixwellDenominate);
    record.debit = -debit;
    record.credit = credit;
    record.sealed = isAnySealed();
    for (const CTxOut& out : wtx.vout) ReadRemarks(out, record);
    records.append(record);
}

void Decomposition::paymentToSelf()
{
    const bool mixed = isMixwellPayment();
    Record record = newRecord(mixed ? Record::Mixwell : typeOfPaymentToSelf());
    const CAmount change = wtx.GetChange();
    // Change is taken out of both sides, leaving the net the same: debit 100, credit 99 and change
    // 60 give -40 and +39, that is -1 for the fee.
    record.debit = change - debit;
    record.credit = credit - change;
    record.involvesWatchAddress = inputs.watched || outputs.watched;
    if (mixed) {
        record.address = AddressOf(wtx.vout.front()).value_or(note("to"));
        record.sealed = isAnySealed();
    }

    for (const CTxOut& out : wtx.vout) ReadRemarks(out, record);
    // The row also tells of the first lock; the others get rows of their own.
    for (int n = 0; n < outputCount() && !record.locked; ++n) {
        if (!readLock(wtx.vout[n], record)) continue;
        // With idx on the locked output and the Locked kind from readLock(), addOwnLocks() finds
        // this row and makes no second one for it.
        record.idx = n;
        record.address = AddressOf(wtx.vout[n]).value_or("");
    }
    records.append(record);
}

Record::Type Decomposition::typeOfPaymentToSelf() const
{
    // A collateral payment is one input to one output where the amount lost on the way is itself a
    // collateral amount.
    if (wtx.vin.size() == 1 && wtx.vout.size() == 1 && IsCollateralAmount(debit) &&
        IsCollateralAmount(credit) && IsCollateralAmount(debit - credit)) {
        return Record::MixwellCollateralPayment;
    }
    Record::Type type = Record::PaymentToSelf;
    for (const CTxOut& out : wtx.vout) {
        // A denominated output settles the type at once. One of four collaterals does not, since a
        // denominated one may still follow: that wins in either order.
        if (IsDenominatedAmount(out.nValue)) return Record::MixwellCreateDenominations;
        if (out.nValue == 4 * MIXING_COLLATERAL) type = Record::MixwellMakeCollateralInputs;
    }
    return type;
}

void Decomposition::payment()
{
    // The fee goes to the first row alone. With a fee of 2 and payments of 10 and 5 the debits are
    // -12 and -5, since std::exchange hands out the 2 and leaves 0.
    CAmount feeLeft = fee();
    for (int n = 0; n < outputCount(); ++n) {
        if (mine[n] != MINE_NO) continue;
        const CTxOut& out = wtx.vout[n];
        Record record = outputRecord(n);
        record.involvesWatchAddress = inputs.watched || outputs.watched;
        record.sealed = isSealed(n);
        setRecipient(out, record);
        if (isMixwellPayment()) record.type = Record::Mixwell;
        record.debit = -(out.nValue + std::exchange(feeLeft, 0));
        readLock(out, record);
        ReadRemarks(out, record);
        records.append(record);
    }
}

void Decomposition::mixedOwners()
{
    Record record = newRecord();
    // With strangers among the inputs the row gives just the wallet's net change. It is zero or
    // less, as a gain went to receipt(): 30 spent and 20 back gives -10.
    record.debit = credit - debit;
    record.sealed = wtx.IsForbid();
    record.involvesWatchAddress = inputs.watched || outputs.watched;
    records.append(record);
}

// Payments to oneself have no rows, except for locked coins: the user must not take them for free
// ones.
void Decomposition::addOwnLocks()
{
    for (int n = 0; n < outputCount(); ++n) {
        const CTxOut& out = wtx.vout[n];
        if (mine[n] == MINE_NO || IsApplicationOutput(out)) continue;
        Record record = outputRecord(n);
        // The number alone is not enough, since a row for the whole transaction has an idx too,
        // without telling of this output's lock.
        const auto isListed = [n](const Record& row) {
            return row.idx == n && row.belongsTo(ModelKind::Locked);
        };
        if (!readLock(out, record) || std::any_of(records.cbegin(), records.cend(), isListed)) {
            continue;
        }
        record.type = isMixwellPayment() ? Record::Mixwell : Record::PaymentToSelf;
        record.address = AddressOf(out).value_or("");
        ReadRemarks(out, record);
        records.append(record);
    }
}

// The order of the calls counts. setOtherParty() comes first because readPayload() replaces the
// type and clears the address for some payloads; readLock() comes last because a registration
// assigns modelKinds anew, which would drop the Locked kind.
void Decomposition::addPayloadRow(int n)
{
    const CTxOut& out = wtx.vout[n];
    Record record = outputRecord(n);
    record.coinRecord = false;
    setOtherParty(out, record);
    if (!readPayload(out, record)) return;
    readLock(out, record);
    records.append(record);
}

// Makes rows for the coins that went to others beside the payload. The argument must not be an
// element of records, which grows here. As in payment(), the first row bears the fee: a fee of 1
// and outputs of 20 and 3 give -21 and -3.
void Decomposition::addCoinsBurntWith(const Record& payload)
{
    CAmount feeLeft = fee();
    for (int n = 0; n < outputCount(); ++n) {
        const CTxOut& out = wtx.vout[n];
        if (IsApplicationOutput(out) || mine[n] != MINE_NO) continue;
        Record record = outputRecord(n);
        setOtherParty(out, record);
        // For the words that say what the coins were for.
        record.appHeader = payload.appHeader;
        record.appData = payload.appData;
        record.assetData = payload.assetData;
        record.sealed = isSealed(n);
        record.debit = -(out.nValue + std::exchange(feeLeft, 0));
        records.append(record);
    }
}

// False for a payload that makes no row. A message that cannot be read leaves its fields empty.
bool Decomposition::readPayload(const CTxOut& out, Record& record)
{
    const std::optional<Payload> payload = ReadPayload(out.vReserve);
    if (!payload) return false;
    record.appHeader = payload->header;
    // Picks the message type from the field it is to fill, and leaves the field as it was if the
    // payload yields no such message.
    const auto take = [&]<typename Data>(Data& data) {
        const Data* const read = payload->Get<Data>();
        if (read) data = *read;
        return read != nullptr;
    };

    switch (payload->GetClass()) {
        case PAYLOAD_REGISTER_APP:
            take(record.appData);
            record.payloadId = record.appData.GetId();
            record.type = Record::SentToAddress;
            // Assigned where other cases append, so that the row belongs to this table and to no
            // other until readLock() adds one.
            record.modelKinds = {ModelKind::ApplicationRegistration};
            return true;
        case PAYLOAD_ISSUE_ASSET:
            record.assetRecord = true;
            record.assetAmount = out.nValue;
            record.type = Record::FirstDistribute;
            record.modelKinds.push_back(ModelKind::AssetDistribution);
            if (take(record.assetData)) {
                addAssetDisplay(record.assetData);
                assets.issued.emplace(record.assetData.assetName, record.assetData);
                // The candy that it puts aside has a row of its own.
                if (inputs.all) record.assetAmount += record.assetData.candyAmount;
            }
            record.payloadId = record.assetData.GetId();
            return true;
        case PAYLOAD_ADD_ISSUE:
            readAssetMovement(*payload, record);
            record.assetAmount = out.nValue;
            record.type = Record::AddDistribute;
            record.modelKinds.push_back(ModelKind::AssetDistribution);
            return true;
        case PAYLOAD_CHANGE_ASSET:
            // Only the spender gets change: from a stranger it is a transfer like any other.
            if (inputs.any) return false;
            [[fallthrough]];
        case PAYLOAD_TRANSFER_ASSET:
            readAssetMovement(*payload, record);
            // The sign is the wallet's view: 50 units sent give -50, received 50. For units that
            // stay in the wallet the amount is left as it was.
            if (!staysInWallet(record)) record.assetAmount = inputs.all ? -out.nValue : out.nValue;
            return true;
        case PAYLOAD_DESTROY_ASSET:
            readAssetMovement(*payload, record);
            record.assetAmount = -out.nValue;
            record.address.clear();  // destroyed units have no owner
            return true;
        case PAYLOAD_PUT_CANDY:
            record.assetAmount = -out.nValue;
            record.type = Record::PutCandy;
            record.address.clear();
            if (take(record.putCandyData)) {
                lookUpAsset(record.putCandyData.assetId, record);
            }
            return true;
        case PAYLOAD_GET_CANDY:
            record.candyAmount = out.nValue;
            record.type = Record::GetCandy;
            record.modelKinds.push_back(ModelKind::Candy);
            if (take(record.getCandyData)) {
                lookUpAsset(record.getCandyData.assetId, record);
            }
            return true;
        case PAYLOAD_ADD_AUTH:
        case PAYLOAD_DELETE_AUTH:
        case PAYLOAD_EXTEND_DATA:
        case PAYLOAD_COIN_REMARK:
        case PAYLOAD_UNKNOWN:
            break;
    }
    return false;
}

void Decomposition::readAssetMovement(const Payload& payload, Record& record)
{
    // Set before the message is read, so that an unreadable one still counts as an asset record.
    record.assetRecord = true;
    const auto* const movement = payload.Get<CCommonData>();
    if (!movement) return;
    record.commonData = *movement;
    lookUpAsset(movement->assetId, record);
}

void Decomposition::lookUpAsset(const uint256& assetId, Record& record)
{
    // Stored first: the row keeps its asset id even if the lookup fails and assetData stays as it
    // was.
    record.payloadId = assetId;
    CAssetId_AssetInfo_IndexValue info;
    if (!GetAssetInfoByAssetId(assetId, info, true)) return;
    record.assetData = info.assetData;
    addAssetDisplay(record.assetData);
}

void Decomposition::addAssetDisplay(const CAssetData& asset)
{
    // The brackets create a blank entry for a new name. Until one comes from a transaction with a
    // depth of 1 or more, later ones replace it; after that it is fixed.
    AssetsDisplayInfo& entry = assets.displayed[asset.assetName];
    // A confirmed transaction has the last word: an abandoned one must not hide the asset.
    if (entry.bInMainChain) return;
    entry = {asset.assetName, wtx.GetDepthInMainChain() >= 1, asset.GetId()};
}

// Fills what the rows of a transaction have in common. idx keeps its default, which outputRecord()
// replaces.
Record Decomposition::newRecord(Record::Type type) const
{
    Record record;
    record.hash = wtx.GetHash();
    record.time = wtx.GetTxTime();
    record.orderPos = wtx.nOrderPos;
    record.txVersion = wtx.nVersion;
    record.txHeight = wtx.nCachedHeight;
    record.type = type;
    return record;
}

Record Decomposition::outputRecord(int n) const
{
    Record record = newRecord();
    record.idx = n;
    record.involvesWatchAddress = mine[n] & MINE_WATCH_ONLY;
    return record;
}

void Decomposition::setOtherParty(const CTxOut& out, Record& record) const
{
    if (!inputs.all) return setSender(out, record);
    setRecipient(out, record);
    if (staysInWallet(record)) record.type = Record::PaymentToSelf;
}

// The address stored is the wallet's own receiving address, if the output has one; the note about
// the sender is used otherwise.
void Decomposition::setSender(const CTxOut& out, Record& record) const
{
    CTxDestination dest;
    const bool toOwnAddress =
        ExtractDestination(out.scriptPubKey, dest) && IsMine(wallet, dest) != MINE_NO;
    record.type = toOwnAddress ? Record::ReceivedWithAddress : Record::ReceivedFromOther;
    record.address = toOwnAddress ? CQuenaryAddress(dest).ToString() : note("from");
}

void Decomposition::setRecipient(const CTxOut& out, Record& record) const
{
    const auto address = AddressOf(out);
    record.type = address ? Record::SentToAddress : Record::SentToOther;
    record.address = address.value_or(note("to"));
}

bool Decomposition::readLock(const CTxOut& out, Record& record) const
{
    // The lock must reach beyond the transaction's own height: at height 100 an unlock height of
    // 100 is no lock, 101 is one.
    if (out.nUnlockedHeight <= 0 || out.nUnlockedHeight <= record.txHeight) return false;
    record.locked = true;
    // Negative for an output of someone else: 50 locked for another gives -50. The owner is looked
    // up by record.idx.
    record.lockedAmount = mine[record.idx] == MINE_NO ? -out.nValue : out.nValue;
    record.unlockedHeight = out.nUnlockedHeight;
    record.lockedMonth =
        GetLockedMonthByHeight(static_cast<int>(record.txHeight), out, record.txVersion);
    record.modelKinds.push_back(ModelKind::Locked);
    return true;
}

bool Decomposition::isAnySealed() const
{
    for (int n = 0; n < outputCount(); ++n) {
        if (isSealed(n)) return true;
    }
    return false;
}
}  // namespace

QList<TransactionRecord> TransactionRecord::decomposeTransaction(const CWallet& wallet,
                                                                 const CWalletTx& wtx,
                                                                 HistoryAssets& assets)
{
    return Decomposition(wallet, wtx, assets).run();
}
