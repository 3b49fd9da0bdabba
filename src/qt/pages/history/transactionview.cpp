#include "qt/pages/history/transactionview.h"

#include "qt/models/history/transactionfilterproxy.h"
#include "qt/pages/history/recordviewdescription.h"
#include "qt/util/units.h"

TransactionView::TransactionView(const PlatformStyle* style, QWidget* parent)
    : RecordView(describe(), style, parent)
{
}

RecordViewDescription TransactionView::describe()
{
    using Filter = RecordViewDescription::Filter;
    using Model = TransactionTableModel;
    using Record = TransactionRecord;
    constexpr auto bit = TransactionFilterProxy::typeBit;
    constexpr int STRETCH = RecordViewDescription::STRETCH;

    RecordViewDescription view;
    view.filters = {{Filter::Type, 215},
                    {Filter::Address, STRETCH},
                    {Filter::AssetName, 190},
                    {Filter::MinAmount, 100}};
    view.types = {
        {tr("All"), TransactionFilterProxy::ALL_TYPES},
        {tr("Most Common"), TransactionFilterProxy::COMMON_TYPES},
        {tr("Received with"),
         bit(Record::ReceivedWithAddress) | bit(Record::ReceivedFromOther) | bit(Record::GetCandy)},
        {tr("Sent to"), bit(Record::SentToAddress) | bit(Record::SentToOther)},
        {tr("Mixwell"), bit(Record::Mixwell)},
        {tr("Mixwell Make Collateral Inputs"), bit(Record::MixwellMakeCollateralInputs)},
        {tr("Mixwell Create Denominations"), bit(Record::MixwellCreateDenominations)},
        {tr("Mixwell Denominate"), bit(Record::MixwellDenominate)},
        {tr("Mixwell Collateral Payment"), bit(Record::MixwellCollateralPayment)},
        {tr("To yourself"), bit(Record::PaymentToSelf)},
        {tr("Mined"), bit(Record::Mined)},
        {tr("Other"), bit(Record::Other)},
    };
    view.typeSetting = "transactionType";
    view.rangeIndent = 30;
    view.columnWidths = {186, STRETCH, 112, 162};

    view.exportCaption = tr("Export Transaction History");
    view.exportSuccess = tr("The transaction history was successfully saved to %1.");
    view.exportFailure = tr("There was an error trying to save the transaction history to %1.");
    view.exportColumns = {
        {tr("Type"), Qt::EditRole, Model::TypeColumn},
        {tr("Label"), Model::LabelRole},
        {tr("Address"), Model::AddressRole},
        {tr("Asset Name"), Model::CurrencyRole},
        {QuenaryUnits::getAmountColumnTitle(QuenaryUnits::Coin), Model::AmountTextRole},
    };
    return view;
}
