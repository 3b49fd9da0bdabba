#pragma once

#include <QWidget>

class QLabel;
class QNetworkProxy;
class QNetworkReply;
struct AssetBalance;

// One asset of the wallet on the overview. Its name and unit are texts of the issuer, so all labels
// are plain text.
class OverViewEntry : public QWidget
{
    Q_OBJECT

public:
    explicit OverViewEntry(const AssetBalance& balance, QWidget* parent = nullptr);

    void setAssetsInfo(const AssetBalance& balance);

    // Replaces the theme's icon by the image at an http or https address; other addresses are
    // ignored. Never for an address from the chain: its server would learn who holds the asset.
    void fetchLogo(const QString& address, const QNetworkProxy& proxy);

private:
    QLayout* createName(const AssetBalance& balance);
    QLayout* createTotal();
    QLayout* createParts();
    void replyFinished(QNetworkReply* reply);

    QLabel* iconLabel;
    QLabel* total;
    QLabel* available;
    QLabel* pending;
    QLabel* locked;
};
