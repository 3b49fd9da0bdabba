#pragma once

#include "qt/util/nodebridge.h"

#include <QIcon>
#include <QWidget>

class NetworkStyle;

// The picture that shows the node's steps while it starts. Closing it asks the node to stop.
//
// Owned by the application, which deletes it once the main window is there.
class SplashScreen : public QWidget
{
    Q_OBJECT

public:
    explicit SplashScreen(const NetworkStyle* networkStyle);

    void showMessage(const QString& message);
    const QString& currentMessage() const { return message; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void subscribeToCoreSignals();
    void paintTexts(QPainter& painter) const;

    const QString networkMark;
    const QIcon picture;
    QString message;
    // A handler of the second connects the first, on the thread that loads the wallet.
    NodeBridge walletBridge;
    NodeBridge bridge;
};
