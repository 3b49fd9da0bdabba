#include "qt/pages/history/lockedtransactionview.h"

#include "qt/models/history/lockedtransactiontablemodel.h"
#include "qt/models/history/transactionfilterproxy.h"
#include "qt/pages/history/recordviewdescription.h"
#include "qt/util/units.h"

LockedTransactionView::LockedTransactionView(const PlatformStyle* style, QWidget* parent)
    : RecordView(describe(), style, parent)
{
}

RecordViewDescription LockedTransactionView::describe()
{
    using Filter = RecordViewDescription::Filter;
    using Model = LockedTransactionTableModel;
    using Record = TransactionRecord;
    constexpr auto bit = TransactionFilterProxy::typeBit;
    constexpr int STRETCH = RecordViewDescription::STRETCH;

    RecordViewDescription view;
    view.kind = ModelKind::Locked;
    view.filters = {{Filter::Type, 130},
                    {Filter::AssetName, 190},
                    {Filter::Address, STRETCH},
                    {Filter::MinAmount, 130}};
    view.types = {
        {tr("All"), TransactionFilterProxy::ALL_TYPES},
        {tr("Received with"), bit(Record::ReceivedWithAddress) | bit(Record::ReceivedFromOther)},
        {tr("Sent to"), bit(Record::SentToAddress) | bit(Record::SentToOther)},
        {tr("To yourself"), bit(Record::PaymentToSelf)},
        {tr("Other"), bit(Record::Other)},
    };
    view.typeSetting = "lockedTransactionType";
    view.columnWidths = {120, 108, STRETCH, 97, 110, 94, 140};
    view.assetSumRole = Model::AmountRole;

    view.exportCaption = tr("Export Locked Transaction History");
    view.exportSuccess = tr("The locked transaction history was successfully saved to %1.");
    view.exportFailure =
        tr("There was an error trying to save the locked transaction history to %1.");
    view.exportColumns = {
        {tr("Type"), Qt::EditRole, Model::TypeColumn},
        {tr("Asset Name"), Model::CurrencyRole},
        {tr("Label"), Model::LabelRole},
        {tr("Address"), Model::AddressRole},
        {tr("Locked Month"), Model::LockedMonthRole},
        {tr("Unlocked Height"), Model::UnlockHeightRole},
        {tr("Locked Status"), Model::LockedStatusRole},
        {QuenaryUnits::getAmountColumnTitle(QuenaryUnits::Coin), Model::AmountTextRole},
    };
    return view;
}
