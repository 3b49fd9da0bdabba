/*
 * Turns one transaction record into the texts, colours and icons that describe it. Small methods
 * each give one part, and formatTooltip and formatSummary join these parts into longer texts. The
 * type grows in steps: typeName names it, formatTxType marks a sealed record, and
 * formatTxTypeAndLock adds a running lock. Labels are looked up in the address table and the coin
 * unit in the options at each call, so a change there shows in the next text. The icon cache is
 * the one state that calls modify.
 */
#include "qt/models/history/recordformat.h"

#include "primitives/payload_class.h"
#include "qt/models/addresstablemodel.h"
#include "qt/models/optionsmodel.h"
#include "qt/util/assettext.h"
#include "qt/util/guiutil.h"
#include "qt/util/outsidetext.h"
#include "qt/util/units.h"

#include <algorithm>

namespace
{
using Record = TransactionRecord;
using Status = TransactionRecordStatus;

// A copied amount gets no group separators, so its digits stay together when pasted.
QuenaryUnits::SeparatorStyle Separators(RecordFormat::AmountStyle style)
{
    return style == RecordFormat::Shown ? QuenaryUnits::GroupAlways : QuenaryUnits::GroupNever;
}
}  // namespace

int RecordFormat::displayUnit() const
{
    return options.getDisplayUnit();
}

QString RecordFormat::formatTxStatus(const Record& record) const
{
    const Status& status = record.status;
    // There is no default case, so a compiler that checks enum switches can point out a state that
    // has no text. A value outside the enum falls through to the null string at the end.
    switch (status.status) {
        case Status::Confirmed:
            return tr("Confirmed (%1 confirmations)").arg(status.depth);
        case Status::OpenUntilDate:
            return tr("Open until %1").arg(GUIUtil::dateTimeStr(status.openFor));
        case Status::OpenUntilBlock:
            // The meaning of openFor depends on the state: a time for OpenUntilDate, but here a
            // count of blocks. It is narrowed to the int that tr() takes for %n, which also picks
            // the plural form.
            return tr("Open for %n more block(s)", "", static_cast<int>(status.openFor));
        case Status::Unsent:
            return tr("Will be sent %1").arg(GUIUtil::whenSent());
        case Status::Offline:
            return tr("Offline");
        case Status::Unconfirmed:
            return tr("Unconfirmed");
        case Status::Confirming:
            return tr("Confirming (%1 of %2 recommended confirmations)")
                .arg(status.depth)
                .arg(Record::RECOMMENDED_CONFIRMATIONS);
        case Status::Conflicted:
            return tr("Conflicted");
        case Status::Abandoned:
            return tr("Abandoned");
        case Status::Immature:
            // The second number is the total depth needed, not the blocks left: with depth 30 and
            // maturesIn 70 the text says 30 confirmations, available after 100.
            return tr("Immature (%1 confirmations, will be available after %2)")
                .arg(status.depth)
                .arg(status.depth + status.maturesIn);
        case Status::MaturesWarning:
            return tr(
                "This block was not received by any other nodes and will probably not be "
                "accepted!");
        case Status::NotAccepted:
            return tr("Generated but not accepted");
    }
    return {};
}

QString RecordFormat::formatTxDate(const Record& record) const
{
    // A time of zero means that the date is not known, and gives an empty text instead of the
    // start of the epoch.
    return record.time != 0 ? GUIUtil::dateTimeStr(record.time) : QString("");
}

QString RecordFormat::formatTxType(const Record& record) const
{
    return record.sealed ? typeName(record) + tr(" [sealed]") : typeName(record);
}

QString RecordFormat::typeName(const Record& record)
{
    const PayloadClass code = record.appHeader.GetClass();
    // The order of the checks matters. A burnt record is named as a cost whatever its type, and a
    // destroyed asset is recognised by its payload class before the type is looked at.
    if (record.isBurnt()) {
        return code == PAYLOAD_ISSUE_ASSET ? tr("Cost of an asset") : tr("Cost of an application");
    }
    if (code == PAYLOAD_DESTROY_ASSET) return tr("Destroyed");
    switch (record.type) {
        case Record::Mined:
            return tr("Mined");
        case Record::SentToAddress:
        case Record::SentToOther:
            return record.status.status == Status::Unsent ? tr("To be sent to") : tr("Sent to");
        case Record::FirstDistribute:
            return tr("First Distribute");
        case Record::AddDistribute:
            return tr("Add Distribute");
        case Record::PutCandy:
            return tr("Given as candy");
        case Record::GetCandy:
            return tr("Claimed candy");
        case Record::ReceivedWithAddress:
            return tr("Received with");
        case Record::ReceivedFromOther:
            return tr("Received from");
        case Record::PaymentToSelf:
            return tr("Payment to yourself");
        case Record::ReceivedViaMixwell:
            return tr("Received via Mixwell");
        case Record::MixwellDenominate:
            return tr("Mixwell Denominate");
        case Record::MixwellCollateralPayment:
            return tr("Mixwell Collateral Payment");
        case Record::MixwellMakeCollateralInputs:
            return tr("Mixwell Make Collateral Inputs");
        case Record::MixwellCreateDenominations:
            return tr("Mixwell Create Denominations");
        case Record::Mixwell:
            return tr("Mixwell");
        case Record::Other:
            // Other has no name. When the whole type text stays empty, formatSummary leaves it out
            // together with its space.
            break;
    }
    return QString("");
}

