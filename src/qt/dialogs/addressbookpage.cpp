#include "qt/dialogs/addressbookpage.h"

#include "qt/dialogs/editaddressdialog.h"
#include "qt/models/addresstablemodel.h"
#include "qt/util/csvmodelwriter.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/util/outsidetext.h"
#include "qt/widgets/buttons.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QSortFilterProxyModel>
#include <QStyledItemDelegate>
#include <QTableView>

using namespace GUIUtil;

namespace
{
// Tab only ends an edit. Left to itself it would begin the next one, and end in another contact.
class CellDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    bool eventFilter(QObject* object, QEvent* event) override
    {
        const int key =
            event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
        if (key != Qt::Key_Tab && key != Qt::Key_Backtab) {
            return QStyledItemDelegate::eventFilter(object, event);
        }
        auto* const editor = static_cast<QWidget*>(object);
        Q_EMIT commitData(editor);
        Q_EMIT closeEditor(editor);
        return true;
    }
};
}  // namespace

AddressBookPage::AddressBookPage(Mode mode, Tabs tab, QWidget* parent) : QDialog(parent), tab(tab)
{
    setObjectName("AddressBookPage");
    buildTable();
    buildForm(mode);
    buildRowMenu();
    resize(760, 440);

    if (mode == EditList) {
        setWindowTitle(tab == SendTab ? tr("Sending addresses") : tr("Receiving addresses"));
        return;
    }
    setWindowTitle(tab == SendTab ? tr("Choose the address to send coins to")
                                  : tr("Choose the address to receive coins with"));
    connect(tableView, &QTableView::doubleClicked, this, &QDialog::accept);
    tableView->setEditTriggers(QAbstractItemView::NoEditTriggers);
    tableView->setFocus();
}

QString AddressBookPage::pick(AddressTableModel* model, Tabs tab, QWidget* parent)
{
    if (!model) return {};
    AddressBookPage page(PickAddress, tab, parent);
    page.setModel(model);
    return page.exec() ? page.getPickedAddress() : QString();
}

void AddressBookPage::buildTable()
{
    tableView =
        withToolTip(tr("Right-click to edit address or label"), named<QTableView>("tableView"));
    tableView->setContextMenuPolicy(Qt::CustomContextMenu);
    // Not by typing: whoever looks for a contact would rename the selected one.
    tableView->setEditTriggers(QAbstractItemView::DoubleClicked |
                               QAbstractItemView::EditKeyPressed);
    tableView->setItemDelegate(new CellDelegate(tableView));
    tableView->setTabKeyNavigation(false);
    tableView->setAlternatingRowColors(true);
    tableView->setTextElideMode(Qt::ElideMiddle);  // a long label may end in a mark
    tableView->setSelectionMode(QAbstractItemView::SingleSelection);
    tableView->setSelectionBehavior(QAbstractItemView::SelectRows);
    tableView->setSortingEnabled(true);
    tableView->verticalHeader()->hide();
    tableView->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    tableView->horizontalHeader()->setHighlightSections(false);
}

void AddressBookPage::buildForm(Mode mode)
{
    auto* explanation = withRole("caption", plainLabel("labelExplanation"));
    explanation->setWordWrap(true);
    explanation->setText(
        tab == SendTab ? tr("These are your Kova addresses for sending payments. Always check the "
                            "amount and the receiving address before sending coins.")
                       : tr("These are your Kova addresses for receiving payments. It is "
                            "recommended to use a new receiving address for each transaction."));

    auto* newAddress = pushButton("newAddress", tr("&New"), tr("Create a new address"), "add");
    copyAddress =
        pushButton("copyAddress", tr("&Copy"),
                   tr("Copy the currently selected address to the system clipboard"), "editcopy");
    deleteAddress = pushButton("deleteAddress", tr("&Delete"),
                               tr("Delete the currently selected address from the list"), "remove");
    auto* exportButton = pushButton("exportButton", tr("&Export"),
                                    tr("Export the data in the current tab to a file"), "export");
    auto* closeButton = withRole(
        "primary", pushButton("closeButton", mode == PickAddress ? tr("C&hoose") : tr("C&lose")));

    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    for (QPushButton* button : {newAddress, copyAddress, deleteAddress}) buttons->addWidget(button);
    buttons->addStretch();
    buttons->addWidget(exportButton);
    buttons->addWidget(closeButton);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 20);
    layout->setSpacing(14);
    layout->addWidget(explanation);
    layout->addWidget(tableView);
    layout->addLayout(buttons);

    deleteAddress->setVisible(tab == SendTab);
    exportButton->setVisible(mode == EditList);

    connect(newAddress, &QPushButton::clicked, this, &AddressBookPage::addEntry);
    connect(copyAddress, &QPushButton::clicked, this,
            [this] { copyEntryData(tableView, AddressTableModel::AddressColumn); });
    connect(deleteAddress, &QPushButton::clicked, this, &AddressBookPage::deleteEntry);
    connect(exportButton, &QPushButton::clicked, this, &AddressBookPage::exportList);
    connect(closeButton, &QPushButton::clicked, this, &QDialog::accept);
}

void AddressBookPage::buildRowMenu()
{
    auto* menu = named<QMenu>("rowMenu", this);
    menu->addAction(tr("&Copy Address"), this,
                    [this] { copyEntryData(tableView, AddressTableModel::AddressColumn); });
    menu->addAction(tr("Copy &Label"), this,
                    [this] { copyEntryData(tableView, AddressTableModel::LabelColumn); });
    menu->addAction(tr("&Edit"), this, &AddressBookPage::editEntry);
    if (tab == SendTab) menu->addAction(deleteAddress->text(), this, &AddressBookPage::deleteEntry);

    connect(tableView, &QWidget::customContextMenuRequested, this, [this, menu](QPoint point) {
        if (tableView->indexAt(point).isValid()) menu->popup(QCursor::pos());
    });
}

