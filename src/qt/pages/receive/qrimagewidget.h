#pragma once

#include <QImage>
#include <QLabel>

class QMenu;

// A URI as a QR code that the user can save, copy and drag away.
class QRImageWidget : public QLabel
{
    Q_OBJECT

public:
    static constexpr int MAX_URI_LENGTH = 650;

    explicit QRImageWidget(QWidget* parent = nullptr);

    // False when it shows, in place of a code, why there is none.
    bool showCode(const QString& uri);
    // Null without a code.
    QImage exportImage() const;

public Q_SLOTS:
    void saveImage();
    void copyImage();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    bool hasCode() const { return !pixmap(Qt::ReturnByValue).isNull(); }

    QMenu* const contextMenu;
};