QString RecordFormat::formatTxTypeAndLock(const Record& record) const
{
    const QString type = formatTxType(record);
    // The suffix depends on isStillLocked, not on the plain locked flag, so it disappears once the
    // lock has run out.
    return record.isStillLocked() ? type + tr(" [locked %n month(s)]", "", record.lockedMonth)
                                  : type;
}

QString RecordFormat::formatAssetsName(const Record& record) const
{
    return record.coinRecord ? gStrKova : QString::fromStdString(record.assetData.assetName);
}

QString RecordFormat::formatCurrency(const Record& record) const
{
    return record.coinRecord ? gStrKova
                             : AssetText::name(record.assetData.assetName, record.payloadId);
}

// The toolkit takes a tool tip for markup by its first line, which holds no outside text.
QString RecordFormat::formatTooltip(const Record& record) const
{
    QString text = formatTxStatus(record) + "\n" + formatTxTypeAndLock(record);
    // This range test relies on the order of the enumerators: each type declared from
    // SentToAddress to ReceivedFromOther gets its address in the tool tip. Adding or moving a type
    // between the two changes that.
    const bool hasOtherParty =
        record.type >= Record::SentToAddress && record.type <= Record::ReceivedFromOther;
    if (hasOtherParty) text += " " + formatFullAddress(record);
    if (record.isStillLocked()) {
        // This is the locked part of the record, which is kept apart from its net amount.
        text += "\n" + tr("Locked: %1").arg(formatAmount(record, record.lockedAmount, Shown));
    }
    return record.coinRecord ? text : text + "\n" + formatCurrency(record);
}

QString RecordFormat::formatSummary(const Record& record, const QString& amount) const
{
    QString text = formatTxDate(record) + " " + formatTxStatus(record) + ". ";
    const QString type = formatTxTypeAndLock(record);
    if (!type.isEmpty()) text += type + " ";
    // Without an address there is nothing to look up, so both the label and the address are left
    // out. With one, a missing label is said in words.
    if (!record.address.empty()) {
        const QString name = label(record);
        text += name.isEmpty() ? tr("(no label)") : "(" + OutsideText::line(name) + ")";
        text += " " + formatAssetsAddress(record) + " ";
    }
    // The amount of an asset carries just a unit, which several assets may share, so the asset's
    // own name follows it.
    return record.coinRecord ? text + amount : text + amount + " " + formatCurrency(record);
}

QString RecordFormat::label(const Record& record) const
{
    // The label is returned raw. formatSummary and formatAddress pass it through OutsideText::line
    // before it joins other text, while addressColor just asks whether it is empty.
    return addresses.labelForAddress(formatAssetsAddress(record));
}

QString RecordFormat::formatAssetsAddress(const Record& record) const
{
    return QString::fromStdString(record.address);
}

QString RecordFormat::formatTxToAddress(const Record& record) const
{
    return formatAddress(record, false);
}

QString RecordFormat::formatFullAddress(const Record& record) const
{
    const QString text = formatAddress(record, true);
    // The mark is added here and not in formatAddress, so formatTxToAddress does not show it.
    return record.involvesWatchAddress ? text + " (" + tr("watch-only") + ")" : text;
}

// Serves both the short and the full form. The two "Other" transfer types show the bare address
// without looking for a label, and payments to oneself and the Mixwell steps have no other party
// to name.
QString RecordFormat::formatAddress(const Record& record, bool full) const
{
    switch (record.type) {
        case Record::SentToOther:
        case Record::ReceivedFromOther:
            return formatAssetsAddress(record);
        case Record::Other:
        case Record::PaymentToSelf:
        case Record::MixwellDenominate:
        case Record::MixwellCollateralPayment:
        case Record::MixwellMakeCollateralInputs:
        case Record::MixwellCreateDenominations:
            return tr("(n/a)");
        default:
            if (record.address.empty()) return tr("(n/a)");
            const QString name = OutsideText::line(label(record));
            // With label "Shop" and address "K1", the full form is "Shop (K1)" and the short one
            // "Shop". Without a label both forms fall back to the address in brackets.
            return name.isEmpty() || full ? name + " (" + formatAssetsAddress(record) + ")" : name;
    }
}