void AddressBookPage::setModel(AddressTableModel* newModel)
{
    model = newModel;
    if (!model) return;

    proxy = new QSortFilterProxyModel(this);
    proxy->setSortCaseSensitivity(Qt::CaseInsensitive);
    proxy->setFilterRole(AddressTableModel::EntryTypeRole);
    proxy->setFilterFixedString(tab == SendTab ? AddressTableModel::Send
                                               : AddressTableModel::Receive);
    proxy->setSourceModel(model);
    // Before the view hears of it: it would select the neighbour.
    connect(proxy, &QAbstractItemModel::rowsAboutToBeRemoved, this,
            [this](const QModelIndex&, int first, int last) {
                const int row = tableView->currentIndex().row();
                if (row >= first && row <= last) tableView->selectionModel()->clear();
            });
    tableView->setModel(proxy);
    tableView->sortByColumn(AddressTableModel::LabelColumn, Qt::AscendingOrder);

    QHeaderView* header = tableView->horizontalHeader();
    header->setSectionResizeMode(AddressTableModel::LabelColumn, QHeaderView::Stretch);
    // All addresses are about as long, so none needs to be measured.
    header->setSectionResizeMode(AddressTableModel::AddressColumn, QHeaderView::Fixed);
    header->resizeSection(AddressTableModel::AddressColumn,
                          QFontMetrics(fixedPitchFont()).horizontalAdvance(QString(42, 'n')));

    connect(tableView->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            &AddressBookPage::selectionChanged);
    connect(model, &QAbstractItemModel::rowsInserted, this, &AddressBookPage::selectNewAddress);
    connect(model, &AddressTableModel::addressChanged, this,
            [this](const QString& from, const QString& to) {
                if (selectedAddress().data().toString() == from) addressToSelect = to;
            });
    selectionChanged();
}

QModelIndex AddressBookPage::selectedAddress() const
{
    return getEntryData(tableView, AddressTableModel::AddressColumn).value(0);
}

void AddressBookPage::selectionChanged()
{
    const bool selected = selectedAddress().isValid();
    copyAddress->setEnabled(selected);
    deleteAddress->setEnabled(selected && tab == SendTab);
}

void AddressBookPage::addEntry()
{
    if (!model) return;
    EditAddressDialog dialog(
        tab == SendTab ? EditAddressDialog::NewSending : EditAddressDialog::NewReceiving, this);
    dialog.setModel(model);
    if (dialog.exec()) addressToSelect = dialog.getAddress();
}

void AddressBookPage::selectNewAddress(const QModelIndex& parent, int begin)
{
    const QModelIndex index =
        proxy->mapFromSource(model->index(begin, AddressTableModel::AddressColumn, parent));
    if (!index.isValid() || index.data(Qt::EditRole).toString() != addressToSelect) return;
    tableView->setFocus();
    tableView->selectRow(index.row());
    addressToSelect.clear();
}

void AddressBookPage::editEntry()
{
    const QModelIndex index = selectedAddress();
    if (!index.isValid()) return;
    EditAddressDialog dialog(
        tab == SendTab ? EditAddressDialog::EditSending : EditAddressDialog::EditReceiving, this);
    dialog.setModel(model);
    dialog.loadRow(proxy->mapToSource(index).row());
    dialog.exec();
}

void AddressBookPage::deleteEntry()
{
    const QPersistentModelIndex entry = selectedAddress();
    if (!entry.isValid()) return;
    const QString label =
        entry.sibling(entry.row(), AddressTableModel::LabelColumn).data(Qt::EditRole).toString();
    const QString address = entry.data().toString();
    const QString name =
        label.isEmpty() ? address : OutsideText::quoted(label) + " (" + address + ")";
    const bool agreed = askQuestion(
        this, QMessageBox::Question, tr("Delete address"),
        tr("Delete %1 from the address book? The history then shows the address alone.").arg(name),
        tr("Delete"), tr("Cancel"));
    // The list may have changed meanwhile.
    if (agreed && entry.isValid()) proxy->removeRow(entry.row());
}

void AddressBookPage::done(int result)
{
    const QModelIndex index = selectedAddress();
    if (index.isValid()) pickedAddress = index.data().toString();
    QDialog::done(pickedAddress.isEmpty() ? Rejected : result);
}

bool AddressBookPage::exportTo(const QString& fileName) const
{
    CSVModelWriter writer(fileName);
    writer.setModel(proxy);
    writer.addColumn("Label", AddressTableModel::LabelColumn);
    writer.addColumn("Address", AddressTableModel::AddressColumn);
    return writer.write();
}

void AddressBookPage::exportList()
{
    const QString fileName =
        getSaveFileName(this, tr("Export Address List"), {}, tr("Comma separated file (*.csv)"));
    if (fileName.isEmpty()) return;
    if (exportTo(fileName)) {
        return showMessage(this, QMessageBox::Information, tr("Exporting Successful"),
                           tr("The address list was successfully saved to %1.").arg(fileName));
    }
    showMessage(this, QMessageBox::Critical, tr("Exporting Failed"),
                tr("There was an error trying to save the address list to %1. Please try again.")
                    .arg(fileName));
}
