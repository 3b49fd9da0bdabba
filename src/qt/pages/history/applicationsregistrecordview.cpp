/*
 * Defines a history of application registrations by data alone: the constructor passes the result
 * of describe() to RecordView, and this class adds no behaviour of its own.
 */
#include "qt/pages/history/applicationsregistrecordview.h"

#include "qt/pages/history/recordviewdescription.h"

ApplicationsRegistRecordView::ApplicationsRegistRecordView(const PlatformStyle* style,
                                                           QWidget* parent)
    : RecordView(describe(), style, parent)
{
}

// Static, because it runs to make the argument of the base constructor, when no part of the object
// exists yet.
RecordViewDescription ApplicationsRegistRecordView::describe()
{
    using Filter = RecordViewDescription::Filter;
    using Model = TransactionTableModel;
    constexpr int STRETCH = RecordViewDescription::STRETCH;

    RecordViewDescription view;
    view.kind = ModelKind::ApplicationRegistration;
    // The filters have the same widths as the columns set below: 220, 220 and the stretched one.
    // Change both together to keep them matching.
    view.filters = {
        {Filter::AppName, 220}, {Filter::AppId, 220}, {Filter::ManagerAddress, STRETCH}};
    view.columnWidths = {220, 220, STRETCH};
    view.copies = {{tr("Copy application name"), Model::AppNameRole},
                   {tr("Copy application ID"), Model::AppIdRole}};
    view.sumsOnlyCoins = true;

    view.exportCaption = tr("Export Application Registry History");
    // The %1 is left in the text on purpose, as the name to be filled in is not known here.
    view.exportSuccess = tr("The Application registry history was successfully saved to %1.");
    view.exportFailure =
        tr("There was an error trying to save the Application registry history to %1.");
    // Label and address each get a column of their own, so the file has four columns where three
    // widths are set for the table.
    view.exportColumns = {
        {tr("Application Name"), Model::AppNameRole},
        {tr("Application ID"), Model::AppIdRole},
        {tr("Label"), Model::LabelRole},
        {tr("Admin Address"), Model::AddressRole},
    };
    return view;
}
