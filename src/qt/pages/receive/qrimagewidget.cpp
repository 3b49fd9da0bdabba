#include "qt/pages/receive/qrimagewidget.h"

#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"

#include <qrencode.h>

#include <QApplication>
#include <QClipboard>
#include <QDrag>
#include <QMenu>
#include <QMimeData>
#include <QMouseEvent>

#include <memory>

namespace
{
constexpr int SHOWN_SIZE = 300;
constexpr int EXPORTED_SIZE = 256;
constexpr int BORDER_MODULES = 4;

// One pixel for each module. Null when the text cannot be encoded.
QImage Encode(const QString& text)
{
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
        QRcode_encodeString(text.toUtf8().constData(), 0, QR_ECLEVEL_L, QR_MODE_8, 1), QRcode_free);
    if (!code) return {};

    const int side = code->width + 2 * BORDER_MODULES;
    QImage image(side, side, QImage::Format_RGB32);
    image.fill(Qt::white);
    for (int y = 0; y < code->width; ++y) {
        for (int x = 0; x < code->width; ++x) {
            if (code->data[y * code->width + x] & 1) {
                image.setPixelColor(x + BORDER_MODULES, y + BORDER_MODULES, Qt::black);
            }
        }
    }
    return image;
}
}  // namespace

QRImageWidget::QRImageWidget(QWidget* parent) : QLabel(parent), contextMenu(new QMenu(this))
{
    setMinimumSize(SHOWN_SIZE, SHOWN_SIZE);
    setTextFormat(Qt::PlainText);
    setAlignment(Qt::AlignCenter);
    setWordWrap(true);
    contextMenu->addAction(tr("&Save Image..."), this, &QRImageWidget::saveImage);
    contextMenu->addAction(tr("&Copy Image"), this, &QRImageWidget::copyImage);
}

bool QRImageWidget::showCode(const QString& uri)
{
    if (uri.size() > MAX_URI_LENGTH) {
        setText(tr("Resulting URI too long, try to reduce the text for label / message."));
    } else if (const QImage code = Encode(uri); code.isNull()) {
        setText(tr("Error encoding URI into QR Code."));
    } else {
        setPixmap(QPixmap::fromImage(code).scaled(SHOWN_SIZE, SHOWN_SIZE));
    }
    return hasCode();
}

QImage QRImageWidget::exportImage() const
{
    if (!hasCode()) return {};
    return pixmap(Qt::ReturnByValue).toImage().scaled(EXPORTED_SIZE, EXPORTED_SIZE);
}

void QRImageWidget::saveImage()
{
    if (!hasCode()) return;
    const QString title = tr("Save QR Code");
    const QString fileName = GUIUtil::getSaveFileName(this, title, {}, tr("PNG Image (*.png)"));
    if (fileName.isEmpty()) return;
    if (exportImage().save(fileName)) {
        return GUIUtil::showMessage(this, QMessageBox::Information, title,
                                    tr("The image was saved to %1.").arg(fileName), tr("Ok"));
    }
    GUIUtil::showMessage(this, QMessageBox::Critical, title,
                         tr("The image could not be saved to %1.").arg(fileName), tr("Ok"));
}

void QRImageWidget::copyImage()
{
    if (hasCode()) QApplication::clipboard()->setImage(exportImage());
}

void QRImageWidget::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !hasCode()) return QLabel::mousePressEvent(event);
    event->accept();
    auto* const content = new QMimeData;
    content->setImageData(exportImage());
    auto* const drag = new QDrag(this);
    drag->setMimeData(content);
    drag->exec(Qt::MoveAction);
}

void QRImageWidget::contextMenuEvent(QContextMenuEvent* event)
{
    if (!hasCode()) return event->ignore();
    contextMenu->popup(event->globalPos());
}
