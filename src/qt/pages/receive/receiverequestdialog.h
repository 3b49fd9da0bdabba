#pragma once

#include "qt/payments/sendcoinsrecipient.h"
#include "util/uint256.h"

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
    // With the id of the asset that it asks for, where that is known.
    void setInfo(const SendCoinsRecipient& request, const uint256& asset = {});

private:
    QLayout* buildButtonRow();
    void showRequest();
    // Markup.
    QString summary(const QString& uri) const;

    bool watched = false;
    OptionsModel* model = nullptr;
    SendCoinsRecipient info;
    uint256 assetId;

    QRImageWidget* lblQRCode;
    QTextEdit* outUri;
    QPushButton* btnSaveAs;
};
