/*
 * Defines the history of claimed candy as a description that the constructor hands to RecordView.
 * It offers no choice of type, as there is neither a type filter nor a list of types.
 */
#include "qt/pages/history/candyview.h"

#include "qt/pages/history/recordviewdescription.h"
#include "qt/util/units.h"

CandyView::CandyView(const PlatformStyle* style, QWidget* parent)
    : RecordView(describe(), style, parent)
{
}

RecordViewDescription CandyView::describe()
{
    using Filter = RecordViewDescription::Filter;
    using Model = TransactionTableModel;
    constexpr int STRETCH = RecordViewDescription::STRETCH;

    RecordViewDescription view;
    view.kind = ModelKind::Candy;
    // The stretched address takes the room that the fixed widths leave, in the filters as in the
    // columns.
    view.filters = {{Filter::AssetName, 190}, {Filter::Address, STRETCH}, {Filter::MinAmount, 130}};
    view.columnWidths = {240, STRETCH, 190};

    view.exportCaption = tr("Export Get Candy History");
    view.exportSuccess = tr("The get candy history was successfully saved to %1.");
    view.exportFailure = tr("There was an error trying to save the get candy history to %1.");
    // Names the role that tells the export about watch-only records; it is separate from the
    // export columns below.
    view.exportWatchOnlyRole = Model::WatchOnlyRole;
    view.exportColumns = {
        {tr("Asset Name"), Model::CurrencyRole},
        {tr("Label"), Model::LabelRole},
        {tr("Address"), Model::AddressRole},
        {QuenaryUnits::getAmountColumnTitle(QuenaryUnits::Coin), Model::AmountTextRole},
    };
    return view;
}
