#include "qt/dialogs/openuridialog.h"

#include "qt/payments/uri.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/qvalidatedlineedit.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QUrl>

using namespace GUIUtil;

OpenURIDialog::OpenURIDialog(QWidget* parent) : QDialog(parent)
{
    setObjectName("OpenURIDialog");
    setWindowTitle(tr("Open URI"));
    setMinimumWidth(560);

    uriEdit = named<QValidatedLineEdit>("uriEdit", this);
    uriEdit->setPlaceholderText("kova:");
    auto* const select = pushButton("selectFileButton", "...", tr("Select payment request file"));
    connect(select, &QPushButton::clicked, this, &OpenURIDialog::selectFile);

    auto* const line = named<QHBoxLayout>("horizontalLayout");
    line->setSpacing(8);
    line->addWidget(captionFor(uriEdit, "label", tr("URI:")));
    line->addWidget(uriEdit, 1);
    line->addWidget(select);

    auto* const layout = named<QVBoxLayout>("verticalLayout", this);
    layout->setContentsMargins(24, 20, 24, 20);
    layout->setSpacing(14);
    layout->addWidget(named<QLabel>("label_2", tr("Open payment request from URI or file")));
    layout->addLayout(line);
    layout->addStretch();
    layout->addWidget(okCancelButtons(this));
}

QString OpenURIDialog::getURI() const
{
    return uriEdit->text();
}

void OpenURIDialog::accept()
{
    if (parseQuenaryURI(getURI(), nullptr)) return QDialog::accept();
    uriEdit->setValid(false);
}

void OpenURIDialog::selectFile()
{
    const QString path = getOpenFileName(this, tr("Select payment request file to open"), {}, {});
    if (!path.isEmpty()) uriEdit->setText(formatRequestURI(QUrl::fromLocalFile(path)));
}