QString RecordFormat::formatAmount(const Record& record, CAmount amount, AmountStyle style) const
{
    const bool isAsset = !record.coinRecord;
    // For an asset the unit is its number of decimals, for coins it is the chosen display unit.
    // The two share one int, so isAsset must go along with it to tell QuenaryUnits which is meant.
    const int unit = isAsset ? record.assetData.decimals : displayUnit();
    const QString number = QuenaryUnits::format(unit, amount, false, Separators(style), isAsset);
    const QString name =
        QuenaryUnits::name(unit, isAsset, AssetText::unit(record.assetData.assetUnit));
    // A copied amount is left without brackets even while it does not count. A shown one that does
    // not count reads "[5] KOVA", or "[5 KOVA]" for claimed candy.
    if (style == Copied || record.status.countsForBalance) return number + " " + name;
    return record.type == Record::GetCandy ? "[" + number + " " + name + "]"
                                           : "[" + number + "] " + name;
}

QString RecordFormat::formatAssetsAmount(const Record& record, CAmount amount,
                                         AmountStyle style) const
{
    const CAssetData& asset = record.assetData;
    // Here the style decides the separators alone; the brackets depend on the status.
    const QString text = QuenaryUnits::formatWithUnit(
        asset.decimals, amount, false, Separators(style), true, AssetText::unit(asset.assetUnit));
    return record.status.countsForBalance ? text : "[" + text + "]";
}

QString RecordFormat::formatLockedMonth(const Record& record) const
{
    // A record without a lock gives an empty cell, so it cannot be mistaken for a lock of 0
    // months.
    return record.locked ? QString::number(record.lockedMonth) : QString("");
}

QString RecordFormat::formatUnlockedHeight(const Record& record) const
{
    return record.locked ? QString::number(record.getRealUnlockHeight()) : QString("");
}

QString RecordFormat::formatLockedStatus(const Record& record) const
{
    // The conflict is tested first, because the lock of a conflicted transaction no longer tells
    // anything about usable funds.
    if (record.status.status == Status::Conflicted) return tr("Invalid: Conflicted");
    return record.isStillLocked() ? tr("Locking") : tr("Unlocked");
}

// Grey marks an address that has no label, and the types for which formatAddress gives "(n/a)"
// apart from Other. An invalid QVariant leaves the colour to the caller.
QVariant RecordFormat::addressColor(const Record& record) const
{
    switch (record.type) {
        case Record::Mined:
        case Record::SentToAddress:
        case Record::ReceivedWithAddress:
        case Record::ReceivedViaMixwell:
        case Record::Mixwell:
            return label(record).isEmpty() ? COLOR_BARE_ADDRESS : QVariant();
        case Record::PaymentToSelf:
        case Record::MixwellDenominate:
        case Record::MixwellCollateralPayment:
        case Record::MixwellMakeCollateralInputs:
        case Record::MixwellCreateDenominations:
            return COLOR_BARE_ADDRESS;
        default:
            return {};
    }
}

QVariant RecordFormat::txAddressDecoration(const Record& record) const
{
    switch (record.type) {
        case Record::ReceivedWithAddress:
        case Record::ReceivedFromOther:
        case Record::ReceivedViaMixwell:
            return icon("tx_input");
        case Record::SentToAddress:
        case Record::SentToOther:
            return icon("tx_output");
        case Record::Mined:
            return icon("tx_mined");
        // Payments to oneself, candy and distributions are among the types that share this icon.
        default:
            return icon("tx_inout");
    }
}

QVariant RecordFormat::txStatusDecoration(const Record& record) const
{
    const Status& status = record.status;
    // Builds the names of the numbered icons, from transaction_0 up to transaction_5.
    const auto step = [this](qint64 n) { return icon("transaction_" + QString::number(n)); };
    switch (status.status) {
        case Status::Confirmed:
            return icon("transaction_confirmed");
        case Status::OpenUntilDate:
        case Status::OpenUntilBlock:
        case Status::Offline:
            // These states get no icon: the invalid value is returned below.
            break;
        case Status::Unsent:
        case Status::Unconfirmed:
        case Status::MaturesWarning:
        case Status::NotAccepted:
            return step(0);
        case Status::Confirming:
            // Stops at the last numbered icon: depth 3 gives transaction_3, and depth 9 gives
            // transaction_5.
            return step(std::min<qint64>(status.depth, 5));
        case Status::Conflicted:
            return icon("transaction_conflicted");
        case Status::Abandoned:
            return icon("transaction_abandoned");
        case Status::Immature:
            // Integer division spreads the progress over the icons: depth 30 with maturesIn 70
            // gives 120 / 100 + 1 = 2, and depth 90 with maturesIn 10 gives 360 / 100 + 1 = 4. The
            // sum of both must not be zero.
            return step(4 * status.depth / (status.depth + status.maturesIn) + 1);
    }
    return {};
}

QVariant RecordFormat::txWatchonlyDecoration(const Record& record) const
{
    return record.involvesWatchAddress ? icon("eye") : QVariant();
}

QIcon RecordFormat::icon(const QString& name) const
{
    const auto known = icons.constFind(name);
    // Loads the icon on first use and keeps it under its name. The cache is mutable and has no
    // lock, so even these const methods must stay on one thread. Returning a copy keeps the result
    // valid when a later insert moves the entries.
    return known != icons.constEnd() ? *known : *icons.insert(name, GUIUtil::themeIcon(name));
}
