#pragma once

#include "qt/payments/sendcoinsrecipient.h"

#include <QDialog>

class OptionsModel;
class QPushButton;
class QRImageWidget;
class QTextEdit;

// One of the user's requests for payment: as a QR code, as a URI and in words.
//
// Window thread only. Shows nothing until it has the options, which it does not own.
class ReceiveRequestDialog : public QDialog
{
    Q_OBJECT

public:
    explicit ReceiveRequestDialog(QWidget* parent = nullptr);

    void setModel(OptionsModel* model);
    void setInfo(const SendCoinsRecipient& request);
    // Whether the wallet lacks the key of its address.
    void setWatched(bool isWatched);

private:
    QLayout* buildButtonRow();
    void showRequest();
    // Markup.
    QString summary(const QString& uri) const;

    OptionsModel* model = nullptr;
    SendCoinsRecipient info;
    bool watched = false;

    QRImageWidget* lblQRCode;
    QTextEdit* outUri;
    QPushButton* btnSaveAs;
};
