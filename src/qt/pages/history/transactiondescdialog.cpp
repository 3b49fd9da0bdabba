#include "qt/pages/history/transactiondescdialog.h"

#include "qt/models/history/transactiontablemodel.h"

#include <QDialogButtonBox>
#include <QPixmap>
#include <QPushButton>
#include <QTextCursor>
#include <QTextEdit>
#include <QVBoxLayout>

namespace
{
// Opens no file, whatever its markup names.
class ClosedDocument : public QTextDocument
{
public:
    using QTextDocument::QTextDocument;

protected:
    QVariant loadResource(int type, const QUrl&) override
    {
        // For a missing picture the toolkit would try the file itself.
        QPixmap blank(1, 1);
        blank.fill(Qt::transparent);
        return type == ImageResource ? QVariant(blank) : QVariant(QString(""));
    }
};

// The font of all windows, and air between the lines.
void ApplyLayout(QTextDocument* document, const QFont& font)
{
    document->setDocumentMargin(10);
    QTextCursor all(document);
    all.select(QTextCursor::Document);
    QTextCharFormat letters;
    letters.setFontFamily(font.family());
    letters.setFontFamilies({font.family()});
    all.mergeCharFormat(letters);
    QTextBlockFormat lines;
    lines.setLineHeight(130, QTextBlockFormat::ProportionalHeight);
    all.mergeBlockFormat(lines);
}
}  // namespace

TransactionDescDialog::TransactionDescDialog(const QModelIndex& row, QWidget* parent)
    : QDialog(parent)
{
    setObjectName("TransactionDescDialog");
    setWindowTitle(tr("Transaction details"));
    resize(680, 360);

    auto* detailText = new QTextEdit(this);
    detailText->setObjectName("detailText");
    detailText->setDocument(new ClosedDocument(detailText));
    detailText->setReadOnly(true);
    detailText->setToolTip(tr("This pane shows a detailed description of the transaction"));
    detailText->setHtml(row.data(TransactionTableModel::DetailsHtmlRole).toString());
    ApplyLayout(detailText->document(), font());

    auto* buttonBox = new QDialogButtonBox(QDialogButtonBox::Close, this);
    buttonBox->setObjectName("buttonBox");
    buttonBox->button(QDialogButtonBox::Close)->setText(tr("Close"));
    connect(buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* layout = new QVBoxLayout(this);
    layout->setObjectName("verticalLayout");
    layout->setContentsMargins(16, 16, 16, 16);
    layout->setSpacing(12);
    layout->addWidget(detailText);
    layout->addWidget(buttonBox);
}
