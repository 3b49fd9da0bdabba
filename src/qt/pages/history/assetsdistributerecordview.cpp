/*
 * Defines a history of asset distributions, first issues as well as additions, by filling in a
 * description for RecordView. It differs from a plain list in that the user can choose the type of
 * record, and the rows start out sorted by date.
 */
#include "qt/pages/history/assetsdistributerecordview.h"

#include "qt/models/history/assetsdistributerecordmodel.h"
#include "qt/models/history/transactionfilterproxy.h"
#include "qt/pages/history/recordviewdescription.h"
#include "qt/util/units.h"

AssetsDistributeRecordView::AssetsDistributeRecordView(const PlatformStyle* style, QWidget* parent)
    : RecordView(describe(), style, parent)
{
}

RecordViewDescription AssetsDistributeRecordView::describe()
{
    using Filter = RecordViewDescription::Filter;
    using Model = AssetsDistributeRecordModel;
    constexpr auto bit = TransactionFilterProxy::typeBit;
    constexpr int STRETCH = RecordViewDescription::STRETCH;

    RecordViewDescription view;
    view.kind = ModelKind::AssetDistribution;
    view.filters = {{Filter::AssetName, 190},
                    {Filter::Type, 160},
                    {Filter::Address, STRETCH},
                    {Filter::MinAmount, 130}};
    // Each choice pairs its text with a mask of record types. The two single types are one bit
    // each, made by typeBit, while ALL_TYPES stands for no restriction. A new type needs its own
    // entry here to be chosen alone.
    view.types = {
        {tr("All"), TransactionFilterProxy::ALL_TYPES},
        {tr("First Distribute"), bit(TransactionRecord::FirstDistribute)},
        {tr("Add Distribute"), bit(TransactionRecord::AddDistribute)},
    };
    view.typeSetting = "distributeRecordType";
    view.columnWidths = {230, 130, STRETCH, 170};
    view.firstSortColumn = Model::DateColumn;
    // Appended, so that entries which the description already has are kept; an assignment would
    // replace them.
    view.copies.push_back({tr("Copy asset ID"), Model::AssetIdRole});

    view.exportCaption = tr("Export Assets Distribute History");
    view.exportSuccess = tr("The assets distribute history was successfully saved to %1.");
    view.exportFailure =
        tr("There was an error trying to save the assets distribute history to %1.");
    // Most entries name only a role. The type has none of its own here, so it is read through
    // EditRole, which needs the column as well to say which value is meant.
    view.exportColumns = {
        {tr("Asset Name"), Model::CurrencyRole},
        {tr("Type"), Qt::EditRole, Model::TypeColumn},
        {tr("Label"), Model::LabelRole},
        {tr("Address"), Model::AddressRole},
        {QuenaryUnits::getAmountColumnTitle(QuenaryUnits::Coin), Model::AmountTextRole},
    };
    return view;
}
