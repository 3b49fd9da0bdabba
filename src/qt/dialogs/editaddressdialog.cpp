#include "qt/dialogs/editaddressdialog.h"

#include "qt/models/addresstablemodel.h"
#include "qt/util/forms.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/addressvalidators.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/labeledit.h"
#include "qt/widgets/qvalidatedlineedit.h"
#include "wallet/keys/damagedkeys.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace GUIUtil;

EditAddressDialog::EditAddressDialog(Mode mode, QWidget* parent) : QDialog(parent), mode(mode)
{
    setObjectName("EditAddressDialog");
    const QString titles[] = {tr("New receiving address"), tr("New sending address"),
                              tr("Edit receiving address"), tr("Edit sending address")};
    setWindowTitle(titles[mode]);

    labelEdit = withToolTip(tr("The label associated with this address list entry"),
                            named<LabelEdit>("labelEdit", LabelEdit::ADDRESS_LABEL_BYTES));
    addressEdit = withToolTip(tr("The address associated with this address list entry. This can "
                                 "only be modified for sending addresses."),
                              named<QValidatedLineEdit>("addressEdit"));
    addressEdit->setMinimumWidth(440);

    auto* form = new QFormLayout;
    form->setSpacing(10);
    form->addRow(captionFor(labelEdit, "label", tr("&Label")), labelEdit);
    form->addRow(captionFor(addressEdit, "label_2", tr("&Address")), addressEdit);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 20);
    layout->setSpacing(18);
    layout->addLayout(form);
    layout->addWidget(okCancelButtons(this));

    setupAddressWidget(addressEdit, this);
    if (mode == NewReceiving || mode == EditReceiving) addressEdit->setEnabled(false);
    labelEdit->setFocus();
}

void EditAddressDialog::setModel(AddressTableModel* newModel)
{
    model = newModel;
}

void EditAddressDialog::loadRow(int row)
{
    if (!model) return;
    entry = model->index(row, AddressTableModel::AddressColumn);
    labelEdit->setText(
        model->index(row, AddressTableModel::LabelColumn).data(Qt::EditRole).toString());
    addressEdit->setText(entry.data(Qt::EditRole).toString());
}

void EditAddressDialog::setAddress(const QString& newAddress)
{
    address = newAddress;
    addressEdit->setText(address);
}

bool EditAddressDialog::saveCurrentRow()
{
    if (mode == NewReceiving || mode == NewSending) {
        address =
            model->addRow(mode == NewSending ? AddressTableModel::Send : AddressTableModel::Receive,
                          labelEdit->text(), addressEdit->text());
        return !address.isEmpty();
    }
    if (!model->editRow(entry.row(), labelEdit->text(), addressEdit->text()) &&
        model->lastEditStatus() != AddressTableModel::EditUnchanged) {
        return false;
    }
    address = addressEdit->text();
    return true;
}

void EditAddressDialog::accept()
{
    if (!model) return;
    if ((mode == EditReceiving || mode == EditSending) && !entry.isValid()) {
        reject();  // the entry has left the book meanwhile
    } else if (saveCurrentRow()) {
        QDialog::accept();
    } else {
        reportRefusal(*model, addressEdit->text(), windowTitle(), this);
    }
}

void EditAddressDialog::reportRefusal(const AddressTableModel& model, const QString& enteredAddress,
                                      const QString& title, QWidget* parent)
{
    const auto say = [&](QMessageBox::Icon icon, const QString& text) {
        showMessage(parent, icon, title, text, tr("Ok"));
    };
    switch (model.lastEditStatus()) {
        case AddressTableModel::EditBadAddress:
            return say(
                QMessageBox::Warning,
                tr("The entered address \"%1\" is not a valid Kova address.").arg(enteredAddress));
        case AddressTableModel::EditAddressTaken:
            return say(QMessageBox::Warning,
                       tr("The entered address \"%1\" is already in the address book.")
                           .arg(enteredAddress));
        case AddressTableModel::EditUnlockRefused:
            return say(QMessageBox::Critical, tr("Could not unlock wallet."));
        case AddressTableModel::EditNoNewKey:
            return say(QMessageBox::Critical, tr("New key generation failed."));
        case AddressTableModel::EditSeedLost:
            return say(QMessageBox::Critical, QString::fromStdString(DescribeLostSeed()));
        case AddressTableModel::EditOk:
        case AddressTableModel::EditUnchanged:
        case AddressTableModel::EditNotStored:  // the model has said so itself
            return;
    }
}
