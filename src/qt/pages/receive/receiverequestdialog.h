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

    // Whether the wallet lacks the key of the request's address.
    void setWatched(bool isWatched);
    void setModel(OptionsModel* model);
    void setInfo(const SendCoinsRecipient& request);

private:
    QLayout* buildButtonRow();
    void showRequest();
    // Markup.
    QString summary(const QString& uri) const;

    bool watched = false;
    OptionsModel* model = nullptr;
    SendCoinsRecipient info;

    QRImageWidget* lblQRCode;
    QTextEdit* outUri;
    QPushButton* btnSaveAs;
};
